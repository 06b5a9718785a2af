#pragma once
#include <vector>

#include "engine/hux/collision/HuxTileContainer.h"
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

struct PathfinderGraphNode {
  Vector2D Position;  // in array coordinates of the map
  std::vector<int> Neighbours;
};

// The corners that a walker goes round, linked where one sees the other within ten tiles. No match uses it.
struct PathfinderGraph {
  std::vector<PathfinderGraphNode> AllNodes;

  static std::vector<Vector2D> GetAllWaypointCorners(const HuxTileContainer& tiles);
  static PathfinderGraph CreateNodeGraphFromCorners(const HuxTileContainer& tiles,
                                                    const std::vector<Vector2D>& corners);
};

}  // namespace nimbrel::hux
