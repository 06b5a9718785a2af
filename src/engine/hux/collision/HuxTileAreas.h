#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "engine/hux/collision/HuxTile.h"
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

// Finds the areas of one tile type in a layer of a map, and knows for each tile which area it belongs to.
// Columns and rows count from the map's lower left tile.
//
// Tiles that touch at a side or a corner belong together. The left and the right edge are joined, one row
// apart: left of a row's first tile lies the last tile of the row below. What an area reaches over an edge
// has coordinates outside the map in it, and is found under them.
class HuxTileAreas {
 public:
  using Coordinates = std::vector<Vector2D>;

  // The tiles of each area, in the order in which a flood from its first tile reaches them. Areas begin at
  // these starts (whole coordinates), one for each that no earlier area holds.
  std::vector<Coordinates> Find(std::span<const VornTileType> layer, int width, VornTileType toMatch,
                                const Coordinates& starts);

  // The number of the area that holds a tile, or -1.
  int At(int column, int row) const {
    if (static_cast<unsigned>(column) >= static_cast<unsigned>(_width)) return BeyondEdge(column, row);
    const std::int64_t index = column + std::int64_t{row} * _width;
    return index >= 0 && index < std::ssize(_areaOfTile) ? _areaOfTile[static_cast<std::size_t>(index)] : -1;
  }

 private:
  std::optional<Coordinates> Flood(std::span<const VornTileType> layer, VornTileType toMatch,
                                   const Vector2D& start, int area, bool joinEdges);
  int BeyondEdge(int column, int row) const;

  int _width = 0;
  std::vector<std::int32_t> _areaOfTile;
  std::unordered_map<std::int64_t, std::int32_t> _areaBeyondEdge;
};

}  // namespace nimbrel::hux
