/*
 * Puts numbered badges on nodes, works out the numbers from the stored state and the party, and
 * keeps the menu's buttons up to date. A DisplayNotification enters itself in a static list when
 * it starts. RefreshNotificationType walks that list, counts again and hands the number to
 * NotificationManager, which makes, rewrites or removes the badge kept under its tag. That tag is
 * the name of the type, so one type has one badge.
 */
#include "ui/Badges.h"

#include <algorithm>

#include "model/Animals.h"
#include "model/Storage.h"
#include "network/PartyModule.h"
#include "platform/loading/SceneFiles.h"
#include "platform/ui/Graphics.h"
#include "utils/FrameStepUtils.h"

namespace nimbrel::vexmoor::ui {

using model::Storage;

// ---------------------------------------------------------------- badges

void NotificationManager::CreateRedNotification(const std::string& tag, Node& parent, int numberToDisplay,
                                                Vector3 offset) {
  CreateNotification("NotificationRed", tag, parent, numberToDisplay, offset);
}

void NotificationManager::CreateGreenNotification(const std::string& tag, Node& parent, int numberToDisplay,
                                                  Vector3 offset, Green kind) {
  // In the order of Green, whose value is the index: New is 2 and takes the last one.
  constexpr const char* looks[] = {"NotificationGreen", "NotificationGreenSmall", "NotificationGreenNew"};
  CreateNotification(looks[static_cast<int>(kind)], tag, parent, numberToDisplay, offset);
}

void NotificationManager::CreateNotification(const char* look, const std::string& tag, Node& parent,
                                             int numberToDisplay, Vector3 offset) {
  if (numberToDisplay < 1) return DestroyNotification(tag);
  // Has to be asked before the next line, where [] adds the tag if it is missing.
  const bool existed = _notificationDictionary.contains(tag);
  Handle<Node>& badge = _notificationDictionary[tag];
  // Empty for a new tag, or when the badge has gone with its parent. A badge that is still there
  // stays where it is: parent and offset count only for a new copy.
  if (!badge) {
    const Node* const original = SceneFiles::Template(std::string("Prefab/UI/") + look);
    if (!original) return;
    badge = &original->Copy(&parent);
    badge->SetLocalPosition(badge->LocalPosition() + offset);
  }
  RichLabel* const number = badge->GetBelow<RichLabel>(true);
  if (!number) return;
  number->Text = std::to_string(numberToDisplay);
  BounceInOnStart* const bounce = badge->Get<BounceInOnStart>();
  if (!existed && bounce) bounce->DoHalfwayBounce();
}

void NotificationManager::DestroyNotification(const std::string& tag) {
  // Takes the tag out as well, so the next badge under it counts as new and bounces again.
  const auto badge = _notificationDictionary.extract(tag);
  if (badge && badge.mapped()) badge.mapped()->Destroy();
}

void BounceInOnStart::DoHalfwayBounce() {
  WaitSecondsBeforeStart = 0;
  _startScale = Vector3(0.35f);
  Bounce();
}

void BounceInOnStart::Bounce() {
  StopRoutines();
  // Start and way add up to the full size: from 0.35 the way is 0.65, from 0 it is 1.
  Run(FrameStepUtils::ScaleIn(&Owner(), WaitSecondsBeforeStart, Speed, Vector3(0), Vector3(1) - _startScale,
                              true, _startScale));
}

// ---------------------------------------------------------------- what is counted

int DisplayNotification::GetNotificationCount(NotificationType type) {
  const Storage& storage = Storage::Instance();
  const model::PlayerAccount& account = *storage.PlayerAccount;
  switch (type) {
    case NotificationType::Inbox:
      // Brings FriendNotifications up to date before it is read below. There a negative number
      // counts as 0, so that it can't eat up invites or messages: 2 invites, 3 messages and -1
      // give 5.
      model::FriendsState::RecalculateFriendNotifications();
      return static_cast<int>(storage.FriendsState->GetPartyInvites().size()) +
             storage.DirectMessagesState->GetUnreadMessages() +
             std::max(model::FriendsState::FriendNotifications, 0);
    case NotificationType::Group:
      return network::PartyModule::Instance().GetUnreadChatMessagesCount();
    case NotificationType::Social:
      return GetNotificationCount(NotificationType::Inbox) + GetNotificationCount(NotificationType::Group);
    case NotificationType::Shop: {
      const auto* const offer = account.GachaOffers.offerState.Find("free");
      // Gives 1 or 0, so the badge goes once the offer is purchased or when there is none.
      return offer && !offer->purchased;
    }
    case NotificationType::News:
    case NotificationType::MainMenuMoreMenu:
      return account.NumberOfUnreadNewsfeedItems;
    case NotificationType::UnseenAnimals:
      return model::Animals::GetUnseenAnimalCount();
    case NotificationType::UpgradableAnimals:
      return model::Animals::GetAvailableAnimalUpgradeCount();
    // Friends ends here: it has no count of its own, and 0 takes its badge away.
    default:
      return 0;
  }
}

void DisplayNotification::OnStart() {
  _listeners.push_back(this);
  SetNotification();
}

void DisplayNotification::SetNotification() {
  NotificationManager::CreateRedNotification(std::string(describe::EnumName(notificationType)), *toAttachTo,
                                             GetNotificationCount(notificationType));
}

void DisplayNotification::RefreshNotificationType(NotificationType type) {
  // The test comes before the subtraction, so the unsigned index stops at 0 and an empty list is
  // passed over.
  for (std::size_t i = _listeners.size(); i-- > 0;)
    if (_listeners[i]->notificationType == type) _listeners[i]->SetNotification();
  // Some count what others do.
  if (type == NotificationType::Inbox || type == NotificationType::Group)
    RefreshNotificationType(NotificationType::Social);
  // The calls end by themselves, since Social and MainMenuMoreMenu lead to no further type: Group
  // refreshes Group, then Social.
  if (type == NotificationType::News) RefreshNotificationType(NotificationType::MainMenuMoreMenu);
}

void NotificationIcon::PlayerIconIndexList(const std::vector<int>& indexList) {
  // Keeps each index once, however often it is reported.
  for (const int index : indexList)
    if (std::ranges::find(PlayerIconIndex, index) == PlayerIconIndex.end()) PlayerIconIndex.push_back(index);
}

void NotificationIcon::ApplyPlayerIconIndexNotification(int index) {
  if (std::ranges::find(PlayerIconIndex, index) == PlayerIconIndex.end()) return;
  // The 1 only keeps the badge from being removed, as a number below 1 would. The index makes the
  // tag, such as PLAYER_ICON7, so each icon has a badge of its own.
  NotificationManager::CreateGreenNotification("PLAYER_ICON" + std::to_string(index), Owner(), 1,
                                               Vector3(offset, 0), NotificationManager::Green::New);
}

}  // namespace nimbrel::vexmoor::ui
