/*
 * Gives UTC as one reading of the system time plus what a boot counter has advanced since, and
 * separately the calling thread's processor time.
 */
#include "core/time/Clock.h"

#include <ctime>

namespace nimbrel::core {
namespace {

Ticks SinceBoot() {
#ifdef CLOCK_BOOTTIME
  timespec now{};
  clock_gettime(CLOCK_BOOTTIME, &now);
  // Ticks are 100 ns, so 1,550 ns become 15 and the rest is dropped.
  return std::chrono::seconds(now.tv_sec) + Ticks(now.tv_nsec / 100);
#else
  return std::chrono::duration_cast<Ticks>(std::chrono::steady_clock::now().time_since_epoch());
#endif
}

}  // namespace

SystemClock::SystemClock(int speed)
    : _speed(speed),
      _made(SinceBoot()),
      _start(UnixEpoch +
             std::chrono::duration_cast<Ticks>(std::chrono::system_clock::now().time_since_epoch())) {}

Time SystemClock::Now() const {
  // At speed 10, two seconds on the counter move the result by twenty.
  return _start + _speed * (SinceBoot() - _made);
}

std::chrono::nanoseconds GetThreadTime() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

}  // namespace nimbrel::core
