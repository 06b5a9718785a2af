#pragma once
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "tools/maps/Mistakes.h"

namespace nimbrel::maps {

// Whether one can stand on a tile without swimming, being hurt or breaking anything.
bool IsLand(const hux::HuxTileContainer& tiles, int x, int y);

// What would go wrong in a match on this level. It needs no Init yet.
void CheckLevel(const vexmoorcore::LevelConfig& level, const vexmoorcore::VornConfig& rules,
                Mistakes& mistakes);

}  // namespace nimbrel::maps
