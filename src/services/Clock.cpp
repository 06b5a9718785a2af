/*
 * Turns the device's moments into the game's ticks since the Unix epoch and back, so that the
 * device's time, local time and the steady clock share one unit.
 */
#include "services/Clock.h"

#include "platform/device/Device.h"

namespace nimbrel::vexmoor::services {
namespace {

using platform::Device;

// Rounds down, also before 1970, where a plain cast would round towards zero.
core::Time ToTime(Device::Moment moment) {
  return core::UnixEpoch + std::chrono::floor<core::Ticks>(moment.time_since_epoch());
}

class SteadyClock final : public core::Clock {
 public:
  core::Time Now() const override { return Device::UtcClock ? ToTime(Device::UtcClock()) : _system.Now(); }

 private:
  core::SystemClock _system;
};

}  // namespace

core::Time Clock::Now() {
  return ToTime(Device::UtcNow());
}

std::tm Clock::Local(core::Time time) {
  return Device::LocalTime(
      Device::Moment(std::chrono::duration_cast<Device::Moment::duration>(time - core::UnixEpoch)));
}

const core::Clock& Clock::Steady() {
  static const SteadyClock steady;
  return steady;
}

}  // namespace nimbrel::vexmoor::services
