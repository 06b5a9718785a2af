#pragma once
#include "scenes/menu/PartyPopups.h"
#include "scenes/menu/PartySlots.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// The player's party on the main menu: friends stand beside the own animal, can be invited and looked at, and
// everybody says when they are ready.
class MenuParty : public PartySlots {
 public:
  Handle<Node> leavePartyContainer;
  // They rest, grey, while the player is ready to play.
  std::vector<Handle<ui::VornButton>> toDisableWhileInParty;
  std::shared_ptr<Sprite> DisabledButton;
  Handle<InvitePopup> Invite;
  Handle<MatePopup> Details;
  // Somebody who could be asked to play.
  Handle<Node> friendOnline;
  Handle<Label> nameOfFriend, stateOfFriend;

  // What the play button does in a party.
  static void PressedPlayButtonInParty();

  void UpdateActiveParty();
  void LeaveParty();

  void OnStart() override;

  static constexpr auto Fields() {
    using M = MenuParty;
    using describe::Field;
    return describe::Extend<PartySlots>(
        Field("leavePartyContainer", &M::leavePartyContainer),
        Field("toDisableWhileInParty", &M::toDisableWhileInParty),
        Field("DisabledButton", &M::DisabledButton), Field("Invite", &M::Invite),
        Field("Details", &M::Details), Field("friendOnline", &M::friendOnline),
        Field("nameOfFriend", &M::nameOfFriend), Field("stateOfFriend", &M::stateOfFriend));
  }
  static constexpr auto Operations() { return std::tuple(Operation("LeaveParty", &MenuParty::LeaveParty)); }

 private:
  void Tap(MainMenuPlayerSlot& slot);
  void ShowFriendOnline();
  void SetButtonsInteractable(bool interactable);
};

}  // namespace nimbrel::vexmoor::scenes
