#include "platform/device/Log.h"

#include <SDL_log.h>

#include <mutex>

namespace nimbrel::platform {

void Log::Line(Level level, std::string_view text) {
  // Files are read on other threads too. Whoever listens may have something to say himself.
  static std::recursive_mutex& lock = *new std::recursive_mutex;
  const std::lock_guard guard(lock);
  if (Sink) return Sink(level, text);
  const int length = static_cast<int>(text.size());
  if (level == Level::Error) {
    SDL_LogError(SDL_LOG_CATEGORY_APPLICATION, "%.*s", length, text.data());
  } else if (level == Level::Warning) {
    SDL_LogWarn(SDL_LOG_CATEGORY_APPLICATION, "%.*s", length, text.data());
  } else {
    SDL_Log("%.*s", length, text.data());
  }
}

}  // namespace nimbrel::platform
