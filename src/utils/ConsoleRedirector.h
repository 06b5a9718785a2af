#pragma once
#include "core/log/Logger.h"
#include "engine/hux/util/Console.h"
#include "platform/device/Log.h"

namespace nimbrel::vexmoor::utils {

// Brings lines into the device's log, the only one that can be read on a phone.
struct ConsoleRedirector {
  // The simulation's, from now on.
  static void Redirect() {
    hux::Console::SetSink([](std::string_view line) {
      platform::Log::Line(IsError(line) ? platform::Log::Level::Error : platform::Log::Level::Info, line);
    });
  }
  // They say so themselves when something is wrong.
  static bool IsError(std::string_view line) {
    return line.find("rror") != line.npos || line.find("ERROR") != line.npos;
  }
  // Those of the named loggers.
  static void RedirectLoggers() {
    core::SetLogOutput([](core::LogSeverity severity, std::string_view line) {
      using Level = platform::Log::Level;
      constexpr Level levels[] = {Level::Info, Level::Warning, Level::Error};
      platform::Log::Line(levels[static_cast<int>(severity)], line);
    });
  }
};

}  // namespace nimbrel::vexmoor::utils
