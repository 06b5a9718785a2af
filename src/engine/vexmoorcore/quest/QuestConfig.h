#pragma once
#include <vector>

#include "describe/Fields.h"
#include "engine/vexmoorcore/quest/Quest.h"

namespace nimbrel::vexmoorcore {

// The quests of one quest file. Read-only after Init; quests point into it.
struct QuestConfig {
  std::vector<Quest::Definition> dailyQuests;
  std::vector<Quest::Definition> onboardingQuests;
  Quest::Definition dailyGachaQuest;  // the one whose progress a match counts
  Quest::Reward dailyQuestReward;

  // Gives the daily quests their reward. Throws RulesError when the gacha quest's id is another quest's.
  void Init();

  // Null for an id that this file doesn't know: the server may be ahead of it. The first one writes a line
  // then.
  const Quest::Definition* GetQuestDefinition(int questId) const;
  const Quest::Definition* FindQuestDefinition(int questId) const;

  static constexpr auto Fields() {
    return describe::List(describe::Field("dailyQuests", &QuestConfig::dailyQuests),
                          describe::Field("onboardingQuests", &QuestConfig::onboardingQuests),
                          describe::Field("dailyGachaQuest", &QuestConfig::dailyGachaQuest),
                          describe::Field("dailyQuestReward", &QuestConfig::dailyQuestReward));
  }

 private:
  const Quest::Definition* Find(int questId) const;  // among daily and onboarding quests
};

}  // namespace nimbrel::vexmoorcore
