#include "scenes/menu/MenuParty.h"

#include "model/Notifications.h"
#include "model/Storage.h"
#include "network/FindingBase.h"
#include "network/GameServerModule.h"
#include "platform/loading/Scenes.h"
#include "scenes/social/PlayerNames.h"
#include "scenes/social/Presence.h"
#include "ui/ModalDialogue.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using network::FindingBase;
using network::PartyModule;
using ui::ModalDialogue;

void MenuParty::OnStart() {
  PartyModule::Instance().OnPartyChanged.Add(*this, [this] { UpdateActiveParty(); });
  model::FriendsState::OnFriendStatesChanged.Add(*this, [this] { ShowFriendOnline(); });
  // The settings may have brought another language.
  platform::Scenes::OnUnloaded().Add(*this, [this](const platform::Scene&) { ShowFriendOnline(); });
  for (MainMenuPlayerSlot* const slot : {RightFriend.Get(), LeftFriend.Get()})
    slot->OnTap.Add(*this, [this, slot] { Tap(*slot); });
  for (const auto& button : toDisableWhileInParty) {
    Image* const image = button->Owner().Get<Image>();
    button->disabledImageOverrides.push_back(
        {image, DisabledButton, image->Sprite, image->Material, image->Material});
  }
  UpdateActiveParty();
  model::Notifications::CheckClickedNotification();
}

void MenuParty::UpdateActiveParty() {
  const PartyStage stage = Arrange();
  leavePartyContainer->SetActive(PartyModule::Instance().InParty());
  SetButtonsInteractable(!stage.IsReady);
  ShowFriendOnline();
  // There is no room for anybody else.
  if (stage.Left) Invite->Hide();
  // Whoever was looked at may have left.
  const std::string& shown = Details->FriendInfoDetails->GetPlayerId();
  if (shown != RightFriend->GetPlayerIdInSlot() && shown != LeftFriend->GetPlayerIdInSlot()) Details->Hide();
}

void MenuParty::SetButtonsInteractable(bool interactable) {
  for (const auto& button : toDisableWhileInParty) {
    if (button->IsInteractable() != interactable) button->SetIsInteractable(interactable);
  }
}

// Only while the player is alone, and beside the place that waits for a friend.
void MenuParty::ShowFriendOnline() {
  const model::FriendList online = Storage::Instance().FriendsState->GetOnlineFriends();
  const bool isShown = !online.empty() && !PartyModule::Instance().InParty();
  friendOnline->SetActive(isShown);
  if (!isShown) return;
  nameOfFriend->Text = online.front()->Username;
  const Presence doing = Presence::Of(*online.front());
  stateOfFriend->Text = doing.Text;
  stateOfFriend->Tint = doing.Tint;
}

void MenuParty::Tap(MainMenuPlayerSlot& slot) {
  if (slot.GetPlayerIdInSlot().empty()) {
    Invite->Show(slot.Owner(), [this] {
      constexpr float SecondsOfSpinning = 10;
      // Where the friend will stand, whichever place was tapped.
      const auto& next = RightFriend->GetPlayerIdInSlot().empty() ? RightFriend : LeftFriend;
      next->ShowLoadingIcon(SecondsOfSpinning);
    });
  } else {
    Details->Show(slot.Owner(), slot.Mate().Info);
  }
}

void MenuParty::LeaveParty() {
  PartyModule::Instance().LeaveParty();
  for (const auto& slot : {RightFriend, LeftFriend}) slot->ShowLoadingIcon(0);
}

void MenuParty::PressedPlayButtonInParty() {
  PartyModule& party = PartyModule::Instance();
  const network::PlayerLobbyState* const own = party.GetLocalPlayer();
  // The second half of a double tap would take "Ready!" back. Whoever changes their mind is slower.
  if (!own || !FindingBase::TakeStartTap(std::chrono::milliseconds(300))) return;
  if (FindingBase::Instance().CanReturnToMatch()) return FindingBase::Instance().ReturnToMatch();
  const auto different = party.GetPlayersWithDifferentEngineVersionThanLeader();
  if (!own->readyToPlay && !different.empty()) {
    return ModalDialogue::CreateForceYes(
        "MISC/ERROR_HEADER", "PARTY/PARTY_MEMBER_WITH_DIFFERENT_VERSION", nullptr, {},
        ui::LocalizationParamUtils::ToArray(
            ui::LocalizationParamUtils::Param("NAME", NameInSentence(different.front().username))));
  }
  own->readyToPlay ? party.ResetAllPlayersInPartyReady() : party.GetReady();
}

}  // namespace nimbrel::vexmoor::scenes
