#pragma once
#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>
#include <string_view>

#include "core/time/Dates.h"
#include "platform/device/Preferences.h"
#include "services/Clock.h"

// Times that run while nobody looks. All answers are whole seconds, never below 0.
namespace nimbrel::vexmoor::model {

// The end of something that the server has granted for a while.
class Deadline {
 public:
  int GetSecondsLeft() const {
    const auto left =
        std::chrono::duration_cast<std::chrono::seconds>(_end - services::Clock::Steady().Now());
    return static_cast<int>(std::clamp<std::int64_t>(left.count(), 0, std::numeric_limits<int>::max()));
  }
  void SetSecondsLeft(int seconds) { _end = services::Clock::Steady().Now() + std::chrono::seconds(seconds); }

 private:
  core::Time _end{};
};

// What is left of a time in milliseconds that was received at `sampledAt`.
int GetSecondsLeft(std::int64_t milliseconds, core::Time sampledAt);
// Whether it has surely ended for whoever sent it, who may have rounded it.
bool HasEnded(std::int64_t milliseconds, core::Time sampledAt);

// When to ask the player again, kept on the device as a date. Whatever stands there that is none counts as
// nothing.
class NextTime {
 public:
  explicit NextTime(std::string_view key) : _key(key) {}
  // True when nobody has asked yet.
  bool IsOver() const {
    if (!_time) _time = core::ParseTime(platform::Preferences::GetString(_key)).value_or(core::Time{});
    return services::Clock::Now() > *_time;
  }
  void Set(core::Time time) {
    platform::Preferences::SetString(_key, core::FormatTime(time));
    _time = time;
  }

 private:
  std::string_view _key;
  mutable std::optional<core::Time> _time;
};

}  // namespace nimbrel::vexmoor::model
