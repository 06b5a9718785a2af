/*
 * Chooses the one point a beginner is sent to. FindTarget tries healing first, then loot that is
 * not in another house, then a crate with a way to it, and last a door. On the way it notes the id
 * of the nearest crate, which GetClosestCrate turns back into an entity later. Path searches are
 * the costly part, so CanReach keeps their results by crate id.
 */
#include "gameplay/onboarding/OnboardingGuide.h"

#include "engine/vexmoorcore/bot/VornBot.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"

namespace nimbrel::vexmoor::gameplay {

using hux::FixedMath;
using hux::Vector2D;
using vexmoorcore::VornBot;
using vexmoorcore::VornConfig;
using vexmoorcore::VornLoot;
using vexmoorcore::VornLootContainer;

namespace {
constexpr hux::Fixed SeeLootRange = 16 * FixedMath::One;
}

OnboardingGuide::OnboardingGuide(vexmoorcore::VornSession& session, const vexmoorcore::VornPlayer& player)
    : _session(session),
      _player(player),
      _pathfinder(std::make_unique<hux::Pathfinder>(session.GetLevelConfig().LevelTiles, FixedMath::One)) {}
OnboardingGuide::~OnboardingGuide() = default;

// Looks the id up at each call instead of keeping a pointer. An entity that is no loot container
// gives null.
const VornLootContainer* OnboardingGuide::GetClosestCrate() const {
  return _closestCrate ? dynamic_cast<VornLootContainer*>(_session.GetEntityWithId(*_closestCrate)) : nullptr;
}

std::optional<Vector2D> OnboardingGuide::FindTarget(const Wishes& wishes) {
  // Forgotten first, so that an early return below, for healing say, leaves no crate from an
  // earlier look.
  _closestCrate.reset();
  if (const auto* const healing = FindHealing()) return healing->GetSpatialPosition(0);
  if (!wishes.Loot) return std::nullopt;
  std::optional<Vector2D> door, crateAt;
  if (const auto* const crate = VornBot::CheckForCloseLootContainers(_player, nullptr, SeeLootRange)) {
    const Vector2D place = crate->GetPosition();
    if (IsInAnotherHouse(place)) {
      door = FindDoorTo(place);
    } else {
      // Noted even if no way leads there: the player may still break it, and GetClosestCrate is
      // asked for that.
      _closestCrate = crate->GetId();
      if (CanReach(*crate)) crateAt = place;
    }
  }
  if (const auto* const loot = VornBot::CheckForCloseLoot(_player, nullptr, SeeLootRange)) {
    const Vector2D place = loot->GetSpatialPosition(0);
    if (!IsInAnotherHouse(place)) return place;
    // Replaces the door found for a crate, as loot goes before crates.
    door = FindDoorTo(place);
  }
  if (!wishes.Crates) return std::nullopt;
  return crateAt ? crateAt : door;
}

// Beginners go from one fight into the next.
const VornLoot* OnboardingGuide::FindHealing() const {
  const auto& state = _player.GetCurrentState();
  // Exactly half still counts as low: with 100 at most, 50 gives 100 > 100, which is false, and
  // the search goes on; 51 ends it.
  if (!_session.IsOnboardingGame() || 2 * state.Health > _session.GetConfig().GetMaxHealth(_player))
    return nullptr;
  const auto* const storm = _session.GetStorm();
  const VornLoot* nearest = nullptr;
  for (vexmoorcore::VornEntity* entity : _player.GetCloseEntities()) {
    const auto* const loot = vexmoorcore::AsLoot(entity);
    if (!loot || !VornConfig::IsHealingPotion(loot->GetCurrentState().LootType)) continue;
    const Vector2D place = loot->GetSpatialPosition(0);
    if (loot->GetCurrentState().Count < 1 || IsInAnotherHouse(place) ||
        (storm && vexmoorcore::VornEyeOfTheStorm::InStorm(place, storm->GetCurrentState())))
      continue;
    if (!nearest || state.Position.Distance(place) < state.Position.Distance(nearest->GetSpatialPosition(0)))
      nearest = loot;
  }
  return nearest;
}

bool OnboardingGuide::IsInAnotherHouse(const Vector2D& target) const {
  const auto& tiles = _session.GetLevelConfig().LevelTiles;
  const Vector2D here = _player.GetCurrentState().Position;
  const auto* const house = tiles.GetHouseAtWorld(target.X, target.Y);
  // A target outdoors has no house and gives false, even if the player is indoors.
  return house && house != tiles.GetHouseAtWorld(here.X, here.Y);
}

std::optional<Vector2D> OnboardingGuide::FindDoorTo(const Vector2D& target) const {
  // Call it only after IsInAnotherHouse was true for the target, since the house is used without a
  // test for null.
  const auto* const house = _session.GetLevelConfig().LevelTiles.GetHouseAtWorld(target.X, target.Y);
  const auto door = house->GetClosestVisibleDoorCoordinates(_player.GetCurrentState().Position);
  if (!door) return std::nullopt;
  // That is its left corner, and it is two tiles wide.
  return *door + Vector2D(FixedMath::One, hux::Fixed{0});
}

bool OnboardingGuide::CanReach(const VornLootContainer& crate) {
  // Inserts false for an unknown id, and only then searches. The answer is kept for the guide's
  // lifetime, though it was found from where the player stood at the first question.
  const auto [known, isNew] = _reachable.try_emplace(crate.GetId(), false);
  if (isNew) {
    const auto path = _pathfinder->FindPath(_player.GetCurrentState().Position, crate.GetPosition(),
                                            _session.GetPathRequests().GetBlockedPoints(),
                                            _pathfinder->GetStaticPenaltyTree(), crate.GetId());
    known->second = path && !path->empty();
  }
  return known->second;
}

}  // namespace nimbrel::vexmoor::gameplay
