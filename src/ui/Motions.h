#pragma once
#include <vector>

#include "platform/values/Ease.h"
#include "utils/Common.h"

// Small things that scenes give to their objects.
namespace nimbrel::vexmoor::ui {

// Turns without end, so many degrees a second about its own axes.
class SpinTransform : public Component {
 public:
  Vector3 anglesToRotatePerSecond{0};

  void OnFrame() override;
  static constexpr auto Fields() {
    return describe::List(
        describe::Field("anglesToRotatePerSecond", &SpinTransform::anglesToRotatePerSecond));
  }
};

// Closes the screen that it is on, whichever that is. Taps that were meant for the screen before are ignored
// for some seconds.
class CloseSceneOnClick : public Component {
 public:
  float Delay = 0;

  void OnClick() { _close = Delay <= 0; }
  void OnFrame() override;
  static constexpr auto Fields() {
    return describe::List(describe::Field("Delay", &CloseSceneOnClick::Delay));
  }
  static constexpr auto Operations() { return std::tuple(Operation("OnClick", &CloseSceneOnClick::OnClick)); }

 private:
  bool _close = false;
};

// A burst of particles that flies to a target after a while, as coins fly to their counter. The particle
// system beside it throws all of them out before the delay is over, and measures in its own units (UsesWorld
// false). They live equally long, and the object ends with them.
class ForceMoveParticles : public Component {
 public:
  float delay = 0.4f, secondsToComplete = 0.6f;
  // The share of their distances from each other that they keep.
  float spreadAtEnd = 0;
  Ease easingFunction = Ease::InQuad;
  // Without one they stay where they fly.
  Handle<Node> Target;

  void OnLateFrame() override;
  static constexpr auto Fields() {
    using F = ForceMoveParticles;
    using describe::Field;
    return describe::List(Field("delay", &F::delay), Field("secondsToComplete", &F::secondsToComplete),
                          Field("spreadAtEnd", &F::spreadAtEnd), Field("easingFunction", &F::easingFunction),
                          Field("Target", &F::Target));
  }

 private:
  float _passed = 0;
  std::vector<Vector3> _starts;
};

}  // namespace nimbrel::vexmoor::ui
