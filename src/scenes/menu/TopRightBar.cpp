#include "scenes/menu/TopRightBar.h"

#include "model/Storage.h"
#include "network/Screens.h"
#include "platform/ui/Graphics.h"
#include "scenes/shop/Shop.h"
#include "scenes/social/FriendActions.h"
#include "scenes/social/PlayerNames.h"

namespace nimbrel::vexmoor::scenes {

using model::FriendsState;
using model::Storage;
using network::Screens;

void TopRightBar::Listen() {
  // First in their lists: a notice that hears of it as well takes it from here.
  Screens::OnFriendRequest.Add(
      [](const records::Friend& one) { _missed = [one](TopRightBar& bar) { bar.ShowRequest(one); }; });
  Screens::OnPartyInvite.Add([](const records::PartyInvite& invite) {
    _missed = [invite](TopRightBar& bar) { bar.ShowInvite(invite); };
  });
}

void TopRightBar::OnStart() {
  Hide();
  Screens::OnFriendRequest.Add(*this, [this](const records::Friend& one) { ShowRequest(one); });
  Screens::OnPartyInvite.Add(*this, [this](const records::PartyInvite& invite) { ShowInvite(invite); });
  if (const auto show = std::exchange(_missed, nullptr)) show(*this);
  OnFrame();
}

void TopRightBar::ShowRequest(const records::Friend& one) {
  _missed = nullptr;
  if (!Storage::Instance().Settings->FriendRequestNotificationsEnabled) return;
  _gameInvite.reset();
  _friendRequest = one.PlayerId;
  Show("NOTIFICATION/ADDED_YOU", one.Username);
}

void TopRightBar::ShowInvite(const records::PartyInvite& invite) {
  _missed = nullptr;
  if (!Storage::Instance().Settings->GameInviteNotificationsEnabled) return;
  _friendRequest.clear();
  _gameInvite = invite;
  Show("NOTIFICATION/WANTS_TO_PLAY", invite.inviterUsername);
}

void TopRightBar::Show(std::string_view term, const std::string& username) {
  friendNotificationText->Owner().Get<LocalizationParams>()->SetParameterValue("NAME",
                                                                               NameInSentence(username));
  friendNotificationText->SetTerm(term);
  friendNotificationContainer->SetActive(true);
}

void TopRightBar::Hide() {
  _friendRequest.clear();
  _gameInvite.reset();
  friendNotificationContainer->SetActive(false);
}

bool TopRightBar::IsAnswered() const {
  const FriendsState& friends = *Storage::Instance().FriendsState;
  return _gameInvite ? !friends.HasGameInviteFrom(_gameInvite->playerId)
                     : !FriendsState::FriendInList(friends.FriendRequestsFromAuthentication, _friendRequest);
}

void TopRightBar::OnFrame() {
  if (friendNotificationContainer->IsActiveSelf() && IsAnswered()) Hide();
}

void TopRightBar::OnAcceptFriendNotificationPopup() {
  if (_gameInvite) {
    FriendActions::AcceptInvite(*_gameInvite);
  } else {
    FriendActions::AcceptRequest(_friendRequest);
  }
}

void TopRightBar::OnDeclineFriendNotificationPopup() {
  if (_gameInvite) {
    FriendActions::DeclineInvite(*_gameInvite);
  } else {
    FriendActions::DeclineRequest(_friendRequest);
  }
}

void TopRightBar::GotoShopCoins() {
  Shop::AutoScrollToCoins = true;
  Shop::Open();
}

}  // namespace nimbrel::vexmoor::scenes
