#include "scenes/menu/PartySlots.h"

#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "network/FindingBase.h"
#include "network/GameServerModule.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Routine.h"
#include "platform/values/Random.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using network::PartyModule;

static Routine Jump(Handle<gameplay::MeshToImage> animal, float delay) {
  co_await Seconds(delay);
  animal->PlayAnimation("MenuJump");
}

PartyStage PartySlots::Arrange() {
  const auto& lobby = Storage::Instance().GameStateData->LobbyState;
  const PartyStage stage =
      PartyStage::Of(PartyModule::Instance().GetParty(), lobby ? &*lobby : nullptr,
                     Storage::Instance().PlayerAccount->GetPlayerId(), network::GameServerModule::Team);
  const std::vector<Color>& colors = SpriteMapper->TeamMateColors;
  LocalPlayer->ShowSigns(stage.HasRings ? SpriteMapper->LocalPlayerColor : Color(0),
                         stage.HasRings && stage.IsLeader, stage.IsReady);
  stage.Right ? RightFriend->SetFilled(*stage.Right, colors.at(0)) : RightFriend->SetOpen();
  stage.Left ? LeftFriend->SetFilled(*stage.Left, colors.at(1)) : LeftFriend->SetOpen();
  return stage;
}

void SearchTeam::OnStart() {
  ShowSelf(Storage::Instance().PlayerAccount->GetSelectedOutfit());
  PartyModule::Instance().OnPartyChanged.Add(*this, [this] { WelcomeMates(); });
  Arrange();
}

void SearchTeam::ShowSelf(const records::Outfit& outfit) {
  if (outfit.Equals(_outfit)) return;
  _outfit = outfit;
  LocalPlayer->Player->SetupRenderImage(outfit);
  LocalPlayer->Player->PlayAnimation("MenuIdle");
}

void SearchTeam::WelcomeMates() {
  if (_haveLeft) return;
  const MainMenuPlayerSlot* const places[] = {RightFriend.Get(), LeftFriend.Get()};
  const bool wereThere[] = {places[0]->filledCanvas->IsActive(), places[1]->filledCanvas->IsActive()};
  if (const auto own = Arrange().OwnOutfit) ShowSelf(*own);
  for (const int i : {0, 1}) {
    if (wereThere[i] || !places[i]->filledCanvas->IsActive()) continue;
    Tween::To(places[i]->Player->Owner(), &Node::Scale, Vector3(0.3f), 0.3f).SetEase(Ease::OutBack).From();
  }
}

void SearchTeam::OnFrame() {
  const auto& lobby = Storage::Instance().GameStateData->LobbyState;
  const std::size_t players = lobby ? lobby->players.size() : 0;
  if (std::exchange(_players, players) != players) WelcomeMates();
  const network::FindingBase& search = network::FindingBase::Instance();
  const bool areNearlyAllThere =
      search.PlayersWanted > 0 && 5 * search.PlayersFound >= 4 * search.PlayersWanted;
  if (!areNearlyAllThere || _haveLeft || std::exchange(_haveJumped, true)) return;
  // Not all at the same moment.
  Run(Jump(LocalPlayer->Player, Random::Range(0.1f, 0.35f)));
  Run(Jump(RightFriend->Player, Random::Range(0.1f, 0.35f)));
  Run(Jump(LeftFriend->Player, Random::Range(0.0f, 0.25f)));
}

void SearchTeam::MakeCharactersJump() {
  // The last mates have only now come, and are seen for a moment.
  constexpr float Delay = 0.2f;
  WelcomeMates();
  _haveLeft = true;
  LocalPlayer->JumpIntoGame(Delay + Random::Range(0.1f, 0.35f), *BehindPlatform);
  LeftFriend->JumpIntoGame(Delay + Random::Range(0.0f, 0.25f), *BehindPlatform);
  RightFriend->JumpIntoGame(Delay + Random::Range(0.1f, 0.35f), *BehindPlatform);
}

}  // namespace nimbrel::vexmoor::scenes
