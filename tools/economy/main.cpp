#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

#include "core/Files.h"
#include "describe/Json.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "netplay/GameData.h"
#include "records/ConfigFiles.h"
#include "servers/match/MatchHost.h"

// The sums behind data/config. Bots play matches; what these bring on average says how many matches each
// quest takes, what a newcomer's first hour is like, and how long everything lasts.
//
//   build/release/vexmoor-economy [matches of each mode, 20]      from the root of the project

namespace nimbrel::economy {
namespace {

using namespace vexmoorcore;
using Definition = Quest::Definition;

constexpr int FramesPerMinute = 1800;

// What the numbers expect of the servers and of the player; data/config/README.md tells it in words.
constexpr double MenuMinutes = 0.7;  // between two matches
constexpr int MatchesPerDay = 10;
constexpr std::size_t QuestsAtATime = 3;
constexpr int CrownBoxesPerDay = 2;
constexpr int StarsPerDraw = 5;

struct Files {
  std::shared_ptr<const VornConfig> Rules;
  std::shared_ptr<const QuestConfig> Quests;
  std::shared_ptr<const vexmoor::records::StoreConfiguration> Store;
  std::shared_ptr<const vexmoor::records::AwardConfiguration> Awards;
};

// A quest's goal, and how far one match brings it: in solo and in team matches, for everybody and for those
// with three knockouts or more.
struct Line {
  Definition::Goal Goal;
  int QuestId = 0;
  double Solo = 0, SoloGood = 0, Team = 0, TeamGood = 0;

