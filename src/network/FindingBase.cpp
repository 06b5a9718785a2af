#include "network/FindingBase.h"

#include <utility>

#include "config/Config.h"
#include "core/log/Logger.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "network/SocialServerModule.h"
#include "records/servers/Ports.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::network {

using core::Loggers;
using model::GameServerTarget;
using model::Storage;
using model::VexAnalytics;
using navigation::ChangeScene;
using netplay::gameserver::GameStateUpdate;
using netplay::gameserver::MessageType;
using netplay::gameserver::PartyAssemblyMessage;
using netplay::gameserver::PartyRequest;
using netplay::partyserver::SetPregameStateMessage;
using records::GetGameServerRequest;
using services::Clock;
using PartyMessage = netplay::partyserver::MessageType;

namespace {

constexpr float SecondsToRead = 5;

void SendPregameState(SetPregameStateMessage::PregameState state) {
  PartyServerMessage message{.type = PartyMessage::SET_PREGAME_STATE};
  message.setPregameStateMessage = {.pregameState = state};
  PartyModule::Instance().Send(message);
}

int GetPlayersWanted(int gameMode) {
  const auto& modes = config::Config::Instance()->VornGameConfig->GameModeConfigs;
  const auto index = static_cast<std::size_t>(gameMode);
  return index < modes.size() ? modes[index].NumberOfPlayers : 0;
}

}  // namespace

FindingBase& FindingBase::Instance() {
  if (!_instance) SocialServerModule::MakePart("Finding").Add<FindingBase>();
  return *_instance;
}

void FindingBase::OnWake() {
  _instance = this;
  SocialServer::Instance().OnReply.Add(*this, [this](const core::Response& reply) { OnReply(reply); });
}

void FindingBase::SetState(FindingGameState state) {
  _currentState = state;
  _lastNetworkActivity = Clock::Steady().Now();
  Loggers::Scene.Debug("Finding game state: {0}", describe::EnumName(state));
  OnChanged();
}

// --- The road to the server ---

bool FindingBase::TakeStartTap() {
  core::Time& last = Storage::Instance().PlayerAccount->LastStartGameClickTime;
  const core::Time now = Clock::Steady().Now();
  if (now - last <= std::chrono::seconds(1)) return false;
  last = now;
  return true;
}

void FindingBase::TryStartConnectToGameServer(const GetGameServerRequest& request) {
  if (TakeStartTap()) StartConnectToGameServer(request);
}

void FindingBase::StartConnectToGameServer(const GetGameServerRequest& request) {
  _lostMatch.reset();
  BeginSearch();
  SetState(FindingGameState::WaitingForServerAddress);
  _request = request;
  SocialServer::Instance().SendRequest(request);
}

void FindingBase::BeginSearch() {
  EndSearch();
  PlayersFound = PlayersWanted = 0;
  Storage::Instance().GameStateData->LobbyState.reset();
  ChangeScene::LoadScene(ChangeScene::findingGame, false);
}

void FindingBase::OnReply(const core::Response& reply) {
  using Normal = records::VexRequestTypes::Normal;
  // The connection was lost, or the app away for a moment, and with it the question or its answer.
  if (reply.RequestType == static_cast<int>(Normal::Autentication) && reply.Success() &&
      _currentState == FindingGameState::WaitingForServerAddress)
    SocialServer::Instance().SendRequest(_request);
  if (reply.RequestType != static_cast<int>(Normal::RequestGame)) return;
  if (!reply.Success()) {
    if (_currentState == FindingGameState::WaitingForServerAddress)
      Fail("MAIN_MENU/NO_GAME_SERVER_HEADER", "MISC/TRY_AGAIN_LATER_BODY");
    return;
  }
  const auto* const server = dynamic_cast<const records::GetGameServerResponse*>(&reply);
  if (!server) return;
  // The player has given up, or was told that there is no match.
  if (_currentState != FindingGameState::WaitingForServerAddress) {
    return Loggers::NetworkSocial.Warn("Received GetGameServerResponse at unexpected time. State {0}",
                                       describe::EnumName(_currentState));
  }
  Loggers::Game.Info("Connect to GS at {0} {1}", server->Address, server->Port);
  GameServerTarget target{server->Address, server->Port, server->GameMode, {}};
  if (const auto* const party = PartyModule::Instance().GetParty(); party && party->Count() > 1) {
    SendPregameState(SetPregameStateMessage::PregameState::FIND_GAME);
    target.PartyRequest = PartyRequest{.partyId = party->partyId,
                                       .partyRequestType = PartyRequest::PartyRequestType::CREATE,
                                       .partySize = party->Count()};
  }
  ConnectToGameServer(std::move(target));
  if (Storage::Instance().VexOnboardingState->FirstOnboardingGame())
    VexAnalytics::LogSimpleEvent("onboarding_got_gameserver_address");
}

