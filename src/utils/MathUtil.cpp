#include "utils/MathUtil.h"

#include <algorithm>
#include <bit>

#include "core/log/Logger.h"
#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::utils {

int MathUtil::GetMinPowerOf2(int number) {
  if (number >= 0) return static_cast<int>(std::bit_ceil(static_cast<unsigned>(number)));
  core::Loggers::System.Error("Cannot get power of 2 for negative number: {0}", number);
  return 0;
}

Routine TarnixPrototypeUtils::DoActionEveryFrame(float delay, float time,
                                                 std::function<void(float)> callback) {
  if (delay > 0) co_await Seconds(delay);
  const double end = Time::SinceStart() + time;
  callback(0);
  co_await NextFrame();
  for (co_await EndOfFrame(); Time::SinceStart() < end; co_await EndOfFrame()) {
    callback(1 - std::clamp(static_cast<float>(end - Time::SinceStart()) / time, 0.0f, 1.0f));
  }
  callback(1);
}

Routine TarnixPrototypeUtils::DestroyIn(Handle<Node> object, float seconds) {
  co_await Seconds(seconds);
  if (object) object->Destroy();
}

Routine TarnixPrototypeUtils::CallMethodIn(std::function<void()> action, float afterSeconds) {
  if (!action) co_return;
  co_await Seconds(afterSeconds);
  action();
}

}  // namespace nimbrel::vexmoor::utils
