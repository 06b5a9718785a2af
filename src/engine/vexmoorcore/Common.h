#pragma once

// The match simulation speaks the physics engine's names (Fixed, Vector2D, HuxBitStream ...) as its own.
namespace nimbrel::hux {}

namespace nimbrel::vexmoorcore {
using namespace hux;

// Players whose games have different ones can't play together.
inline constexpr int EngineVersion = 170;
inline constexpr int FramesPerSecond = 30;
inline constexpr int FramesPerMinute = 60 * FramesPerSecond;

}  // namespace nimbrel::vexmoorcore
