/*
 * Finds paths over a tile map with A*. The constructor turns the container's tiles into a wall
 * mask and into penalties around dangerous tiles. FindPath maps both positions to tiles, tries to
 * move an unusable one to a free point nearby, and hands over to the thread's own Search. That
 * keeps its nodes in blocks, looks them up by tile through a grid of cells and takes the open ones
 * from a heap. The answer runs from start to target, or is nullopt when no way is found or the
 * search gives up.
 */
#include "engine/hux/pathfinding/Pathfinder.h"

#include <algorithm>
#include <memory>

#include "engine/hux/pathfinding/PathfinderMinHeap.h"
#include "engine/hux/util/Console.h"

namespace nimbrel::hux {
// One run of A*. A thread keeps its nodes and its heap from run to run.
class Pathfinder::Search {
 public:
  // Start and target must be valid already, since the loop tests only the tiles it steps to. Both
  // ends are in the result, so equal ones give a single point.
  std::optional<std::vector<Vector2D>> Run(const Pathfinder& level, TileOffset start, TileOffset target,
                                           const HuxTilePoints<bool>& blocked,
                                           const HuxTilePoints<Fixed>& penalties, int id) {
    constexpr std::size_t MaxOpenNodes = 3000;
    constexpr int MaxIterations = 1000000;
    constexpr int IterationsOfAnEasySearch = 2000;
    Reset();
    _heap.Add(AddNode(start, target, nullptr, 0));
    for (int iterations = 1; _heap.Count() > 0; iterations++) {
      PathfinderNode& from = *_heap.Pop();
      from.Closed = true;
      if (from.X == target.X && from.Y == target.Y) return PathTo(from);
      for (const TileOffset& step : NeighboursClockwise) {
        const TileOffset to{from.X + step.X, from.Y + step.Y};
        PathfinderNode* known = Find(to);
        // A known tile was valid when it was added, so only its Closed flag counts. Closed nodes
        // are never opened again.
        if (known ? known->Closed : !level.ValidNode(to.X, to.Y, blocked)) continue;
        if (IsBetweenWalls(level, from, to)) continue;
        const bool diagonal = step.X != 0 && step.Y != 0;
        const Fixed scale = level._container->GetPathfinderHeuristicScale(to.X, to.Y);
        // A step pays the scale and penalty of the tile it enters, not of the one it leaves.
        const Fixed cost = from.G + (diagonal ? FixedMath::Mul(PathfinderNode::SqrtTwo, scale) : scale) +
                           penalties.Get(to.X, to.Y);
        if (!known) {
          _heap.Add(AddNode(to, target, &from, cost));
        } else {
          const bool increased = cost > known->G;
          if (cost < known->G) {
            // F moves by the same amount as G, which keeps the estimate inside it: G 5.0 and F 9.0
            // become 4.0 and 8.0 at a cost of 4.0.
            known->F += cost - known->G;
            known->G = cost;
            known->Parent = &from;
          }
          _heap.OnChangedNodeValue(*known, increased);
        }
      }
      if (_heap.Count() > MaxOpenNodes || iterations > MaxIterations) {
        Console::Line("Inifine loop? {0} open heap size, {1} iterations {2} id", _heap.Count(), iterations,
                      id);
        return std::nullopt;
      }
      // Equality runs this check once per search, so one that ends sooner never pays for it.
      if (iterations == IterationsOfAnEasySearch && IsShutIn(level, target, blocked)) return std::nullopt;
    }
    return std::nullopt;
  }

 private:
  // A diagonal step needs one of its two sides free of walls. What the match has put there is no wall.
  static bool IsBetweenWalls(const Pathfinder& level, const PathfinderNode& from, TileOffset to) {
    // From (0,0) to (1,1) is refused only if (0,1) and (1,0) are both walls. Swapping the two ends
    // gives the same answer, which IsShutIn relies on.
    return from.X != to.X && from.Y != to.Y && level.CollideWithStaticBedrock(from.X, to.Y) &&
           level.CollideWithStaticBedrock(to.X, from.Y);
  }

