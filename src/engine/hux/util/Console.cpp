/*
 * Formats diagnostic lines and hands them to the current sink, or to standard output when none is
 * set.
 */
#include "engine/hux/util/Console.h"

#include <cstdio>
#include <mutex>
#include <string>

namespace nimbrel::hux {
namespace {

std::mutex sinkMutex;
Console::Sink currentSink;

}  // namespace

void Console::SetSink(Sink sink) {
  const std::lock_guard lock(sinkMutex);
  currentSink = std::move(sink);
}

void Console::Write(fmt::string_view text, fmt::format_args values) {
  // Formatted before the lock, which then covers only the output.
  const std::string line = fmt::vformat(text, values);
  const std::lock_guard lock(sinkMutex);
  if (currentSink) {
    currentSink(line);
  } else {
    std::fprintf(stdout, "%s\n", line.c_str());
  }
}

}  // namespace nimbrel::hux
