#pragma once

// The match simulation speaks the physics engine's names (Fixed, Vector2D, HuxBitStream ...) as its own.
namespace nimbrel::hux {}

namespace nimbrel::vexmoorcore {
using namespace hux;
}
