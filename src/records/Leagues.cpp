/*
 * Turns leagues into categories and display texts, and checks whether a season still runs. The
 * texts are cut from the enum's names: SplitName separates the word from the digit, and the
 * callers join them again with a Roman or an ordinary number. Season checks compare the time since
 * the list was sampled with the seconds each season had left then.
 */
#include "records/Leagues.h"

#include <stdexcept>

namespace nimbrel::vexmoor::records {
namespace {

// "Silver" and 4 from Silver4, "Wood" and 0 from Wood.
std::pair<std::string, int> SplitName(League league) {
  std::string name(describe::EnumName(league));
  const int number = !name.empty() && name.back() >= '0' && name.back() <= '9' ? name.back() - '0' : 0;
  // Only a digit from 1 to 9 is cut off, so a name without one stays whole.
  if (number > 0) name.pop_back();
  return {name, number};
}

}  // namespace

LeagueCategory LeagueModel::GetLeagueCategory(League league) {
  // Each test names the first league of the next category, so the chain depends on the order of
  // the enum. Gold3 fails the first three tests and is below Diamond5, which makes it Gold.
  if (league < League::Bronze2) return LeagueCategory::Wood;
  if (league < League::Silver4) return LeagueCategory::Bronze;
  if (league < League::Gold5) return LeagueCategory::Silver;
  if (league < League::Diamond5) return LeagueCategory::Gold;
  return league < League::Elite ? LeagueCategory::Diamond : LeagueCategory::Elite;
}

describe::OrderedMap<LeagueCategory, int> LeagueModel::GetLeagueCategoryDistribution(
    const describe::OrderedMap<League, int>& leagueDistribution) {
  describe::OrderedMap<LeagueCategory, int> result;
  // Leagues of one category add up: 3 in Silver4 and 2 in Silver1 give 5 for Silver.
  for (const auto& [league, count] : leagueDistribution) result[GetLeagueCategory(league)] += count;
  return result;
}

std::string LeagueModel::GetLeagueName(League league) {
  const std::string category(describe::EnumName(GetLeagueCategory(league)));
  const int number = SplitName(league).second;
  return number == 0 ? category : category + " " + std::string(GetRomanNumeral(number));
}

std::string_view LeagueModel::GetRomanNumeral(int number) {
  constexpr std::string_view Numerals[] = {"", "I", "II", "III", "IV", "V"};
  // The range is tested before the array is read, so other numbers give an empty text.
  return number >= 1 && number <= 5 ? Numerals[number] : "";
}

std::string LeagueUtils::GetLeagueText(League league, bool useRomanNumeral) {
  const auto [name, number] = SplitName(league);
  if (number == 0) return name;
  return name + " " + (useRomanNumeral ? ToRoman(number) : std::to_string(number));
}

std::string LeagueUtils::ToRoman(int number) {
  if (number < 0 || number > 3999) throw std::out_of_range("insert value betwheen 1 and 3999");
  constexpr std::pair<int, std::string_view> Numerals[] = {
      {1000, "M"}, {900, "CM"}, {500, "D"}, {400, "CD"}, {100, "C"}, {90, "XC"}, {50, "L"},
      {40, "XL"},  {10, "X"},   {9, "IX"},  {5, "V"},    {4, "IV"},  {1, "I"}};
  std::string text;
  // Takes the largest value that still fits, as often as it fits: 14 gives X, then IV. Pairs such
  // as 9 must stand before 5, or 9 would become VIIII. For 0 nothing fits and the text stays
  // empty.
  for (const auto& [value, numeral] : Numerals) {
    for (; number >= value; number -= value) text += numeral;
  }
  return text;
}

bool SeasonList::IsSeasonActive(int seasonId, core::Time now) const {
  if (seasonId < 1) return true;
  const std::int64_t elapsed = std::chrono::duration_cast<std::chrono::seconds>(now - SampledAt).count();
  for (const Season& season : Seasons) {
    // A season of 60 seconds is still active when 60 whole seconds have passed, but not at 61. An
    // id that isn't in the list ends up as inactive.
    if (season.SeasonId == seasonId && season.SecondsLeft >= elapsed) return true;
  }
  return false;
}

}  // namespace nimbrel::vexmoor::records
