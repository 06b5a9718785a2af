#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/hux/collision/HuxTileContainer.h"
#include "engine/hux/collision/HuxTilePoints.h"
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

// A path that somebody waits for, on its way between the match and the thread that searches.
struct PathfinderRequest {
  int PathfinderId = 0;
  Vector2D Start;
  Vector2D End;
  std::optional<std::vector<Vector2D>> PathCalculated;  // none until solved, and when there is no path
  float TimeSpentCalculating = 0;                       // seconds, measured only with DebugPrint
  bool DebugPrint = false;
};

// Finds walking paths over the tiles of one level, by A* with eight neighbours. Solid tiles block; bushes,
// houses and water cost more, and so does every tile next to a dangerous one.
//
// A path finder never changes once it is made, so any number of threads may search at once.
class Pathfinder {
 public:
  // The level's map must outlive the path finder. `resolutionScale` turns world into node coordinates: 1.0.
  Pathfinder(const HuxTileContainer& container, Fixed resolutionScale);

  // The tiles from start to end, both included, each as its lower left corner. None when both points lie on
  // one tile, when no free tile is near one of them, or when the search gives up.
  //
  // `blocked` and `penalties` are what the match adds to the level; nobody may change them meanwhile.
  // `id` names the search in log lines. Apart from the path itself, only the first searches of a thread
  // allocate.
  std::optional<std::vector<Vector2D>> FindPath(Vector2D startPosition, Vector2D endPosition,
                                                const HuxTilePoints<bool>& blocked,
                                                const HuxTilePoints<Fixed>& penalties, int id) const;

  // The extra cost of the tiles around dangerous ones. A match starts its penalty points from a copy.
  const HuxTilePoints<Fixed>& GetStaticPenaltyTree() const { return _staticPenaltyTree; }

  // Whether the level itself blocks a tile. Nothing outside it does. On a level of odd height the answer is
  // that of a tile half a row away, so levels should be even.
  bool CollideWithStaticBedrock(int x, int y) const;

 private:
  class Search;

  bool ValidNode(int x, int y, const HuxTilePoints<bool>& blocked) const {
    return !blocked.Get(x, y) && !CollideWithStaticBedrock(x, y);
  }
  Vector2D FindValidClosePoint(Vector2D pos, const HuxTilePoints<bool>& blocked) const;
  int ConvertFromWorldToNodeSpace(Fixed value) const {
    return FixedMath::ToInt(FixedMath::Mul(_resolutionScale, value));
  }
  void PadPositionWithPenalty(int x, int y, Fixed penalty);

  const HuxTileContainer* _container;
  Fixed _resolutionScale;
  int _bedrockWidth;
  int _bedrockHeight;
  Vector2D _halfWorldSize;  // exact halves: 2.5 for a width of 5
  std::vector<std::uint8_t> _collisionMap;
  HuxTilePoints<Fixed> _staticPenaltyTree;
};

}  // namespace nimbrel::hux
