#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "engine/hux/collision/HuxTile.h"
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

// An area of connected tiles of one type: a house, a bush, a ramp, a door. Its coordinates count from the
// map's lower left tile (array coordinates), as whole numbers in fixed point, and start with the tile where
// the area was found. An area is known by its address, which lasts as long as the map.
class HuxTileGroup {
 public:
  // `halfMap` is half the size of the map in whole tiles: the array coordinates of the world's origin.
  HuxTileGroup(int index, VornTileType type, std::vector<Vector2D> coordinates, Vector2D halfMap)
      : _index(index), _type(type), _coordinates(std::move(coordinates)), _halfMap(halfMap) {}

  // Its place among the groups that were found with it.
  int GetIndex() const { return _index; }
  bool IsHouse() const { return _type == VornTileType::House; }
  bool IsBush() const { return _type == VornTileType::Bush; }

  int Size() const { return static_cast<int>(_coordinates.size()); }
  const std::vector<Vector2D>& GetAllCoordinates() const { return _coordinates; }
  bool ContainsCoordinate(Fixed x, Fixed y) const;

  // The first tile of the lowest or highest row. Null for a group without tiles.
  const Vector2D* GetLowestYCoordinate() const;
  const Vector2D* GetHighestYCoordinate() const;
  std::optional<Vector2D> GetAverageCoordinate(bool inWorldCoordinate) const;

 protected:
  Vector2D ToWorld(const Vector2D& coordinate) const { return coordinate - _halfMap; }

 private:
  int _index;
  VornTileType _type;
  std::vector<Vector2D> _coordinates;
  Vector2D _halfMap;
};

}  // namespace nimbrel::hux
