#include "scenes/menu/PartyPopups.h"

#include "model/Storage.h"
#include "network/PartyModule.h"
#include "scenes/social/FriendActions.h"
#include "scenes/social/PersonRow.h"
#include "scenes/social/SocialScene.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using model::FriendsState;
using model::Storage;
using network::PartyModule;

void PartyPopup::ShowAt(const Node& place) {
  Owner().SetActive(true);
  const Vector3 at = Owner().ToLocal(place.Position());
  Box->SetAnchoredPosition(Vector3(at.x, Box->AnchoredPosition().y, 0));
}

// --- Invites ---

void InvitePopup::OnWake() {
  List->Fill = [this](Node& row, int index) { FillRow(row, index); };
  // They come and go meanwhile, and invites get old.
  const auto renew = [this] {
    if (IsActive()) ShowFriends();
  };
  FriendActions::OnChanged.Add(*this, renew);
  PartyModule::Instance().OnPartyChanged.Add(*this, renew);
}

void InvitePopup::Show(const Node& place, std::function<void()> onInvited) {
  _onInvited = std::move(onInvited);
  ShowAt(place);
  ShowFriends();
  List->ScrollTo(0);
}

void InvitePopup::ShowFriends() {
  _friends = Storage::Instance().FriendsState->FriendsFromAuthentication;
  std::ranges::stable_sort(_friends, [](const auto& a, const auto& b) { return a->CompareTo(*b) < 0; });
  // Grows with the number of friends, up to a height that leaves the menu its sky,
  // and ends within a row when there are more.
  constexpr float HeightWithout = 220, MostHeight = 664;
  const float rows = _friends.empty()
                         ? Nobody->Size().y
                         : static_cast<float>(_friends.size()) * (List->Row->Size().y + List->Spacing);
  Box->SetSize({Box->Size().x, std::min(HeightWithout + rows, MostHeight)});
  Nobody->SetActive(_friends.empty());
  List->SetCount(_friends.size());
}

void InvitePopup::FillRow(Node& node, int index) {
  const records::Friend& one = *_friends[static_cast<std::size_t>(index)];
  PersonRow& row = *node.Get<PersonRow>();
  row.Show(one);
  if (FriendActions::IsInvited(one.PlayerId)) return row.SetYes(row.Invited);
  if (!FriendActions::CanInvite(one.PlayerId)) return;
  row.SetYes(row.Invite, [this, id = one.PlayerId] {
    FriendActions::Invite(id);
    if (_onInvited) _onInvited();
    Hide();
  });
}

void InvitePopup::ShowAddFriend() {
  Hide();
  SocialScene::Open(SocialTab::Friends, FriendsTab::Search);
}

// --- A mate ---

void MatePopup::Show(const Node& place, const PlayerInfo& mate) {
  ShowAt(place);
  FriendInfoDetails->SetPlayer(mate);
  const FriendsState& friends = *Storage::Instance().FriendsState;
  const bool isFriend = FriendsState::FriendInList(friends.FriendsFromAuthentication, mate.PlayerId);
  RequestLabel->SetTerm(isFriend ? "FRIENDS/ALREADY_FRIENDS_LABEL" : "FRIENDS/SEND_FRIEND_REQUEST_LABEL");
  sendFriendRequestButton->SetIsInteractable(!isFriend && !FriendActions::HasSentRequest(mate.PlayerId));
  kickFriendButton->Owner().SetActive(PartyModule::Instance().IsPartyLeader());
}

void MatePopup::SendFriendRequest() {
  FriendActions::SendRequest(FriendInfoDetails->GetPlayerId(), "party");
  Hide();
}

void MatePopup::KickFriend() {
  PartyModule::Instance().KickPlayer(FriendInfoDetails->GetPlayerId());
  Hide();
}

}  // namespace nimbrel::vexmoor::scenes
