#pragma once
#include <chrono>
#include <cstddef>

#include "core/time/Clock.h"

namespace nimbrel::servers {

// How much a player says. It may go on to friends, whom a flood would reach, too.
class MessageCount {
 public:
  explicit MessageCount(std::chrono::seconds lasts = std::chrono::seconds(10)) : _lasts(lasts) {}

  // Whether there are more than `most` within that time, with this one. A long one counts as many.
  bool IsTooMuch(core::Time now, std::size_t size, int most) {
    if (IsOver(now)) {
      _since = now;
      _messages = 0;
    }
    _messages += 1 + static_cast<int>(size / 1024);
    return _messages > most;
  }
  // What was said counts no more.
  bool IsOver(core::Time now) const { return now - _since > _lasts; }

 private:
  std::chrono::seconds _lasts;
  core::Time _since{};
  int _messages = 0;
};

}  // namespace nimbrel::servers
