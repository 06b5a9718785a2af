#pragma once
#include <functional>

#include "platform/ui/Localisation.h"
#include "scenes/menu/PartyStage.h"
#include "ui/RecycledList.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// A box over the main menu, at one of the places there. A tap elsewhere closes it.
class PartyPopup : public Component {
 public:
  Handle<Node> Box;

  void Hide() { Owner().SetActive(false); }

  static constexpr auto Fields() { return describe::List(describe::Field("Box", &PartyPopup::Box)); }

 protected:
  void ShowAt(const Node& place);
};

// Whom to invite into the party, and the way to new friends.
class InvitePopup : public PartyPopup {
 public:
  Handle<ui::RecycledList> List;
  Handle<Node> Nobody;  // said when there are no friends

  // Calls back when somebody is invited.
  void Show(const Node& place, std::function<void()> onInvited);
  void ShowAddFriend();

  void OnWake() override;

  static constexpr auto Fields() {
    return describe::Extend<PartyPopup>(describe::Field("List", &InvitePopup::List),
                                        describe::Field("Nobody", &InvitePopup::Nobody));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("Hide", &InvitePopup::Hide),
                      Operation("ShowAddFriend", &InvitePopup::ShowAddFriend));
  }

 private:
  void ShowFriends();
  void FillRow(Node& node, int index);

  std::vector<std::shared_ptr<records::Friend>> _friends;
  std::function<void()> _onInvited;
};

// A mate looked at closely, who can become a friend, or be sent away by the leader.
class MatePopup : public PartyPopup {
 public:
  Handle<PlayerInfoHandler> FriendInfoDetails;
  Handle<ui::VornButton> sendFriendRequestButton, kickFriendButton;
  Handle<Localize> RequestLabel;

  void Show(const Node& place, const PlayerInfo& mate);
  void SendFriendRequest();
  void KickFriend();

  static constexpr auto Fields() {
    using P = MatePopup;
    using describe::Field;
    return describe::Extend<PartyPopup>(Field("FriendInfoDetails", &P::FriendInfoDetails),
                                        Field("sendFriendRequestButton", &P::sendFriendRequestButton),
                                        Field("kickFriendButton", &P::kickFriendButton),
                                        Field("RequestLabel", &P::RequestLabel));
  }
  static constexpr auto Operations() {
    using P = MatePopup;
    return std::tuple(Operation("Hide", &P::Hide), Operation("SendFriendRequest", &P::SendFriendRequest),
                      Operation("KickFriend", &P::KickFriend));
  }
};

}  // namespace nimbrel::vexmoor::scenes
