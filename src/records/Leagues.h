/*
 * Defines the leagues and their categories, the records for league settings and ranked players,
 * and the seasons with their time left. The order of the League enum carries the ranking, and
 * LeagueModel maps ranges of it to categories. The name tables at the end supply the words from
 * which LeagueModel and LeagueUtils build their texts. SeasonList pairs the received seasons with
 * the moment from which their seconds count.
 */
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "core/time/Clock.h"
#include "describe/Enums.h"
#include "describe/Fields.h"
#include "describe/OrderedMap.h"

// Leagues by rating, and seasons. The leagues of the crown path are others: see ProgressionPath.h.
namespace nimbrel::vexmoor::records {

// The order matters: GetLeagueCategory compares leagues with <, so the leagues of a category must
// stay together. Within a category the numbers count down towards the next one, as from Silver4 to
// Silver1 and then Gold5. A new league needs its place here and an entry in the name table below.
enum class League : int {
  Wood,
  Bronze2,
  Bronze1,
  Silver4,
  Silver3,
  Silver2,
  Silver1,
  Gold5,
  Gold4,
  Gold3,
  Gold2,
  Gold1,
  Diamond5,
  Diamond4,
  Diamond3,
  Diamond2,
  Diamond1,
  Elite,
};

// Leagues that differ only in their number share one of these: Bronze2 and Bronze1 are both
// Bronze.
enum class LeagueCategory : int { Wood, Bronze, Silver, Gold, Diamond, Elite };

struct LeagueModel {
  int Id = 0;
  std::string Name;
  int RatingNeeded = 0;
  int DemotionThreshold = 0;
  float XpMultiplier = 0;

  static LeagueCategory GetLeagueCategory(League league);
  // How many are in each category, from how many are in each league.
  static describe::OrderedMap<LeagueCategory, int> GetLeagueCategoryDistribution(
      const describe::OrderedMap<League, int>& leagueDistribution);
  // The word comes from the category's name and the numeral from the digit at the end of the
  // league's name. Wood and Elite have no digit and stand alone.
  static std::string GetLeagueName(League league);      // "Silver IV"
  static std::string_view GetRomanNumeral(int number);  // of 1 to 5, else nothing

  static constexpr auto Fields() {
    using S = LeagueModel;
    using describe::Field;
    // The keys are given apart from the members, so renaming a member leaves its key as it is.
    return describe::List(
        Field("id", &S::Id), Field("name", &S::Name), Field("ratingNeeded", &S::RatingNeeded),
        Field("demotionThreshold", &S::DemotionThreshold), Field("xpMultiplier", &S::XpMultiplier));
  }
};

struct LeagueUtils {
  static std::string GetLeagueText(League league, bool useRomanNumeral);  // "Silver 4" or "Silver IV"
  // Of 0, which has none, to 3999; std::out_of_range for any other number.
  static std::string ToRoman(int number);
};

// A player in a ranking.
struct RankedPlayer {
  std::string PlayerId;
  std::string Username;
  int UsernameCode = 0;
  int Rating = 0;
  int LegendaryRating = 0;
  int Level = 0;
  int Prestige = 0;
  // A plain number. Inside this struct the name League means this member and hides the enum.
  int League = 0;
  std::string ClanName;
  int Icon = 0;

  static constexpr auto Fields() {
    using S = RankedPlayer;
    using describe::Field;
    // Several keys don't resemble their members, such as "gh" for LegendaryRating and "fg" for
    // Level, so check the pairs here when you add a field.
    return describe::List(Field("_id", &S::PlayerId), Field("u", &S::Username), Field("t", &S::UsernameCode),
                          Field("r", &S::Rating), Field("gh", &S::LegendaryRating), Field("fg", &S::Level),
                          Field("fs", &S::Prestige), Field("gg", &S::League), Field("go", &S::ClanName),
                          Field("x", &S::Icon));
  }
};

struct Season {
  int SeasonId = 0;
  std::int64_t SecondsLeft = 0;  // from the moment when the list was received

  static constexpr auto Fields() {
    return describe::List(describe::Field("i", &Season::SeasonId),
                          describe::Field("t", &Season::SecondsLeft));
  }
};

// The two members belong together. IsSeasonActive measures from SampledAt, so a new list with an
// old SampledAt would let its seasons end too early.
struct SeasonList {
  std::vector<Season> Seasons;
  core::Time SampledAt{};

  // An id below 1 means "no season", which is always active.
  bool IsSeasonActive(int seasonId, core::Time now) const;
};

}  // namespace nimbrel::vexmoor::records

// The spelling has an effect beyond the lookup: SplitName cuts the last digit off these names, and
// GetLeagueText shows what remains. "Silver4" becomes "Silver" and 4. A specialization has to
// stand in a namespace that encloses the template's own, hence its place outside the records
// namespace.
template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::records::League> {
  using E = vexmoor::records::League;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"Wood", E::Wood},         {"Bronze2", E::Bronze2},   {"Bronze1", E::Bronze1},
      {"Silver4", E::Silver4},   {"Silver3", E::Silver3},   {"Silver2", E::Silver2},
      {"Silver1", E::Silver1},   {"Gold5", E::Gold5},       {"Gold4", E::Gold4},
      {"Gold3", E::Gold3},       {"Gold2", E::Gold2},       {"Gold1", E::Gold1},
      {"Diamond5", E::Diamond5}, {"Diamond4", E::Diamond4}, {"Diamond3", E::Diamond3},
      {"Diamond2", E::Diamond2}, {"Diamond1", E::Diamond1}, {"Elite", E::Elite}};
};

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::records::LeagueCategory> {
  using E = vexmoor::records::LeagueCategory;
  // GetLeagueName shows these words as they stand, before the numeral if there is one.
  static constexpr std::pair<std::string_view, E> Names[] = {{"Wood", E::Wood},       {"Bronze", E::Bronze},
                                                             {"Silver", E::Silver},   {"Gold", E::Gold},
                                                             {"Diamond", E::Diamond}, {"Elite", E::Elite}};
};
