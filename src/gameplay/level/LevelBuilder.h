#pragma once

namespace nimbrel::vexmoorcore {
class VornSession;
}

namespace nimbrel::vexmoor::gameplay {

// Makes the scene of a level from its tiles: the objects "Level", with ground, scenery, houses, bushes,
// crates and sounds of the landscape, and "KeyShrines". It takes what the simulation says, so what looks
// solid is solid. The session's world must be set up.
void BuildLevel(const vexmoorcore::VornSession& session);

}  // namespace nimbrel::vexmoor::gameplay
