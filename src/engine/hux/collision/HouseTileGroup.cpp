/*
 * Collects the door areas that begin on a house's tiles and picks the one nearest to the player.
 * Setup floods the map's overlay from each house tile, filling _doorGroups and _doorMap together,
 * then keeps in _visibleDoors the lowest tile of each door with no house right below it.
 * GetClosestVisibleDoorCoordinates reads only that list, so it finds nothing before Setup has run.
 */
#include "engine/hux/collision/HouseTileGroup.h"

#include <algorithm>
#include <iterator>

#include "engine/hux/collision/HuxTileContainer.h"

namespace nimbrel::hux {

int HouseTileGroup::Setup(const HuxTileContainer& map) {
  std::vector<Vector2D> open;
  for (const Vector2D& houseTile : GetAllCoordinates()) {
    // When this tile starts no door, the number stays free for the next one, so numbers and places
    // in _doorGroups agree.
    const int index = static_cast<int>(_doorGroups.size());
    std::vector<Vector2D> door;
    // Depth first, each neighbour's whole branch before the next one: hence last neighbour first.
    open.assign(1, houseTile);
    while (!open.empty()) {
      const int x = FixedMath::ToInt(open.back().X), y = FixedMath::ToInt(open.back().Y);
      open.pop_back();
      if (x < 0 || x >= map.Width || y < 0 || y >= map.Height) continue;
      if (map.SpecialTypeData[static_cast<std::size_t>(x + y * map.Width)] != VornTileType::HouseDoor)
        continue;
      // The map also records the visited tiles: that ends the flood and keeps a tile from joining
      // two doors.
      if (!_doorMap.emplace(CoordinateToSingle(x, y), index).second) continue;
      door.push_back(Vector2D::Tiles(x, y));
      for (auto offset = std::rbegin(NeighboursByRow); offset != std::rend(NeighboursByRow); ++offset) {
        open.push_back(Vector2D::Tiles(x + offset->X, y + offset->Y));
      }
    }
    if (door.empty()) continue;
    _doorGroups.emplace_back(index, VornTileType::HouseDoor, std::move(door),
                             Vector2D(map.HalfWidthFP, map.HalfHeightFP));
  }
  for (const HuxTileGroup& door : _doorGroups) {
    const Vector2D lowest = ToWorld(*door.GetLowestYCoordinate());
    if (!map.GetHouseAtWorld(lowest.X, lowest.Y - FixedMath::One)) _visibleDoors.push_back(lowest);
  }
  return static_cast<int>(_doorMap.size());
}

std::optional<Vector2D> HouseTileGroup::GetClosestVisibleDoorCoordinates(
    const Vector2D& playerPosition) const {
  // Height doesn't count. For a player at X 5, doors at 2 and 9 are 3 and 4 away, so the first is
  // taken; on a tie, the one found earlier.
  const auto distance = [&](const Vector2D& door) { return FixedMath::Abs(playerPosition.X - door.X); };
  const auto closest =
      std::min_element(_visibleDoors.begin(), _visibleDoors.end(),
                       [&](const Vector2D& a, const Vector2D& b) { return distance(a) < distance(b); });
  if (closest == _visibleDoors.end()) return std::nullopt;
  return *closest;
}

}  // namespace nimbrel::hux
