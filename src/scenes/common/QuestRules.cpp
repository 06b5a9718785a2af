/*
 * Works out what screens show of quests, from the quest records and a few flags alone, without
 * changing them. PickQuest chooses one quest, and GetQuestLook builds on that choice to name the
 * state of the menu entry. The box has rules of its own, and QuestTitle puts together the keys and
 * values of a goal's text.
 */
#include "scenes/common/QuestRules.h"

#include <algorithm>

namespace nimbrel::vexmoor::scenes {

using State = records::Quest::State;
using Goal = vexmoorcore::Quest::Definition::Goal;

// Changes the letters a to z and no others, so the keys don't depend on the locale of the device.
static std::string Capitals(std::string_view name) {
  std::string text(name);
  for (char& letter : text) {
    if (letter >= 'a' && letter <= 'z') letter = static_cast<char>(letter - 'a' + 'A');
  }
  return text;
}

std::optional<QuestGoal> QuestGoal::Of(const records::Quest& quest) {
  const auto* const step = quest.CurrentStep();
  // Goals and their progress are two lists, and index 0 is read from both, so each must have an
  // entry.
  if (!step || step->goals.empty() || quest.progression.goalProgress.empty()) return std::nullopt;
  // The goal is pointed to and not copied, so the result mustn't outlive the step.
  return QuestGoal{quest.definition, &step->goals[0], quest.progression.goalProgress[0].progress};
}

const records::Quest* PickQuest(const std::vector<records::Quest>& quests) {
  const records::Quest* best = nullptr;
  for (const records::Quest& quest : quests) {
    if (quest.progression.state == State::Done) continue;
    // Among equals the first stays: of 40, 70 and 70 percent the second quest is picked.
    if (!best || quest.GetProgressPercentage(0) > best->GetProgressPercentage(0)) best = &quest;
  }
  return best;
}

QuestLook GetQuestLook(const std::vector<records::Quest>& quests, bool isUnlocked) {
  if (!isUnlocked) return QuestLook::Hidden;
  // They haven't come yet.
  if (quests.empty()) return QuestLook::InProgress;
  const records::Quest* const quest = PickQuest(quests);
  // There are quests, but each of them is paid out.
  if (!quest) return QuestLook::Empty;
  return quest->progression.state == State::Completed ? QuestLook::Claimable : QuestLook::InProgress;
}

CrownBoxLook GetCrownBoxLook(const std::optional<records::Quest>& quest, bool isUnlocked,
                             bool canWatchVideo) {
  if (!quest || !isUnlocked) return CrownBoxLook::Hidden;
  if (quest->progression.state == State::Completed) return CrownBoxLook::Claimable;
  if (quest->progression.state == State::InProgress) return CrownBoxLook::InProgress;
  // Here the box is neither in progress nor ready to claim, so a video is offered if one can be
  // watched.
  return canWatchVideo ? CrownBoxLook::WatchAd : CrownBoxLook::Waiting;
}

QuestTitle QuestTitle::Of(const Goal& goal) {
  std::string item;
  // A single item goes before a category: itemId 12 gives ITEMNAME the value ITEMS/12 and an
  // ending of _ITEM_DESC, whatever the category is.
  if (goal.itemId >= 1) {
    item = "ITEMS/" + std::to_string(goal.itemId);
  } else if (goal.weaponCategory != vexmoorcore::WeaponCategory::None) {
    item = "ITEMS/CATEGORY_" + Capitals(describe::EnumName(goal.weaponCategory));
  }
  QuestTitle title{
      "QUESTS/" + Capitals(describe::EnumName(goal.type)) + (item.empty() ? "_DESC" : "_ITEM_DESC"),
      {{"AMOUNT", std::to_string(goal.amount)}, {"SECONDARY_AMOUNT", std::to_string(goal.secondaryAmount)}}};
  if (!item.empty()) title.Values.push_back({"ITEMNAME", item});
  return title;
}

}  // namespace nimbrel::vexmoor::scenes
