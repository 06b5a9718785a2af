#include "records/Quests.h"

#include "core/log/Logger.h"

namespace nimbrel::vexmoor::records {

QuestList CreateQuests(std::shared_ptr<const vexmoorcore::QuestConfig> definitions,
                       std::span<const vexmoorcore::Quest::Progression> progressions) {
  QuestList list{std::move(definitions), {}};
  for (const auto& progression : progressions) {
    if (const auto* definition = list.Definitions->FindQuestDefinition(progression.questId)) {
      list.Quests.push_back({definition, progression});
    } else {
      core::Loggers::Player.Warn("Left out quest {0}, which isn't in the quest file", progression.questId);
    }
  }
  return list;
}

}  // namespace nimbrel::vexmoor::records
