#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

#include "core/Files.h"
#include "describe/Json.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "netplay/GameData.h"
#include "servers/match/MatchHost.h"

// How much of each quest a match brings, played by bots: the ground on which data/config stands. Prints for
// each goal how far a player comes in one match, and how many matches the quest takes: everybody on average,
// and those with at least three knockouts. Run it from the root of the project: vexmoor-economy [matches].

namespace nimbrel::economy {
namespace {

using namespace vexmoorcore;

struct Line {
  Quest::Definition::Goal Goal;
  int QuestId = 0;
  double All = 0, Good = 0;
};

// All goals as one quest that never ends, since a match counts only one.
std::vector<Line> TakeGoals(QuestConfig& quests) {
  std::vector<Line> lines;
  for (const auto* list : {&quests.dailyQuests, &quests.onboardingQuests}) {
    for (const Quest::Definition& quest : *list) {
      for (const Quest::Definition::Goal& goal : quest.steps.at(0).goals)
        lines.push_back({goal, quest.questId});
    }
  }
  lines.push_back({quests.dailyGachaQuest.steps.at(0).goals.at(0), quests.dailyGachaQuest.questId});
  auto& goals = quests.dailyGachaQuest.steps.at(0).goals;
  goals.clear();
  for (const Line& line : lines) {
    goals.push_back(line.Goal);
    goals.back().amount = 1'000'000;
  }
  return lines;
}

void Play(const VornConfig& rules, const QuestConfig& quests, int gameMode, int matches,
          std::vector<Line> lines) {
  std::vector<const LevelConfig*> levels;
  for (const LevelConfig& level : rules.Levels) {
    if (level.GameMode == gameMode && !level.Onboarding) levels.push_back(&level);
  }
  const Quest::Progression fresh(quests.dailyGachaQuest.questId, 0, static_cast<int>(lines.size()));
  int players = 0, good = 0, frames = 0;
  for (int seed = 1; seed <= matches; ++seed) {
    const LevelConfig& level = *levels[static_cast<std::size_t>(seed) % levels.size()];
    const auto session = VornSession::CreateSession(seed, true, rules, &level, gameMode, quests);
    for (const VornPlayerInfo& player : servers::CreateLobby(rules, level, gameMode, seed)) {
      session->CreatePlayer({player, {}, &fresh});
    }
    session->SetupWorld();
    session->SetupServerSidedEntities();
    for (VornPlayer* player : session->GetAllPlayers()) player->SetControlledByBot();
    while (session->ShouldUpdateSession()) {
      session->ClearAllServerEvents();
      session->GetPathRequests().Answer(2);
      session->FixedUpdate(0, false);
      session->FlushAllEvents();
    }
    frames += session->GetFrameCounter();
    for (VornPlayer* player : session->GetAllPlayers()) {
      const auto& progress = player->DailyGachaQuest->progression.goalProgress;
      // The quest of any knockout tells who is good.
      int kills = 0;
      for (std::size_t i = 0; i < lines.size(); ++i) {
        const Quest::Definition::Goal& goal = lines[i].Goal;
        if (goal.type == Quest::Definition::GoalType::Kills && goal.itemId < 1 &&
            goal.weaponCategory == WeaponCategory::None) {
          kills = std::max(kills, progress[i].progress);
        }
      }
      ++players;
      good += kills >= 3;
      for (std::size_t i = 0; i < lines.size(); ++i) {
        lines[i].All += progress[i].progress;
        if (kills >= 3) lines[i].Good += progress[i].progress;
      }
    }
  }
  fmt::print("\n{}: {} matches of {:.1f} minutes, {} of {} players with three knockouts or more\n",
             gameMode == VornConfig::GameModeVornSolo ? "Solo" : "Team", matches, frames / 1800.0 / matches,
             good, players);
  fmt::print("quest  goal              amount   a match brings      matches needed\n");
  fmt::print("                                   all    good          all    good\n");
  for (const Line& line : lines) {
    const double all = line.All / players, best = good > 0 ? line.Good / good : 0;
    fmt::print("{:5}  {:15} {:8}  {:6.2f}  {:6.2f}       {:6.1f}  {:6.1f}\n", line.QuestId,
               describe::EnumName(line.Goal.type), line.Goal.amount, all, best, line.Goal.amount / all,
               line.Goal.amount / best);
  }
}

}  // namespace
}  // namespace nimbrel::economy

int main(int count, char** arguments) try {
  using namespace nimbrel;
  const int matches = count > 1 ? std::atoi(arguments[1]) : 20;
  const auto rules = netplay::LoadVornConfig(core::ReadFile("data/config/vornGameConfig.json"), true);
  auto quests = *netplay::LoadQuestConfig(core::ReadFile("data/config/questConfig.json"));
  const auto lines = economy::TakeGoals(quests);
  for (const int mode :
       {vexmoorcore::VornConfig::GameModeVornSolo, vexmoorcore::VornConfig::GameModeVornTeam}) {
    economy::Play(*rules, quests, mode, matches, lines);
  }
} catch (const std::exception& error) {
  fmt::print(stderr, "{}\n", error.what());
  return 1;
}
