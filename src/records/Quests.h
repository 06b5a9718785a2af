#pragma once
#include <memory>
#include <span>
#include <vector>

#include "engine/vexmoorcore/quest/QuestConfig.h"

namespace nimbrel::vexmoor::records {

// A player's quests. They point into the file that defines them, so it stays as long as they do, also when
// the configuration is read again.
struct QuestList {
  std::shared_ptr<const vexmoorcore::QuestConfig> Definitions;
  std::vector<vexmoorcore::Quest> Quests;
};

// From what the server says. A quest that the file doesn't know is left out with a warning: the server may be
// ahead of this app, and that must not keep anybody from signing in.
QuestList CreateQuests(std::shared_ptr<const vexmoorcore::QuestConfig> definitions,
                       std::span<const vexmoorcore::Quest::Progression> progressions);

}  // namespace nimbrel::vexmoor::records
