#pragma once
#include <cstdint>
#include <vector>

#include "engine/hux/collision/HuxTileContainer.h"
#include "engine/hux/math/Vector2D.h"
#include "engine/hux/util/HuxBitStream.h"

namespace nimbrel::hux {

// For each tile of a box, the step towards one fixed target: found once, then looked up by anybody who wants
// to go there. No match uses it.
class PathfinderFlowGraph {
 public:
  static PathfinderFlowGraph CreateFullLevelFlowGraph(const HuxTileContainer& tiles, const Vector2D& target);
  // `min` is included, `max` isn't. What lies outside the map is cut off.
  static PathfinderFlowGraph CreateFlowGraph(const HuxTileContainer& tiles, const Vector2D& target,
                                             const Vector2D& min, const Vector2D& max);

  const Vector2D& GetTarget() const { return _target; }
  // The step, with -1.0, 0 or 1.0 in each coordinate. None from the target itself, from where no way leads
  // to it, and outside the box.
  Vector2D GetTileFlow(const Vector2D& position) const;

  void Serialize(HuxBitStream& stream) const;
  static PathfinderFlowGraph Deserialize(HuxBitStream& stream);

 private:
  // Neighbouring tiles of a row with the same step; 31 at most.
  struct Run {
    std::uint8_t Direction;
    std::uint8_t Length;
  };

  Vector2D _target, _min, _max;
  std::vector<std::vector<Run>> _rows;  // the lowest first
};

}  // namespace nimbrel::hux
