/*
 * Runs the program: main hands the arguments to Run, which settles address, folder and seed and
 * then goes one way: the window, the servers, a match over the network, many matches or a single
 * one. Bot matches that are played directly share PlayMatch, which steps a MatchHost to its end
 * and gathers a MatchResult. PlayOne follows one with a feed, while PlayMany spreads them over
 * threads and sums up. Failures travel as exceptions to main, which turns them into a line on
 * stderr and exit code 1.
 */
#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>
#include <mutex>
#include <random>
#include <thread>

#include "Feed.h"
#include "Game.h"
#include "Online.h"
#include "Options.h"
#include "core/Files.h"
#include "core/net/Endpoint.h"
#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "netplay/GameData.h"
#include "platform/device/Files.h"
#include "servers/match/MatchHost.h"
#include "utils/ConsoleRedirector.h"

// Plays matches of bots on this machine, as fast as it can, and tells what happens.

namespace nimbrel::app {
namespace {

using namespace vexmoorcore;
using Steady = std::chrono::steady_clock;

using servers::GameData;

// The lambda is generic in its parser, so both files keep their own result type and share the
// error handling. Only a GameDataError gets the path added; what ReadFile throws passes through as
// it is.
GameData LoadGameData() {
  const auto load = [](const std::string& path, auto parse) {
    try {
      return parse(core::ReadFile(path));
    } catch (const netplay::GameDataError& error) {
      throw std::runtime_error(fmt::format("{0} is broken: {1}.", path, error.what()));
    }
  };
  return {load("data/config/vornGameConfig.json",
               [](const std::string& text) { return netplay::LoadVornConfig(text, true); }),
          load("data/config/questConfig.json", netplay::LoadQuestConfig)};
}

// The maps to play on: the one asked for, or all that were made for the mode.
std::vector<const LevelConfig*> ChooseLevels(const VornConfig& rules, const Options& options) {
  // These point into rules.Levels, so the list is good only as long as the rules live.
  std::vector<const LevelConfig*> levels;
  std::string names;
  const int mode = options.Solo ? VornConfig::GameModeVornSolo : VornConfig::GameModeVornTeam;
  for (const LevelConfig& level : rules.Levels) {
    names += (names.empty() ? "" : ", ") + level.Name;
    // The conditional binds more loosely than the &&: without --map a level must fit the mode and
    // not be for onboarding, while with --map the name alone decides, even for a map of another
    // mode.
    if (options.Map.empty() ? level.GameMode == mode && !level.Onboarding : level.Name == options.Map) {
      levels.push_back(&level);
    }
  }
  if (levels.empty()) {
    throw std::invalid_argument(options.Map.empty()
                                    ? std::string("There is no map for this mode.")
                                    : fmt::format("There is no map {0}; there are {1}.", options.Map, names));
  }
  return levels;
}

// The simulation's lines that tell of something wrong. There should be none.
class ErrorLines {
 public:
  // The sink holds `this`, so the object has to outlive its use; the destructor takes the sink
  // away first. After twenty lines only the count goes on.
  ErrorLines() {
    Console::SetSink([this](std::string_view line) {
      if (!vexmoor::utils::ConsoleRedirector::IsError(line)) return;
      constexpr int MostPrinted = 20;
      // The servers go on when nobody reads this any more.
      if (++_count <= MostPrinted) std::fputs(fmt::format("{0}\n", line).c_str(), stderr);
    });
  }
  ~ErrorLines() { Console::SetSink({}); }
  int GetCount() const { return _count; }

 private:
  // Atomic, since PlayMany's matches can report from several threads at once.
  std::atomic<int> _count = 0;
};

struct MatchResult {
  // Thirty of them make a second of play.
  int Frames = 0;
  // The team with placement 0, or -1 if no GameOverEvent named one.
  int Winner = -1;
  std::uint64_t Hash = 0;
  std::map<std::string, int> Deaths;  // by what caused them
  // The index is the minute of the match. It ends with the last minute that had a death, so
  // results differ in length.
  std::vector<int> DeathsByMinute;
};

// Every frame's state counts, not only the last one's.
class RunningHash {
 public:
  void Add(const VornSession& session) { _hasher.Add(session.GetStateHash()); }
  std::uint64_t Value() const { return _hasher.Value(); }

