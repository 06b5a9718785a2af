/*
 * Gives each area above a cliff ramp a level, counted from the area below that ramp. The
 * constructor hands the base container the tiles right above the ramps, then runs SetElevation
 * over the ramps, pass after pass, until AllRampsHaveElevation holds or the passes run out.
 * SetElevation looks up both areas by world position and writes into the container's own groups.
 */
#include "engine/hux/collision/ElevatedContainer.h"

#include <algorithm>

#include "engine/hux/util/Console.h"

namespace nimbrel::hux {
namespace {

constexpr Vector2D OneRow = Vector2D::Tiles(0, 1);

std::vector<Vector2D> TilesAbove(const HuxTileGroupContainer<HuxTileGroup>& ramps) {
  std::vector<Vector2D> tiles;
  for (const HuxTileGroup& ramp : ramps.GetAllGroups())
    tiles.push_back(*ramp.GetHighestYCoordinate() + OneRow);
  return tiles;
}

}  // namespace

bool HuxElevatedTileGroup::BelowRampIsElevated(const ElevatedContainer& all) const {
  const Vector2D* lowest = GetLowestYCoordinate();
  for (const HuxElevatedTileGroup& other : all.GetAllGroups()) {
    // A group without a lowest tile matches nothing. The group knows itself by address, so call
    // this on an element of the container, not on a copy.
    if (lowest == nullptr || &other == this || !other.ContainsCoordinate(lowest->X, lowest->Y - OneRow.Y))
      continue;
    Console::Line("Group {0} has ramp elevation from group {1}", GetIndex(), other.GetIndex());
    return true;
  }
  Console::Line("Group {0} has no elevation group", GetIndex());
  return false;
}

ElevatedContainer::ElevatedContainer(VornTileType toMatch, const HuxTileContainer& map,
                                     const HuxTileGroupContainer<HuxTileGroup>& rampGroup)
    : HuxTileGroupContainer(map.TileTypeData, map.Width, toMatch, Vector2D(map.HalfWidthFP, map.HalfHeightFP),
                            TilesAbove(rampGroup)) {
  int passes = 0;
  while (!AllRampsHaveElevation()) {
    for (const HuxTileGroup& ramp : rampGroup.GetAllGroups()) {
      SetElevation(ramp, Vector2D(map.HalfWidthFP, map.HalfHeightFP), GetGroupCount());
    }
    // Ends the loop when some area never gets its elevation; the 1001st pass is the last.
    if (++passes <= 1000) continue;
    Console::Line("Infinite generate elevation passes");
    break;
  }
  for (const HuxElevatedTileGroup& group : GetAllGroups()) {
    Console::Line("  Elevation {0} with {1} tiles", group.GetElevation(), group.Size());
  }
  Console::Line("Created {0} of elevated {1}, using {2} passes", GetGroupCount(), describe::EnumName(toMatch),
                passes);
}

bool ElevatedContainer::AllRampsHaveElevation() const {
  const auto& groups = GetAllGroups();
  // Also true without any groups, and then the constructor makes no pass.
  return std::all_of(groups.begin(), groups.end(), [](const auto& group) { return group.HasSetElevation(); });
}

// One more than what lies below the ramp, which is found out first.
void ElevatedContainer::SetElevation(const HuxTileGroup& ramp, const Vector2D& halfMap, int mostLevels) {
  // Taking off half the map turns array coordinates into the world positions that GetGroupAtWorld
  // expects.
  const Vector2D above = *ramp.GetHighestYCoordinate() - halfMap + OneRow;
  const Vector2D below = *ramp.GetLowestYCoordinate() - halfMap - OneRow;
  const HuxElevatedTileGroup* group = GetGroupAtWorld(above.X, above.Y);
  if (group == nullptr) {
    Console::Line(
        "ERROR: Missing tile group above cliff ramp! Make sure \"elevated\" group above ramp is closed in "
        "{0},{1}",
        FixedMath::ToFloat(above.X), FixedMath::ToFloat(above.Y));
    return;
  }
  const HuxElevatedTileGroup* lower = GetGroupAtWorld(below.X, below.Y);
  // The limit falls by one with each call, so the recursion ends even where areas lead round to
  // each other.
  if (lower != nullptr && !lower->HasSetElevation() && mostLevels > 0)
    SetElevation(*lower, halfMap, mostLevels - 1);
  // The group found is const here, so it is changed through the list, where its index is its
  // place. With nothing below it gets 1; above an area of elevation 2 it gets 3.
  GetAllGroups()[static_cast<std::size_t>(group->GetIndex())].SetElevation(
      lower == nullptr ? 1 : lower->GetElevation() + 1);
}

}  // namespace nimbrel::hux
