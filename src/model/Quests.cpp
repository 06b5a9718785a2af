#include "model/Quests.h"

#include "config/Config.h"

namespace nimbrel::vexmoor::model {

std::optional<Quest> Quest::Make(const Progression& progression) {
  auto definitions = config::Config::Instance()->QuestConfig;
  const Definition* const definition = definitions->GetQuestDefinition(progression.questId);
  if (!definition) return std::nullopt;
  return Quest{{definition, progression}, std::move(definitions)};
}

Quest Quest::MakeCrownBoxQuest(const Progression& progression) {
  auto definitions = config::Config::Instance()->QuestConfig;
  const Definition* const definition = &definitions->dailyGachaQuest;
  return {{definition, progression}, std::move(definitions)};
}

std::vector<Quest> Quest::MakeAll(const std::vector<Progression>& progressions) {
  std::vector<Quest> quests;
  for (const Progression& progression : progressions) {
    if (auto quest = Make(progression)) quests.push_back(*std::move(quest));
  }
  return quests;
}

}  // namespace nimbrel::vexmoor::model
