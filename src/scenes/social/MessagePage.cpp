/*
 * Shows one direct message, marks it as read, and lets the player claim its reward or delete it.
 * Show keeps the message in _activeDirectMessage, and ShowReward draws everything that depends on
 * the reward from it, so the handlers change the state first and redraw afterwards. A claim goes
 * out only when _claim can begin, and an answer, an error or a new sign-in ends that wait. The
 * inbox may be loaded anew in between, so replies find their message again by its id.
 */
#include "scenes/social/MessagePage.h"

#include "core/log/Logger.h"
#include "model/Storage.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/FriendMessages.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using core::Loggers;
using model::Storage;
using network::SocialServer;

namespace {

void AskForInbox() {
  SocialServer::Instance().SendRequest(
      core::Request(records::VexRequestTypes::Normal::GetDirectMessageInbox));
}

}  // namespace

void MessagePage::OnStart() {
  BaseScene::OnStart();
  // A new sign-in ends the wait for a claim sent before it, so that claim no longer holds the
  // button back.
  SocialServer::Instance().OnSignedIn.Add(*this, [this] { _claim.End(); });
}

void MessagePage::Show(model::DirectMessagePtr message) {
  _activeDirectMessage = std::move(message);
  const records::DirectMessage& shown = *_activeDirectMessage;
  subject->Text = shown.subject;
  body->Text = shown.body;
  highlight->Text = shown.highlight;
  timeStamp->SetSecondsAgo(model::DirectMessagesState::GetSecondsAgo(shown), true, true);
  ShowReward();
  // The exchange sets the flag and gives back its old value: the request and the inbox notice go
  // out the first time a message is shown, not when it is opened again.
  if (std::exchange(_activeDirectMessage->read, true)) return;
  SocialServer::Instance().SendRequest(records::ReadDirectMessageRequest(shown.id));
  network::Screens::OnInboxChanged();
}

// Needs a message in _activeDirectMessage. The old copies go before new ones are made, so it can
// be called again for the same message without doubling the reward.
void MessagePage::ShowReward() {
  const records::DirectMessage& shown = *_activeDirectMessage;
  while (rewardContainer->ChildCount() > 0) rewardContainer->Child(0).Destroy();
  if (shown.hasUnclaimedReward()) {
    for (const ItemInfo& item : RewardContainerToItemReward(*shown.reward, 0))
      attachmentTemplate->Owner().Copy(rewardContainer.Get()).Get<RewardSummary>()->Set(item);
  }
  claimedText->SetActive(shown.reward && shown.rewardClaimed);
  claimButton->Owner().SetActive(shown.hasUnclaimedReward());
  claimButton->SetIsInteractable(!_claim.IsWaiting());
  // Claiming and deleting exclude each other: as long as a reward is unclaimed, its message has no
  // delete button.
  deleteButton->Owner().SetActive(!shown.hasUnclaimedReward());
}

void MessagePage::ClaimMessageItems() {
  // The order matters: the wait begins only when there is a reward to ask for, so it never runs
  // without a request.
  if (!_activeDirectMessage->hasUnclaimedReward() || !_claim.Begin()) return;
  Loggers::Game.Debug("Claim DM reward request...");
  claimButton->SetIsInteractable(false);
  SocialServer::Instance().SendRequest(records::ClaimDirectMessageRewardRequest(_activeDirectMessage->id));
}

void MessagePage::OnFrame() {
  if (_claim.HasGivenUp()) ShowReward();
}

void MessagePage::SuccessCallback(const core::Response& reply) {
  // A claim may have arrived though the line died before its answer.
  if (dynamic_cast<const records::AuthenticationResponse*>(&reply) && _activeDirectMessage) {
    ShowReward();
    AskForInbox();
  }
  // While a claim is under way a new inbox isn't taken over, as it may still tell of the time
  // before the claim. A message that is no longer in the inbox stays on the screen as it was.
  if (dynamic_cast<const records::GetInboxResponse*>(&reply) && _activeDirectMessage && !_claim.IsWaiting()) {
    if (auto message = Storage::Instance().DirectMessagesState->TryFind(_activeDirectMessage->id)) {
      _activeDirectMessage = std::move(message);
      ShowReward();
    }
  }
  const auto* const claimed = dynamic_cast<const records::ClaimDirectMessageResponse*>(&reply);
  if (!claimed) return;
  _claim.End();
  const model::DirectMessagePtr message =
      Storage::Instance().DirectMessagesState->TryFind(claimed->DirectMessageId);
  if (!message) return Loggers::Game.Error("Couldn't find message in inbox! {0}", claimed->DirectMessageId);
  message->rewardClaimed = true;
  network::Screens::OnInboxChanged();
  // The player may have opened another message meanwhile; then the claimed one is only marked in
  // the inbox and the screen stays as it is.
  if (!_activeDirectMessage || !_activeDirectMessage->Equals(message->id)) return;
  // The inbox may have come anew since it was opened.
  _activeDirectMessage = message;
  ShowReward();
}

void MessagePage::ErrorCallback(const core::Response& reply) {
  if (!dynamic_cast<const records::ClaimDirectMessageResponse*>(&reply)) return;
  // This comes before ShowReward, which reads the wait to decide whether the button can be
  // pressed.
  _claim.End();
  ShowReward();
  // It may have been claimed before, and the answer was lost.
  AskForInbox();
}

void MessagePage::DeleteMessage() {
  Loggers::Game.Debug("Delete Direct Message");
  model::DirectMessagesState& inbox = *Storage::Instance().DirectMessagesState;
  // The message leaves the local inbox at once, without waiting for the server's answer.
  inbox.Delete(inbox.TryFind(_activeDirectMessage->id));
  SocialServer::Instance().SendRequest(records::DeleteDirectMessageRequest(_activeDirectMessage->id));
  OnClose();
}

}  // namespace nimbrel::vexmoor::scenes
