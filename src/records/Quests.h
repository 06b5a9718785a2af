#pragma once
#include <memory>
#include <span>
#include <vector>

#include "engine/vexmoorcore/quest/QuestConfig.h"

namespace nimbrel::vexmoor::records {

// A quest of the player. It points into the file that defines it, and so keeps that file, also when the
// configuration is read again. Copy it freely.
struct Quest : vexmoorcore::Quest {
  std::shared_ptr<const vexmoorcore::QuestConfig> Definitions;

  // The one that brings the day's crown box, whatever id the progression names.
  static Quest CreateCrownBoxQuest(std::shared_ptr<const vexmoorcore::QuestConfig> definitions,
                                   const Progression& progression);
};

// From what the server says. A quest that the file doesn't know is left out with a warning: the server may be
// ahead of this app, and that must not keep anybody from signing in.
std::vector<Quest> CreateQuests(const std::shared_ptr<const vexmoorcore::QuestConfig>& definitions,
                                std::span<const Quest::Progression> progressions);

}  // namespace nimbrel::vexmoor::records