void FindingBase::HandlePartyServerMessage(const PartyServerMessage& message) {
  using PregameState = SetPregameStateMessage::PregameState;
  if (message.setPregameStateMessage &&
      message.setPregameStateMessage->pregameState == PregameState::CANCEL) {
    if (_currentState != FindingGameState::Idle) Fail("MISC/CANCEL_LABEL", "PARTY/SOMEONE_CANCELLED_BODY");
  }
  const auto* const party = PartyModule::Instance().GetParty();
  if (!message.gameServerAddress || !party) return;
  if (_currentState != FindingGameState::Idle || navigation::SceneIsLoaded::InGame()) {
    return VexAnalytics::CreateBreadcrumb(
        "[FindingBase.ConnectToGameServer]: Tried to create a second GameServerModule!");
  }
  Loggers::Game.Info("Starting connection to game server at {0}", message.gameServerAddress->address);
  _lostMatch.reset();
  BeginSearch();
  ConnectToGameServer(
      {message.gameServerAddress->address, message.gameServerAddress->port, party->GameMode,
       PartyRequest{.partyId = party->partyId, .partyRequestType = PartyRequest::PartyRequestType::JOIN}});
}

void FindingBase::ConnectToGameServer(GameServerTarget target) {
  SetState(FindingGameState::ConnectingToGameServer);
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  Node& node = Node::Make("GameServerNetworking");
  node.KeepAlive();
  node.Add<GameServerModule>().Connect(
      target, {.Id = account.GetPlayerId(), .AuthToken = account.GetAuthToken()},
      std::make_unique<UdpGameServerLink>(SocialServerModule::Io(), Clock::Steady(), target.address,
                                          records::Ports::Match, account.GetPlayerId()));
  Storage::Instance().GameStateData->GameServerTarget = std::move(target);
}

// --- Back to a match ---

void FindingBase::OnMatchLost() {
  _lostMatch = Storage::Instance().GameStateData->GameServerTarget;
  if (!_lostMatch || !_lostMatch->PartyRequest) return _lostMatch.reset();
  _lostMatch->PartyRequest->partyRequestType = PartyRequest::PartyRequestType::JOIN;
}

bool FindingBase::CanReturnToMatch() const {
  const auto* const party = PartyModule::Instance().GetParty();
  return party && _lostMatch && party->partyId == _lostMatch->PartyRequest->partyId;
}

void FindingBase::ReturnToMatch() {
  const GameServerTarget target = *_lostMatch;
  BeginSearch();
  ConnectToGameServer(target);
}

// --- At the server ---

void FindingBase::GameServerCallback(const GameServerMessage& message) {
  if (_currentState == FindingGameState::Idle) return;
  _lastNetworkActivity = Clock::Steady().Now();
  model::GameStateData& state = *Storage::Instance().GameStateData;
  switch (message.type) {
    case MessageType::CONNECT:
      OnAdmitted(*state.GameServerTarget);
      break;
    case MessageType::LOBBY_STATE:
      if (message.lobbyState) state.AccumulatedDisconnectionMessages.clear();
      OnChanged();
      break;
    case MessageType::UPDATE_PLAYER_COUNT:
      if (!message.updatePlayerCount) break;
      PlayersFound = message.updatePlayerCount->playerCount;
      PlayersWanted = state.GameServerTarget ? GetPlayersWanted(state.GameServerTarget->GameMode) : 0;
      OnChanged();
      break;
    case MessageType::GAME_STATE_CHANGE:
      if (message.gameStateUpdate->state == GameStateUpdate::GameState::MATCHMAKING) break;
      // The vote takes over, or the match that somebody comes back to.
      PartyModule::ResetAllPartyMembersReady();
      _lostMatch.reset();
      SetState(FindingGameState::Idle);
      break;
    case MessageType::PARTY_ASSEMBLY_STATE:
      if (message.partyAssemblyMessage &&
          message.partyAssemblyMessage->state == PartyAssemblyMessage::PartyAssemblyState::TIMED_OUT)
        Fail("SHOP/TIMEOUT_PURCHASE_HEADER", "PARTY/SOMEONE_FAILED_CONNECT_BODY");
      break;
    case MessageType::DISCONNECTED:
      if (message.disconnectedMessage)
        state.AccumulatedDisconnectionMessages.push_back(*message.disconnectedMessage);
      break;
    default:
      break;
  }
}