  // Whether a small area around the target has no way out to what the search has reached. Without this, a
  // bot that wants a crate behind a wall has the whole level searched, and the plane around it.
  bool IsShutIn(const Pathfinder& level, TileOffset target, const HuxTilePoints<bool>& blocked) {
    constexpr std::size_t MaxTiles = 1000;
    constexpr Fixed Inside = -1;  // in place of a cost
    // Nodes from this index on belong to the fill around the target, and double as its queue.
    const std::size_t reached = _count;
    // A target that the search has already added is plainly within reach.
    bool shutIn = !Find(target);
    if (shutIn) AddNode(target, target, nullptr, Inside);
    for (std::size_t i = reached; i < _count && shutIn; i++) {
      const PathfinderNode& from = At(i);
      for (const TileOffset& step : NeighboursClockwise) {
        const TileOffset to{from.X + step.X, from.Y + step.Y};
        if (!level.ValidNode(to.X, to.Y, blocked) || IsBetweenWalls(level, from, to)) continue;
        const PathfinderNode* known = Find(to);
        if (!known) AddNode(to, target, nullptr, Inside);
        // A node without the mark comes from the search itself, so the two areas touch.
        if (known && known->G != Inside) shutIn = false;
      }
      // An area this large counts as open, which bounds the work.
      if (_count - reached > MaxTiles) shutIn = false;
    }
    // Takes the marked nodes out again, so that the search can go on as before. Newest first,
    // because each was put at the head of its cell's chain.
    while (_count > reached) {
      const PathfinderNode& last = At(--_count);
      Cell(last.X, last.Y) = last.NextInCell;
    }
    return shutIn;
  }

  // Nodes are found through a square of cells that repeats over the plane, so that a search may go anywhere.
  // On levels up to its size a cell has one node.
  static constexpr int GridSize = 512;
  static constexpr std::size_t BlockSize = 4096;

  PathfinderNode*& Cell(int x, int y) {
    // Works below zero too: x = -1 and x = 511 both give column 511, and share a chain if their
    // rows match as well.
    constexpr unsigned Mask = GridSize - 1;
    return _grid[(static_cast<unsigned>(y) & Mask) * GridSize + (static_cast<unsigned>(x) & Mask)];
  }

  PathfinderNode* Find(TileOffset at) {
    PathfinderNode* node = Cell(at.X, at.Y);
    while (node && (node->X != at.X || node->Y != at.Y)) node = node->NextInCell;
    return node;
  }

  PathfinderNode* AddNode(TileOffset at, TileOffset target, PathfinderNode* parent, Fixed cost) {
    // Blocks stay from earlier runs, so a new one is made only when the existing ones are full.
    // The slot may hold an old node, hence the fields are all set below.
    if (_count == _blocks.size() * BlockSize)
      _blocks.push_back(std::make_unique<PathfinderNode[]>(BlockSize));
    PathfinderNode& node = At(_count++);
    PathfinderNode*& cell = Cell(at.X, at.Y);
    node.X = at.X;
    node.Y = at.Y;
    node.G = cost;
    node.F = cost + PathfinderNode::HeuristicInDirectLine(at.X, at.Y, target.X, target.Y);
    node.Parent = parent;
    node.Closed = false;
    node.NextInCell = cell;
    return cell = &node;
  }

  PathfinderNode& At(std::size_t index) { return _blocks[index / BlockSize][index % BlockSize]; }

  void Reset() {
    // Clears just the cells that were used, not the whole grid, and needs the old count for that.
    // Running at the start of a search spares each early return a cleanup.
    for (std::size_t i = 0; i < _count; i++) Cell(At(i).X, At(i).Y) = nullptr;
    _count = 0;
    _heap.Clear();
  }

  // Parents lead backwards, so the first walk counts the nodes and the second fills the path from
  // its end.
  static std::vector<Vector2D> PathTo(const PathfinderNode& target) {
    std::size_t length = 0;
    for (const PathfinderNode* node = &target; node; node = node->Parent) length++;
    std::vector<Vector2D> path(length);
    for (const PathfinderNode* node = &target; node; node = node->Parent) {
      path[--length] = Vector2D::Tiles(node->X, node->Y);
    }
    return path;
  }

