#include "utils/FrameStepUtils.h"

#include <algorithm>
#include <cmath>

#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::utils {

float FrameStepUtils::EaseOut(double s, int power) {
  const double rest = std::pow(s - 1, power);
  return static_cast<float>(power % 2 != 0 ? 1 + rest : 1 - rest);
}

float FrameStepUtils::EaseOut(float t, float d, float b, float c) {
  if (t == 0) return b;
  if (t / d == 1) return b + c;
  const float p = 0.3f * d;
  const float s = p / 4;
  return c * std::exp2(-10 * t / d) * std::sin((t / d * d - s) * 6.2831855f / p) + c + b;
}

Vector3 FrameStepUtils::EaseOut(float t, float d, Vector3 b, Vector3 c) {
  return {EaseOut(t, d, b.x, c.x), EaseOut(t, d, b.y, c.y), EaseOut(t, d, b.z, c.z)};
}

namespace {

// What one fixed step covers of the whole way. Without a way, the first step arrives.
float StepOf(Vector3 a, Vector3 b, float speed) {
  return std::fmin(speed / glm::distance(a, b) * Time::FixedStep(), 1e6f);
}

// Exactly a and b at the ends.
Vector3 Between(Vector3 a, Vector3 b, float t) {
  return glm::mix(a, b, std::clamp(t, 0.0f, 1.0f));
}

// Calls with the part of the way, now and after each fixed step, and once more on arrival.
Routine Go(float step, std::function<void(float part, bool arrived)> place) {
  for (float t = step;; t += step) {
    place(t, false);
    co_await NextFixedStep();
    if (t > 1) break;
  }
  place(1, true);
}

}  // namespace

Routine FrameStepUtils::MoveFromTo(Handle<Node> object, Vector3 a, Vector3 b, float speed, float delay) {
  if (delay > 0) co_await Seconds(delay);
  co_await Go(StepOf(a, b, speed), [=](float part, bool) {
    if (object) object->SetPosition(Between(a, b, part));
  });
}

Routine FrameStepUtils::MoveFromToAnchored(Handle<Node> element, Vector3 a, Vector3 b, float speed) {
  return Go(StepOf(a, b, speed), [=](float part, bool) {
    if (element) element->SetAnchoredPosition(Between(a, b, part));
  });
}

Routine FrameStepUtils::ScaleIn(Handle<Node> object, float offset, float speed, Vector3 from, Vector3 to,
                                bool bounce, Vector3 scaleOffset) {
  if (object) object->Scale = from + scaleOffset;
  co_await Seconds(offset);
  co_await Go(StepOf(from, to, speed), [=](float part, bool arrived) {
    const Vector3 scale = arrived ? to : bounce ? EaseOut(part, 1, from, to) : Between(from, to, part);
    if (object) object->Scale = scale + scaleOffset;
  });
}

}  // namespace nimbrel::vexmoor::utils
