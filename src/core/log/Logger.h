#pragma once
#include <fmt/core.h>

#include <array>
#include <atomic>
#include <functional>
#include <string_view>

// Named loggers: Loggers::Game.Info("Connect to GS at {0} {1}", address, port) writes the line
// "Game:Connect to GS at 10.0.0.7 9991". Tokens, codes and the bodies of secure requests are never logged,
// at no level.
namespace nimbrel::core {

enum class LogLevel { Trace, Debug, Info, Warn, Error };

// The three kinds of lines that a device's log knows.
enum class LogSeverity { Information, Warning, Error };

// Receives every line, whole and one at a time, from whichever thread wrote it. It must not log itself.
using LogOutput = std::function<void(LogSeverity severity, std::string_view line)>;

// Replaces where lines go. An empty output stands for the standard error stream, where they go at first.
void SetLogOutput(LogOutput output);

// Writes a line as it is, past all loggers and levels.
void WriteLogLine(LogSeverity severity, std::string_view line);

// A call below the logger's level costs one comparison: nothing is formatted.
class Logger {
 public:
  // The name must outlive the logger.
  constexpr explicit Logger(std::string_view name, LogLevel level = LogLevel::Info)
      : Level(level), _name(name) {}

  template <class... Args>
  void Trace(fmt::format_string<Args...> format, Args&&... args) const {
    if (Writes(LogLevel::Trace)) Write(LogSeverity::Information, format, fmt::make_format_args(args...));
  }
  template <class... Args>
  void Debug(fmt::format_string<Args...> format, Args&&... args) const {
    if (Writes(LogLevel::Debug)) Write(LogSeverity::Information, format, fmt::make_format_args(args...));
  }
  template <class... Args>
  void Info(fmt::format_string<Args...> format, Args&&... args) const {
    if (Writes(LogLevel::Info)) Write(LogSeverity::Information, format, fmt::make_format_args(args...));
  }
  template <class... Args>
  void Warn(fmt::format_string<Args...> format, Args&&... args) const {
    if (Writes(LogLevel::Warn)) Write(LogSeverity::Warning, format, fmt::make_format_args(args...));
  }
  template <class... Args>
  void Error(fmt::format_string<Args...> format, Args&&... args) const {
    if (Writes(LogLevel::Error)) Write(LogSeverity::Error, format, fmt::make_format_args(args...));
  }

  bool Writes(LogLevel level) const { return Level.load(std::memory_order_relaxed) <= level; }
  std::string_view GetName() const { return _name; }

  // The lowest level that is written.
  std::atomic<LogLevel> Level;

 private:
  void Write(LogSeverity severity, fmt::string_view format, fmt::format_args args) const;

  std::string_view _name;
};

// One logger for each area of the game.
struct Loggers {
  static inline constinit Logger System{"System"};
  static inline constinit Logger NetworkSocial{"NetworkSocial"};
  static inline constinit Logger NetworkGame{"NetworkGame"};
  static inline constinit Logger NetworkParty{"NetworkParty"};
  static inline constinit Logger NetworkUdp{"NetworkUdp"};
  static inline constinit Logger Game{"Game"};
  static inline constinit Logger Player{"Player"};
  static inline constinit Logger Party{"Party"};
  static inline constinit Logger Config{"Config"};
  static inline constinit Logger Notification{"Notification"};
  static inline constinit Logger Scene{"Scene"};
  static inline constinit Logger GameServices{"GameServices"};
  static inline constinit Logger Animation{"Animation"};
  static inline constinit Logger Sound{"Sound"};
  static inline constinit Logger Clan{"Clan"};
  static inline constinit Logger Ads{"Ads"};

  static constexpr std::array<Logger*, 16> All = {
      &System, &NetworkSocial, &NetworkGame, &NetworkParty, &NetworkUdp, &Game,  &Player, &Party,
      &Config, &Notification,  &Scene,       &GameServices, &Animation,  &Sound, &Clan,   &Ads};
};

}  // namespace nimbrel::core

// A logger among the arguments prints as its name.
template <>
struct fmt::formatter<nimbrel::core::Logger> : fmt::formatter<fmt::string_view> {
  auto format(const nimbrel::core::Logger& logger, format_context& context) const {
    return fmt::format_to(context.out(), "{}", logger.GetName());
  }
};
