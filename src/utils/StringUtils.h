#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/ui/Graphics.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor {
namespace utils {

// Durations, numbers and right-to-left text as the player reads them. Words come from the terms of the
// group "TIME".
struct StringUtils {
  // Whole units; seconds are never negative here.
  struct Duration {
    std::int64_t Days, Hours, Minutes, Seconds;
    explicit Duration(std::int64_t seconds)
        : Days(seconds / 86400),
          Hours(seconds / 3600 % 24),
          Minutes(seconds / 60 % 60),
          Seconds(seconds % 60) {}
  };

  // The two largest units, or days, hours and minutes when not truncated.
  static std::string FormatTime(std::int64_t seconds, bool truncated);
  // The largest unit alone, short ("3d") or in words ("3 days"). Days are rounded.
  static std::string FormatTimeShort(std::int64_t seconds);
  static std::string FormatTimeVerbose(std::int64_t seconds);
  // As one term says it; which one depends on the largest unit.
  static std::string FormatTimeOld(std::int64_t seconds);
  static std::string GetLocalizationTerm(const Duration& duration);
  static std::string GetTranslatedTerm(std::string_view term, std::string_view parameter,
                                       std::string_view value);

  // "st", "nd", "rd" or "th", without the number.
  static std::string GetNumberSuffix(int number);
  // One decimal digit and no zero before the point: 12.0, .5, .0
  static std::string FloatStringWith1Decimal(float number);

  static bool IsAnyCharacterRightToLeft(std::string_view text);
  // Prepared for a label when it reads from the right, else unchanged.
  static std::string CheckArabic(std::string_view text);
  // Moves a label from left to right alignment when the text reads from the right.
  static void RightAdjustTextIfContainsArabic(std::string_view text, PlainLabel* label);

 protected:
  static std::string FillLongForm(const std::string& term, const Duration& duration);
};

}  // namespace utils

namespace vexapp {

// The app layer's variant: it has a term of its own for less than a minute, and knows rich labels.
struct StringUtils : utils::StringUtils {
  static std::string FormatTime(std::int64_t secondsRemaining);
  static std::string GetLocalizationTerm(const Duration& duration);
  static void RightAdjustTextIfContainsArabic(std::string_view text, Label* label);
};

}  // namespace vexapp
}  // namespace nimbrel::vexmoor
