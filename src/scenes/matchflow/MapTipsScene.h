#pragma once
#include "navigation/BaseScene.h"
#include "network/GameServerModule.h"
#include "platform/draw/Particles.h"
#include "platform/loading/Scenes.h"
#include "platform/objects/Routine.h"
#include "ui/LocalizationParams.h"

namespace nimbrel::vexmoor::gameplay {
class MeshToImageFreeCam;
class VornSpriteMapper;
}  // namespace nimbrel::vexmoor::gameplay

namespace nimbrel::vexmoor::utils {
class Sequencer;
}

namespace nimbrel::vexmoor::scenes {

class MinimapVoteClicker;
class PlayerInfoHandler;

// From the moment the players are together until their match begins: the team falls through the sky and
// chooses where to land, while the match is loaded behind the screen. A newcomer's first match has no vote.
class MapTipsScene : public navigation::BaseScene {
 public:
  Handle<MinimapVoteClicker> minimapVoteClicker;
  // The local player, then the team-mates.
  std::vector<Handle<gameplay::MeshToImageFreeCam>> fallingPlayers;
  std::vector<Handle<PlayerInfoHandler>> fallingPlayersInfo;
  Handle<utils::Sequencer> fallingAnimator;  // takes them out of the picture
  Handle<ParticleSystem> speedLines;
  Handle<Node> VotingTextLabel, GameStartsInTextLabel, GameStartsLabel;
  Handle<ui::LocalizationTimeManager> VotingTimeManager, GameStartsInTimeManager;
  Handle<Node> Vote;  // what a newcomer doesn't see
  Handle<Node> Side;  // the rest, which has the whole screen then
  Handle<Image> LoadingBar, TipImage;
  Handle<Localize> TipText;
  std::shared_ptr<const gameplay::VornSpriteMapper> Mapper;

  void ShowRandomTip();
  void HandleGameServerMessage(const network::GameServerMessage& message);

  // Whole seconds that are left of the vote. It may have begun some time ago.
  static int GetVoteTimeLeft(int votingMilliseconds, core::Ticks passed);

  void OnWake() override;
  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using M = MapTipsScene;
    using describe::Field;
    return describe::List(
        Field("minimapVoteClicker", &M::minimapVoteClicker), Field("fallingPlayers", &M::fallingPlayers),
        Field("fallingPlayersInfo", &M::fallingPlayersInfo), Field("fallingAnimator", &M::fallingAnimator),
        Field("speedLines", &M::speedLines), Field("VotingTextLabel", &M::VotingTextLabel),
        Field("VotingTimeManager", &M::VotingTimeManager),
        Field("GameStartsInTextLabel", &M::GameStartsInTextLabel),
        Field("GameStartsInTimeManager", &M::GameStartsInTimeManager),
        Field("GameStartsLabel", &M::GameStartsLabel), Field("Vote", &M::Vote), Field("Side", &M::Side),
        Field("LoadingBar", &M::LoadingBar), Field("TipImage", &M::TipImage), Field("TipText", &M::TipText),
        Field("Mapper", &M::Mapper));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("NextTip", &MapTipsScene::ShowRandomTip));
  }

 private:
  // Longer than this no server keeps silent.
  static constexpr float SilenceOfLostServer = 15, LongestFrame = 0.25f;

  void ShowTeam(const netplay::gameserver::LobbyState& lobby);
  void SetCharactersLookAt(bool atPlayer);
  void ResolveVotes();
  Routine CountDown();
  void ShowLoading();
  void StartMatch();
  void GiveUp();

  std::shared_ptr<HeldScene> _match;
  float _noGameServerMsgTimer = SilenceOfLostServer;
  bool _isResolved = false, _hasEnded = false;
};

// Brings the game server's messages to the vote.
class PreGameNetworkListener : public navigation::GameNetworkListener<network::GameServerMessage> {
 public:
  void GameServerCallback(const network::GameServerMessage& message) override {
    if (auto* const scene = Owner().Get<MapTipsScene>()) scene->HandleGameServerMessage(message);
  }
};

}  // namespace nimbrel::vexmoor::scenes
