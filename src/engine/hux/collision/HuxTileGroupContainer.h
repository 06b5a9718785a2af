#pragma once
#include <utility>
#include <vector>

#include "engine/hux/collision/HuxTileAreas.h"
#include "engine/hux/collision/HuxTileGroup.h"

namespace nimbrel::hux {

// All houses, bushes or ramps of a map, in the order in which they were found, and the one that holds a tile.
template <class Group>
class HuxTileGroupContainer {
 public:
  HuxTileGroupContainer() = default;
  // One group for each area of that type that reaches one of the starts. `halfMap` as in HuxTileGroup.
  HuxTileGroupContainer(std::span<const VornTileType> layer, int width, VornTileType toMatch,
                        const Vector2D& halfMap, const std::vector<Vector2D>& starts)
      : _halfMap(halfMap) {
    for (auto& tiles : _areas.Find(layer, width, toMatch, starts)) {
      _allGroups.emplace_back(GetGroupCount(), toMatch, std::move(tiles), halfMap);
    }
  }

  int GetGroupCount() const { return static_cast<int>(_allGroups.size()); }
  const std::vector<Group>& GetAllGroups() const { return _allGroups; }
  std::vector<Group>& GetAllGroups() { return _allGroups; }

  // Null where none is.
  const Group* GetGroupAtWorld(Fixed worldX, Fixed worldY) const {
    return Get(_areas.At(FixedMath::ToInt(worldX + _halfMap.X), FixedMath::ToInt(worldY + _halfMap.Y)));
  }
  // The group of the first neighbour that has one, in array coordinates.
  const Group* GetNeighbourGroup(int x, int y) const {
    int area = -1;
    for (const TileOffset& offset : NeighboursByRow) {
      if (area < 0) area = _areas.At(x + offset.X, y + offset.Y);
    }
    return Get(area);
  }

 private:
  const Group* Get(int area) const {
    return area < 0 ? nullptr : &_allGroups[static_cast<std::size_t>(area)];
  }

  Vector2D _halfMap;
  HuxTileAreas _areas;
  std::vector<Group> _allGroups;
};

}  // namespace nimbrel::hux