  std::vector<PathfinderNode*> _grid = std::vector<PathfinderNode*>(GridSize * GridSize);
  // Nodes never move when this vector grows. Cells, parents and the heap hold plain pointers to
  // them.
  std::vector<std::unique_ptr<PathfinderNode[]>> _blocks;
  std::size_t _count = 0;
  PathfinderMinHeap _heap;
};

// Keeps a pointer to the container and reads it during searches, so the container must outlive
// this object. The later initialisers use the width and height members, which must therefore stay
// declared before them.
Pathfinder::Pathfinder(const HuxTileContainer& container, Fixed resolutionScale)
    : _container(&container),
      _resolutionScale(resolutionScale),
      _bedrockWidth(container.Width),
      _bedrockHeight(container.Height),
      _halfWorldSize(_bedrockWidth * FixedMath::Half, _bedrockHeight * FixedMath::Half),
      _collisionMap(container.TileCollisionData.size()),
      _staticPenaltyTree(_bedrockWidth, _bedrockHeight) {
  Console::Line(" Pathfinding Static mesh resolution {0}", FixedMath::ToFloat(resolutionScale));
  Console::Line(" Pathfinding Created static collision mask {0},{1} from {2},{3}", _bedrockWidth,
                _bedrockHeight, static_cast<float>(container.Width), static_cast<float>(container.Height));
  for (int row = 0; row < _bedrockHeight; row++) {
    for (int column = 0; column < _bedrockWidth; column++) {
      // Unchecked: both tile arrays need at least width times height entries, row by row.
      const int index = column + row * _bedrockWidth;
      _collisionMap[index] = container.TileCollisionData[index] == HuxTileCollision::Fill;
      const VornTileType type = container.TileTypeData[index];
      if (type == VornTileType::Dangerous || type == VornTileType::Dangerous2X) {
        PadPositionWithPenalty(column - _bedrockWidth / 2, row - _bedrockHeight / 2, 5 * FixedMath::One);
      }
    }
  }
}

// Adds to what is there, so a tile next to two dangerous ones is charged 5.0 twice. At the map's
// edge this also touches positions just outside.
void Pathfinder::PadPositionWithPenalty(int x, int y, Fixed penalty) {
  for (const TileOffset& step : NeighboursClockwise) {
    const int toX = x + step.X, toY = y + step.Y;
    _staticPenaltyTree.Set(toX, toY, _staticPenaltyTree.Get(toX, toY) + penalty);
  }
}

bool Pathfinder::CollideWithStaticBedrock(int x, int y) const {
  const Fixed column = FixedMath::Create(x) + _halfWorldSize.X;
  const Fixed row = FixedMath::Create(y) + _halfWorldSize.Y;
  // Outside the map there are no walls. Without this test, a column past the right edge would read
  // the next row.
  if (column < 0 || row < 0 || column >= 2 * _halfWorldSize.X || row >= 2 * _halfWorldSize.Y) return false;
  // On a map of 60 by 60, tile (-30, -29) is column 0 of row 1, so index 60.
  const auto index = static_cast<std::size_t>((column + row * _bedrockWidth) >> FixedMath::ShiftAmount);
  return index < _collisionMap.size() && _collisionMap[index];
}

Vector2D Pathfinder::FindValidClosePoint(Vector2D pos, const HuxTilePoints<bool>& blocked) const {
  constexpr Fixed ThirdOfATile = 21845;
  // Ring 0 is the point itself; later rings try just the four corners of a square, up to nearly 3
  // tiles away on each axis.
  for (int ring = 0; ring < 10; ring++) {
    for (int dy : {-ring, ring}) {
      for (int dx : {-ring, ring}) {
        const Vector2D point{pos.X + dx * ThirdOfATile, pos.Y + dy * ThirdOfATile};
        // The point is tested as if drawn back into the level, but given as it is.
        const Fixed x = FixedMath::Clamp(point.X, -_halfWorldSize.X, _halfWorldSize.X);
        const Fixed y = std::max(point.Y, -_halfWorldSize.Y);
        if (ValidNode(ConvertFromWorldToNodeSpace(x), ConvertFromWorldToNodeSpace(y), blocked)) return point;
      }
    }
  }
  // Nothing was free, so the caller must test the result again.
  return pos;
}

std::optional<std::vector<Vector2D>> Pathfinder::FindPath(Vector2D startPosition, Vector2D endPosition,
                                                          const HuxTilePoints<bool>& blocked,
                                                          const HuxTilePoints<Fixed>& penalties,
                                                          int id) const {
  auto nodeAt = [this](Vector2D position) {
    return TileOffset{ConvertFromWorldToNodeSpace(position.X), ConvertFromWorldToNodeSpace(position.Y)};
  };
  TileOffset start = nodeAt(startPosition), target = nodeAt(endPosition);
  // Being there already gives nullopt, just like having no path. Ends that meet only after being
  // moved give a path of one point instead.
  if (start.X == target.X && start.Y == target.Y) return std::nullopt;
  if (!ValidNode(start.X, start.Y, blocked)) start = nodeAt(FindValidClosePoint(startPosition, blocked));
  if (!ValidNode(target.X, target.Y, blocked)) target = nodeAt(FindValidClosePoint(endPosition, blocked));
  if (!ValidNode(start.X, start.Y, blocked) || !ValidNode(target.X, target.Y, blocked)) return std::nullopt;

  // Shared by the pathfinders of a thread, hence the level is passed to Run. Its grid and blocks
  // are allocated once and reused.
  thread_local Search search;
  return search.Run(*this, start, target, blocked, penalties, id);
}

}  // namespace nimbrel::hux
