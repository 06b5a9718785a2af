#include "servers/accounts/Promises.h"

#include <fmt/format.h>

namespace nimbrel::servers {

using vexmoorcore::Quest;
using Definition = Quest::Definition;
using GoalType = Definition::GoalType;

namespace {

// Nobody is raised, entering a house is no happening, and places are known for no knockout.
bool IsCounted(const Definition::Goal& goal) {
  return goal.amount > 0 && goal.type != GoalType::Revive && goal.type != GoalType::EnterHouses &&
         goal.location == Definition::MapLocation::None;
}

}  // namespace

std::vector<std::string> FindBrokenPromises(const EconomyData& data) {
  std::vector<std::string> problems;
  const auto check = [&](const std::string& place, const Definition& quest, bool isCrownBox) {
    const auto tell = [&](const std::string& what) {
      problems.push_back(
          fmt::format("config/questConfig.json: {} (quest {}): {}", place, quest.questId, what));
    };
    if (quest.steps.size() != 1 || quest.steps[0].goals.empty()) tell("it needs one step with goals");
    for (const auto& step : quest.steps) {
      for (const Definition::Goal& goal : step.goals) {
        if (!IsCounted(goal)) tell(fmt::format("no match counts this {}", describe::EnumName(goal.type)));
      }
    }
    if (quest.reward.tokens != 0) tell("nobody pays tokens");
    if (!quest.reward.gacha.empty() != isCrownBox)
      tell("the crown box is for its own quest, and no other box for any");
    if (!isCrownBox && quest.reward.IsEmpty()) tell("it has no reward");
  };
  const auto checkAll = [&](const char* list, const std::vector<Definition>& quests) {
    for (std::size_t i = 0; i < quests.size(); ++i) check(fmt::format("{}[{}]", list, i), quests[i], false);
  };
  checkAll("dailyQuests", data.Quests->dailyQuests);
  checkAll("onboardingQuests", data.Quests->onboardingQuests);
  check("dailyGachaQuest", data.Quests->dailyGachaQuest, true);

  const auto& steps = data.Awards->ProgressionPath.Steps;
  for (std::size_t i = 0; i < steps.size(); ++i) {
    const auto tell = [&](const std::string& what) {
      problems.push_back(fmt::format("config/awards.json: progressionPath.steps[{}]: {}", i, what));
    };
    const auto& reward = steps[i].Reward;
    if (!steps[i].GachaRewardId.empty()) tell("the path gives no boxes");
    if (reward.SpinReward != 0 || reward.LevelReward != 0 || reward.progressionPathRating != 0) {
      tell("nobody pays spins, levels or crowns");
    }
    for (const int item : reward.Items) {
      if (!data.Store->GetProduct(item)) tell(fmt::format("there is no product {}", item));
    }
    for (const auto& [animal, stars] : reward.gachaRewarded) {
      if (!data.Store->avatars.Contains(animal)) tell(fmt::format("there is no animal {}", animal));
    }
  }
  return problems;
}

}  // namespace nimbrel::servers
