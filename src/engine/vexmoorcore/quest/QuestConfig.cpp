#include "engine/vexmoorcore/quest/QuestConfig.h"

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/Common.h"
#include "engine/vexmoorcore/session/rules/RulesError.h"

namespace nimbrel::vexmoorcore {

void QuestConfig::Init() {
  for (Quest::Definition& quest : dailyQuests) quest.reward = dailyQuestReward;
  if (Find(dailyGachaQuest.questId)) {
    throw RulesError("dailyGachaQuest",
                     "another quest has the id " + std::to_string(dailyGachaQuest.questId));
  }
}

const Quest::Definition* QuestConfig::Find(int questId) const {
  // Of quests with the same id the last one holds, and an onboarding quest hides a daily one.
  for (const auto* quests : {&onboardingQuests, &dailyQuests}) {
    for (std::size_t i = quests->size(); i-- > 0;) {
      if ((*quests)[i].questId == questId) return &(*quests)[i];
    }
  }
  return nullptr;
}

const Quest::Definition* QuestConfig::FindQuestDefinition(int questId) const {
  return questId == dailyGachaQuest.questId ? &dailyGachaQuest : Find(questId);
}

const Quest::Definition* QuestConfig::GetQuestDefinition(int questId) const {
  const Quest::Definition* quest = FindQuestDefinition(questId);
  if (!quest) Console::Line("Could not find quest {0}", questId);
  return quest;
}

}  // namespace nimbrel::vexmoorcore
