/*
 * Converts between moments and text of fixed width by splitting the ticks since 01/01/0001 into
 * whole days and the time within the day.
 */
#include "core/time/Dates.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>

namespace nimbrel::core {
namespace {

using namespace std::chrono;

constexpr sys_days FirstDay = year(1) / January / 1;

}  // namespace

std::string FormatTime(Time time) {
  // Moments past either end are written as that end, which keeps the year at four digits.
  const Ticks ticks = std::clamp(time, Time{}, LatestTime).time_since_epoch();
  const auto sinceFirstDay = floor<days>(ticks);
  const year_month_day date = FirstDay + sinceFirstDay;
  const hh_mm_ss clock(floor<seconds>(ticks - sinceFirstDay));
  return fmt::format("{:02}/{:02}/{:04} {:02}:{:02}:{:02}", static_cast<unsigned>(date.month()),
                     static_cast<unsigned>(date.day()), static_cast<int>(date.year()), clock.hours().count(),
                     clock.minutes().count(), clock.seconds().count());
}

std::optional<Time> ParseTime(std::string_view text) {
  constexpr std::string_view Form = "00/00/0000 00:00:00";
  if (text.size() != Form.size()) return std::nullopt;
  std::array<int, 6> parts{};  // month, day, year, hour, minute, second
  std::size_t part = 0;
  for (std::size_t i = 0; i < Form.size(); ++i) {
    // Each separator must match and moves on to the next part; the five of them keep the index
    // within the six parts.
    if (Form[i] != '0') {
      if (text[i] != Form[i]) return std::nullopt;
      ++part;
    } else {
      if (text[i] < '0' || text[i] > '9') return std::nullopt;
      // Digits gather from the left: "2026" goes 2, 20, 202, 2026.
      parts[part] = parts[part] * 10 + (text[i] - '0');
    }
  }
  const auto [month, day, year, hour, minute, second] = parts;
  const year_month_day date(std::chrono::year(year), std::chrono::month(static_cast<unsigned>(month)),
                            std::chrono::day(static_cast<unsigned>(day)));
  // The calendar type accepts year 0, which would lie before Time{}, so it is refused separately;
  // ok() turns down days such as 02/30.
  if (year < 1 || !date.ok() || hour > 23 || minute > 59 || second > 59) return std::nullopt;
  return Time(sys_days(date) - FirstDay + hours(hour) + minutes(minute) + seconds(second));
}

}  // namespace nimbrel::core
