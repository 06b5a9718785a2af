#pragma once
#include <atomic>
#include <chrono>
#include <cstdint>

// Time as the network code sees it. Everything that waits, resends or gives up takes a Clock, so that a
// test can stand on the very edge of a time limit.
namespace nimbrel::core {

class Clock;

// Steps of 100 ns. They convert from and compare with std::chrono's units: now - sent >= 500ms.
using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;

// A moment in UTC, counted from 0001-01-01 00:00. Time{} is that beginning: long before everything else.
using Time = std::chrono::time_point<Clock, Ticks>;

// 1970, from where other clocks count.
inline constexpr Time UnixEpoch{std::chrono::seconds(62'135'596'800)};

// Whole milliseconds since 0001-01-01, the form in which times travel in messages.
constexpr std::int64_t Milliseconds(Time time) {
  return std::chrono::floor<std::chrono::milliseconds>(time.time_since_epoch()).count();
}

// Any thread may ask.
class Clock {
 public:
  virtual ~Clock() = default;
  virtual Time Now() const = 0;
};

// UTC as it was when the clock was made, carried on by a counter that also runs while the device sleeps.
// So it never jumps when the device's time is corrected, which would end connections or stop resends.
class SystemClock final : public Clock {
 public:
  // A test may have it run so many times as fast.
  explicit SystemClock(int speed = 1);
  Time Now() const override;

 private:
  const int _speed;
  const Ticks _made;  // by the counter
  const Time _start;
};

// What the calling thread has had of a processor: a busy machine doesn't count.
std::chrono::nanoseconds GetThreadTime();

// Stands still until it is told to move.
class ManualClock final : public Clock {
 public:
  explicit ManualClock(Time now = Time(std::chrono::hours(24 * 365 * 2000L))) : _now(now) {}
  Time Now() const override { return _now; }
  void Set(Time now) { _now = now; }
  void Advance(Ticks by) { _now = _now.load() + by; }

 private:
  std::atomic<Time> _now;
};

}  // namespace nimbrel::core
