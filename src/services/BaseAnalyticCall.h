#pragma once
#include <exception>
#include <functional>
#include <set>
#include <string>
#include <string_view>

#include "services/Analytics.h"

namespace nimbrel::vexmoor::services {

// What is remembered until the app ends.
struct AnalyticsRun {
  bool HasReportedFailure = false;
  std::set<std::string, std::less<>> EventsLoggedOnce;
};

// Sends events to both analytics services, and keeps the crash reporter informed. Whatever a service does,
// the caller never notices: the first failure of a run goes to the crash reporter, later ones are ignored.
class BaseAnalyticCall {
 public:
  // With logEventOnce only the first time in a run of the app.
  static void LogEvent(std::string_view name, bool logEventOnce = false);
  static void LogEvent(std::string_view name, std::string_view parameterName, EventValue parameterValue);
  // One value that the services have no type for drops the whole event, with a warning.
  static void LogEvent(std::string_view name, const EventParameters& parameters);
  // Amounts of 0 or less are no change.
  static void LogCurrencyChange(std::string_view currencyType, int amountEarned, int amountSpent);
  static void SetUserId(std::string_view id);
  static void ServiceSetUserProperty(std::string_view name, std::string_view value);

  // What led to a crash, in the order in which it happened.
  static void LogBreadcrumb(std::string_view info);
  static void LogException(const std::exception& error);
  static void SetCrashReporterInfo(std::string_view playerId, std::string_view username);

  // A test begins a new run with {}.
  static inline AnalyticsRun Run;
};

}  // namespace nimbrel::vexmoor::services
