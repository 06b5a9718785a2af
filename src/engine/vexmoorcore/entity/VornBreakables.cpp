/*
 * Draws or collects the breakable objects of a match and breaks them when they are hit. The
 * configurations hand out entries by id, and the objects keep references to them, so a
 * configuration must outlive its objects. A hit reaches TryBreak, which ends in Break; on a client
 * FixedUpdate takes back a break that the server doesn't confirm.
 */
#include "engine/vexmoorcore/entity/VornBreakables.h"

#include "engine/vexmoorcore/entity/VornLoot.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"

namespace nimbrel::vexmoorcore {

VornLootConfiguration::VornLootConfiguration(const std::vector<const LootNodes::Node*>& nodes,
                                             const VornConfig& config, HuxRandom& random, int idToStartAt,
                                             const GameModeConfig& gameMode)
    : _idToStartAt(idToStartAt), _entries(nodes.size()) {
  // Type and count come from one random sequence, so another order of the loop or of the two draws
  // would give other loot for the same seed.
  for (std::size_t i = nodes.size(); i-- > 0;) {
    const LootNodes::Node& node = *nodes[i];
    Entry& entry = _entries[i];
    entry.Position = node.Position;
    entry.LootType =
        VornConfig::GetRandomLootType(static_cast<VornTileType>(node.LootType), random, gameMode, node);
    entry.Count = config.GetRandomLootCount(entry.LootType, random);
  }
}

void IVornBreakable::Break(int offset) {
  // IsBroken compares with >=, so the object counts as broken within this very frame. Broken at
  // 500, it is whole again for a rewind to 499.
  GetState(offset).BrokenAtFrame = GetSession().GetFrameCounter();
  GetSession().GetPathRequests().RemoveCollisionNode(FixedMath::ToInt(GetPosition().X),
                                                     FixedMath::ToInt(GetPosition().Y));
}

void VornLootContainer::TryBreak(VornPlayer& attacker, int offset, int /*breakingPower*/) {
  // Hits go on arriving while the object is struck; this keeps the loot from being released twice.
  if (IsBroken(offset)) return;
  VornSession& session = GetSession();
  // The crate's own tile still counts as blocked here, which keeps its loot on the spot.
  LootState loot;
  loot.LootContainer = GetId();
  loot.Position = _entry.Position;
  loot.LootType = _entry.LootType;
  loot.Count = _entry.Count;
  session.CreateLoot(loot, offset, 0, session.IsServer());
  if (session.IsClient() || session.IsLocalServer()) {
    session.AddVornEvent(
        WeaponHitEvent{.UserId = attacker.GetId(), .TargetId = GetId(), .Frame = session.GetFrameCounter()});
  }
  Break(offset);
  session.GetQuestTracker().OnBreakLootBox(attacker.GetId(), GetId());
}

void IVornBreakable::FixedUpdate(int /*offset*/, bool /*inRewind*/) {
  if (GetSession().IsClient()) RevertToLastDecodedServerStateAfterFrames(PredictionLastsFrames);
}

// Until the player confirms the present state, it is written again, but not while the last sending
// is recent. A player that has confirmed nothing has no baseline to match, so it counts as
// changed.
bool VornLootContainer::IncludeEntity(const VornPlayer& forPlayer, int lastConfirmedFrame) {
  return !HasRecentlySentState(forPlayer.GetRecentlySentEntityStates(), VornLoot::ResendAfterFrames) &&
         !SameStateSinceLastConfirmed(lastConfirmedFrame);
}

VornBreakableConfiguration::VornBreakableConfiguration(const HuxTileContainer& tiles, int idToStartAt)
    : _idToStartAt(idToStartAt) {
  const int width = tiles.Width, height = tiles.Height;
  for (int row = 0; row < height; ++row) {
    for (int column = 0; column < width; ++column) {
      const VornTileType type = tiles.SpecialTypeData[static_cast<std::size_t>(column + row * width)];
      if (!VornBreakable::IsBreakableTile(type)) continue;
      // Tile (0, 0) of a level 100 wide and high becomes (-50, -50), as the origin lies in the
      // middle. The position in this list decides the id: the third match belongs to idToStartAt +
      // 2.
      _entries.push_back({Vector2D::TileCenter(column - (width >> 1), row - (height >> 1)), type});
    }
  }
}

bool VornBreakable::IsBreakableTile(VornTileType type) {
  return type == VornTileType::Breakable || type == VornTileType::BreakableTough;
}

void VornBreakable::TryBreak(VornPlayer& /*attacker*/, int offset, int breakingPower) {
  // Power 1 removes a Breakable, while a BreakableTough takes 2. Weaker hits leave no trace, they
  // don't add up.
  const int required = _entry.Type == VornTileType::Breakable ? 1 : 2;
  if (!IsBroken(offset) && breakingPower >= required) Break(offset);
}

bool VornBreakable::IncludeEntity(const VornPlayer& /*forPlayer*/, int lastConfirmedFrame) {
  return !SameStateSinceLastConfirmed(lastConfirmedFrame);
}

}  // namespace nimbrel::vexmoorcore
