/*
 * Plays many matches of bots on several threads and adds up how they went. PlayMatches hands out
 * match numbers through an atomic counter, and PlayMatch runs one match on its own, keeps its
 * deaths and winner to itself, and takes the shared mutex only to add them to the figures. Level
 * and seed follow from the match number, so it doesn't matter which thread plays it.
 */
#include "tools/balance/Matches.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <thread>

#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "servers/match/MatchHost.h"

namespace nimbrel::balance {

using namespace vexmoorcore;

namespace {

// Grows the list with zeroed entries up to the index, which must not be negative. The reference
// holds only until the same list grows again.
template <class T>
T& At(std::vector<T>& list, int index) {
  if (static_cast<int>(list.size()) <= index) list.resize(static_cast<std::size_t>(index) + 1);
  return list[static_cast<std::size_t>(index)];
}

// Plays one match and adds what it was like.
void PlayMatch(const std::shared_ptr<const VornConfig>& rules, const LevelConfig& level, int gameMode,
               int seed, std::mutex& mutex, MatchFigures& figures) {
  servers::MatchHost match(rules, std::make_shared<QuestConfig>(), level, gameMode, seed,
                           servers::CreateLobby(*rules, level, gameMode, seed));
  const VornSession& session = match.GetSession();
  std::vector<std::pair<int, int>> deaths;  // minute and source, -1 for a player
  int winner = -1;
  while (!match.IsOver()) {
    match.Step();
    for (const VornEvent& event : match.GetSession().GetAllServerEvents()) {
      if (const auto* killed = std::get_if<VornPlayerKilledEvent>(&event)) {
        // Whoever falls by their own hand counts under the source of the damage, not under
        // players.
        const bool byPlayer = killed->KillerId >= 0 && killed->KillerId != killed->VictimId;
        deaths.emplace_back(session.GetFrameCounter() / FramesPerMinute, byPlayer ? -1 : killed->KilledBy);
      } else if (const auto* over = std::get_if<GameOverEvent>(&event); over && over->TeamPlacement == 0) {
        winner = over->ForTeam;
      }
    }
  }

  // Locked only from here on, so that matches run side by side and wait just for the adding up.
  const std::lock_guard lock(mutex);
  figures.Lengths.push_back(session.GetFrameCounter());
  ++At(figures.EndedInStep, session.GetStorm()->GetCurrentState().CurrentStep);
  for (const auto& [minute, source] : deaths) {
    ++At(figures.DeathsByMinute, minute);
    const LootConfig* item = source < 0 ? nullptr : rules->GetLootConfig(source);
    ++figures.Deaths[source < 0 ? "players" : item ? item->Name : "unknown"];
  }
  for (const VornPlayer* player : session.GetAllPlayers()) {
    // Each player counts twice, by animal and by level. In a team mode all members of the winning
    // team count as winners.
    for (AnimalFigures* animal :
         {&figures.Animals[player->Info.Avatar], &At(figures.Levels, player->Info.Level)}) {
      ++animal->Played;
      animal->Won += player->Info.Team == winner;
    }
  }
}

}  // namespace

// At least one level of the mode must be there besides the onboarding ones, since the match number
// is divided by their count. With three levels, matches 0, 3 and 6 share the first.
MatchFigures PlayMatches(std::shared_ptr<const VornConfig> rules, int gameMode, int matches) {
  std::vector<const LevelConfig*> levels;
  for (const LevelConfig& level : rules->Levels) {
    if (level.GameMode == gameMode && !level.Onboarding) levels.push_back(&level);
  }
  MatchFigures figures;
  std::mutex mutex;
  std::atomic<int> next = 0;
  {
    // The threads join at the end of this block, so the figures are complete before they are
    // sorted.
    std::vector<std::jthread> threads;
    for (unsigned i = 0; i < std::max(std::thread::hardware_concurrency(), 1u); ++i) {
      threads.emplace_back([&] {
        for (int match = next++; match < matches; match = next++) {
          PlayMatch(rules, *levels[static_cast<std::size_t>(match) % levels.size()], gameMode, match + 1,
                    mutex, figures);
        }
      });
    }
  }
  // Matches end in no fixed order, and readers pick percentiles by index.
  std::sort(figures.Lengths.begin(), figures.Lengths.end());
  return figures;
}

}  // namespace nimbrel::balance
