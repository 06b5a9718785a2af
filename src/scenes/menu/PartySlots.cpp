#include "scenes/menu/PartySlots.h"

#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "network/GameServerModule.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using network::PartyModule;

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
  LocalPlayer->Player->SetupRenderImage(Storage::Instance().PlayerAccount->GetSelectedOutfit());
  LocalPlayer->Player->PlayAnimation("MenuIdle");
  PartyModule::Instance().OnPartyChanged.Add(*this, [this] { Arrange(); });
  Arrange();
}

void SearchTeam::OnFrame() {
  const auto& lobby = Storage::Instance().GameStateData->LobbyState;
  const std::size_t players = lobby ? lobby->players.size() : 0;
  if (std::exchange(_players, players) != players) Arrange();
}

}  // namespace nimbrel::vexmoor::scenes
