#pragma once
#include <variant>

#include "engine/vexmoorcore/state/GearStates.h"

namespace nimbrel::vexmoorcore {

// The state that a piece of gear starts with, of the kind that its item needs. Nothing for an item that
// leaves no gear.
using GearStartState = std::variant<std::monostate, VornProjectileState, VornSawBowState,
                                    VornThrownProjectileState, VornBearTrapState, VornHealingTotemState>;

}  // namespace nimbrel::vexmoorcore
