#pragma once
#include <cstdint>
#include <exception>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "services/Service.h"

// Where the game reports what players do and what goes wrong. Any call may throw; services/BaseAnalyticCall.h
// is the way to use them.
namespace nimbrel::vexmoor::services {

// A parameter of an event, as the game has it. The last two, no value and a single-precision number, are what
// the services have no type for.
using EventValue = std::variant<std::string, int, std::int64_t, double, bool, std::monostate, float>;
using EventParameters = std::vector<std::pair<std::string, EventValue>>;

// The phone's analytics.
class Analytics : public Service<Analytics> {
 public:
  using Value = std::variant<std::string, std::int64_t, double>;
  using Parameters = std::vector<std::pair<std::string, Value>>;

  virtual void LogEvent(std::string_view /*name*/, const Parameters& /*parameters*/) {}
  virtual void EarnVirtualCurrency(std::string_view /*currency*/, int /*amount*/) {}
  virtual void SpendVirtualCurrency(std::string_view /*currency*/, int /*amount*/) {}
  virtual void SetUserId(std::string_view /*id*/) {}
  virtual void SetUserProperty(std::string_view /*name*/, std::string_view /*value*/) {}
};

// The engine's own.
class EngineAnalytics : public Service<EngineAnalytics> {
 public:
  virtual bool IsEnabled() const { return false; }
  virtual void CustomEvent(std::string_view /*name*/, const EventParameters& /*parameters*/) {}
  virtual void SetUserId(std::string_view /*id*/) {}
};

class CrashReports : public Service<CrashReports> {
 public:
  // A line of what led to a crash.
  virtual void Log(std::string_view /*line*/) {}
  virtual void Report(const std::exception& /*error*/) {}
  virtual void SetUserId(std::string_view /*id*/) {}
  virtual void SetKey(std::string_view /*key*/, std::string_view /*value*/) {}
};

// Whether the phone has what analytics, remote values and push notices need.
class DependencyCheck : public Service<DependencyCheck> {
 public:
  virtual void Start(std::function<void(bool areAvailable)> done) { done(true); }
};

}  // namespace nimbrel::vexmoor::services
