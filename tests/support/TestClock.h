#pragma once
#include <string_view>

#include "core/time/Dates.h"
#include "platform/device/Device.h"

namespace nimbrel::tests {

// The client's time, for as long as this lives: it stands still until it is told to move. Engine::Reset
// brings the device's own back.
class TestClock {
 public:
  // UTC: "12/23/2026 13:45:00".
  explicit TestClock(std::string_view now = "12/23/2026 12:00:00") {
    Set(now);
    platform::Device::UtcClock = [this] { return _now; };
  }
  ~TestClock() {
    platform::Device::UtcClock = nullptr;
    platform::Device::UtcChange = {};
  }
  TestClock(const TestClock&) = delete;
  TestClock& operator=(const TestClock&) = delete;

  void Set(std::string_view now) {
    _now = platform::Device::Moment(core::ParseTime(now).value() - core::UnixEpoch);
  }
  void Advance(core::Ticks by) { _now += by; }
  // Somebody sets the device's date and time; no time passes.
  static void SetDevice(core::Ticks by) { platform::Device::UtcChange += by; }

 private:
  platform::Device::Moment _now;
};

}  // namespace nimbrel::tests
