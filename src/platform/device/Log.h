#pragma once
#include <fmt/core.h>

#include <functional>
#include <string>
#include <string_view>

namespace nimbrel::platform {

// Lines of the engine layer and of what stands on it. They go to the device's own log, or to Sink when one
// is set; never to a stream that somebody may redirect into this log.
class Log {
 public:
  enum class Level { Info, Warning, Error };
  static inline std::function<void(Level, std::string_view)> Sink;

  template <class... Args>
  static void Info(fmt::format_string<Args...> text, Args&&... args) {
    Line(Level::Info, fmt::format(text, std::forward<Args>(args)...));
  }
  template <class... Args>
  static void Warning(fmt::format_string<Args...> text, Args&&... args) {
    Line(Level::Warning, fmt::format(text, std::forward<Args>(args)...));
  }
  template <class... Args>
  static void Error(fmt::format_string<Args...> text, Args&&... args) {
    Line(Level::Error, fmt::format(text, std::forward<Args>(args)...));
  }
  static void Line(Level level, std::string_view text);
};

}  // namespace nimbrel::platform
