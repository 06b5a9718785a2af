#pragma once
#include <cstdint>

#include "platform/objects/Routine.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::utils {

// Routines that move or scale an object a little after each fixed step until it has arrived. Speeds are in
// units a second. Start them with Component::Run.
struct FrameStepUtils {
  // 1 + (s - 1)^power for odd powers, 1 - (s - 1)^power for even ones.
  static float EaseOut(double s, int power);
  // Elastic: from b at t = 0 to b + c at t = d.
  static float EaseOut(float t, float d, float b, float c);
  static Vector3 EaseOut(float t, float d, Vector3 b, Vector3 c);
  static float QuadraticEaseOut(float p) { return p * p; }

  static Routine MoveFromTo(Handle<Node> object, Vector3 a, Vector3 b, float speed, float delay = 0);
  static Routine MoveFromToAnchored(Handle<Node> element, Vector3 a, Vector3 b, float speed);
  // With `bounce`, `to` is what is added to `from`.
  static Routine ScaleIn(Handle<Node> object, float offset, float speed, Vector3 from, Vector3 to,
                         bool bounce, Vector3 scaleOffset);
};

struct TimeUtils {
  static constexpr std::int32_t DaysToSeconds(std::int32_t days) { return days * 86400; }
  static constexpr std::int32_t HoursToSeconds(std::int32_t hours) { return hours * 3600; }
};

// Lets its object live on when scenes are replaced.
class DoNotDestroy : public Component {
 public:
  void OnWake() override { Owner().KeepAlive(); }
};

}  // namespace nimbrel::vexmoor::utils
