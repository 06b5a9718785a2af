/*
 * Plays matches of bots to learn how much progress one match brings for each quest, and prints how
 * many matches a quest takes. The constructor gathers the quests first, then plays both modes,
 * since Play finds each quest's progress by its place in that list. Every player of a match leaves
 * one entry in Solo or Team, which other code can draw from as a typical match.
 */
#include "Matches.h"

#include <fmt/format.h>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "servers/match/MatchHost.h"

namespace nimbrel::economy {

using namespace vexmoorcore;

Matches::Matches(const VornConfig& rules, const QuestConfig& quests, int matchesOfEachMode)
    : _quests(quests.onboardingQuests) {
  _quests.insert(_quests.end(), quests.dailyQuests.begin(), quests.dailyQuests.end());
  _quests.push_back(quests.dailyGachaQuest);
  Play(rules, quests, true, matchesOfEachMode);
  Play(rules, quests, false, matchesOfEachMode);
}

// Needs at least one match and one level of the mode. It works on a copy of the quests, so that
// the real amounts in _quests stay as they are for Print.
void Matches::Play(const VornConfig& rules, const QuestConfig& quests, bool isSolo, int matches) {
  // A match counts one quest: a quest of all these goals, which never ends, of any knockout and of winning.
  QuestConfig counted = quests;
  auto& goals = counted.dailyGachaQuest.steps.at(0).goals;
  goals.clear();
  // Goal i belongs to quest i, followed by knockouts and then by winning. The reading below relies
  // on this order. Only the first goal of a quest's first step counts, and at() throws if there is
  // none.
  for (const Definition& quest : _quests) goals.push_back(quest.steps.at(0).goals.at(0));
  goals.push_back({.type = Definition::GoalType::Kills});
  goals.push_back({.type = Definition::GoalType::TopPlacement, .secondaryAmount = 1});
  // Far more than a match can bring, so that no goal is completed and stops counting.
  for (Definition::Goal& goal : goals) goal.amount = 1'000'000;
  const Quest::Progression fresh(counted.dailyGachaQuest.questId, 0, static_cast<int>(goals.size()));

  const int gameMode = isSolo ? VornConfig::GameModeVornSolo : VornConfig::GameModeVornTeam;
  std::vector<const LevelConfig*> levels;
  for (const LevelConfig& level : rules.Levels) {
    if (level.GameMode == gameMode && !level.Onboarding) levels.push_back(&level);
  }
  int frames = 0;
  for (int seed = 1; seed <= matches; ++seed) {
    // Seeds start at 1, so with three levels the first match is on the second of them.
    const LevelConfig& level = *levels[static_cast<std::size_t>(seed) % levels.size()];
    const auto session = VornSession::CreateSession(seed, true, rules, &level, gameMode, counted);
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
    for (const VornPlayer* player : session->GetAllPlayers()) {
      const auto& progress = player->DailyGachaQuest->progression.goalProgress;
      Played& played = (isSolo ? Solo : Team).emplace_back();
      for (std::size_t i = 0; i < _quests.size(); ++i) {
        played.Progress[_quests[i].questId] = progress[i].progress;
      }
      played.Knockouts = progress[_quests.size()].progress;
      // Winning was added as the last goal, so any progress there means first place.
      played.IsWon = progress.back().progress > 0;
    }
  }
  // Each mode adds half its average. If solo matches last 4 minutes and team matches 6, this comes
  // to 2 + 3 = 5.
  Minutes += static_cast<double>(frames) / FramesPerMinute / matches / 2;
}

void Matches::Print() const {
  fmt::print("A match lasts {:.1f} minutes. Matches that a quest takes:\n", Minutes);
  fmt::print("quest  goal             amount     solo    good     team    good\n");
  for (const Definition& quest : _quests) {
    const Definition::Goal& goal = quest.steps[0].goals[0];
    fmt::print("{:5}  {:14}  {:7}", quest.questId, describe::EnumName(goal.type), goal.amount);
    for (const auto* mode : {&Solo, &Team}) {
      // No knockouts needed takes in everybody; three is the bar for the "good" columns.
      for (const int knockouts : {0, 3}) {
        double sum = 0, players = 0;
        for (const Played& played : *mode) {
          if (played.Knockouts < knockouts) continue;
          sum += played.Progress.at(quest.questId);
          ++players;
        }
        // The amount divided by the average progress per match. For an amount of 10, four players
        // with 8 in total bring 2 each, so it takes 5 matches. Without progress there is no
        // answer, only a dash.
        fmt::print("  {:>7}", sum > 0 ? fmt::format("{:.1f}", goal.amount * players / sum) : "-");
      }
    }
    fmt::print("\n");
  }
}

}  // namespace nimbrel::economy
