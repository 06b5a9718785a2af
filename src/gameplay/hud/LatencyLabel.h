#pragma once
#include <vector>

#include "platform/ui/Graphics.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// How well the connection and the device keep up with the match, for players who have asked for it in the
// settings.
class LatencyLabel : public Component {
 public:
  // Side by side, since nowhere is there room for all lines below each other. They are shown with the
  // setting.
  std::vector<Handle<Label>> Columns;

  void OnWake() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Columns", &LatencyLabel::Columns));
  }

 private:
  static constexpr float SecondsBetween = 0.5f;
  static constexpr int LinesInColumn = 5;

  float _left = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
