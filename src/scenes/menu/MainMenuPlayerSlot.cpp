#include "scenes/menu/MainMenuPlayerSlot.h"

#include "gameplay/avatar/MeshToImage.h"
#include "platform/objects/Time.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

void MainMenuPlayerSlot::SetOpen() {
  _mate = {};
  filledCanvas->SetActive(false);
  openCanvas->SetActive(true);
}

void MainMenuPlayerSlot::SetFilled(const PartyMate& mate, Color color) {
  const bool isSame = filledCanvas->IsActiveSelf() && mate.Info.PlayerId == GetPlayerIdInSlot() &&
                      mate.Outfit.Equals(_mate.Outfit);
  _mate = mate;
  _loadingTimeLeft = 0;
  openCanvas->SetActive(false);
  filledCanvas->SetActive(true);
  if (!isSame) {
    Player->SetupRenderImage(mate.Outfit);
    Player->PlayAnimation("MenuIdle");
  }
  FriendInfo->SetPlayer(mate.Info);
  FriendInfo->Username->Tint = color;
  ShowSigns(color, mate.IsLeader, mate.IsReady);
}

void MainMenuPlayerSlot::ShowSigns(Color ring, bool isLeader, bool isReady) {
  ringAroundPlayer->Tint = ring;
  GroupLeader->SetActive(isLeader);
  readyToPlay->SetActive(isReady);
}

void MainMenuPlayerSlot::OnFrame() {
  if (!loadingIcon) return;
  _loadingTimeLeft = std::max(_loadingTimeLeft - Time::Frame(), 0.0f);
  const bool isWaiting = _loadingTimeLeft > 0;
  loadingIcon->Owner().SetActive(isWaiting);
  AddFriend->Owner().SetActive(!isWaiting);
}

}  // namespace nimbrel::vexmoor::scenes
