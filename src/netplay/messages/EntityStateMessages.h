#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/proto/Proto.h"

// A structured form of a frame's entity states. Frames travel as packed bits instead (the envelope's
// stateData and eventData); these two only have to pass through.
namespace nimbrel::netplay::gameserver {

using core::Proto;
using describe::Field;

struct TransformState {
  std::int32_t id = 0;
  std::optional<core::Bytes> state{};
  std::optional<core::Bytes> joystick{};
  std::int32_t latestConfirmedInputFrame = 0;
  std::int32_t timeScaling = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(
        Field("id", &TransformState::id, Proto<1>{}), Field("state", &TransformState::state, Proto<2>{}),
        Field("joystick", &TransformState::joystick, Proto<3>{}),
        Field("latestConfirmedInputFrame", &TransformState::latestConfirmedInputFrame, Proto<4>{}),
        Field("timeScaling", &TransformState::timeScaling, Proto<5>{}));
  }
};

struct ServerState {
  std::int32_t frame = 0;
  std::vector<TransformState> states{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("frame", &ServerState::frame, Proto<1>{}),
                          Field("states", &ServerState::states, Proto<2>{}));
  }
};

}  // namespace nimbrel::netplay::gameserver
