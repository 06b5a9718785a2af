#pragma once
#include "engine/hux/collision/HuxTileContainer.h"

namespace nimbrel::hux {

class ElevatedContainer;

// An area above a cliff ramp. Its elevation counts the ramps that lead up to it, -1 until it is known.
class HuxElevatedTileGroup : public HuxTileGroup {
 public:
  using HuxTileGroup::HuxTileGroup;

  bool HasSetElevation() const { return _elevation >= 0; }
  int GetElevation() const { return _elevation; }
  void SetElevation(int elevation) { _elevation = elevation; }
  // Whether another one of these areas lies right below its lowest tile.
  bool BelowRampIsElevated(const ElevatedContainer& all) const;

 private:
  int _elevation = -1;
};

// The areas above the ramps of a map, with their elevations. No match needs them so far.
class ElevatedContainer : public HuxTileGroupContainer<HuxElevatedTileGroup> {
 public:
  ElevatedContainer(VornTileType toMatch, const HuxTileContainer& map,
                    const HuxTileGroupContainer<HuxTileGroup>& rampGroup);

  bool AllRampsHaveElevation() const;

 private:
  void SetElevation(const HuxTileGroup& ramp, const Vector2D& halfMap, int mostLevels);
};

}  // namespace nimbrel::hux
