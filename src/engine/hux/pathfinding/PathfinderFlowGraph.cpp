/*
 * Searches outwards from a target over the free tiles of a box and keeps, for each tile reached,
 * the step that leads back towards it. Steps are packed into five bits and stored row by row as
 * runs of equal ones, the form that GetTileFlow walks and Serialize writes. World positions are
 * centred on the map, while the search uses array indexes from 0, so the box is converted on the
 * way in and back again at the end.
 */
#include "engine/hux/pathfinding/PathfinderFlowGraph.h"

#include <algorithm>
#include <deque>
#include <limits>

#include "engine/hux/pathfinding/PathfinderMinHeap.h"

namespace nimbrel::hux {
namespace {

// Serialize writes a length in five bits, and 31 is the most they hold.
constexpr int LongestRun = 31;

// A step in 5 bits: whether there is one, then for x and for y whether it moves and whether upwards.
constexpr std::uint8_t EncodeStep(int dx, int dy) {
  // A step of -1 in x and 1 in y gives 1 + 2 + 8 + 16 = 27. DecodeStep gets that shifted by 1 for
  // x (13, so -1.0) and by 3 for y (3, so 1.0).
  return static_cast<std::uint8_t>(1 | (dx != 0) << 1 | (dx > 0) << 2 | (dy != 0) << 3 | (dy > 0) << 4);
}
constexpr Fixed DecodeStep(int bits) {
  if ((bits & 1) == 0) return 0;
  return (bits & 2) != 0 ? FixedMath::One : -FixedMath::One;
}

// Whole tiles only: a target inside a tile loses its fraction on the way through a stream.
void WriteTile(HuxBitStream& stream, const Vector2D& tile) {
  stream.WriteInt32(FixedMath::ToInt(tile.X));
  stream.WriteInt32(FixedMath::ToInt(tile.Y));
}
Vector2D ReadTile(HuxBitStream& stream) {
  // Two statements, because the order in which function arguments are evaluated is not fixed.
  const int x = stream.ReadInt32();
  const int y = stream.ReadInt32();
  return Vector2D::Tiles(x, y);
}

}  // namespace

PathfinderFlowGraph PathfinderFlowGraph::CreateFullLevelFlowGraph(const HuxTileContainer& tiles,
                                                                  const Vector2D& target) {
  return CreateFlowGraph(tiles, target, Vector2D::Tiles(-tiles.HalfWidth, -tiles.HalfHeight),
                         Vector2D::Tiles(tiles.HalfWidth, tiles.HalfHeight));
}

PathfinderFlowGraph PathfinderFlowGraph::CreateFlowGraph(const HuxTileContainer& tiles,
                                                         const Vector2D& target, const Vector2D& min,
                                                         const Vector2D& max) {
  const auto column = [&](Fixed x) { return tiles.ShiftToUnsignedX(FixedMath::ToInt(x)); };
  const auto row = [&](Fixed y) { return tiles.ShiftToUnsignedY(FixedMath::ToInt(y)); };
  // The upper ends are clamped from the lower ones, so a box that is turned round or off the map
  // becomes empty.
  const int minX = std::clamp(column(min.X), 0, tiles.Width),
            maxX = std::clamp(column(max.X), minX, tiles.Width);
  const int minY = std::clamp(row(min.Y), 0, tiles.Height), maxY = std::clamp(row(max.Y), minY, tiles.Height);

  // Dijkstra's search, from the target outwards.
  constexpr Fixed Unknown = std::numeric_limits<Fixed>::max();
  std::vector<Fixed> costs(tiles.TileCollisionData.size(), Unknown);
  std::vector<std::uint8_t> steps(costs.size());
  const auto isSolid = [&](int x, int y) {
    return tiles.TileCollisionData[x + y * tiles.Width] != HuxTileCollision::None;
  };
  std::deque<PathfinderNode> nodes;
  PathfinderMinHeap frontier;
  // A cheaper way to a waiting tile adds a second node instead of changing the first. The deque
  // leaves its nodes in place as it grows, which the heap's pointers depend on.
  const auto reach = [&](int x, int y, Fixed cost) {
    costs[x + y * tiles.Width] = cost;
    PathfinderNode& node = nodes.emplace_back();
    node.X = x;
    node.Y = y;
    node.F = cost;
    frontier.Add(&node);
  };
  const int targetX = column(target.X), targetY = row(target.Y);
  // A target off the map leaves the frontier empty and every step 0.
  if (targetX >= 0 && targetX < tiles.Width && targetY >= 0 && targetY < tiles.Height) {
    reach(targetX, targetY, 0);
  }
  while (frontier.Count() > 0) {
    const PathfinderNode& from = *frontier.Pop();
    for (const auto& [dx, dy] : NeighboursClockwise) {
      const int x = from.X + dx, y = from.Y + dy;
      if (x < minX || x >= maxX || y < minY || y >= maxY || isSolid(x, y)) continue;
      const bool diagonal = dx != 0 && dy != 0;
      // No cutting of corners: both tiles beside a diagonal step must be free.
      if (diagonal && (isSolid(x, from.Y) || isSolid(from.X, y))) continue;
      // The price is that of the tile a walker would leave. At scale 1.0 a diagonal costs
      // 1.4140625, two straight steps 2.0.
      const Fixed scale = tiles.GetPathfinderHeuristicScale(x - tiles.HalfWidth, y - tiles.HalfHeight);
      // Read from `costs` and not from the node, so the outdated node of an improved tile finds
      // nothing cheaper when its turn comes.
      const Fixed cost = costs[from.X + from.Y * tiles.Width] +
                         (diagonal ? FixedMath::Mul(PathfinderNode::SqrtTwo, scale) : scale);
      if (cost >= costs[x + y * tiles.Width]) continue;
      // Turned round, since the search runs from the target to the walker: a tile found at dx = 1
      // stores a step of -1 in x, which is 3.
      steps[x + y * tiles.Width] = EncodeStep(-dx, -dy);
      reach(x, y, cost);
    }
  }

  PathfinderFlowGraph graph;
  graph._target = target;
  graph._min = Vector2D::Tiles(minX - tiles.HalfWidth, minY - tiles.HalfHeight);
  graph._max = Vector2D::Tiles(maxX - tiles.HalfWidth, maxY - tiles.HalfHeight);
  for (int y = minY; y < maxY; ++y) {
    std::vector<Run>& runs = graph._rows.emplace_back();
    for (int x = minX; x < maxX; ++x) {
      const std::uint8_t step = steps[x + y * tiles.Width];
      // Forty equal tiles make one run of 31 and one of 9.
      if (runs.empty() || runs.back().Direction != step || runs.back().Length == LongestRun) {
        runs.push_back({step, 0});
      }
      ++runs.back().Length;
    }
  }
  return graph;
}

Vector2D PathfinderFlowGraph::GetTileFlow(const Vector2D& position) const {
  if (position.X < _min.X || position.X >= _max.X || position.Y < _min.Y || position.Y >= _max.Y) return {};
  const auto row = static_cast<std::size_t>(FixedMath::ToInt(position.Y - _min.Y));
  // A graph read from a stream may have fewer rows than its box spans.
  if (row >= _rows.size()) return {};
  int column = FixedMath::ToInt(position.X - _min.X);
  for (const Run& run : _rows[row]) {
    // With runs of 3 and 4, column 5 becomes 2, then -2, so the second run holds it.
    column -= run.Length;
    if (column < 0) return {DecodeStep(run.Direction >> 1), DecodeStep(run.Direction >> 3)};
  }
  return {};
}

void PathfinderFlowGraph::Serialize(HuxBitStream& stream) const {
  WriteTile(stream, _target);
  WriteTile(stream, _min);
  WriteTile(stream, _max);
  stream.WriteInt32(static_cast<int>(_rows.size()));
  for (const std::vector<Run>& runs : _rows) {
    // Eleven bits count up to 2047 runs. A run of one tile then takes 6 bits, a longer one 11.
    stream.WriteIntFixedBits(static_cast<int>(runs.size()), 11, false);
    for (const Run& run : runs) {
      for (int bit = 0; bit < 5; ++bit) stream.WriteBit(HuxBitStream::GetBit(run.Direction, bit));
      stream.WriteBit(run.Length != 1);
      if (run.Length != 1) stream.WriteIntFixedBits(run.Length, 5, false);
    }
  }
}

PathfinderFlowGraph PathfinderFlowGraph::Deserialize(HuxBitStream& stream) {
  PathfinderFlowGraph graph;
  graph._target = ReadTile(stream);
  graph._min = ReadTile(stream);
  graph._max = ReadTile(stream);
  // Counts are believed only as far as the bits for them are there.
  for (int rows = stream.ReadInt32(); rows > 0; --rows) {
    std::vector<Run>& runs = graph._rows.emplace_back();
    for (int count = stream.ReadIntFixedBits(11, false); count > 0; --count) {
      int direction = 0;
      for (int bit = 0; bit < 5; ++bit) direction |= stream.ReadBit() << bit;
      const int length = stream.ReadBit() ? stream.ReadIntFixedBits(5, false) : 1;
      runs.push_back({static_cast<std::uint8_t>(direction), static_cast<std::uint8_t>(length)});
    }
  }
  return graph;
}

}  // namespace nimbrel::hux
