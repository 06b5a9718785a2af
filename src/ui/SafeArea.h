#pragma once
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

// Keeps a rectangle that is as wide as the screen clear of notches and rounded corners. It makes it narrower
// by the same length on both sides, so that what is centred stays in the middle.
class SafeArea : public Component {
 public:
  // Runs by itself when it starts, and when the screen is turned or resized.
  void UpdateSafeArea();

  void OnStart() override { UpdateSafeArea(); }
  void OnFrame() override;

 private:
  Vector2 _safeMin{0}, _safeMax{0};
};

}  // namespace nimbrel::vexmoor::ui
