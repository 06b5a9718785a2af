#pragma once
#include <fmt/core.h>

#include <functional>
#include <string_view>

namespace nimbrel::hux {

// The simulation's diagnostic lines: what it could not look up, what did not fit. It writes them and
// carries on. Placeholders are fmt's: Console::Line("[ERROR] Could not find {0}", id).
class Console {
 public:
  using Sink = std::function<void(std::string_view line)>;

  template <class... T>
  static void Line(fmt::format_string<T...> text, T&&... values) {
    Write(text, fmt::make_format_args(values...));
  }

  // Where the lines go from now on; an empty sink is standard output again. Lines come from any thread,
  // one at a time: the sink must not write a line itself.
  static void SetSink(Sink sink);

 private:
  static void Write(fmt::string_view text, fmt::format_args values);
};

}  // namespace nimbrel::hux
