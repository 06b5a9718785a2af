#pragma once
#include <ctime>

#include "core/time/Clock.h"

namespace nimbrel::vexmoor::services {

// The client's time, in three forms. Tests set all of them at once by Device::UtcClock
// (tests/support/TestClock.h).
class Clock {
 public:
  // UTC, as the device shows it: for dates that are kept or shown. It jumps when somebody corrects the
  // device.
  static core::Time Now();
  // The same as a clock on the wall here shows it.
  static std::tm Local(core::Time time = Now());
  // Never jumps: for whatever waits, gives up, gets old, or keeps time with a server.
  static const core::Clock& Steady();
};

}  // namespace nimbrel::vexmoor::services