  double Average() const { return (Solo + Team) / 2; }
};

std::vector<Line> TakeGoals(const QuestConfig& quests) {
  std::vector<Line> lines;
  const auto take = [&](const Definition& quest) {
    lines.push_back({quest.steps.at(0).goals.at(0), quest.questId});
  };
  for (const Definition& quest : quests.onboardingQuests) take(quest);
  for (const Definition& quest : quests.dailyQuests) take(quest);
  take(quests.dailyGachaQuest);
  return lines;
}

const Line& LineOf(const std::vector<Line>& lines, int questId) {
  return *std::find_if(lines.begin(), lines.end(), [&](const Line& line) { return line.QuestId == questId; });
}

// Returns the minutes of a match.
double Measure(const Files& files, std::vector<Line>& lines, int gameMode, int matches) {
  // A match counts one quest: a quest of all these goals, which never ends, and of any knockout.
  QuestConfig quests = *files.Quests;
  auto& goals = quests.dailyGachaQuest.steps.at(0).goals;
  goals.clear();
  for (const Line& line : lines) goals.push_back(line.Goal);
  goals.push_back({.type = Definition::GoalType::Kills});
  for (Definition::Goal& goal : goals) goal.amount = 1'000'000;
  const Quest::Progression fresh(quests.dailyGachaQuest.questId, 0, static_cast<int>(goals.size()));

  std::vector<const LevelConfig*> levels;
  for (const LevelConfig& level : files.Rules->Levels) {
    if (level.GameMode == gameMode && !level.Onboarding) levels.push_back(&level);
  }
  const bool isSolo = gameMode == VornConfig::GameModeVornSolo;
  int players = 0, good = 0, frames = 0;
  std::vector<std::pair<int, int>> sums(lines.size());
  for (int seed = 1; seed <= matches; ++seed) {
    const LevelConfig& level = *levels[static_cast<std::size_t>(seed) % levels.size()];
    const auto session = VornSession::CreateSession(seed, true, *files.Rules, &level, gameMode, quests);
    for (const VornPlayerInfo& player : servers::CreateLobby(*files.Rules, level, gameMode, seed)) {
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
      const bool isGood = progress.back().progress >= 3;
      ++players;
      good += isGood;
      for (std::size_t i = 0; i < lines.size(); ++i) {
        sums[i].first += progress[i].progress;
        if (isGood) sums[i].second += progress[i].progress;
      }
    }
  }
  for (std::size_t i = 0; i < lines.size(); ++i) {
    (isSolo ? lines[i].Solo : lines[i].Team) = static_cast<double>(sums[i].first) / players;
    (isSolo ? lines[i].SoloGood : lines[i].TeamGood) =
        static_cast<double>(sums[i].second) / std::max(good, 1);
  }
  const double minutes = static_cast<double>(frames) / FramesPerMinute / matches;
  fmt::print("{} matches last {:.1f} minutes; {} of {} players had three knockouts or more.\n",
             isSolo ? "Solo" : "Team", minutes, good, players);
  return minutes;
}

void PrintQuests(const std::vector<Line>& lines) {
  fmt::print("\nMatches that a quest takes:\n");
  fmt::print("quest  goal             amount     solo    good     team    good\n");
  for (const Line& line : lines) {
    fmt::print("{:5}  {:14}  {:7}", line.QuestId, describe::EnumName(line.Goal.type), line.Goal.amount);
    for (const double each : {line.Solo, line.SoloGood, line.Team, line.TeamGood}) {
      fmt::print("  {:>7}", each > 0 ? fmt::format("{:.1f}", line.Goal.amount / each) : "-");
    }
    fmt::print("\n");
  }
}

// An average player who plays solo and team in turns, and claims everything at once.
void PrintFirstHour(const Files& files, const std::vector<Line>& lines, double minutesPerMatch) {
  struct Open {
    const Definition* Quest;
    double Progress = 0;
  };
  std::vector<Open> quests;
  for (const Definition& quest : files.Quests->onboardingQuests) quests.push_back({&quest});
  auto nextDaily = files.Quests->dailyQuests.begin();
  const Line& crownLine = LineOf(lines, files.Quests->dailyGachaQuest.questId);
  double crowns = 0, boxProgress = 0;
  int coins = 0, experience = 0, level = 0;
  std::size_t step = 0;
  fmt::print("\nA newcomer's first hour:\n");
  for (int match = 1; match * minutesPerMatch <= 65; ++match) {
    std::string news;
    const auto tell = [&](const std::string& what) { news += (news.empty() ? "" : ", ") + what; };
    crowns += crownLine.Average();
    const auto& steps = files.Awards->ProgressionPath.Steps;
    for (; step < steps.size() && crowns >= steps[step].RatingRequired; ++step) {
      const auto& reward = steps[step].Reward;
      coins += reward.SoftCurrencyReward;
      experience += reward.ExperienceReward;
      std::string what = steps[step].QuestsUnlocked ? "quests" : steps[step].MapUnlocked ? "a map" : "";
      if (reward.SoftCurrencyReward > 0) what = fmt::format("{} coins", reward.SoftCurrencyReward);
      for (const int item : reward.Items) what = files.Store->GetProduct(item)->GetEnglishName();
      for (const auto& [animal, stars] : reward.gachaRewarded) {
        what = fmt::format("{} stars for the {}", stars.count,
                           files.Store->GetProduct(animal)->GetEnglishName());
      }
      tell(fmt::format("league {} ({})", describe::EnumName(steps[step].Id), what));
    }
    if (files.Awards->HasUnlockedQuests(static_cast<int>(crowns))) {
      const double before = boxProgress;
      boxProgress += crownLine.Average();
      if (before < crownLine.Goal.amount && boxProgress >= crownLine.Goal.amount) {
        coins += files.Store->lootChests.Find(6001)->coins;
        tell("a crown box");
      }
      while (quests.size() < QuestsAtATime && nextDaily != files.Quests->dailyQuests.end()) {
        quests.push_back({&*nextDaily++});
      }
    }
    std::erase_if(quests, [&](Open& open) {
      const Line& line = LineOf(lines, open.Quest->questId);
      open.Progress += line.Average();
      if (open.Progress < line.Goal.amount) return false;
      coins += open.Quest->reward.currency;
      experience += open.Quest->reward.experience;
      tell(fmt::format("quest {}", open.Quest->questId));
      return true;
    });
    for (; experience >= files.Awards->GetXpNeededToLevelUp(level); ++level) {
      experience -= files.Awards->GetXpNeededToLevelUp(level);
      tell(fmt::format("level {}", level + 1));
    }
    fmt::print("minute {:2.0f}: {}. {} coins in all.\n", match * minutesPerMatch,
               news.empty() ? "nothing" : news, coins);
  }
}

void PrintLongRun(const Files& files, const std::vector<Line>& lines) {
  const auto& store = *files.Store;
  const int dailyCoins = static_cast<int>(QuestsAtATime) * files.Quests->dailyQuestReward.currency +
                         CrownBoxesPerDay * store.lootChests.Find(6001)->coins;
  const int dailyExperience = static_cast<int>(QuestsAtATime) * files.Quests->dailyQuestReward.experience;
  const double dailyCrowns = MatchesPerDay * LineOf(lines, files.Quests->dailyGachaQuest.questId).Average();
  const int dailyStars = CrownBoxesPerDay * StarsPerDraw *
                         static_cast<int>(store.lootChests.Find(6001)->crate->rarecontents_rarity.size());
  int animals = 0, clothes = 0, levelCoins = 0, levelStars = 0, experience = 0;
  for (const auto& [id, animal] : store.avatars) {
    if (!animal.IsPreOwned()) animals += animal.GetPrice();
    for (int level = 0; level < store.gachaConfig.GetMaxLevel(animal.GetRare() - 1); ++level) {
      levelCoins += store.gachaConfig.GetCoinCostForUpgrade(animal.GetRare() - 1, level);
      levelStars += store.gachaConfig.GetStarCostForUpgrade(animal.GetRare() - 1, level);
    }
  }
  for (const auto& [id, product] : store.Clothing) clothes += product->GetPrice();
  for (const int needed : files.Awards->XpValues) experience += needed;
  fmt::print("\nA day of {} matches brings {:.0f} crowns, {} coins, {} experience and up to {} stars.\n",
             MatchesPerDay, dailyCrowns, dailyCoins, dailyExperience, dailyStars);
  const auto print = [](const char* what, int amount, const char* unit, double daily) {
    fmt::print("{:26} {:6} {:10} {:4.0f} days\n", what, amount, unit, amount / daily);
  };
  print("All animals", animals, "coins", dailyCoins);
  print("All clothes", clothes, "coins", dailyCoins);
  print("All levels of all animals", levelCoins, "coins", dailyCoins);
  print("", levelStars, "stars", dailyStars);
  print("The highest level", experience, "experience", dailyExperience);
  print("The last league", files.Awards->ProgressionPath.Steps.back().RatingRequired, "crowns", dailyCrowns);
}

}  // namespace
}  // namespace nimbrel::economy

int main(int count, char** arguments) try {
  using namespace nimbrel;
  const int matches = count > 1 ? std::max(std::atoi(arguments[1]), 1) : 20;
  constexpr int AnyBuild = 1'000'000;
  const auto read = [](const char* name) { return core::ReadFile(fmt::format("data/config/{}.json", name)); };
  hux::Console::SetSink([](std::string_view) {});
  const economy::Files files{netplay::LoadVornConfig(read("vornGameConfig"), true),
                             netplay::LoadQuestConfig(read("questConfig")),
                             vexmoor::records::LoadStoreConfiguration(read("storeConfig"), AnyBuild),
                             vexmoor::records::LoadAwardConfiguration(read("awards"))};
  auto lines = economy::TakeGoals(*files.Quests);
  const double solo = Measure(files, lines, vexmoorcore::VornConfig::GameModeVornSolo, matches);
  const double team = Measure(files, lines, vexmoorcore::VornConfig::GameModeVornTeam, matches);
  PrintQuests(lines);
  PrintFirstHour(files, lines, (solo + team) / 2 + economy::MenuMinutes);
  PrintLongRun(files, lines);
} catch (const std::exception& error) {
  fmt::print(stderr, "{}\n", error.what());
  return 1;
}
