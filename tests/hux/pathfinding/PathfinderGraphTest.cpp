/*
 * Checks the waypoint graph in its two steps: GetAllWaypointCorners finds the free tiles
 * diagonally off the corners of walls, and CreateNodeGraphFromCorners links those that see each
 * other. Neighbours are indices into the list of corners, so the expected numbers depend on its
 * order, row by row from the bottom.
 */
#include "engine/hux/pathfinding/PathfinderGraph.h"

#include <gtest/gtest.h>

#include "support/TileMap.h"

namespace nimbrel::hux {
namespace {

TEST(PathfinderGraph, LinksTheCornersOfAWall) {
  const auto tiles = tests::TileMap({"......",  //
                                     "......",  //
                                     "..##..",  //
                                     "......",  //
                                     "......",  //
                                     "......"});
  const auto corners = PathfinderGraph::GetAllWaypointCorners(tiles);
  // Positions count from the lower left tile here: the wall covers 2,3 and 3,3, which puts its
  // corners at x 1 and 4, y 2 and 4.
  EXPECT_EQ(corners, (std::vector{Vector2D::Tiles(1, 2), Vector2D::Tiles(4, 2), Vector2D::Tiles(1, 4),
                                  Vector2D::Tiles(4, 4)}));
  const auto graph = PathfinderGraph::CreateNodeGraphFromCorners(tiles, corners);
  // The one diagonally opposite is hidden.
  EXPECT_EQ(graph.AllNodes[0].Neighbours, (std::vector{1, 2}));
}

TEST(PathfinderGraph, LinksWhatOnlyOneCornerSees) {
  const auto tiles = tests::TileMap({"........",  //
                                     "......#.",  //
                                     "........",  //
                                     "..#.....",  //
                                     "........",  //
                                     "........"});
  const auto corners = PathfinderGraph::GetAllWaypointCorners(tiles);
  // The wall at 2,2 gives four corners. Of those around the wall at 6,4 just 5,3 is left, as x = 7
  // and y = 5 are outermost tiles.
  ASSERT_EQ(corners.size(), 5u);
  const auto graph = PathfinderGraph::CreateNodeGraphFromCorners(tiles, corners);
  // From 1,1 to 5,3 the line passes below the wall, and on the way back it runs into it.
  EXPECT_EQ(graph.AllNodes[0].Neighbours, (std::vector{1, 2, 4}));
}

}  // namespace
}  // namespace nimbrel::hux
