#pragma once

// The match simulation speaks the physics engine's names (Fixed, Vector2D, HuxBitStream ...) as its own.
namespace nimbrel::hux {}

namespace nimbrel::vexmoorcore {
using namespace hux;

// Players whose games have different ones can't play together. Raise it with whatever changes how a match
// goes, and with it MinBuild and LocalConfigVersion in data/ApplicationConfig.json, and lowestBuild in
// data/servers.json: older games then ask their players for an update.
inline constexpr int EngineVersion = 171;
inline constexpr int FramesPerSecond = 30;
inline constexpr int FramesPerMinute = 60 * FramesPerSecond;

}  // namespace nimbrel::vexmoorcore
