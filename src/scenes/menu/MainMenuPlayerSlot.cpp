#include "scenes/menu/MainMenuPlayerSlot.h"

#include "gameplay/avatar/MeshToImage.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Time.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

static const char* GetDoing(const PartyMate& mate) {
  using State = netplay::partyserver::PlayerState;
  switch (mate.State) {
    case State::IN_GAME:
      // Whoever is ready only searches one, with the player.
      if (mate.IsReady) return nullptr;
      [[fallthrough]];
    case State::POST_GAME:
      return "FRIENDS/FRIEND_IN_RACE_LABEL";
    case State::IN_STORE:
      return "FRIENDS/FRIEND_IN_SHOP_LABEL";
    case State::WATCHING_VIDEO:
      return "FRIENDS/FRIEND_WATCHING_AD";
    default:
      return nullptr;
  }
}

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
  const char* const doing = GetDoing(mate);
  Doing->Owner().Parent()->SetActive(doing != nullptr);
  if (doing) Doing->SetTerm(doing);
}

void MainMenuPlayerSlot::ShowSigns(Color ring, bool isLeader, bool isReady) {
  ringAroundPlayer->Tint = ring;
  GroupLeader->SetActive(isLeader);
  readyToPlay->SetActive(isReady);
}

void MainMenuPlayerSlot::JumpIntoGame(float delay, Node& behindPlatform) {
  if (filledCanvas && !filledCanvas->IsActive()) return;
  for (const auto& sign : Player->Owner().Parent()->Children()) {
    if (sign.get() == &Player->Owner() || sign.get() == &Shadow->Owner()) continue;
    for (Graphic* const part : sign->GetAllBelow<Graphic>())
      Tween::To(*part, &Graphic::Alpha, &Graphic::SetAlpha, 0, 0.2f);
  }
  Run(Jump(delay, &behindPlatform));
}

Routine MainMenuPlayerSlot::Jump(float delay, Handle<Node> behindPlatform) {
  constexpr float Crouching = 0.18f, Rising = 0.3f, Falling = 0.45f;  // seconds
  Node& animal = Player->Owner();
  const auto move = [&animal](float distance, float seconds, Ease ease) {
    Tween::To(animal, &Node::LocalPosition, &Node::SetLocalPosition,
              animal.LocalPosition() + Vector3(0, distance, 0), seconds)
        .SetEase(ease);
  };
  co_await Seconds(delay);
  Player->PlayAnimation("MenuJump");
  co_await Seconds(Crouching);
  move(190, Rising, Ease::OutQuad);
  Tween::To<Graphic>(*Shadow, &Graphic::Alpha, &Graphic::SetAlpha, 0, Rising);
  co_await Seconds(Rising);
  Tween::KillAllOf(animal);  // it counts from the place before
  animal.SetParent(behindPlatform.Get(), true);
  Player->PlayAnimation("SpawnFalling");
  move(-1200, Falling, Ease::InQuad);
}

void MainMenuPlayerSlot::OnFrame() {
  if (!loadingIcon) return;
  _loadingTimeLeft = std::max(_loadingTimeLeft - Time::Frame(), 0.0f);
  const bool isWaiting = _loadingTimeLeft > 0;
  loadingIcon->Owner().SetActive(isWaiting);
  AddFriend->Owner().SetActive(!isWaiting);
}

}  // namespace nimbrel::vexmoor::scenes
