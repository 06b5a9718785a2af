#include "network/FindingBase.h"

#include <algorithm>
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
constexpr int TeamGame = 1;

// After its last step the storm leaves no place, and soon nobody.
core::Ticks GetLongestMatch() {
  const auto& rules = *config::Config::Instance()->VornGameConfig;
  return std::chrono::seconds(rules.GetFramesBeforeMultiplyingStormDamage() / vexmoorcore::FramesPerSecond) +
         std::chrono::minutes(1);
}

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
  if (!_instance) Together::Instance();
  return *_instance;
}

void FindingBase::OnWake() {
  _instance = this;
  SocialServer::Instance().OnReply.Add(*this, [this](const core::Response& reply) { OnReply(reply); });
  PartyModule::Instance().OnMessage.Add(
      *this, [this](const PartyServerMessage& message) { HandlePartyServerMessage(message); });
}

void FindingBase::SetState(FindingGameState state) {
  MatchSearch& search = _known.Search;
  search = {.State = state, .AskedAt = 0, .CalledAt = 0, .LastHeard = Clock::Steady().Now()};
  Loggers::Scene.Debug("Finding game state: {0}", describe::EnumName(state));
  OnChanged();
}

// --- The road to the server ---

bool FindingBase::TakeStartTap(core::Ticks apart) {
  core::Time& last = Storage::Instance().PlayerAccount->LastStartGameClickTime;
  const core::Time now = Clock::Steady().Now();
  if (now - last <= apart) return false;
  last = now;
  return true;
}

void FindingBase::StartConnectToGameServer(const GetGameServerRequest& request) {
  _wanted.LostMatch.reset();
  BeginSearch();
  _request = request;
  SetState(FindingGameState::WaitingForServerAddress);
}

// The player stays ready: the menu is still to be seen while the screen loads, and would ask anew.
void FindingBase::BeginSearch() {
  LeaveServer();
  PlayersFound = PlayersWanted = 0;
  ChangeScene::LoadScene(ChangeScene::findingGame, false);
}

// The party's server notes who is ready: only those will be called.
void FindingBase::BeginPartySearch() {
  SendPregameState(SetPregameStateMessage::PregameState::FIND_SERVER);
  GetGameServerRequest request(TeamGame);
  request.PartyMembers = _known.Party->Count();
  StartConnectToGameServer(request);
  for (const PlayerLobbyState& member : _known.Party->players) _awaited.push_back(member.playerId);
}

void FindingBase::AskForMatch() {
  _known.Search.AskedAt = SocialServer::Instance().GetSignIn();
  SocialServer::Instance().SendRequest(_request);
}

void FindingBase::OnReply(const core::Response& reply) {
  if (reply.RequestType != static_cast<int>(records::VexRequestTypes::Normal::RequestGame)) return;
  if (!reply.Success()) {
    if (GetState() == FindingGameState::WaitingForServerAddress)
      Fail("MAIN_MENU/NO_GAME_SERVER_HEADER", "MISC/TRY_AGAIN_LATER_BODY");
    return;
  }
  const auto* const server = dynamic_cast<const records::GetGameServerResponse*>(&reply);
  if (!server) return;
  // The player has given up, or was told that there is no match.
  if (GetState() != FindingGameState::WaitingForServerAddress) {
    return Loggers::NetworkSocial.Warn("Received GetGameServerResponse at unexpected time. State {0}",
                                       describe::EnumName(GetState()));
  }
  Loggers::Game.Info("Connect to GS at {0} {1}", server->Address, server->Port);
  GameServerTarget target{server->Address, server->Port, server->GameMode, {}};
  // Of those who were ready: somebody else may have joined since.
  const auto* const party = PartyModule::Instance().GetParty();
  if (party && _request.PartyMembers > 1) {
    SendPregameState(SetPregameStateMessage::PregameState::FIND_GAME);
    target.PartyRequest = PartyRequest{.partyId = party->partyId,
                                       .partyRequestType = PartyRequest::PartyRequestType::CREATE,
                                       .partySize = _request.PartyMembers};
  }
  ConnectToGameServer(std::move(target));
  if (Storage::Instance().VexOnboardingState->FirstOnboardingGame())
    VexAnalytics::LogSimpleEvent("onboarding_got_gameserver_address");
}

