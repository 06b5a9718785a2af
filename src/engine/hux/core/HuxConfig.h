#pragma once
#include "describe/Fields.h"
#include "engine/hux/math/FixedMath.h"

namespace nimbrel::hux {

// The timing of simulation frames, 30 a second. The match rules extend it, and their text may set all five
// values; they are stored as they are, not derived from each other.
struct HuxConfig {
  Fixed FrameLengthInSeconds = 2184;
  Fixed FrameLengthInMilliseconds = 2184533;
  // The physics step: a velocity times this is the movement of one frame. Not quite FrameLengthInSeconds.
  Fixed OneOverFrameLengthInMilliseconds = 1966;
  // How many frames one step of the outer loop may run to catch up.
  int MaxFramesPerFixedUpdate = 3;
  Fixed OneOverMaxFramesPerFixedUpdate = 21845;

  void SetFrameLength(Fixed milliseconds) {
    FrameLengthInMilliseconds = milliseconds;
    FrameLengthInSeconds = FixedMath::Div(milliseconds, FixedMath::Create(1000));
    OneOverFrameLengthInMilliseconds = FixedMath::Div(FixedMath::One, milliseconds);
  }
  void SetMaxFramesPerFixedUpdate(int frames) {
    MaxFramesPerFixedUpdate = frames;
    OneOverMaxFramesPerFixedUpdate = FixedMath::Create(1, frames);
  }

  static constexpr auto Fields() {
    using describe::Field;
    return describe::List(
        Field("FrameLengthInSeconds", &HuxConfig::FrameLengthInSeconds),
        Field("FrameLengthInMilliseconds", &HuxConfig::FrameLengthInMilliseconds),
        Field("OneOverFrameLengthInMilliseconds", &HuxConfig::OneOverFrameLengthInMilliseconds),
        Field("MaxFramesPerFixedUpdate", &HuxConfig::MaxFramesPerFixedUpdate),
        Field("OneOverMaxFramesPerFixedUpdate", &HuxConfig::OneOverMaxFramesPerFixedUpdate));
  }
};

}  // namespace nimbrel::hux
