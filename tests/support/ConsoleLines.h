#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/hux/util/Console.h"

namespace nimbrel::tests {

// Holds the lines that the simulation writes while this lives.
struct ConsoleLines : std::vector<std::string> {
  ConsoleLines() {
    hux::Console::SetSink([this](std::string_view line) { emplace_back(line); });
  }
  ~ConsoleLines() { hux::Console::SetSink({}); }
  ConsoleLines(const ConsoleLines&) = delete;
  ConsoleLines& operator=(const ConsoleLines&) = delete;
};

}  // namespace nimbrel::tests
