#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "engine/vexmoorcore/quest/QuestConfig.h"

namespace nimbrel::vexmoor::model {

// A quest of the player. What defines it stays for as long as the quest does, also when the quest file is
// read anew meanwhile.
struct Quest : vexmoorcore::Quest {
  std::shared_ptr<const vexmoorcore::QuestConfig> Definitions;

  // Nothing, after a line, for a quest that this app's file doesn't know.
  static std::optional<Quest> Make(const Progression& progression);
  // The daily one for the crown box, whatever id the progression has.
  static Quest MakeCrownBoxQuest(const Progression& progression);
  // Without those that the file doesn't know.
  static std::vector<Quest> MakeAll(const std::vector<Progression>& progressions);
};

}  // namespace nimbrel::vexmoor::model
