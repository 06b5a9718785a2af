/*
 * Runs the shrines: finds out who stands on the pads, keeps the charge and pays out the loot.
 * FixedUpdate takes the players from one box around all pads, lets GetSatisfyingPlayers match them
 * to the pads, and keeps the outcome in ActivatedAtFrame, where 0 means that nothing is charging.
 * The plain shrine leaves that frame set after its payout and so pays once; the key shrine sets it
 * back to 0 and can charge again. The lists of players are reused buffers, so a result is good
 * only until the next query of its kind.
 */
#include "engine/vexmoorcore/entity/VornShrine.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"

namespace nimbrel::vexmoorcore {

// The config is kept by reference and has to outlive the shrine, while the loot list is moved in
// and belongs to it.
VornShrine::VornShrine(int id, const ShrineConfig& config, std::vector<LootState> lootToCreate,
                       int frameToStart)
    : EntityOf(VornEntityType::EntityTypeShrine, id, 0),
      _config(config),
      _lootToCreate(std::move(lootToCreate)),
      _frameToStart(frameToStart) {
  // Without pads the box is never worked out and nothing can charge, as the pad list is also
  // checked before a charge starts.
  if (config.InteractionPoints.empty()) {
    Console::Line("ERROR: missing interaction points for shrine {0}", id);
    return;
  }
  _interactingPlayers.reserve(config.InteractionPoints.size());
  SetPadSize(FixedMath::One, FixedMath::One);
}

std::string VornShrine::ToString() const {
  return fmt::format("Shrine[{0}]", GetId());
}

// The reach of a pad and the search box have to change together: a player outside the box isn't
// offered to GetSatisfyingPlayers, however far the pads reach.
void VornShrine::SetPadSize(Fixed halfWidth, Fixed halfHeight) {
  _padHalfWidth = halfWidth;
  _padHalfHeight = halfHeight;
  const auto& pads = _config.InteractionPoints;
  if (pads.empty()) return;
  const auto [left, right] = std::minmax_element(
      pads.begin(), pads.end(), [](const Vector2D& a, const Vector2D& b) { return a.X < b.X; });
  const auto [low, high] = std::minmax_element(
      pads.begin(), pads.end(), [](const Vector2D& a, const Vector2D& b) { return a.Y < b.Y; });
  const Vector2D corner(left->X - halfWidth, low->Y - halfHeight);
  // The box is kept as a centre and half extents, hence the shift. Pads at X 10 and 14 with a half
  // width of 1 give a corner at 9, an extent of (15 - 9) / 2 = 3 and a centre at 12.
  _boxExtent = {(right->X + halfWidth - corner.X) >> 1, (high->Y + halfHeight - corner.Y) >> 1};
  _boxCenter = corner + _boxExtent;
}

ShrineActivationState VornShrine::GetActivationState(int offset) const {
  if (!IsCurrentlyActive()) return ShrineActivationState::Inactive;
  // With 500 stored, frame 499 is still Charging and frame 500 is Complete. A plain shrine stays
  // Complete from then on.
  const int activatedAt = GetState(offset).ActivatedAtFrame;
  if (activatedAt == 0) return ShrineActivationState::Active;
  return GetSession().GetFrameCounter() < activatedAt ? ShrineActivationState::Charging
                                                      : ShrineActivationState::Complete;
}

std::vector<VornEntity*>& VornShrine::GetPlayersClose(int offset) const {
  return GetSession().GetDynamicEntitiesNearby(_boxCenter.X, _boxCenter.Y, _boxExtent.X, _boxExtent.Y, offset,
                                               HuxLayer::PlayerMask);
}

bool VornShrine::IsStandingOnPoint(const Vector2D& pad, const Vector2D& position) const {
  return FixedMath::Abs(pad.X - position.X) <= _padHalfWidth &&
         FixedMath::Abs(pad.Y - position.Y) <= _padHalfHeight;
}

// Health doesn't matter here. IsInteractionPointSatisfied is stricter: it goes through the virtual
// GetSatisfyingPlayer, which wants a living player and, at a key shrine, one who can open it.
bool VornShrine::IsStandingOnPoint(int index, int offset) const {
  const auto& players = GetPlayersClose(offset);
  return std::any_of(players.begin(), players.end(), [&](const VornEntity* player) {
    return IsStandingOnPoint(GetPad(index), player->GetSpatialPosition(offset));
  });
}

bool VornShrine::IsStandingOnAnyPoints(const Vector2D& position) const {
  const auto& pads = GetInteractionPoints();
  return std::any_of(pads.begin(), pads.end(),
                     [&](const Vector2D& pad) { return IsStandingOnPoint(pad, position); });
}

bool VornShrine::IsInteractionPointSatisfied(int index, int offset) const {
  return GetSatisfyingPlayer(GetPad(index), GetPlayersClose(offset), offset) != nullptr;
}

int VornShrine::GetInteractionPointIndexAt(int x, int y) const {
  // Should two pads lie on the same tile, the one with the higher index is returned.
  for (int i = static_cast<int>(GetInteractionPoints().size()) - 1; i >= 0; --i) {
    if (FixedMath::ToInt(GetPad(i).X) == x && FixedMath::ToInt(GetPad(i).Y) == y) return i;
  }
  return -1;
}

const Vector2D* VornShrine::GetAvailableSlot(const Vector2D* friend1, const Vector2D* friend2,
                                             bool avoidFirstFree) const {
  const Vector2D* firstFree = nullptr;
  const auto& pads = GetInteractionPoints();
  for (auto pad = pads.rbegin(); pad != pads.rend(); ++pad) {
    if ((friend1 && IsStandingOnPoint(*pad, *friend1)) || (friend2 && IsStandingOnPoint(*pad, *friend2)))
      continue;
    // With avoidFirstFree the second free pad is taken, and the first only if there is no other.
    // Of free pads 0, 1 and 2 that gives pad 1; if a friend stands on pad 2, it gives pad 0. The
    // pointer leads into the config's own list.
    if (!avoidFirstFree || firstFree) return &*pad;
    firstFree = &*pad;
  }
  return firstFree;
}

const std::vector<VornPlayer*>& VornShrine::GetSatisfyingPlayers(
    const std::vector<VornEntity*>& playersNearby, int offset) const {
  _interactingPlayers.clear();
  if (playersNearby.empty()) return _interactingPlayers;
  for (const Vector2D& pad : GetInteractionPoints()) {
    VornPlayer* player = GetSatisfyingPlayer(pad, playersNearby, offset);
    if (!player) {
      // One pad without a player voids the whole result, so callers need only ask whether the list
      // is empty.
      _interactingPlayers.clear();
      break;
    }
    _interactingPlayers.push_back(player);
  }
  return _interactingPlayers;
}

VornPlayer* VornShrine::GetSatisfyingPlayer(const Vector2D& pad,
                                            const std::vector<VornEntity*>& playersNearby, int offset) const {
  for (VornEntity* entity : playersNearby) {
    // The result of AsPlayer is used unchecked, so the list passed in must hold players only.
    // GetPlayersClose sees to that with its layer mask.
    VornPlayer* player = AsPlayer(entity);
    const VornPlayerState& state = player->GetState(offset);
    if (state.Health != 0 && IsStandingOnPoint(pad, state.Position)) return player;
  }
  return nullptr;
}

bool VornShrine::IncludeEntity(const VornPlayer& forPlayer, int lastConfirmedFrame) {
  // A charge that ends at once leaves what was confirmed before it. The client may have heard of it all the
  // same, and only its word of that got lost.
  return !SameStateSinceLastConfirmed(lastConfirmedFrame) ||
         !SameStateSinceLastSentState(forPlayer.GetRecentlySentEntityStates());
}

void VornShrine::FixedUpdate(int offset, bool /*inRewind*/) {
  const int frame = GetSession().GetFrameCounter();
  if (frame < _frameToStart) return;
  // Comes before the check for pads, so that a shrine without any still blocks the way. The exact
  // frame makes it happen once.
  if (GetSession().IsServer() && frame == _frameToStart) AddPathfinderCollision();
  if (GetInteractionPoints().empty()) return;
  ShrineState& state = GetState(offset);
  if (state.ActivatedAtFrame != 0) {
    // The frame has to match exactly, as it stays set afterwards: a charge begun at frame 1000
    // with 90 frames to go drops loot at 1090, and from 1091 on this branch only returns.
    if (frame == state.ActivatedAtFrame) DropLoot(offset);
    return;
  }
  const auto& players = GetSatisfyingPlayers(GetPlayersClose(offset), offset);
  if (players.empty()) return;
  state.ActivatedAtFrame = frame + GetConfig().ShrineActivationTimeInFrames;
  // Quests hear of a plain shrine when the charge begins, which is early enough because nothing
  // can stop it any more. A key shrine reports only once it has been paid.
  for (auto player = players.rbegin(); player != players.rend(); ++player) {
    GetSession().GetQuestTracker().OnUseShrine((*player)->GetId(), GetId(), -1, false);
  }
}

void VornShrine::DropLoot(int offset) {
  VornSession& session = GetSession();
  // Clients stop here and create no loot of their own; the event tells them the ids of what the
  // server made.
  if (!session.IsServer()) return;
  ShrineLootDropEvent event;
  event.ShrineId = GetId();
  // Each drop moves on from where the last one found room.
  for (LootState& loot : _lootToCreate)
    event.LootSpawnedIds.push_back(session.CreateLoot(loot, offset, 0, true)->GetId());
  session.AddVornEvent(event);
}

void VornShrine::AddPathfinderCollision() {
  const int x = FixedMath::ToInt(_config.ShrineCenter.X), y = FixedMath::ToInt(_config.ShrineCenter.Y);
  struct Columns {
    int Left, Right, Low, High;
  };
  // Each entry blocks two columns over the same rows, which makes a rounded block six tiles wide
  // and six high. The middle pair, x - 1 and x, runs from y - 4 to y + 1; the outermost, x - 3 and
  // x + 2, only from y - 2 to y - 1.
  for (const Columns& columns : {Columns{-1, 0, -4, 1}, Columns{-2, 1, -3, 0}, Columns{-3, 2, -2, -1}}) {
    for (int dy = columns.Low; dy <= columns.High; ++dy) {
      GetSession().GetPathRequests().AddCollisionNode(x + columns.Left, y + dy);
      GetSession().GetPathRequests().AddCollisionNode(x + columns.Right, y + dy);
    }
  }
}

VornKeyShrine::VornKeyShrine(int id, const ShrineConfig& config, std::vector<LootState> lootToCreate,
                             int frameToStart)
    : VornShrine(id, config, std::move(lootToCreate), frameToStart) {
  // The base constructor has already worked out a box for the narrower pads, so the size is set
  // again here to widen both.
  SetPadSize(2 * FixedMath::One, FixedMath::One);
}

bool VornKeyShrine::CanBeOpenedBy(const VornPlayer& player, int offset) const {
  return !player.AreTeamKeysKnown() || player.GetTeamKeys(offset) >= GetGameModeConfig().KeysRequired;
}

// Tells a new payment from one that was foreseen here. With a charge of 60 frames and a payment
// noted at frame 500, word at 510 is only 10 frames later, less than 30, and 500 stays. Word at
// 565 counts as the next payment.
void VornKeyShrine::OnLootDropped() {
  const int frame = GetSession().GetFrameCounter();
  // Who stays pays again after the whole time, and the word of it may take less long than the last one.
  if (frame - LastPaidFrame >= GetConfig().KeyShrineActivationTimeInFrames / 2) LastPaidFrame = frame;
}

// On a client an empty box gives false as well, so the server's state is followed there too. The
// dead don't matter, since they can't hold a pad.
bool VornKeyShrine::CanForesee(const std::vector<VornEntity*>& playersNearby, int offset) const {
  return GetSession().IsServer() ||
         (!playersNearby.empty() && std::ranges::all_of(playersNearby, [&](VornEntity* entity) {
           const VornPlayer& player = *AsPlayer(entity);
           return player.AreTeamKeysKnown() || !VornPlayer::IsAlive(player.GetState(offset));
         }));
}

VornPlayer* VornKeyShrine::GetSatisfyingPlayer(const Vector2D& pad,
                                               const std::vector<VornEntity*>& playersNearby,
                                               int offset) const {
  // The first living player on the pad decides, even without keys.
  for (VornEntity* entity : playersNearby) {
    VornPlayer* player = AsPlayer(entity);
    const VornPlayerState& state = player->GetState(offset);
    if (state.Health <= 0 || !IsStandingOnPoint(pad, state.Position)) continue;
    return CanBeOpenedBy(*player, offset) ? player : nullptr;
  }
  return nullptr;
}

void VornKeyShrine::FixedUpdate(int offset, bool /*inRewind*/) {
  const int frame = GetSession().GetFrameCounter();
  if (frame < GetFrameToStart()) return;
  ShrineState& state = GetState(offset);
  const auto& playersNearby = GetPlayersClose(offset);
  if (!CanForesee(playersNearby, offset)) {
    // No answer of the server takes longer.
    RevertToLastDecodedServerStateAfterFrames(RingBufferSize);
    // Whether the charge was paid for or not, now it is over.
    if (frame >= state.ActivatedAtFrame) state.ActivatedAtFrame = 0;
    return;
  }
  // A charge whose end has gone by is neither paid nor begun anew here, since payment needs the
  // exact frame.
  if (frame > state.ActivatedAtFrame && state.ActivatedAtFrame != 0) return;

  const auto& players = GetSatisfyingPlayers(playersNearby, offset);
  if (players.empty()) {
    // A single empty pad throws the whole charge away; whoever returns starts from the beginning.
    state.ActivatedAtFrame = 0;
  } else if (state.ActivatedAtFrame == 0) {
    state.ActivatedAtFrame = frame + GetConfig().KeyShrineActivationTimeInFrames;
  } else if (frame == state.ActivatedAtFrame) {
    // The player on the first pad pays for all, once, whoever stands on the others. The list can't
    // be empty at this point.
    VornPlayer& payer = *players.front();
    payer.DeductTeamKeys(GetGameModeConfig().KeysRequired, offset);
    DropLoot(offset);
    LastPaidFrame = frame;
    // Makes the shrine ready, so that the next update can start another charge if the pads are
    // still held and the keys still suffice.
    state.ActivatedAtFrame = 0;
    const auto& team = GetSession().GetPlayersInTeam(payer.Info.Team);
    for (auto member = team.rbegin(); member != team.rend(); ++member) {
      GetSession().GetQuestTracker().OnUseShrine((*member)->GetId(), GetId(), payer.Info.Team, true);
    }
  }
}

}  // namespace nimbrel::vexmoorcore
