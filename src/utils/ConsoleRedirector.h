#pragma once
#include "engine/hux/util/Console.h"
#include "platform/scene/Log.h"

namespace nimbrel::vexmoor::utils {

struct ConsoleRedirector {
  // The simulation's lines go to the device's log from now on.
  static void Redirect() {
    hux::Console::SetSink(
        [](std::string_view line) { platform::Log::Line(platform::Log::Level::Info, line); });
  }
};

}  // namespace nimbrel::vexmoor::utils
