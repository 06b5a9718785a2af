#pragma once
#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "engine/hux/collision/HuxTileGroup.h"

namespace nimbrel::hux {

class HuxTileContainer;

// A house and its doors: the connected areas of door tiles in the map's overlay that lie on the house or
// reach out of it. A door's index is its place in GetDoorGroups. Tiles are in array coordinates.
class HouseTileGroup : public HuxTileGroup {
 public:
  using HuxTileGroup::HuxTileGroup;

  // Finds the doors. The map calls it once all its houses are known. Answers how many tiles they have.
  int Setup(const HuxTileContainer& map);

  const std::vector<HuxTileGroup>& GetDoorGroups() const { return _doorGroups; }
  const HuxTileGroup* GetDoorTileGroupAtTilePos(int tileX, int tileY) const {
    const int index = GetDoorIndex(tileX, tileY);
    return index < 0 ? nullptr : &_doorGroups[static_cast<std::size_t>(index)];
  }
  // -1 where no door is.
  int GetDoorIndex(int tileX, int tileY) const {
    const auto found = _doorMap.find(CoordinateToSingle(tileX, tileY));
    return found == _doorMap.end() ? -1 : found->second;
  }

  // Of the doors that open downwards to the outside, where the camera sees them: the lowest tile of the one
  // that is closest to the player from left to right. The position and the answer are in the world.
  std::optional<Vector2D> GetClosestVisibleDoorCoordinates(const Vector2D& playerPosition) const;

 private:
  std::vector<HuxTileGroup> _doorGroups;
  std::unordered_map<std::int64_t, int> _doorMap;
  std::vector<Vector2D> _visibleDoors;
};

}  // namespace nimbrel::hux