void FindingBase::HandlePartyServerMessage(const PartyServerMessage& message) {
  using PregameState = SetPregameStateMessage::PregameState;
  if (message.setPregameStateMessage &&
      message.setPregameStateMessage->pregameState == PregameState::CANCEL) {
    _known.Call.reset();
    if (GetState() == FindingGameState::Idle) return;
    // Asleep or without a line, before the match's server knew the player: the others have waited in vain.
    if (GetState() == FindingGameState::ConnectingToGameServer && WasSilent())
      return Fail("SHOP/TIMEOUT_PURCHASE_HEADER", "PARTY/WAITED_FOR_YOU_BODY");
    Fail("MISC/CANCEL_LABEL", "PARTY/SOMEONE_CANCELLED_BODY");
  } else if (SaysNo(message)) {
    // The match would wait for somebody who doesn't come.
    SendPregameState(PregameState::CANCEL);
    Fail("MISC/CANCEL_LABEL", "PARTY/SOMEONE_CANCELLED_BODY");
  }
  if (!message.gameServerAddress || !_known.Party) return;
  // One that the player has just left is there until the frame ends.
  const GameServerModule* const match = GameServerModule::Get();
  if (GetState() != FindingGameState::Idle || (match && match->IsGoingOn())) {
    return VexAnalytics::CreateBreadcrumb(
        "[FindingBase.ConnectToGameServer]: Tried to create a second GameServerModule!");
  }
  _known.Call = {message.gameServerAddress->address, message.gameServerAddress->port, _known.Party->GameMode,
                 PartyRequest{.partyId = _known.Party->partyId,
                              .partyRequestType = PartyRequest::PartyRequestType::JOIN}};
}

// Whose line breaks may return; whoever is removed, or isn't ready any more, won't. Those who have been
// called aren't ready, either.
bool FindingBase::SaysNo(const PartyServerMessage& message) const {
  const auto isAwaited = [this](const std::string& id) {
    return GetState() != FindingGameState::Idle && std::ranges::find(_awaited, id) != _awaited.end();
  };
  if (const auto& left = message.playerLeftMessage) return left->wasKicked && isAwaited(left->playerId);
  const auto& change = message.updatePlayerLobbyState;
  return change && change->lobbyState && !change->lobbyState->readyToPlay && _known.Search.CalledAt == 0 &&
         isAwaited(change->lobbyState->playerId);
}

void FindingBase::FollowLeader() {
  const GameServerTarget target = *std::exchange(_known.Call, std::nullopt);
  Loggers::Game.Info("Starting connection to game server at {0}", target.address);
  _wanted.LostMatch.reset();
  BeginSearch();
  ConnectToGameServer(target);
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
  auto& lost = _wanted.LostMatch;
  // Until there is an address, the last match's is still there.
  if (GetState() == FindingGameState::WaitingForServerAddress) return;
  // Whoever doesn't get back in has lost it no later.
  if (!lost) _wanted.LostAt = Clock::Steady().Now();
  lost = Storage::Instance().GameStateData->GameServerTarget;
  if (!lost || !lost->PartyRequest) return lost.reset();
  lost->PartyRequest->partyRequestType = PartyRequest::PartyRequestType::JOIN;
}

bool FindingBase::CanReturnToMatch() const {
  return LeadsBackToMatch(_wanted, _known);
}

void FindingBase::ReturnToMatch() {
  BeginSearch();
  ConnectToGameServer(*_wanted.LostMatch);
}

// --- At the server ---

void FindingBase::GameServerCallback(const GameServerMessage& message) {
  if (GetState() == FindingGameState::Idle) return;
  _known.Search.LastHeard = Clock::Steady().Now();
  model::GameStateData& state = *Storage::Instance().GameStateData;
  switch (message.type) {
    case MessageType::CONNECT: {
      using Type = PartyRequest::PartyRequestType;
      const auto& party = state.GameServerTarget->PartyRequest;
      SetState(party && party->partyRequestType == Type::CREATE ? FindingGameState::WaitingForPartyMembers
                                                                : FindingGameState::WaitingForLobbyState);
      break;
    }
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
      _wanted.LostMatch.reset();
      SetState(FindingGameState::Idle);
      break;
    case MessageType::PARTY_ASSEMBLY_STATE:
      _awaited.clear();
      if (message.partyAssemblyMessage &&
          message.partyAssemblyMessage->state == PartyAssemblyMessage::PartyAssemblyState::TIMED_OUT) {
        // Whoever is missing may only be asleep, and would follow the call on waking.
        if (GetState() == FindingGameState::WaitingForPartyMembers)
          SendPregameState(SetPregameStateMessage::PregameState::CANCEL);
        Fail("SHOP/TIMEOUT_PURCHASE_HEADER", "PARTY/SOMEONE_FAILED_CONNECT_BODY");
      }
      break;
    case MessageType::DISCONNECTED:
      if (message.disconnectedMessage)
        state.AccumulatedDisconnectionMessages.push_back(*message.disconnectedMessage);
      break;
    default:
      break;
  }
}

