/*
 * Joins the progress that the server reports with the quest definitions. Each quest made here has
 * a raw pointer to its definition and a share in the configuration that contains it, so the
 * pointer stays valid as long as the quest does.
 */
#include "records/Quests.h"

#include "core/log/Logger.h"

namespace nimbrel::vexmoor::records {

Quest Quest::CreateCrownBoxQuest(std::shared_ptr<const vexmoorcore::QuestConfig> definitions,
                                 const Progression& progression) {
  // Taken before the return moves definitions away. The move passes on ownership and leaves the
  // configuration where it is, so the address stays good.
  const Definition* const definition = &definitions->dailyGachaQuest;
  return {{definition, progression}, std::move(definitions)};
}

std::vector<Quest> CreateQuests(const std::shared_ptr<const vexmoorcore::QuestConfig>& definitions,
                                std::span<const Quest::Progression> progressions) {
  std::vector<Quest> quests;
  for (const auto& progression : progressions) {
    if (const auto* definition = definitions->FindQuestDefinition(progression.questId)) {
      quests.push_back({{definition, progression}, definitions});
    } else {
      core::Loggers::Player.Warn("Left out quest {0}, which isn't in the quest file", progression.questId);
    }
  }
  return quests;
}

}  // namespace nimbrel::vexmoor::records
