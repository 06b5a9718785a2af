/*
 * Builds flow graphs over small maps drawn as text and checks which neighbour a tile sends its
 * walker to. A graph covers a whole level or a rectangle of tiles and is then asked tile by tile
 * with GetTileFlow, in one test after a trip through a bit stream. Tiles count from the middle of
 * the map with y upwards. A zero vector means no direction: at the target, outside the graph, or
 * when the target is off the map.
 */
#include "engine/hux/pathfinding/PathfinderFlowGraph.h"

#include <gtest/gtest.h>

#include "support/TileMap.h"

namespace nimbrel::hux {
namespace {

TEST(PathfinderFlowGraph, LeadsAroundWallsToTheTarget) {
  // Four columns give x from -2 to 1 and two rows y from 0 down to -1, so the wall is tile -1,0
  // and the target tile 0,-1.
  const auto tiles = tests::TileMap({".#..",    //
                                     "...."});  // the target is the third one here
  const auto graph =
      PathfinderFlowGraph::CreateFullLevelFlowGraph(tiles, Vector2D(FixedMath::Half, -FixedMath::Half));
  EXPECT_EQ(graph.GetTileFlow(Vector2D::Tiles(-2, 0)), Vector2D::Tiles(0, -1));  // cuts no corner
  EXPECT_EQ(graph.GetTileFlow(Vector2D::Tiles(-2, -1)), Vector2D::Tiles(1, 0));
  EXPECT_EQ(graph.GetTileFlow(Vector2D::Tiles(1, 0)), Vector2D::Tiles(-1, -1));
  EXPECT_EQ(graph.GetTileFlow(Vector2D::Tiles(0, -1)), Vector2D());
  EXPECT_EQ(graph.GetTileFlow(Vector2D::Tiles(2, 0)), Vector2D());
}

TEST(PathfinderFlowGraph, StoresRowsAsRuns) {
  const std::string row(82, '.');
  const auto tiles = tests::TileMap({row, row});
  // The upper corner is left out: x runs from -40 to 1 in the single row y = 0. The 40 tiles left
  // of the target all flow right, but are stored as 31 + 9.
  const auto graph = PathfinderFlowGraph::CreateFlowGraph(tiles, Vector2D::Tiles(0, 0),
                                                          Vector2D::Tiles(-40, 0), Vector2D::Tiles(2, 1));
  HuxBitStream stream;
  graph.Serialize(stream);
  // Runs of 31, 9, 1 for the target, and 1.
  EXPECT_EQ(stream.GetBitIndex(), 7 * 32 + 11 + 2 * 11 + 2 * 6);
  stream.ResetBitIndex();
  const auto read = PathfinderFlowGraph::Deserialize(stream);
  for (int x = -41; x < 3; ++x) {
    EXPECT_EQ(read.GetTileFlow(Vector2D::Tiles(x, 0)),
              Vector2D::Tiles(x >= 2 || x < -40 ? 0 : (x < 0) - (x > 0), 0));
  }
}

TEST(PathfinderFlowGraph, StaysInsideTheMap) {
  const auto tiles = tests::TileMap({"....", "....", "....", "...."});
  // The rectangle is cut to the 4 x 4 map, so a tile at x = -3 has no direction although the
  // corners enclose it.
  const auto graph = PathfinderFlowGraph::CreateFlowGraph(tiles, Vector2D::Tiles(1, 1),
                                                          Vector2D::Tiles(-50, -50), Vector2D::Tiles(50, 50));
  EXPECT_EQ(graph.GetTileFlow(Vector2D::Tiles(-2, -2)), Vector2D::Tiles(1, 1));
  EXPECT_EQ(graph.GetTileFlow(Vector2D::Tiles(-3, -2)), Vector2D());
  const auto unreachable = PathfinderFlowGraph::CreateFullLevelFlowGraph(tiles, Vector2D::Tiles(1000, 1000));
  EXPECT_EQ(unreachable.GetTileFlow(Vector2D()), Vector2D());
}

}  // namespace
}  // namespace nimbrel::hux
