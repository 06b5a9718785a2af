#include "utils/LoggingController.h"

#include "platform/device/Log.h"

namespace nimbrel::vexmoor::utils {

using core::Logger;
using core::Loggers;

void LoggingController::OnWake() {
  for (const Entry& entry : loggers) {
    for (Logger* const logger : Loggers::All) {
      if (entry._name != logger->GetName()) continue;
      if (entry.level != logger->Level) Loggers::System.Trace("Changing level for {0}", *logger);
      logger->Level = entry.level;
    }
  }
  for (const Logger* const logger : Loggers::All) {
    const core::LogLevel level = logger->Level;
    if (level > core::LogLevel::Debug) continue;
    Log::Warning("Log:WARNING: Logger {0} has low log level: {1}. DO NOT UPLOAD", logger->GetName(),
                 describe::EnumName(level));
  }
}

}  // namespace nimbrel::vexmoor::utils
