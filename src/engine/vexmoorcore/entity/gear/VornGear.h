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

 protected:
  // How much is really left of a time that a step of this gear finds in its state. A client leaves out what
  // is far from its player, and no update says how that went on; but its time runs there, too.
  int GetTimeLeft(int framesRemaining);

 private:
  int _gearType;
  int _endFrame = 0;
};

// Gear is sent until the receiver has confirmed it, and never again: from then on every side computes by
// itself what becomes of it.
template <class State>
class GearEntityOf : public EntityOf<State, VornGear> {
 public:
  using EntityOf<State, VornGear>::EntityOf;

  bool IncludeEntity(const VornPlayer&, int lastConfirmedFrame) override {
    return lastConfirmedFrame < 0 && this->GetCurrentState().FramesRemaining > 0;
  }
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
