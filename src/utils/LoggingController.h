#pragma once
#include <string>
#include <vector>

#include "core/log/Logger.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::utils {

// Sets which areas of the game log in detail, from the first scene of a build. What is left at a level of
// developers is told loudly.
class LoggingController : public Component {
 public:
  struct Entry {
    std::string _name;  // of one of core::Loggers; others are ignored
    core::LogLevel level = core::LogLevel::Info;

    static constexpr auto Fields() {
      return describe::List(describe::Field("_name", &Entry::_name), describe::Field("level", &Entry::level));
    }
  };
  std::vector<Entry> loggers;

  void OnWake() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("loggers", &LoggingController::loggers));
  }
};

}  // namespace nimbrel::vexmoor::utils

template <>
struct nimbrel::describe::EnumNames<nimbrel::core::LogLevel> {
  using E = core::LogLevel;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"Trace", E::Trace}, {"Debug", E::Debug}, {"Info", E::Info}, {"Warn", E::Warn}, {"Error", E::Error}};
};
