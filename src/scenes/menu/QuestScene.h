#pragma once
#include <set>

#include "navigation/BaseScene.h"
#include "scenes/common/DailyQuestCell.h"
#include "scenes/common/QuestRewards.h"
#include "scenes/common/WaitForReply.h"
#include "ui/LocalizationParams.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// All quests of the player, and when there will be new ones. One that is done pays out with a tap on its row.
class QuestScene : public navigation::BaseScene {
 public:
  std::vector<Handle<DailyQuestCell>> DailyQuestCells;
  std::vector<Handle<Node>> DailyQuestEmptyCells;  // one for each cell
  std::vector<Handle<ui::VornButton>> ClaimButtons;
  Handle<ui::LocalizationTimeManager> TimeUntilNewQuest;
  Handle<QuestRewards> Rewards;

  void OnStart() override;
  void OnFrame() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using S = QuestScene;
    using describe::Field;
    return describe::List(Field("DailyQuestCells", &S::DailyQuestCells),
                          Field("DailyQuestEmptyCells", &S::DailyQuestEmptyCells),
                          Field("ClaimButtons", &S::ClaimButtons),
                          Field("TimeUntilNewQuest", &S::TimeUntilNewQuest), Field("Rewards", &S::Rewards));
  }

 private:
  void ShowQuests();
  void ForgetClaims();
  void Claim(std::size_t row);

  std::vector<int> _shown;  // the quests' ids by row
  // An answer may be older than a claim: what was claimed doesn't come back.
  std::set<int> _claimed;
  WaitForReply _wait;
};

}  // namespace nimbrel::vexmoor::scenes
