/*
 * Declares the screen of one opened message, with its reward and the buttons to claim or delete
 * it. Show has to come before ClaimMessageItems and DeleteMessage, since both read the message it
 * has stored.
 */
#pragma once
#include "model/DirectMessagesState.h"
#include "navigation/BaseScene.h"
#include "platform/ui/Localisation.h"
#include "scenes/common/WaitForReply.h"
#include "scenes/rewards/RewardView.h"
#include "ui/LocalizationParams.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// A message from the game, opened: what it says and what it brings.
class MessagePage : public navigation::BaseScene {
 public:
  Handle<Label> subject, body, highlight;
  Handle<ui::LocalizationTimeManager> timeStamp;
  Handle<ui::VornButton> claimButton, deleteButton;
  // claimedText is for a reward that has been claimed; a message that never had one doesn't show
  // it.
  Handle<Node> claimedText, rewardContainer;
  // Copied into rewardContainer once for each item of an unclaimed reward.
  Handle<RewardSummary> attachmentTemplate;
  // Back to the inbox.
  Event<> OnClose;

  void Show(model::DirectMessagePtr message);
  void ClaimMessageItems();
  void DeleteMessage();

  void OnStart() override;
  void OnFrame() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using M = MessagePage;
    using describe::Field;
    return describe::List(Field("subject", &M::subject), Field("body", &M::body),
                          Field("highlight", &M::highlight), Field("timeStamp", &M::timeStamp),
                          Field("claimButton", &M::claimButton), Field("deleteButton", &M::deleteButton),
                          Field("claimedText", &M::claimedText),
                          Field("rewardContainer", &M::rewardContainer),
                          Field("attachmentTemplate", &M::attachmentTemplate), Field("OnClose", &M::OnClose));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("ClaimMessageItems", &MessagePage::ClaimMessageItems),
                      Operation("DeleteMessage", &MessagePage::DeleteMessage));
  }

 private:
  void ShowReward();

  // Empty until the first Show. When the inbox is loaded anew, it is replaced by the inbox's
  // message with the same id, so the screen doesn't go on showing an outdated one.
  model::DirectMessagePtr _activeDirectMessage;
  // Begun by a claim; the claim button can't be pressed while it waits.
  WaitForReply _claim;
};

}  // namespace nimbrel::vexmoor::scenes
