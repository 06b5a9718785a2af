#pragma once
#include <optional>
#include <string>
#include <vector>

#include "records/Quests.h"
#include "ui/LocalizationParams.h"

// What screens show of the player's quests.
namespace nimbrel::vexmoor::scenes {

// What the row of a quest shows: the first goal of its current step. Nothing when this app's quest file
// doesn't have that step.
struct QuestGoal {
  const vexmoorcore::Quest::Definition* Definition;
  const vexmoorcore::Quest::Definition::Goal* Goal;
  int Progress;

  static std::optional<QuestGoal> Of(const records::Quest& quest);
};

// The quest that the menu names: the one that is nearest to its end and not paid out yet. Null when there is
// none.
const records::Quest* PickQuest(const std::vector<records::Quest>& quests);

enum class QuestLook { Hidden, InProgress, Claimable, Empty };
QuestLook GetQuestLook(const std::vector<records::Quest>& quests, bool isUnlocked);

enum class CrownBoxLook { Hidden, InProgress, Claimable, Waiting, WatchAd };
CrownBoxLook GetCrownBoxLook(const std::optional<records::Quest>& quest, bool isUnlocked, bool canWatchVideo);

// "Knock out {[AMOUNT]} opponents", and its values.
struct QuestTitle {
  std::string Term;
  ui::ParamValues Values;

  static QuestTitle Of(const vexmoorcore::Quest::Definition::Goal& goal);
};

}  // namespace nimbrel::vexmoor::scenes