// The server has let the player in. A leader tells the others where to go.
void FindingBase::OnAdmitted(const GameServerTarget& target) {
  const bool isLeader =
      target.PartyRequest && target.PartyRequest->partyRequestType == PartyRequest::PartyRequestType::CREATE;
  if (isLeader) {
    PartyServerMessage message{.type = PartyMessage::GAME_SERVER_ADDRESS};
    message.gameServerAddress = {
        .address = target.address, .port = target.port, .partyId = target.PartyRequest->partyId};
    PartyModule::Instance().Send(message);
  }
  SetState(isLeader ? FindingGameState::WaitingForPartyMembers : FindingGameState::WaitingForLobbyState);
}

// --- Its end ---

void FindingBase::OnPause(bool paused) {
  const core::Time now = Clock::Steady().Now();
  if (paused) {
    _pausedAt = now;
  } else if (!Storage::Instance().PlayerAccount->UserTemporaryPaused()) {
    _wasAway = now - _pausedAt > GameServerModule::DisconnectForInactivityTime;
  }
}

void FindingBase::OnFrame() {
  const bool wasAway = std::exchange(_wasAway, false);
  if (_currentState == FindingGameState::Idle) return;
  // Whoever was away has looked for no match.
  if (wasAway && ChangeScene::IsOpen(ChangeScene::findingGame)) {
    EndSearch();
    return ChangeScene::LoadMainMenu();
  }
  // A search that fails must know whether the player is connected at all.
  SocialServer::Instance().CheckLine();
  const GameServerModule* const server = GameServerModule::Get();
  const bool isLost =
      _currentState != FindingGameState::WaitingForServerAddress && !(server && server->HasLink());
  const bool isTooLong = Clock::Steady().Now() - _lastNetworkActivity > MaxWaitTime;
  if ((!isLost && !isTooLong) || (Screens::DialogueExists && Screens::DialogueExists())) return;
  // Something else has taken the screen, such as a restart after hours away.
  if (!ChangeScene::IsOpen(ChangeScene::findingGame)) return EndSearch();
  if (std::exchange(_lostMatch, std::nullopt)) {
    EndSearch();
    if (Screens::ShowFloatingText) Screens::ShowFloatingText("MISC/MATCH_IS_OVER", SecondsToRead);
    return ChangeScene::LoadMainMenu();
  }
  Loggers::Scene.Info("Finding game timed out. State: {0}, waitedtoolong {1}, connection error {2}",
                      describe::EnumName(_currentState), isTooLong, isLost);
  if (!SocialServer::Instance().IsConnected())
    return Fail("MISC/FAILED_TO_CONNECT_HEADER", "SETTINGS/CANNOT_REACH_SERVERS_BODY");
  Fail("SHOP/TIMEOUT_PURCHASE_HEADER", "MAIN_MENU/TIMEOUT_FIND_GAME_BODY");
}

void FindingBase::Fail(const std::string& headerTerm, const std::string& bodyTerm) {
  EndSearch();
  Screens::Notify({headerTerm, bodyTerm, ChangeScene::LoadMainMenu});
}

void FindingBase::Cancel() {
  if (_currentState != FindingGameState::Idle && PartyModule::Instance().InParty())
    SendPregameState(SetPregameStateMessage::PregameState::CANCEL);
  EndSearch();
  ChangeScene::LoadMainMenu();
}

void FindingBase::EndSearch() {
  if (GameServerModule* const server = GameServerModule::Get()) {
    server->Disconnect();
    server->Owner().Destroy();
  }
  Storage::Instance().GameStateData->LobbyState.reset();
  PartyModule::ResetAllPartyMembersReady();
  if (_currentState != FindingGameState::Idle) SetState(FindingGameState::Idle);
}

}  // namespace nimbrel::vexmoor::network
