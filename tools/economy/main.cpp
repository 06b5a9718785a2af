/*
 * Measures bot matches once, then runs simulated players of two kinds through four weeks on those
 * measurements and prints what they got and when. Rules and economy data are loaded first, the
 * matches are played and printed, and both kinds then draw on the same measured matches, so they
 * differ only in how many they play a day. For each kind many players are simulated with different
 * seeds, and the one in the middle is printed in detail.
 */
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "Player.h"
#include "core/Files.h"
#include "engine/hux/util/Console.h"
#include "netplay/GameData.h"

// The sums behind data/config. Bots play matches; with what these bring, players of two kinds live through
// their first month by the servers' rules.
//
//   build/release/vexmoor-economy [matches of each mode, 20]      from the root of the project

namespace nimbrel::economy {
namespace {

constexpr int Days = 28;

struct Kind {
  const char* Name;
  int MatchesPerDay;
};
constexpr Kind Kinds[] = {{"casual", 3}, {"eager", 18}};

std::string Tell(const std::vector<std::string>& news) {
  return news.empty() ? "-" : fmt::format("{}", fmt::join(news, ", "));
}

// Everything new between two matches, the first included.
std::vector<std::string> Collect(const Player& player, int first, int last) {
  // Counts from 0 and leaves out last: 0 and 3 give the news of the first three matches. Nothing
  // here checks the range, so last must not pass the number of matches played.
  std::vector<std::string> news;
  for (int i = first; i < last; ++i) {
    const auto& match = player.GetMatches()[static_cast<std::size_t>(i)];
    news.insert(news.end(), match.News.begin(), match.News.end());
  }
  return news;
}

void PrintLife(const servers::EconomyData& data, const Matches& matches, const Kind& kind) {
  // Luck evens out over many: the one in the middle is told of.
  constexpr int Players = 101;
  std::vector<std::unique_ptr<Player>> players;
  for (std::uint32_t seed = 1; seed <= Players; ++seed) {
    players.push_back(std::make_unique<Player>(data, matches, kind.MatchesPerDay, seed));
    for (int day = 0; day < Days; ++day) players.back()->PlayDay();
  }
  // Once sorted by longest wait, a place in the list is a rank: of 101 players, index 50 has 50 on
  // either side, 10 ends the luckiest tenth and 90 begins the unluckiest.
  std::ranges::sort(players, {}, [](const auto& player) { return player->GetLongestWait(); });
  const Player& player = *players[Players / 2];
  const int perDay = kind.MatchesPerDay;

  fmt::print("\nThe {} player, {} matches a day\n", kind.Name, perDay);
  constexpr int MatchesOfAnHour = 10;
  // For the casual player ten matches reach into the fourth day, so these lines overlap with those
  // of the days below.
  for (int match = 0; match < MatchesOfAnHour; ++match) {
    fmt::print("  match {:2}  {}\n", match + 1, Tell(Collect(player, match, match + 1)));
  }
  for (int day = 0; day < 7; ++day) {
    fmt::print("  day {}     {}\n", day + 1, Tell(Collect(player, day * perDay, (day + 1) * perDay)));
  }
  for (int week = 0; week < Days / 7; ++week) {
    // The last match of the week: at 3 a day the first week ends with index 1 * 7 * 3 - 1 = 20.
    const auto& end = player.GetMatches()[static_cast<std::size_t>((week + 1) * 7 * perDay - 1)];
    fmt::print("  week {}    {} new things; {} coins and {} gems earned in all\n", week + 1,
               Collect(player, week * 7 * perDay, (week + 1) * 7 * perDay).size(), end.Coins, end.Gems);
  }
  const auto& shown = player.GetAccount().Shown;
  fmt::print(
      "  after {} days: {} crowns, level {}, {} animals, {} clothes, {} coins left\n", Days,
      player.GetAccount().GetCrowns(), shown.Level,
      std::ranges::count_if(shown.ItemsOwned, vexmoor::records::StoreConfiguration::IsAvatar),
      std::ranges::count_if(shown.ItemsOwned, [&](int id) { return data.Store->Clothing.Contains(id); }),
      shown.SoftCurrency);
  fmt::print("  longest wait for something new: {} matches; of the luckiest tenth {}, of the unluckiest {}\n",
             player.GetLongestWait(), players[Players / 10]->GetLongestWait(),
             players[Players - 1 - Players / 10]->GetLongestWait());
}

}  // namespace
}  // namespace nimbrel::economy

int main(int count, char** arguments) try {
  using namespace nimbrel;
  // Text that is no number counts as 0 for atoi and so becomes 1, as do negative numbers.
  const int matches = count > 1 ? std::max(std::atoi(arguments[1]), 1) : 20;
  hux::Console::SetSink([](std::string_view) {});
  const auto rules = netplay::LoadVornConfig(core::ReadFile("data/config/vornGameConfig.json"), true);
  const auto data = servers::EconomyData::Load(
      "data", netplay::LoadQuestConfig(core::ReadFile("data/config/questConfig.json")));
  const economy::Matches measured(*rules, *data.Quests, matches);
  measured.Print();
  for (const economy::Kind& kind : economy::Kinds) economy::PrintLife(data, measured, kind);
} catch (const std::exception& error) {
  fmt::print(stderr, "{}\n", error.what());
  return 1;
}
