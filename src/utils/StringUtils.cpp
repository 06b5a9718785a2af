/*
 * Turns durations, numbers and right-to-left text into what a label shows. A duration is split
 * into whole units, and the chosen ones are filled into translated terms, either one term per unit
 * or one term with several placeholders. A table of character ranges decides whether text reads
 * from the right, and its shaping and the label's alignment follow from that. The vexapp versions
 * at the end share these helpers, but have their own term below a minute and a second numbering of
 * alignments.
 */
#include "utils/StringUtils.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "platform/text/Utf8.h"
#include "platform/ui/Localisation.h"

namespace nimbrel::vexmoor {
namespace {

// Both ends belong to a range. The ranges must stay ascending and apart, since the binary search
// below goes by their ends.
constexpr std::pair<char32_t, char32_t> rightToLeft[] = {
    {0x05BE, 0x05BE},   {0x05C0, 0x05C0},   {0x05C3, 0x05C3},   {0x05C6, 0x05C6},   {0x05D0, 0x05EA},
    {0x05F0, 0x05F4},   {0x0608, 0x0608},   {0x060B, 0x060B},   {0x060D, 0x060D},   {0x061B, 0x061B},
    {0x061E, 0x064A},   {0x066D, 0x066F},   {0x0671, 0x06D5},   {0x06E5, 0x06E6},   {0x06EE, 0x06EF},
    {0x06FA, 0x070D},   {0x0710, 0x0710},   {0x0712, 0x072F},   {0x074D, 0x07A5},   {0x07B1, 0x07B1},
    {0x07C0, 0x07EA},   {0x07F4, 0x07F5},   {0x07FA, 0x07FA},   {0x0800, 0x0815},   {0x081A, 0x081A},
    {0x0824, 0x0824},   {0x0828, 0x0828},   {0x0830, 0x083E},   {0x0840, 0x0858},   {0x085E, 0x085E},
    {0x200F, 0x200F},   {0xFB1D, 0xFB1D},   {0xFB1F, 0xFB28},   {0xFB2A, 0xFB36},   {0xFB38, 0xFB3C},
    {0xFB3E, 0xFB3E},   {0xFB40, 0xFB41},   {0xFB43, 0xFB44},   {0xFB46, 0xFBC1},   {0xFBD3, 0xFD3D},
    {0xFD50, 0xFD8F},   {0xFD92, 0xFDC7},   {0xFDF0, 0xFDFC},   {0xFE70, 0xFE74},   {0xFE76, 0xFEFC},
    {0x10800, 0x10805}, {0x10808, 0x10808}, {0x1080A, 0x10835}, {0x10837, 0x10838}, {0x1083C, 0x1083C},
    {0x1083F, 0x10855}, {0x10857, 0x1085F}, {0x10900, 0x1091B}, {0x10920, 0x10939}, {0x1093F, 0x1093F},
    {0x10A00, 0x10A00}, {0x10A10, 0x10A13}, {0x10A15, 0x10A17}, {0x10A19, 0x10A33}, {0x10A40, 0x10A47},
    {0x10A50, 0x10A58}, {0x10A60, 0x10A7F}, {0x10B00, 0x10B35}, {0x10B40, 0x10B55}, {0x10B58, 0x10B72},
    {0x10B78, 0x10B7F}};

// The search goes on behind the inserted text, so a value that holds the placeholder isn't filled
// again. `what` must not be empty: an empty string is found everywhere, and the loop would not
// end.
void ReplaceAll(std::string& text, const std::string& what, std::string_view with) {
  for (std::size_t at = text.find(what); at != std::string::npos; at = text.find(what, at + with.size())) {
    text.replace(at, what.size(), with);
  }
}

// One unit of a duration, as its terms are named.
struct Unit {
  std::string_view Plural, Singular;
  std::int64_t Count;
};

// With 3 days, "short" takes the term TIME/DAYS_SHORT, "single" TIME/DAY_SINGLE and any other form
// TIME/DAYS. The placeholder keeps its plural name, {[NUM DAYS]}, in all of them.
std::string Part(const Unit& unit, std::string_view form) {
  const std::string term = fmt::format("TIME/{0}{1}", form == "single" ? unit.Singular : unit.Plural,
                                       form == "short" ? "_SHORT" : "");
  return utils::StringUtils::GetTranslatedTerm(term, fmt::format("NUM {0}", unit.Plural),
                                               std::to_string(unit.Count));
}

Unit Largest(std::int64_t seconds) {
  const utils::StringUtils::Duration duration(seconds);
  // To the nearest day; half a day goes to the even number.
  const auto days = static_cast<std::int64_t>(std::nearbyint(static_cast<double>(seconds) / 86400));
  // Whole days choose the unit, and only then does the rounded count matter: 84600 seconds stay 23
  // hours, while 129600, a day and a half, become 2 days.
  if (duration.Days >= 1) return {"DAYS", "DAY_SINGLE", days};
  if (duration.Hours >= 1) return {"HOURS", "HOUR_SINGLE", duration.Hours};
  if (duration.Minutes >= 1) return {"MINUTES", "MINUTE_SINGLE", duration.Minutes};
  return {"SECONDS", "SECOND_SINGLE", duration.Seconds};
}

// The alignment on the same line at the right; anything but a left one stays.
int RightOf(int alignment, bool isRich) {
  // Plain labels have the right alignment two after the left one, so 3 becomes 5; rich ones have
  // it three after, so 257 becomes 260. No result is itself a left value, so a second call changes
  // nothing.
  if (!isRich) return alignment == 0 || alignment == 3 || alignment == 6 ? alignment + 2 : alignment;
  return alignment == 257 || alignment == 1025 || alignment == 4097 ? alignment + 3 : alignment;
}

}  // namespace

namespace utils {

std::string StringUtils::FormatTime(std::int64_t seconds, bool truncated) {
  const Duration duration(seconds);
  const Unit units[] = {{"DAYS", "", duration.Days},
                        {"HOURS", "", duration.Hours},
                        {"MINUTES", "", duration.Minutes},
                        {"SECONDS", "", duration.Seconds}};
  // Not truncated, days, hours and minutes all appear, even as zeros, and seconds are dropped.
  int first = 0, last = 2;
  if (truncated) {
    while (first < 3 && units[first].Count == 0) ++first;
    // Starts at the first unit that isn't zero and adds the next, zero or not: 3600 gives 1 hour
    // and 0 minutes. Below a minute, `first` stops at 3 and seconds stand alone, also for 0.
    last = std::min(first + 1, 3);
  }
  std::string text = Part(units[first], "short");
  for (int i = first + 1; i <= last; ++i) text += " " + Part(units[i], "short");
  return text;
}

std::string StringUtils::FormatTimeShort(std::int64_t seconds) {
  return Part(Largest(seconds), "short");
}

std::string StringUtils::FormatTimeVerbose(std::int64_t seconds) {
  const Unit unit = Largest(seconds);
  // The rounded count decides: 100000 seconds are 1 day and take the singular, 0 seconds the
  // plural.
  return Part(unit, unit.Count == 1 ? "single" : "");
}

// The term decides which units show, as a placeholder it lacks changes nothing. Smaller units are
// what the larger ones leave: 90061 seconds fill in 1 for each of the four.
std::string StringUtils::FillLongForm(const std::string& term, const Duration& duration) {
  std::string text = Localisation::Translate(term);
  ReplaceAll(text, "{[NUM DAYS]}", std::to_string(duration.Days));
  ReplaceAll(text, "{[NUM HOURS]}", std::to_string(duration.Hours));
  ReplaceAll(text, "{[NUM MINUTES]}", std::to_string(duration.Minutes));
  ReplaceAll(text, "{[NUM SECONDS]}", std::to_string(duration.Seconds));
  return text;
}

std::string StringUtils::FormatTimeOld(std::int64_t seconds) {
  const Duration duration(seconds);
  return FillLongForm(GetLocalizationTerm(duration), duration);
}

std::string StringUtils::GetLocalizationTerm(const Duration& duration) {
  return duration.Days != 0    ? "TIME/DAYS_HOURS"
         : duration.Hours != 0 ? "TIME/HOURS_MINUTES"
                               : "TIME/MINUTES_SECONDS";
}

std::string StringUtils::GetTranslatedTerm(std::string_view term, std::string_view parameter,
                                           std::string_view value) {
  std::string text = Localisation::Translate(term);
  ReplaceAll(text, fmt::format("{{[{0}]}}", parameter), value);
  return text;
}

std::string StringUtils::GetNumberSuffix(int number) {
  const int rest = number % 100;
  // 11, 12 and 13 break the rule of the last digit, also after hundreds: 111 gives "th", but 121
  // leaves 21 and gives "st".
  if (rest >= 11 && rest <= 20) return "th";
  switch (rest % 10) {
    case 1:
      return "st";
    case 2:
      return "nd";
    case 3:
      return "rd";
    default:
      return "th";
  }
}

// The float nearest to 0.35 lies slightly below it and would round to .3 directly; read back from
// its text, it makes 3.5 tenths, which round up to .4.
std::string StringUtils::FloatStringWith1Decimal(float number) {
  // From the shortest text that means this number, so that 0.15 counts as a tie and goes up.
  const double shortest = std::strtod(fmt::format("{}", number).c_str(), nullptr);
  std::string text = fmt::format("{:.1f}", std::round(shortest * 10) / 10);
  // A small negative number such as -0.04 rounds to minus zero, which loses its sign here.
  if (text == "-0.0") return ".0";
  const std::size_t zero = text.starts_with("-0.") ? 1 : text.starts_with("0.") ? 0 : std::string::npos;
  if (zero != std::string::npos) text.erase(zero, 1);
  return text;
}

bool StringUtils::IsAnyCharacterRightToLeft(std::string_view text) {
  const std::u32string characters = ToCharacters(text);
  return std::any_of(characters.begin(), characters.end(), [](char32_t character) {
    // Finds the first range that ends at or after the character, the only one that can hold it.
    // 0x05BF lands on the range of 0x05C0 and fails the check of its start.
    const auto* range = std::lower_bound(std::begin(rightToLeft), std::end(rightToLeft), character,
                                         [](const auto& one, char32_t value) { return one.second < value; });
    return range != std::end(rightToLeft) && character >= range->first;
  });
}

std::string StringUtils::CheckArabic(std::string_view text) {
  return IsAnyCharacterRightToLeft(text) ? Localisation::ShapeRightToLeft(text) : std::string(text);
}

void StringUtils::RightAdjustTextIfContainsArabic(std::string_view text, PlainLabel* label) {
  if (label && IsAnyCharacterRightToLeft(text)) label->Alignment = RightOf(label->Alignment, false);
}

}  // namespace utils

namespace vexapp {

// Static methods don't override, so this repeats the base's steps in order to reach the
// GetLocalizationTerm of this struct.
std::string StringUtils::FormatTime(std::int64_t secondsRemaining) {
  const Duration duration(secondsRemaining);
  return FillLongForm(GetLocalizationTerm(duration), duration);
}

std::string StringUtils::GetLocalizationTerm(const Duration& duration) {
  const bool isUnderAMinute = duration.Days == 0 && duration.Hours == 0 && duration.Minutes == 0;
  return isUnderAMinute ? "TIME/SECONDS" : utils::StringUtils::GetLocalizationTerm(duration);
}

void StringUtils::RightAdjustTextIfContainsArabic(std::string_view text, Label* label) {
  if (!label || !IsAnyCharacterRightToLeft(text)) return;
  label->Alignment = RightOf(label->Alignment, dynamic_cast<RichLabel*>(label) != nullptr);
}

}  // namespace vexapp
}  // namespace nimbrel::vexmoor
