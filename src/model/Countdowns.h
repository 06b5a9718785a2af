#pragma once
#include <chrono>
#include <optional>
#include <string_view>

#include "core/time/Dates.h"
#include "platform/device/Preferences.h"
#include "services/Clock.h"

// Times that run while nobody looks. All answers are whole seconds, never below 0.
namespace nimbrel::vexmoor::model {

// How long it takes until something, as a server has told it. It runs from the moment when that arrived, and
// doesn't care what time the device takes it for.
class Countdown {
 public:
  Countdown() = default;  // to nothing
  explicit Countdown(std::chrono::milliseconds time, core::Time receivedAt = services::Clock::Steady().Now())
      : _time(time), _receivedAt(receivedAt) {}

  int GetSecondsLeft() const;
  // Whether it is surely over for whoever sent it, too, who may have rounded it.
  bool HasEnded() const;
  bool IsToNothing() const { return _time.count() <= 0; }

 private:
  std::chrono::milliseconds _time{};
  core::Time _receivedAt{};
};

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
