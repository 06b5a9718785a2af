/*
 * Checks that times turn into month/day/year text and back, to the second, and that the parser
 * takes no other form.
 */
#include "core/time/Dates.h"

#include <gtest/gtest.h>

namespace {
using namespace nimbrel::core;
using namespace std::chrono_literals;

TEST(Dates, GoToTextAndBack) {
  const std::pair<Time, const char*> cases[] = {
      {Time{}, "01/01/0001 00:00:00"},
      {UnixEpoch, "01/01/1970 00:00:00"},
      {UnixEpoch + 951'827'696s, "02/29/2000 12:34:56"},
      {LatestTime, "12/31/9999 23:59:59"},
  };
  for (const auto& [time, text] : cases) {
    EXPECT_EQ(FormatTime(time), text);
    EXPECT_EQ(ParseTime(text), time) << text;
  }
  // Parts of a second are cut off, not rounded, and times past the year 9999 are shown as its last
  // second.
  EXPECT_EQ(FormatTime(UnixEpoch + 999ms), "01/01/1970 00:00:00");
  EXPECT_EQ(FormatTime(Time::max()), "12/31/9999 23:59:59");
  for (const char* text :
       {"", "2/29/2000 12:34:56", "02/29/2001 00:00:00", "13/01/2000 00:00:00", "01/01/2000 24:00:00",
        "01/01/2000 00:00:60", "01/01/0000 00:00:00", "01-01-2000 00:00:00", "01/01/2000 00:00:00 "}) {
    EXPECT_EQ(ParseTime(text), std::nullopt) << text;
  }
}

}  // namespace
