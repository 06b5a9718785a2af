/*
 * Turns a tile map into a graph of waypoints. GetAllWaypointCorners picks the free tiles that
 * touch an obstacle only diagonally, and CreateNodeGraphFromCorners links those with a clear line
 * between them. Positions stay in array coordinates, and a corner's place in the list is also its
 * index in AllNodes.
 */
#include "engine/hux/pathfinding/PathfinderGraph.h"

#include "engine/hux/collision/HuxTileCollider.h"

namespace nimbrel::hux {

std::vector<Vector2D> PathfinderGraph::GetAllWaypointCorners(const HuxTileContainer& tiles) {
  std::vector<Vector2D> corners;
  // The outer ring is left out, because the test looks at all eight neighbours.
  for (int y = 1; y < tiles.Height - 1; ++y) {
    for (int x = 1; x < tiles.Width - 1; ++x) {
      const auto isFree = [&](int dx, int dy) {
        return tiles.TileCollisionData[x + dx + (y + dy) * tiles.Width] == HuxTileCollision::None;
      };
      const bool freeCross = isFree(0, 0) && isFree(1, 0) && isFree(-1, 0) && isFree(0, 1) && isFree(0, -1);
      const bool freeDiagonals = isFree(1, 1) && isFree(1, -1) && isFree(-1, -1) && isFree(-1, 1);
      // One solid tile in the open yields four corners, those diagonal to it. A tile right beside
      // a wall is none.
      if (freeCross && !freeDiagonals) corners.push_back(Vector2D::Tiles(x, y));
    }
  }
  return corners;
}

PathfinderGraph PathfinderGraph::CreateNodeGraphFromCorners(const HuxTileContainer& tiles,
                                                            const std::vector<Vector2D>& corners) {
  constexpr Fixed FarthestSquared = FixedMath::Create(100);
  const Vector2D middle = Vector2D::Tiles(tiles.HalfWidth, tiles.HalfHeight);
  const auto sees = [&](const Vector2D& from, const Vector2D& to) {
    // The line test takes tiles counted from the middle of the map.
    const Vector2D a = from - middle, b = to - middle;
    return HuxTileCollider::GetCollisionTilesAlongBresenhamLine(FixedMath::ToInt(a.X), FixedMath::ToInt(a.Y),
                                                                FixedMath::ToInt(b.X), FixedMath::ToInt(b.Y),
                                                                tiles) == 0;
  };
  PathfinderGraph graph;
  for (const Vector2D& corner : corners) graph.AllNodes.push_back({corner, {}});
  const int count = static_cast<int>(corners.size());
  for (int i = 0; i < count; ++i) {
    for (int j = 0; j < i; ++j) {
      // Exactly ten tiles still count: 6 across and 8 up give 100.
      if (corners[i].SqrDistance(corners[j]) > FarthestSquared) continue;
      // The way back may lead over other tiles. One free way is enough.
      if (!sees(corners[i], corners[j]) && !sees(corners[j], corners[i])) continue;
      // Each pair comes up once, so both sides are entered here.
      graph.AllNodes[i].Neighbours.push_back(j);
      graph.AllNodes[j].Neighbours.push_back(i);
    }
  }
  return graph;
}

}  // namespace nimbrel::hux
