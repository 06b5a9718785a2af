/*
 * Ties the crates, obstacles, doors and roofs of the scene to what the running match has at the
 * same place. Each looks up its partner by the centre of the tile under its node once the match is
 * set up, and keeps it. Breakables then refresh when they are about to be drawn, doors and roofs
 * each frame. What a house shows depends on ShownMatch::MainPlayerHouse, compared by pointer with
 * the house found.
 */
#include "gameplay/visuals/LevelVisualizers.h"

#include <cmath>
#include <cstdlib>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/VornHouse.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

// Null also while the match is still being set up, so one check is enough before its level and
// session are read.
const ShownMatch* RunningMatch() {
  const ShownMatch* match = ShownMatch::Get();
  return match && match->IsSetUp() ? match : nullptr;
}

// Added with the first sound and found again for later ones.
AudioSource* SourceOf(const Component& component) {
  AudioSource* source = component.Owner().Get<AudioSource>();
  return source ? source : &component.Owner().Add<AudioSource>();
}

const hux::HouseTileGroup* FindHouse(const ShownMatch& match, const Component& component,
                                     std::string_view what) {
  const hux::Vector2D place = GetTileCenter(component.Owner());
  const auto* house = match.GetLevelConfig().LevelTiles.GetHouseAtWorld(place.X, place.Y);
  if (!house) {
    const Vector3 at = component.Owner().Position();
    core::Loggers::System.Error("Could not find a house at {0} to attach {1}",
                                fmt::format("({}, {})", at.x, at.y), what);
  }
  return house;
}

// Whoever opens a door stands in it. Of one that was opened long ago, the news comes with the house.
bool IsBeingOpened(const ShownMatch& match, const hux::Vector2D& door) {
  constexpr hux::Fixed Near = hux::FixedMath::Create(2);
  return !match.GetGameSession()
              ->GetDynamicEntitiesNearby(door.X, door.Y, Near, Near, 0, hux::HuxLayer::PlayerMask)
              .empty();
}

}  // namespace

hux::Vector2D GetTileCenter(const Node& node) {
  const Vector3 at = node.Position();
  const auto center = [](float v) {
    // Rounded down, not towards 0, so that negative places stay in their own tile: 3.7 gives 3.5,
    // and -0.3 gives -0.5 where a plain cast would give 0.5.
    return hux::FixedMath::Create(static_cast<int>(std::floor(v))) + hux::FixedMath::Half;
  };
  return {center(at.x), center(at.y)};
}

// ---------------------------------------------------------------- crates and obstacles

void BreakableVisualizer::OnStart() {
  // Kept before the first Refresh, which changes the order on the sprite.
  _fixedSortingOrder = BreakableSprite->SortingOrder;
  BreakableSprite->OnWillBeDrawn.Add(*this, [this](Camera&) { Refresh(); });
}

void BreakableVisualizer::Refresh() {
  const ShownMatch* match = RunningMatch();
  if (!match) return;
  if (!_breakable) {
    const hux::Vector2D place = GetTileCenter(Owner());
    // The cast holds only as long as Mask() lets nothing through but breakables.
    _breakable = static_cast<vexmoorcore::IVornBreakable*>(
        match->GetGameSession()->GetStaticEntityAt(place.X, place.Y, 0, Mask()));
    if (!_breakable) {  // this match has nothing here
      Owner().SetActive(false);
      return;
    }
  }
  const auto& state = _breakable->GetCurrentState();
  const bool isBroken = _breakable->IsBroken(state);
  BreakableSprite->Sprite = isBroken ? BrokenBoxSprite : BoxSprite;
  // Remains lie beneath what stands there. Counted from the kept order, so that repeated calls
  // don't sink them further.
  BreakableSprite->SortingOrder = isBroken ? _fixedSortingOrder - 100 : _fixedSortingOrder;
  if (Shadow) Shadow->SetEnabled(!isBroken);
  // Bursts once, and only near the time of breaking: broken at frame 500, it still bursts when
  // drawn at 504, but at 505 only the remains appear. If it becomes whole again, the sprite
  // follows but _hasBroken stays, so there is no second burst.
  if (!isBroken || _hasBroken || std::abs(match->GetCurrentFrame() - state.BrokenAtFrame) > 4) return;
  _hasBroken = true;
  IsStone ? Effects().CreateStoneGibEffect(*_breakable) : Effects().CreateWoodGibEffect(*_breakable);
  // The sound, unlike the pieces, needs the local player to see the place.
  if (!match->HasLocalPlayerVisibilityAtPoint(_breakable->GetPosition())) return;
  (IsStone ? match->AudioMapper->StoneBreak : match->AudioMapper->LootBoxBreak)
      .PlayRandomClip(SourceOf(*this));
}

// ---------------------------------------------------------------- houses

void HouseDoorVisualizer::OnFrame() {
  const ShownMatch* match = RunningMatch();
  if (!match) return;
  if (!_isSearched) {
    // Set before the search, so that a failed one isn't repeated and logged each frame.
    _isSearched = true;
    _house = FindHouse(*match, *this, "door");
    if (!_house) return;
    const auto& tiles = match->GetLevelConfig().LevelTiles;
    const hux::Vector2D place = GetTileCenter(Owner());
    // World places count from the middle of the level, tiles from its corner: with a HalfWidth of
    // 50, 12.5 becomes tile 62.
    _doorIndex = _house->GetDoorIndex(hux::FixedMath::ToInt(place.X) + tiles.HalfWidth,
                                      hux::FixedMath::ToInt(place.Y) + tiles.HalfHeight);
    if (_doorIndex < 0) {
      core::Loggers::System.Warn("Could not find a door index at {0} to attach door",
                                 fmt::format("({}, {})", Owner().Position().x, Owner().Position().y));
    }
  }
  const vexmoorcore::VornHouse* house = Entities().GetHouse(_house);
  if (!house || _doorIndex < 0) return;

  const hux::HouseTileGroup* playersHouse = ShownMatch::MainPlayerHouse;
  const bool isInside = playersHouse == _house;
  const bool isOpen = house->IsDoorOpen(_doorIndex, 0);
  if (Door) {
    // Hidden while the main player is in any house, not just in this one.
    Door->SetEnabled(!playersHouse);
    Door->Sprite = isOpen ? OpenSprite : ClosedSprite;
  }
  if (DoorLight) DoorLight->SetEnabled(isInside && isOpen);
  // The exchange runs only for an open door, so nothing here sets _wasDoorOpen back to false, and
  // a door that shuts and opens again stays silent. The flag is also set when no sound follows.
  const bool opens = isOpen && !std::exchange(_wasDoorOpen, isOpen);
  // Heard from within this house or from outdoors, but not from another house.
  if (opens && (isInside || !playersHouse) && IsBeingOpened(*match, GetTileCenter(Owner()))) {
    match->AudioMapper->DoorOpen.PlayRandomClip(SourceOf(*this));
  }
}

void HouseRoofVisualizer::OnFrame() {
  const ShownMatch* match = RunningMatch();
  if (!match) return;
  if (!_isSearched) {
    _isSearched = true;
    _house = FindHouse(*match, *this, "roof");
  }
  // Outdoors MainPlayerHouse is null and would equal a house that wasn't found, as if the player
  // were inside.
  if (!_house) return;
  const bool isInside = ShownMatch::MainPlayerHouse == _house;
  if (Roof) Roof->SetActive(!isInside);
  if (Mask) Mask->SetActive(isInside);
}

}  // namespace nimbrel::vexmoor::gameplay
