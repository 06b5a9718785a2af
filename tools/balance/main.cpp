/*
 * Prints balance tables for the current rules: first a grid of duels between all weapons, then
 * figures for solo and team matches of bots. Run reads the counts from the command line, loads the
 * rules once and passes them to both parts. Errors thrown on the way end in main, which prints
 * them and returns 1.
 */
#include <fmt/format.h>

#include <charconv>

#include "core/Files.h"
#include "engine/hux/util/Console.h"
#include "netplay/GameData.h"
#include "tools/balance/Duels.h"
#include "tools/balance/Matches.h"

// Prints what weapons, animals and the storm come to with the rules as they are:
//   vexmoor-balance [DUELS [MATCHES]]   so many duels for each pair of weapons, and matches for each mode
namespace nimbrel::balance {
namespace {

using namespace vexmoorcore;

// Needs at least two weapons, as the average divides by the number of others.
void PrintWeapons(const VornConfig& rules, int duels) {
  const auto weapons = GetWeapons(rules);
  fmt::print("Duels won, in percent\n{0:<18} {1:>6} {2:>4} |", "", "rarity", "all");
  for (const LootConfig* weapon : weapons) fmt::print(" {0:>5}", weapon->Name.substr(0, 5));
  for (const LootConfig* weapon : weapons) {
    double sum = 0;
    std::string row;
    for (const LootConfig* other : weapons) {
      // Each pair is fought twice, once for either row, with places and seeds matched the other
      // way round. The two shares therefore needn't add up to 100.
      const double share = 100 * ShareOfWins(rules, weapon->Id, other->Id, duels);
      row += fmt::format(" {0:>5.0f}", share);
      // A weapon against itself shows in the grid but stays out of its average. Shares of 50
      // against itself, 60 and 80 give 140 / 2 = 70.
      if (other != weapon) sum += share;
    }
    fmt::print("\n{0:<18} {1:>6} {2:>4.0f} |{3}", weapon->Name, weapon->Stats.Get(ItemStateType::Rarity),
               sum / static_cast<double>(weapons.size() - 1), row);
  }
  fmt::print("\n");
}

// Minutes and two digits of seconds, such as 2:05. Frames short of a full second are dropped.
std::string Clock(int frames) {
  return fmt::format("{0}:{1:02}", frames / FramesPerMinute, frames / FramesPerSecond % 60);
}

void PrintMatches(const MatchFigures& figures, const char* mode) {
  // Lengths must be sorted and not empty. Of 400 matches, a twentieth is 20, so the line names
  // entries 20 and 379, with 360 matches from one to the other, and entry 200 as the middle.
  const std::size_t matches = figures.Lengths.size();
  // The whole is at least 1, so that a level nobody played shows 0 instead of dividing by zero.
  const auto percent = [](double part, double whole) { return 100 * part / std::max(whole, 1.0); };
  fmt::print("\n{0} {1} matches, nine of ten take {2} to {3}, half of them up to {4}\n", matches, mode,
             Clock(figures.Lengths[matches / 20]), Clock(figures.Lengths[matches - 1 - matches / 20]),
             Clock(figures.Lengths[matches / 2]));
  fmt::print("ended in storm step, percent:");
  for (const int count : figures.EndedInStep)
    fmt::print(" {0:.0f}", percent(count, static_cast<double>(matches)));
  fmt::print("\ndeaths in each minute:");
  int deaths = 0;
  for (const int count : figures.DeathsByMinute) {
    // An average per match, not a percentage. The sum of the counts then serves as the whole for
    // the causes below.
    fmt::print(" {0:.1f}", static_cast<double>(count) / static_cast<double>(matches));
    deaths += count;
  }
  fmt::print("\ndeaths by cause, percent:");
  for (const auto& [cause, count] : figures.Deaths)
    fmt::print("  {0} {1:.1f}", cause, percent(count, deaths));
  fmt::print("\nwins by animal, percent:");
  for (const auto& [id, animal] : figures.Animals)
    fmt::print("  {0} {1:.1f}", id, percent(animal.Won, animal.Played));
  fmt::print("\nwins by level, percent:");
  for (const AnimalFigures& level : figures.Levels) fmt::print(" {0:.1f}", percent(level.Won, level.Played));
  fmt::print("\n");
}

// Takes the whole text or nothing: "12x", an empty text, a leading space or plus and a number too
// large for an int are all refused, as is anything outside 1 to most.
int ParseCount(const char* text, int most) {
  int count = 0;
  const std::string_view all(text);
  const auto [end, error] = std::from_chars(all.data(), all.data() + all.size(), count);
  if (error != std::errc() || end != all.data() + all.size() || count < 1 || count > most) {
    throw std::invalid_argument(fmt::format("\"{0}\" is no number from 1 to {1}.", text, most));
  }
  return count;
}

int Run(int argc, char** argv) {
  const int duels = argc > 1 ? ParseCount(argv[1], 10000) : 100;
  const int matches = argc > 2 ? ParseCount(argv[2], 100000) : 400;
  // Drops what is written to the engine's Console, so that it doesn't get between the tables.
  Console::SetSink([](std::string_view) {});
  const auto rules = netplay::LoadVornConfig(core::ReadFile("data/config/vornGameConfig.json"), true);
  PrintWeapons(*rules, duels);
  PrintMatches(PlayMatches(rules, VornConfig::GameModeVornSolo, matches), "solo");
  PrintMatches(PlayMatches(rules, VornConfig::GameModeVornTeam, matches), "team");
  return 0;
}

}  // namespace
}  // namespace nimbrel::balance

int main(int argc, char** argv) {
  try {
    return nimbrel::balance::Run(argc, argv);
  } catch (const std::exception& error) {
    fmt::print(stderr, "{0}\n", error.what());
    return 1;
  }
}