 private:
  describe::Hasher _hasher;
};

// Plays one match to its end. `afterFrame` is called after each step, also after the one that ends
// the match, so it can react to the end while the match still exists. The lobby and the match get
// the same seed.
template <class AfterFrame>
MatchResult PlayMatch(const GameData& data, const LevelConfig& level, const Options& options,
                      std::int64_t seed, AfterFrame afterFrame) {
  const int mode = options.Solo ? VornConfig::GameModeVornSolo : VornConfig::GameModeVornTeam;
  servers::MatchHost match(data.Rules, data.Quests, level, mode, seed,
                           servers::CreateLobby(*data.Rules, level, mode, seed));
  MatchResult result;
  RunningHash hash;
  while (!match.IsOver()) {
    match.Step();
    if (options.Hash) hash.Add(match.GetSession());
    for (const VornEvent& event : match.GetSession().GetAllServerEvents()) {
      if (const auto* killed = std::get_if<VornPlayerKilledEvent>(&event)) {
        const LootConfig* item = data.Rules->GetLootConfig(killed->KilledBy);
        // A killer that is set and isn't the victim counts as "players", whatever the weapon was.
        // Otherwise the item gives its name, and one that the rules don't know becomes "unknown".
        ++result.Deaths[killed->KillerId >= 0 && killed->KillerId != killed->VictimId ? "players"
                        : item                                                        ? item->Name
                                                                                      : "unknown"];
        // Rounded down, so a death in the first minute counts at index 0. If the next one falls in
        // the fourth minute, the list grows to four entries and the two between stay 0.
        const auto minute = static_cast<std::size_t>(match.GetSession().GetFrameCounter() / FramesPerMinute);
        if (result.DeathsByMinute.size() <= minute) result.DeathsByMinute.resize(minute + 1);
        ++result.DeathsByMinute[minute];
      } else if (const auto* over = std::get_if<GameOverEvent>(&event); over && over->TeamPlacement == 0) {
        result.Winner = over->ForTeam;
      }
    }
    afterFrame(match);
  }
  result.Frames = match.GetSession().GetFrameCounter();
  result.Hash = hash.Value();
  return result;
}

// Always sixteen digits, with zeros in front, so that two lines can be compared as text.
void PrintHash(std::uint64_t hash, std::int64_t frames) {
  fmt::print("hash {0:016x} frames {1}\n", hash, frames);
}

void PlayOne(const GameData& data, const LevelConfig& level, const Options& options, std::int64_t seed) {
  fmt::print("{0}, {1}, seed {2}\n", level.Name, options.Solo ? "solo" : "teams", seed);
  // A feed needs the match, which exists only inside PlayMatch, so the first frame's callback
  // makes it. The pointer stands out here to last from frame to frame.
  std::unique_ptr<Feed> feed;
  const auto start = Steady::now();
  const MatchResult result = PlayMatch(data, level, options, seed, [&](servers::MatchHost& match) {
    if (!feed) feed = std::make_unique<Feed>(match);
    feed->Follow();
    const VornSession& session = match.GetSession();
    // Every ten seconds of play.
    if (session.GetFrameCounter() % 300 == 0) {
      ShowProgress(fmt::format("{0:>5}  {1} players, {2} teams left", MatchTime(session.GetFrameCounter()),
                               session.GetPlayersAlive(), session.GetTeamsActiveCount()));
    }
    if (match.IsOver()) feed->PrintResult();
  });
  const double seconds = std::chrono::duration<double>(Steady::now() - start).count();
  // 9000 frames are 300 s of play; done in 2 s, that is 150 times as fast as real time.
  fmt::print("\n{0} of play in {1:.2f} s, {2:.0f} times as fast as real time\n", MatchTime(result.Frames),
             seconds, result.Frames / 30.0 / seconds);
  if (options.Hash) PrintHash(result.Hash, result.Frames);
}

// Match i is played with the seed firstSeed + i, on map i modulo the number of maps, and its
// result goes into slot i. So the summary and the hash don't depend on which thread played what,
// or on which match was over first.
void PlayMany(const GameData& data, const std::vector<const LevelConfig*>& levels, const Options& options,
              std::int64_t firstSeed) {
  const auto start = Steady::now();
  // Has its full size before the threads start, so each can write into its own slot without a
  // lock.
  std::vector<MatchResult> results(static_cast<std::size_t>(options.Matches));
  std::atomic<int> next = 0, done = 0;
  std::mutex printing;
  {
    // The threads join at the end of this block, so the results are complete before they are
    // summed up.
    std::vector<std::jthread> threads;
    // hardware_concurrency returns 0 where it can't tell, and then one thread does the work.
    for (unsigned i = 0; i < std::max(std::thread::hardware_concurrency(), 1u); ++i) {
      threads.emplace_back([&] {
        // The atomic counter gives out each number once; a thread that draws one past the last
        // match is done.
        for (int match = next++; match < options.Matches; match = next++) {
          const LevelConfig& level = *levels[static_cast<std::size_t>(match) % levels.size()];
          results[static_cast<std::size_t>(match)] =
              PlayMatch(data, level, options, firstSeed + match, [](servers::MatchHost&) {});
          // The count rises under the same lock that guards the printing, so the progress shown
          // never goes back.
          const std::lock_guard lock(printing);
          ShowProgress(fmt::format("{0} of {1} matches", ++done, options.Matches));
        }
      });
    }
  }

  describe::Hasher hash;
  std::int64_t frames = 0;
  int won = 0, deaths = 0;
  std::map<std::string, int> causes;
  std::vector<int> lengths, byMinute;
  for (const MatchResult& result : results) {
    hash.Add(result.Hash);
    frames += result.Frames;
    lengths.push_back(result.Frames);
    won += result.Winner >= 0;
    for (const auto& [cause, count] : result.Deaths) {
      causes[cause] += count;
      deaths += count;
    }
    // Grows to the longest match so far; a shorter one adds nothing to the later minutes.
    byMinute.resize(std::max(byMinute.size(), result.DeathsByMinute.size()));
    for (std::size_t i = 0; i < result.DeathsByMinute.size(); ++i) byMinute[i] += result.DeathsByMinute[i];
  }
  const double seconds = std::chrono::duration<double>(Steady::now() - start).count();
  ClearProgress();
  fmt::print("{0} matches, {1} with a winner\n", options.Matches, won);
  std::sort(lengths.begin(), lengths.end());
  // Cuts a twentieth off at each end, which leaves nine of ten. Of 100 matches that is 5, so the
  // range goes from lengths[5] to lengths[94]. With fewer than 20 matches it is 0, and the range
  // is that of all.
  const std::size_t twentieth = lengths.size() / 20;
  fmt::print("length    {0} to {1}, {2} on average, nine of ten {3} to {4}\n", MatchTime(lengths.front()),
             MatchTime(lengths.back()), MatchTime(static_cast<int>(frames / options.Matches)),
             MatchTime(lengths[twentieth]), MatchTime(lengths[lengths.size() - 1 - twentieth]));
  fmt::print("knockouts {0:.1f} in a match; minute by minute", static_cast<double>(deaths) / options.Matches);
  // Divided by all matches, also by those that were over before that minute.
  for (const int count : byMinute) fmt::print(" {0:.1f}", static_cast<double>(count) / options.Matches);
  fmt::print("\n");
  std::vector<std::pair<std::string, int>> ordered(causes.begin(), causes.end());
  // Stable, so causes with equal counts keep the map's alphabetical order.
  std::stable_sort(ordered.begin(), ordered.end(),
                   [](const auto& a, const auto& b) { return a.second > b.second; });
  // Without a death the list is empty, so nothing gets divided by 0.
  for (const auto& [cause, count] : ordered)
    fmt::print("  {0:>5.1f} %  by {1}\n", 100.0 * count / deaths, cause);
  fmt::print("{0:.1f} s, {1:.0f} times as fast as real time\n", seconds,
             static_cast<double>(frames) / 30 / seconds);
  if (options.Hash) PrintHash(hash.Value(), frames);
}

int Run(const std::vector<std::string>& arguments) {
  Options options = ParseOptions(arguments);
  if (options.Help) {
    fmt::print("{0}", Usage);
    return 0;
  }
  const bool isServedHere = core::IsOwnAddress(options.Servers.Address);
  // The player's own data knows the account, whichever build of the game it is opened with.
  if (options.Servers.Folder.empty())
    options.Servers.Folder = isServedHere ? platform::Files::Folder() + "/servers" : ".";
  // Stands before the game data is read, so that errors are counted from there until Run ends.
  const ErrorLines errors;
  // A seed that is drawn lies between 0 and 999999, and PlayOne prints it, so its match can be
  // played again with --seed.
  const std::int64_t seed = options.HasSeed ? options.Seed : std::random_device()() % 1'000'000;
  if (!options.Bots && !options.Serve && options.OnlineClients == 0) {
    if (!isServedHere && !std::filesystem::exists(options.Servers.Folder + "/certificate.pem"))
      throw std::runtime_error(fmt::format(
          "{0} is no address of this machine. To play there, put the certificate.pem of its "
          "servers into {1}.",
          options.Servers.Address, std::filesystem::weakly_canonical(options.Servers.Folder).string()));
    // The game would wait for a match on a map that isn't there.
    if (!options.Map.empty()) ChooseLevels(*LoadGameData().Rules, options);
    // False means that there is no window to play in; the run then goes on below with a match in
    // text.
    if (PlayGame({.Solo = options.Solo,
                  .Map = options.Map,
                  .Seed = seed,
                  .IsWatched = options.Watch,
                  .Pictures = options.Pictures,
                  .Player = options.Player,
                  .Address = options.Servers.Address,
                  .Folder = options.Servers.Folder,
                  .HasOwnServers = isServedHere}))
      return 0;
    fmt::print("Nothing can be drawn here, so this only tells of a match.\n");
  }
  const GameData data = LoadGameData();
  const auto levels = ChooseLevels(*data.Rules, options);
  // The seed chooses among the maps: with four of them, seed 10 takes index 2. A map asked for by
  // name is alone in the list if its name is unique.
  const LevelConfig& level = *levels[static_cast<std::size_t>(seed) % levels.size()];
  if (options.Serve) {
    // The seed's choice counts for the other ways to play; the servers get a map only if --map
    // named one.
    Serve(data, options.Map.empty() ? nullptr : &level, options, seed);
    return 0;
  }
  if (options.OnlineClients > 0) {
    PlayOnline(data, level, options, seed);
  } else if (options.Matches > 1) {
    PlayMany(data, levels, options, seed);
  } else {
    PlayOne(data, level, options, seed);
  }
  // The matches are over and their results printed by now, but errors on the way still make the
  // program end with 1.
  if (errors.GetCount() > 0)
    throw std::runtime_error(fmt::format("{0} errors were reported.", errors.GetCount()));
  return 0;
}

}  // namespace
}  // namespace nimbrel::app

// Returns 0 only if Run came through and its output could be written.
int main(int argc, char** argv) {
  // Whoever reads along in a file or a pipe sees each line when it is written.
  std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
  try {
    // Leaves out argv[0], the program's own name.
    const int code = nimbrel::app::Run({argv + 1, argv + argc});
    // On a full disk the last lines are lost only now.
    if (std::fflush(stdout) != 0 || std::ferror(stdout))
      throw std::runtime_error("The output can't be written.");
    return code;
  } catch (const std::exception& error) {
    fmt::print(stderr, "{0}\n", error.what());
    return 1;
  }
}
