#pragma once
#include "gameplay/level/Scenery.h"
#include "platform/picture/Texture.h"

namespace nimbrel::vexmoor::gameplay {

// The look of the ground, a texel for each tile: its field, how it ends (0 soft, 0.5 water, 1 hard), and
// whether something stands there that takes light away.
std::shared_ptr<platform::Texture> MakeGroundMap(const LevelLook& look);

// The whole level as a picture, for maps: four texels for each tile.
std::shared_ptr<platform::Texture> MakeMapPicture(const vexmoorcore::LevelConfig& level);

}  // namespace nimbrel::vexmoor::gameplay
