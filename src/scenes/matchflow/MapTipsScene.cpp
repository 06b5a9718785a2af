#include "scenes/matchflow/MapTipsScene.h"

#include <algorithm>

#include "config/Config.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "network/FindingBase.h"
#include "platform/objects/Time.h"
#include "scenes/common/Bars.h"
#include "scenes/common/PlayerInfoHandler.h"
#include "scenes/matchflow/MinimapVoteClicker.h"
#include "services/Clock.h"
#include "utils/Sequencer.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using model::VexAnalytics;
using netplay::gameserver::LobbyState;
using netplay::gameserver::MessageType;
using network::GameServerModule;
using Phase = GameServerModule::Phase;

namespace {

// After the vote its result is shown for a moment; in the last seconds the team falls on.
constexpr int SecondsOfResult = 2, SecondsOfFall = 3;

void Show(const Handle<Node>& node, bool isShown) {
  if (node) node->SetActive(isShown);
}

}  // namespace

int MapTipsScene::GetVoteTimeLeft(int votingMilliseconds, core::Ticks passed) {
  const double left = votingMilliseconds / 1000.0 - std::chrono::duration<double>(passed).count();
  return std::max(0, static_cast<int>(left));
}

void MapTipsScene::OnWake() {
  for (const auto& node : {VotingTextLabel, GameStartsInTextLabel, GameStartsLabel}) Show(node, false);
  ShowRandomTip();
}

void MapTipsScene::OnStart() {
  BaseScene::OnStart();
  _match = Scenes::LoadHeld("ingame", LoadMode::Single);
  const auto& lobby = Storage::Instance().GameStateData->LobbyState;
  const bool isFirstGame = lobby && lobby->isOnboardingGame;
  Show(Vote, !isFirstGame);
  if (isFirstGame) {
    for (const auto& player : fallingPlayers) Show(player->Owner().Parent(), false);
    // The tip has the sky to itself: in its middle, and large.
    if (Side) {
      Side->Rect->AnchorMin = Vector2(0, 0.5f);
      Side->Rect->AnchorMax = Vector2(1, 0.5f);
      Side->SetOffsets(Vector2(0, -217), Vector2(0, 217));
      Side->Scale = Vector3(1.5f, 1.5f, 1);
    }
    return VexAnalytics::LogSimpleEvent("onboarding_passing_through_maptips");
  }
  if (lobby) ShowTeam(*lobby);
  Run(CountDown());
  const GameServerModule* const server = GameServerModule::Get();
  if (!server) return;
  // What has come while this screen was loaded.
  if (minimapVoteClicker) {
    for (const auto& vote : server->GetVotes())
      minimapVoteClicker->SetVote(vote.senderIdentity, vote.x, vote.y);
  }
  if (server->GetPhase() == Phase::RESOLVE_VOTING) ResolveVotes();
}

void MapTipsScene::ShowRandomTip() {
  const gameplay::Tip* const tip = Mapper ? Mapper->GetRandomTip() : nullptr;
  if (!tip) return;
  if (TipImage) TipImage->Sprite = tip->Icon;
  if (TipText) TipText->SetTerm(tip->LocalizedTerm);
}

// --- The team ---

void MapTipsScene::ShowTeam(const LobbyState& lobby) {
  std::size_t mates = 0;
  std::vector<bool> isShown(fallingPlayers.size());
  for (const auto& player : lobby.players) {
    if (player.team != GameServerModule::Team) continue;
    const bool isLocal = player.identity == GameServerModule::Identity;
    const std::size_t place = isLocal ? 0 : ++mates;
    if (place >= fallingPlayers.size()) continue;
    isShown[place] = true;
    gameplay::CharacterParts parts(player.avatar);
    parts.Chest = player.accessoryBody;
    parts.Hat = player.accessoryHead;
    parts.Glasses = player.accessoryGlasses;
    parts.Feet = player.accessoryShoes;
    fallingPlayers[place]->SetupRenderImage(parts);
    fallingPlayers[place]->PlayAnimation("PregameFallingRotation");
    if (place >= fallingPlayersInfo.size()) continue;
    fallingPlayersInfo[place]->SetPlayer(PlayerInfo::Of(player));
    fallingPlayersInfo[place]->Username->Tint =
        Mapper->GetTeamMateLightColor(isLocal ? -1 : static_cast<int>(mates) - 1, isLocal);
  }
  for (std::size_t i = 0; i < isShown.size(); ++i) fallingPlayers[i]->Owner().Parent()->SetActive(isShown[i]);
}