void FindingBase::CallMates() {
  _known.Search.CalledAt = SocialServer::Instance().GetSignIn();
  const GameServerTarget& target = *Storage::Instance().GameStateData->GameServerTarget;
  PartyServerMessage message{.type = PartyMessage::GAME_SERVER_ADDRESS};
  message.gameServerAddress = {
      .address = target.address, .port = target.port, .partyId = target.PartyRequest->partyId};
  PartyModule::Instance().Send(message);
}

// --- Its end ---

void FindingBase::OnPause(bool paused) {
  const core::Time now = Clock::Steady().Now();
  if (paused) {
    _pausedAt = now;
  } else if (!Storage::Instance().PlayerAccount->UserTemporaryPaused()) {
    _known.Search.WasAway = now - _pausedAt > GameServerModule::DisconnectForInactivityTime;
  }
}

void FindingBase::Look() {
  const GameServerModule* const match = GameServerModule::Get();
  _known.Search.HasLostServer =
      GetState() != FindingGameState::WaitingForServerAddress && !(match && match->HasLink());
  if (GetState() != FindingGameState::Idle) {
    // A search that fails must know whether the player is connected at all.
    SocialServer::Instance().CheckLine();
  } else if (_wanted.LostMatch && Clock::Steady().Now() - _wanted.LostAt > GetLongestMatch()) {
    _wanted.LostMatch.reset();
  }
}

// Whoever was away has looked for no match. The mates may have found one.
void FindingBase::LeaveSearch() {
  OnMatchLost();
  const bool isShown = ChangeScene::IsOpen(ChangeScene::findingGame);
  EndSearch();
  if (isShown) ChangeScene::LoadMainMenu();
}

void FindingBase::FailSearch() {
  // Something else has taken the screen, such as a restart after hours away.
  if (!ChangeScene::IsOpen(ChangeScene::findingGame)) return EndSearch();
  const bool isLost = _known.Search.HasLostServer;
  Loggers::Scene.Info("Finding game timed out. State: {0}, waitedtoolong {1}, connection error {2}",
                      describe::EnumName(GetState()), !isLost, isLost);
  const bool wasOnWayBack = _wanted.LostMatch.has_value();
  if (!SocialServer::Instance().IsConnected() || (wasOnWayBack && WasSilent())) {
    OnMatchLost();
    return Fail("MISC/FAILED_TO_CONNECT_HEADER", "SETTINGS/CANNOT_REACH_SERVERS_BODY");
  }
  if (wasOnWayBack) {
    _wanted.LostMatch.reset();
    EndSearch();
    if (Screens::ShowFloatingText) Screens::ShowFloatingText("MISC/MATCH_IS_OVER", SecondsToRead);
    // Whoever wanted back to the mates wants to play the next one with them.
    PartyModule::Instance().GetReady();
    return ChangeScene::LoadMainMenu();
  }
  // The match's server knew the player, whose network is another one by now. The mates play there.
  if (GetState() != FindingGameState::ConnectingToGameServer) OnMatchLost();
  if (_wanted.LostMatch) return Fail("MISC/FAILED_TO_CONNECT_HEADER", "MISC/LOST_MATCH");
  Fail("SHOP/TIMEOUT_PURCHASE_HEADER", "MAIN_MENU/TIMEOUT_FIND_GAME_BODY");
}

// One that refuses somebody does so at once.
bool FindingBase::WasSilent() const {
  return Clock::Steady().Now() - _known.Search.LastHeard > std::chrono::seconds(5);
}

void FindingBase::Fail(const std::string& headerTerm, const std::string& bodyTerm) {
  EndSearch();
  // By the time it is read, the leader may have called into the next match.
  Screens::Notify({headerTerm, bodyTerm, [] {
                     if (!GameServerModule::Get()) ChangeScene::LoadMainMenu();
                   }});
}

void FindingBase::Cancel() {
  // Who gives up the way back to a match does so alone. A mate may be on it, too.
  const bool isOnWayBack = _wanted.LostMatch.has_value();
  if (GetState() != FindingGameState::Idle && PartyModule::Instance().InParty() && !isOnWayBack)
    SendPregameState(SetPregameStateMessage::PregameState::CANCEL);
  EndSearch();
  ChangeScene::LoadMainMenu();
}

void FindingBase::EndSearch() {
  PartyModule::ResetAllPartyMembersReady();
  LeaveServer();
}

void FindingBase::LeaveServer() {
  if (GameServerModule* const server = GameServerModule::Get()) {
    server->Disconnect();
    server->Owner().Destroy();
  }
  Storage::Instance().GameStateData->LobbyState.reset();
  _awaited.clear();
  if (GetState() != FindingGameState::Idle) SetState(FindingGameState::Idle);
}

}  // namespace nimbrel::vexmoor::network
