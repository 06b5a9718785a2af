#pragma once
#include <optional>

#include "engine/vexmoorcore/entity/EntityOf.h"
#include "engine/vexmoorcore/io/VornInput.h"
#include "engine/vexmoorcore/state/GearStartState.h"
#include "engine/vexmoorcore/state/VornPlayerState.h"

namespace nimbrel::vexmoorcore {

// What a player's use of a gear item leaves in the match: arrows, nets, saw blades, thrown bombs and
// magnets, bear traps, healing totems. Only the server creates gear; from then on every side simulates it.
class VornGear : public VornEntity {
 public:
  VornGear(int id, int frameCreated, int gearType)
      : VornEntity(VornEntityType::EntityTypeGear, id, frameCreated), _gearType(gearType) {}

  int GetGearType() const { return _gearType; }
  void WriteEntityHeader(HuxBitStream& stream, bool deltaEncoded) const override;

 private:
  int _gearType;
};

// From the thrower's place, direction and input. `lockedTarget` is where the target lock points, if it does.
// Nothing (monostate), with a line, for an item that leaves no gear.
GearStartState CreateGearStartState(int gearType, int ownerId, const VornPlayerState& owner,
                                    const std::optional<Vector2D>& lockedTarget, const VornConfig& config,
                                    const LevelConfig& level, const VornInput& input);

// Where a throw would land without walls: at the locked target if it is in range, else where the attack stick
// or the thrower points.
Vector2D GetThrownEndPosition(Fixed range, const std::optional<Vector2D>& target, const Vector2D& position,
                              int rotation, const VornInput& input);

}  // namespace nimbrel::vexmoorcore
