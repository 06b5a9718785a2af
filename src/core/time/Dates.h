#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "core/time/Clock.h"

// Moments as text, the same in every language and always in UTC: "12/23/2026 08:05:00", to the second. They
// range from Time{} to LatestTime.
namespace nimbrel::core {

// 12/31/9999 23:59:59, which stands for "never".
inline constexpr Time LatestTime{std::chrono::seconds(315'537'897'599)};

std::string FormatTime(Time time);
// Nothing for any other form, and for days that no calendar has.
std::optional<Time> ParseTime(std::string_view text);

}  // namespace nimbrel::core
