#pragma once
#include "navigation/BaseScene.h"
#include "scenes/common/DailyQuestCell.h"
#include "ui/LocalizationParams.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// The next aim, on the main menu: the quest that opens the day's crown box or, without such boxes, the quest
// that is nearest to its end.
class MenuQuests : public navigation::BaseScene {
 public:
  // One of them is shown.
  Handle<Node> dailyCrownBoxQuestInProgress, dailyCrownBoxQuestClaimable, dailyCrownBoxQuestWaitingForRenewal,
      dailyCrownBoxQuestWatchAd;
  Handle<Node> highlightedQuestButton, highlightedEmptyQuestButton;
  Handle<ui::VornButton> highlightedClaimableQuestButton;
  Handle<DailyQuestCell> dailyCrownBoxQuestInProgressCell, dailyCrownBoxQuestClaimableCell, highlightedQuest,
      highlightedClaimableQuest;
  Handle<ui::LocalizationTimeManager> newQuestsIn, newDailyGachaIn, newDailyGachaInWatchAd;
  // On the way to all quests: one of them can be claimed there, and nothing else on the menu says so.
  Handle<Node> ClaimSign;

  void SetHighlightedDailyChallengeCell();
  void OnQuestButtonPressed();
  void OnGachaQuestButtonPressed();
  void OnGachaQuestVideoAdButton();

  void OnStart() override;
  void OnFrame() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using M = MenuQuests;
    using describe::Field;
    return describe::List(
        Field("dailyCrownBoxQuestInProgress", &M::dailyCrownBoxQuestInProgress),
        Field("dailyCrownBoxQuestClaimable", &M::dailyCrownBoxQuestClaimable),
        Field("dailyCrownBoxQuestWaitingForRenewal", &M::dailyCrownBoxQuestWaitingForRenewal),
        Field("dailyCrownBoxQuestWatchAd", &M::dailyCrownBoxQuestWatchAd),
        Field("highlightedQuestButton", &M::highlightedQuestButton),
        Field("highlightedEmptyQuestButton", &M::highlightedEmptyQuestButton),
        Field("highlightedClaimableQuestButton", &M::highlightedClaimableQuestButton),
        Field("dailyCrownBoxQuestInProgressCell", &M::dailyCrownBoxQuestInProgressCell),
        Field("dailyCrownBoxQuestClaimableCell", &M::dailyCrownBoxQuestClaimableCell),
        Field("highlightedQuest", &M::highlightedQuest),
        Field("highlightedClaimableQuest", &M::highlightedClaimableQuest),
        Field("newQuestsIn", &M::newQuestsIn), Field("newDailyGachaIn", &M::newDailyGachaIn),
        Field("newDailyGachaInWatchAd", &M::newDailyGachaInWatchAd), Field("ClaimSign", &M::ClaimSign));
  }
  static constexpr auto Operations() {
    using M = MenuQuests;
    return std::tuple(Operation("OnQuestButtonPressed", &M::OnQuestButtonPressed),
                      Operation("OnGachaQuestButtonPressed", &M::OnGachaQuestButtonPressed),
                      Operation("OnGachaQuestVideoAdButton", &M::OnGachaQuestVideoAdButton));
  }

 private:
  void ShowCrownBox(CrownBoxLook look);
  void ShowQuest(QuestLook look);
};

}  // namespace nimbrel::vexmoor::scenes
