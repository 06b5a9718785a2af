/*
 * Splits the tiles of one type in a map layer into connected areas by flooding from the given
 * starts. Find makes one pass with the left and right edges joined, and a second with them apart
 * if a flood ran too far. Flood marks tiles inside the map in _areaOfTile and coordinates outside
 * it in _areaBeyondEdge; At reads both, already during Find, to skip starts that an earlier area
 * holds.
 */
#include "engine/hux/collision/HuxTileAreas.h"

#include <utility>

namespace nimbrel::hux {

std::vector<HuxTileAreas::Coordinates> HuxTileAreas::Find(std::span<const VornTileType> layer, int width,
                                                          VornTileType toMatch, const Coordinates& starts) {
  _width = width;
  const auto find = [&](bool joinEdges) -> std::optional<std::vector<Coordinates>> {
    // Both tables start afresh, since a pass given up halfway leaves its marks behind.
    _areaOfTile.assign(layer.size(), -1);
    _areaBeyondEdge.clear();
    std::vector<Coordinates> areas;
    for (const Vector2D& start : starts) {
      if (At(FixedMath::ToInt(start.X), FixedMath::ToInt(start.Y)) >= 0) continue;
      auto area = Flood(layer, toMatch, start, static_cast<int>(areas.size()), joinEdges);
      if (!area) return std::nullopt;
      areas.push_back(std::move(*area));
    }
    return areas;
  };
  // Through joined edges, an area that runs right round the map never ends: each round leads a row further.
  // On a map with such an area the edges stay apart.
  auto areas = find(true);
  // With the edges apart no column leaves the map, so the second pass has a result every time.
  return areas ? std::move(*areas) : *find(false);
}

// Nothing when the area leaves the map by more than its width.
std::optional<HuxTileAreas::Coordinates> HuxTileAreas::Flood(std::span<const VornTileType> layer,
                                                             VornTileType toMatch, const Vector2D& start,
                                                             int area, bool joinEdges) {
  Coordinates tiles;
  const auto add = [&](int column, int row) {
    // A column outside the map runs into the next row: at width 10, column -1 of row 3 gives 29,
    // which is column 9 of row 2.
    const std::int64_t index = column + std::int64_t{row} * _width;
    if (index < 0 || index >= std::ssize(layer)) return;
    if (layer[static_cast<std::size_t>(index)] != toMatch) return;
    // Beyond the edge only the outside coordinates are marked. The tile that they stand for stays
    // open to a later area.
    if (column >= 0 && column < _width) {
      std::int32_t& known = _areaOfTile[static_cast<std::size_t>(index)];
      if (known >= 0) return;
      known = area;
    } else if (!joinEdges || !_areaBeyondEdge.emplace(CoordinateToSingle(column, row), area).second) {
      return;
    }
    tiles.push_back(Vector2D::Tiles(column, row));
  };
  add(FixedMath::ToInt(start.X), FixedMath::ToInt(start.Y));
  // The list is its own queue. As add() may reallocate it, the walk goes by index.
  for (std::size_t next = 0; next < tiles.size(); ++next) {
    const int column = FixedMath::ToInt(tiles[next].X), row = FixedMath::ToInt(tiles[next].Y);
    if (column < -_width || column >= 2 * _width) return std::nullopt;
    for (const TileOffset& offset : NeighboursByRow) add(column + offset.X, row + offset.Y);
  }
  return tiles;
}

int HuxTileAreas::BeyondEdge(int column, int row) const {
  if (_areaBeyondEdge.empty()) return -1;
  const auto found = _areaBeyondEdge.find(CoordinateToSingle(column, row));
  return found == _areaBeyondEdge.end() ? -1 : found->second;
}

}  // namespace nimbrel::hux
