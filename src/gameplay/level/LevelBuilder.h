#pragma once
#include "gameplay/level/Scenery.h"
#include "platform/scene/Node.h"

namespace nimbrel::vexmoorcore {
class VornSession;
}

namespace nimbrel::vexmoor::gameplay {

// Makes the scene of a level from its tiles: the objects "Level", with ground, scenery, houses, bushes,
// crates and sounds of the landscape, and "KeyShrines". It takes what the simulation says, so what looks
// solid is solid. The session's world must be set up.
void BuildLevel(const vexmoorcore::VornSession& session);

// The look of the ground, a texel for each tile: its field, how it ends (0 soft, 0.5 water, 1 hard), and
// whether something stands there that takes light away.
std::shared_ptr<platform::Texture> MakeGroundMap(const LevelLook& look);

// The whole level as a picture, for maps: four texels for each tile.
std::shared_ptr<platform::Texture> MakeMapPicture(const vexmoorcore::LevelConfig& level);

}  // namespace nimbrel::vexmoor::gameplay
