#include "services/BaseAnalyticCall.h"

#include <optional>

#include "core/log/Logger.h"
#include "platform/device/Log.h"

namespace nimbrel::vexmoor::services {

using core::Loggers;

namespace {

template <class Call>
void Guarded(Call&& call) {
  try {
    call();
  } catch (const std::exception& error) {
    if (!std::exchange(BaseAnalyticCall::Run.HasReportedFailure, true)) BaseAnalyticCall::LogException(error);
  }
}

template <class Call>
void AskCrashReporter(std::string_view what, Call&& call) {
  try {
    call(CrashReports::Current());
  } catch (const std::exception& error) {
    Loggers::System.Error("The crash reporter refused {0}: {1}", what, error.what());
  }
}

std::optional<Analytics::Value> Convert(const EventValue& value) {
  struct {
    std::optional<Analytics::Value> operator()(const std::string& text) const { return text; }
    std::optional<Analytics::Value> operator()(int number) const { return std::int64_t{number}; }
    std::optional<Analytics::Value> operator()(std::int64_t number) const { return number; }
    std::optional<Analytics::Value> operator()(double number) const { return number; }
    std::optional<Analytics::Value> operator()(bool is) const { return std::int64_t{is}; }
    std::optional<Analytics::Value> operator()(std::monostate) const { return std::nullopt; }
    std::optional<Analytics::Value> operator()(float) const { return std::nullopt; }
  } convert;
  return std::visit(convert, value);
}

}  // namespace

void BaseAnalyticCall::LogEvent(std::string_view name, bool logEventOnce) {
  if (logEventOnce && !Run.EventsLoggedOnce.emplace(name).second) return;
  LogEvent(name, EventParameters{});
}

void BaseAnalyticCall::LogEvent(std::string_view name, std::string_view parameterName,
                                EventValue parameterValue) {
  LogEvent(name, EventParameters{{std::string(parameterName), std::move(parameterValue)}});
}

void BaseAnalyticCall::LogEvent(std::string_view name, const EventParameters& parameters) {
  Analytics::Parameters converted;
  for (const auto& [key, value] : parameters) {
    auto known = Convert(value);
    if (!known) return platform::Log::Warning("{0}: {1} has a wrong format, the event is dropped", name, key);
    converted.emplace_back(key, *std::move(known));
  }
  Guarded([&] { Analytics::Current().LogEvent(name, converted); });
  Guarded([&] {
    if (EngineAnalytics::Current().IsEnabled()) EngineAnalytics::Current().CustomEvent(name, parameters);
  });
}

void BaseAnalyticCall::LogCurrencyChange(std::string_view currencyType, int amountEarned, int amountSpent) {
  Guarded([&] {
    if (amountEarned > 0) Analytics::Current().EarnVirtualCurrency(currencyType, amountEarned);
    if (amountSpent > 0) Analytics::Current().SpendVirtualCurrency(currencyType, amountSpent);
  });
}

void BaseAnalyticCall::SetUserId(std::string_view id) {
  Guarded([&] {
    if (EngineAnalytics::Current().IsEnabled()) EngineAnalytics::Current().SetUserId(id);
  });
  Guarded([&] { Analytics::Current().SetUserId(id); });
}

void BaseAnalyticCall::ServiceSetUserProperty(std::string_view name, std::string_view value) {
  Guarded([&] { Analytics::Current().SetUserProperty(name, value); });
}

void BaseAnalyticCall::LogBreadcrumb(std::string_view info) {
  AskCrashReporter("a line", [&](CrashReports& reporter) { reporter.Log(info); });
}

void BaseAnalyticCall::LogException(const std::exception& error) {
  AskCrashReporter("an exception", [&](CrashReports& reporter) { reporter.Report(error); });
}

void BaseAnalyticCall::SetCrashReporterInfo(std::string_view playerId, std::string_view username) {
  AskCrashReporter("the player", [&](CrashReports& reporter) {
    reporter.SetUserId(playerId);
    reporter.SetKey("username", username);
  });
}

}  // namespace nimbrel::vexmoor::services
