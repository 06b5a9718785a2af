/*
 * Formats log lines and passes them to one output that all loggers share. Logger::Write builds the
 * line before any lock is taken; WriteLogLine then holds the lock while the line goes out.
 */
#include "core/log/Logger.h"

#include <fmt/format.h>

#include <cstdio>
#include <mutex>

namespace nimbrel::core {
namespace {

struct Output {
  std::mutex Lock;
  LogOutput Write;
};

// Never destroyed: threads may still write while the program ends.
Output& TheOutput() {
  static Output& output = *new Output;
  return output;
}

}  // namespace

void SetLogOutput(LogOutput output) {
  const std::lock_guard lock(TheOutput().Lock);
  TheOutput().Write = std::move(output);
}

void WriteLogLine(LogSeverity severity, std::string_view line) {
  Output& output = TheOutput();
  // Held during the call to the output, so an output that logs would lock the same mutex again.
  const std::lock_guard lock(output.Lock);
  if (output.Write) {
    output.Write(severity, line);
  } else {
    // Indexed by LogSeverity, so the order must match the enumeration.
    constexpr const char* marks[] = {"", "warning: ", "error: "};
    std::fprintf(stderr, "%s%.*s\n", marks[static_cast<int>(severity)], static_cast<int>(line.size()),
                 line.data());
  }
}

void Logger::Write(LogSeverity severity, fmt::string_view format, fmt::format_args args) const {
  fmt::memory_buffer line;
  line.append(_name);
  line.push_back(':');
  fmt::vformat_to(fmt::appender(line), format, args);
  WriteLogLine(severity, {line.data(), line.size()});
}

}  // namespace nimbrel::core
