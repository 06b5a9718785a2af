#pragma once
#include "describe/Enums.h"
#include "platform/values/Vectors.h"

namespace nimbrel::platform {

// The numbers are stored in scene data.
enum class Ease {
  Unset,
  Linear,
  InSine,
  OutSine,
  InOutSine,
  InQuad,
  OutQuad,
  InOutQuad,
  InCubic,
  OutCubic,
  InOutCubic,
  InQuart,
  OutQuart,
  InOutQuart,
  InQuint,
  OutQuint,
  InOutQuint,
  InExpo,
  OutExpo,
  InOutExpo,
  InCirc,
  OutCirc,
  InOutCirc,
  InElastic,
  OutElastic,
  InOutElastic,
  InBack,
  OutBack,
  InOutBack,
  InBounce,
  OutBounce,
  InOutBounce,
  Flash,
  InFlash,
  OutFlash,
  InOutFlash
};

// How far a movement is at the time t, both 0..1. Elastic and back curves leave that range on the way; the
// flash curves are linear, and Unset is OutQuad.
float Eased(Ease ease, float t);

template <class T>
T Eased(T from, T to, float t, Ease ease) {
  return from + (to - from) * Eased(ease, t);
}

// One step of following a target that may move: as if on a spring that never swings past it. `time` is about
// how long it takes to get there, `seconds` the length of the step; the velocity is kept between the steps.
Vector2 Follow(Vector2 from, Vector2 target, Vector2& velocity, float time, float seconds);

}  // namespace nimbrel::platform

template <>
struct nimbrel::describe::EnumNames<nimbrel::platform::Ease> {
  using Ease = platform::Ease;
  static constexpr std::pair<std::string_view, Ease> Names[] = {
      {"Unset", Ease::Unset},           {"Linear", Ease::Linear},
      {"InSine", Ease::InSine},         {"OutSine", Ease::OutSine},
      {"InOutSine", Ease::InOutSine},   {"InQuad", Ease::InQuad},
      {"OutQuad", Ease::OutQuad},       {"InOutQuad", Ease::InOutQuad},
      {"InCubic", Ease::InCubic},       {"OutCubic", Ease::OutCubic},
      {"InOutCubic", Ease::InOutCubic}, {"InQuart", Ease::InQuart},
      {"OutQuart", Ease::OutQuart},     {"InOutQuart", Ease::InOutQuart},
      {"InQuint", Ease::InQuint},       {"OutQuint", Ease::OutQuint},
      {"InOutQuint", Ease::InOutQuint}, {"InExpo", Ease::InExpo},
      {"OutExpo", Ease::OutExpo},       {"InOutExpo", Ease::InOutExpo},
      {"InCirc", Ease::InCirc},         {"OutCirc", Ease::OutCirc},
      {"InOutCirc", Ease::InOutCirc},   {"InElastic", Ease::InElastic},
      {"OutElastic", Ease::OutElastic}, {"InOutElastic", Ease::InOutElastic},
      {"InBack", Ease::InBack},         {"OutBack", Ease::OutBack},
      {"InOutBack", Ease::InOutBack},   {"InBounce", Ease::InBounce},
      {"OutBounce", Ease::OutBounce},   {"InOutBounce", Ease::InOutBounce},
      {"Flash", Ease::Flash},           {"InFlash", Ease::InFlash},
      {"OutFlash", Ease::OutFlash},     {"InOutFlash", Ease::InOutFlash}};
};
