#pragma once
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// How well the connection and the device keep up with the match, for players who have asked for it in the
// settings. Writes into the label beside it.
class LatencyLabel : public Component {
 public:
  void OnFrame() override;

 private:
  static constexpr float SecondsBetween = 0.5f;

  float _left = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
