/*
 * Answers questions about one area of tiles by walking its whole coordinate list on each call,
 * with nothing cached.
 */
#include "engine/hux/collision/HuxTileGroup.h"

#include <algorithm>

namespace nimbrel::hux {
namespace {

constexpr auto IsLower = [](const Vector2D& a, const Vector2D& b) { return a.Y < b.Y; };
constexpr auto IsHigher = [](const Vector2D& a, const Vector2D& b) { return a.Y > b.Y; };

}  // namespace

// Compares exactly, in array coordinates: a world position has to be shifted by half the map and
// rounded down first, or it matches no tile.
bool HuxTileGroup::ContainsCoordinate(Fixed x, Fixed y) const {
  return std::find(_coordinates.begin(), _coordinates.end(), Vector2D(x, y)) != _coordinates.end();
}

const Vector2D* HuxTileGroup::GetLowestYCoordinate() const {
  return _coordinates.empty() ? nullptr
                              : &*std::min_element(_coordinates.begin(), _coordinates.end(), IsLower);
}

// With the order reversed, the smallest element is the highest row; on a tie the first in the list
// wins.
const Vector2D* HuxTileGroup::GetHighestYCoordinate() const {
  return _coordinates.empty() ? nullptr
                              : &*std::min_element(_coordinates.begin(), _coordinates.end(), IsHigher);
}

// Averages the tiles' lower left corners, so 2,3 and 4,3 give 3,3. For a bent area the result may
// lie on a tile outside it.
std::optional<Vector2D> HuxTileGroup::GetAverageCoordinate(bool inWorldCoordinate) const {
  if (_coordinates.empty()) return std::nullopt;
  Vector2D sum;
  for (const Vector2D& coordinate : _coordinates) sum.Add(coordinate);
  const Vector2D average = sum / Size();
  return inWorldCoordinate ? ToWorld(average) : average;
}

}  // namespace nimbrel::hux
