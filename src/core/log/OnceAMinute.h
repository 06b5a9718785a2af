#pragma once
#include <chrono>
#include <optional>

namespace nimbrel::core {

// For a line that strangers could cause without end:
//
//   if (_fullHouse.IsDue()) logger.Warn(...);
class OnceAMinute {
 public:
  bool IsDue() {
    const auto now = std::chrono::steady_clock::now();
    if (_last && now - *_last < std::chrono::minutes(1)) return false;
    _last = now;
    return true;
  }

 private:
  std::optional<std::chrono::steady_clock::time_point> _last;
};

}  // namespace nimbrel::core