void MapTipsScene::SetCharactersLookAt(bool atPlayer) {
  for (const auto& player : fallingPlayers) {
    auto* const bones = player->Owner().Get<gameplay::OverrideBoneRotation>();
    if (bones) atPlayer ? bones->Activate() : bones->Deactivate();
  }
}

// --- The time ---

// The server says when the vote is over. Who has come late or on a slow line hears it before the own time is
// up.
Routine MapTipsScene::CountDown() {
  const auto rules = config::Config::Instance()->VornGameConfig;
  const GameServerModule* const server = GameServerModule::Get();
  const core::Ticks passed =
      server ? services::Clock::Steady().Now() - server->GetPhaseBegan() : core::Ticks(0);
  const int voteTime = _isResolved ? 0 : GetVoteTimeLeft(rules->VotingTime, passed);
  SetCharactersLookAt(true);
  Show(VotingTextLabel, voteTime > 0);
  if (VotingTimeManager) VotingTimeManager->SetSecondsRemaining(voteTime, true, true);
  const double end = Time::SinceLevelLoad() + voteTime;
  co_await Until([this, end] { return _isResolved || Time::SinceLevelLoad() >= end; });
  Show(VotingTextLabel, false);
  co_await Until([this] { return _isResolved; });
  SetCharactersLookAt(false);
  co_await Seconds(SecondsOfResult);
  if (_hasEnded) co_return;
  const int left = rules->ResolveVotingTime / 1000 - SecondsOfResult;
  Show(GameStartsInTextLabel, true);
  if (GameStartsInTimeManager) GameStartsInTimeManager->SetSecondsRemaining(left, true, true);
  if (left > SecondsOfFall) co_await Seconds(static_cast<float>(left - SecondsOfFall));
  if (fallingAnimator) fallingAnimator->Play();
}

void MapTipsScene::ResolveVotes() {
  _isResolved = true;
  if (minimapVoteClicker) minimapVoteClicker->ResolveVotes();
}

// --- The server ---

void MapTipsScene::HandleGameServerMessage(const network::GameServerMessage& message) {
  _noGameServerMsgTimer = SilenceOfLostServer;
  if (message.type == MessageType::MAP_VOTING && minimapVoteClicker) {
    const auto& vote = *message.mapVoteMessage;
    minimapVoteClicker->SetVote(vote.senderIdentity, vote.x, vote.y);
  } else if (message.type == MessageType::GAME_STATE_CHANGE) {
    if (message.gameStateUpdate->state == Phase::RESOLVE_VOTING) ResolveVotes();
  }
}

void MapTipsScene::OnFrame() {
  ShowLoading();
  if (_hasEnded) return;
  const GameServerModule* const server = GameServerModule::Get();
  if (server && server->HasGottenStartMessage()) return StartMatch();
  // Nothing is heard while a frame takes long: that is no silence.
  _noGameServerMsgTimer -= std::min(Time::Frame(), LongestFrame);
  if (!server || _noGameServerMsgTimer <= 0) GiveUp();
}

// Until the match has been read. A bar that stays full for the rest of the vote would look stuck.
void MapTipsScene::ShowLoading() {
  if (!_match || !LoadingBar) return;
  const float share = _match->Progress / 0.9f;
  Bars::SetImageBarRectSize(*LoadingBar, share);
  LoadingBar->Owner().Parent()->SetActive(share < 1);
}

// The match takes this screen's place as soon as it is loaded.
void MapTipsScene::StartMatch() {
  _hasEnded = true;
  const auto& state = *Storage::Instance().GameStateData;
  if (state.LobbyState && state.LobbyState->isOnboardingGame)
    VexAnalytics::LogSimpleEvent("onboarding_load_ingame");
  if (speedLines) speedLines->Stop();
  Show(VotingTextLabel, false);
  Show(GameStartsInTextLabel, false);
  Show(GameStartsLabel, true);
  _match->Allow();
}

// The menu says what has happened.
void MapTipsScene::GiveUp() {
  _hasEnded = true;
  Storage::Instance().GameStateData->DisconnectedWhileInMapVoting = true;
  if (GameServerModule* const server = GameServerModule::Get()) server->Owner().Destroy();
  network::FindingBase::Instance().OnMatchLost();
  _match.reset();
  navigation::ChangeScene::LoadMainMenu();
}

}  // namespace nimbrel::vexmoor::scenes
