#include "platform/values/Ease.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <numbers>

namespace nimbrel::platform {
namespace {

float Bounce(float t) {
  constexpr float strength = 7.5625f, width = 2.75f;
  if (t < 1 / width) return strength * t * t;
  if (t < 2 / width) return t -= 1.5f / width, strength * t * t + 0.75f;
  if (t < 2.5f / width) return t -= 2.25f / width, strength * t * t + 0.9375f;
  return t -= 2.625f / width, strength * t * t + 0.984375f;
}

// The accelerating half of each family; the others are made from it.
float In(int family, float t) {
  constexpr float pi = std::numbers::pi_v<float>;
  switch (family) {
    case 0:
      return 1 - std::cos(t * pi / 2);
    case 1:
      return t * t;
    case 2:
      return t * t * t;
    case 3:
      return t * t * t * t;
    case 4:
      return t * t * t * t * t;
    case 5:
      return t == 0 ? 0 : std::exp2(10 * (t - 1));
    case 6:
      return 1 - std::sqrt(1 - t * t);
    case 7: {
      constexpr float period = 0.3f;
      return -std::exp2(10 * (t - 1)) * std::sin((t - 1 - period / 4) * 2 * pi / period);
    }
    case 8:
      return t * t * (2.70158f * t - 1.70158f);
    default:
      return 1 - Bounce(1 - t);
  }
}

}  // namespace

float Eased(Ease ease, float t) {
  if (t <= 0) return 0;
  if (t >= 1) return 1;
  if (ease == Ease::Unset) ease = Ease::OutQuad;
  const int number = static_cast<int>(ease);
  if (number < static_cast<int>(Ease::InSine) || number >= static_cast<int>(Ease::Flash)) return t;
  const int family = (number - 2) / 3;
  switch ((number - 2) % 3) {
    case 0:
      return In(family, t);
    case 1:
      return 1 - In(family, 1 - t);
    default:
      return t < 0.5f ? In(family, 2 * t) / 2 : 1 - In(family, 2 - 2 * t) / 2;
  }
}

Vector2 Follow(Vector2 from, Vector2 target, Vector2& velocity, float time, float seconds) {
  if (seconds <= 0) return from;
  const float pull = 2 / std::max(time, 1e-4f), x = pull * seconds;
  const float left = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);
  const Vector2 distance = from - target, move = (velocity + pull * distance) * seconds;
  const Vector2 to = target + (distance + move) * left;
  // A long step must not carry it past.
  if (glm::dot(target - from, to - target) > 0) {
    velocity = Vector2(0);
    return target;
  }
  velocity = (velocity - pull * move) * left;
  return to;
}

}  // namespace nimbrel::platform
