#include "network/GameServerModule.h"

#include <algorithm>
#include <utility>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "netplay/VornUDPMessage.h"
#include "netplay/messages/GameNetworkingSerializer.h"
#include "platform/objects/Time.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::network {

using core::Loggers;
using model::GameStateData;
using model::Storage;
using model::VexAnalytics;
using netplay::gameserver::GameNetworkingSerializer;
using netplay::gameserver::GameStateUpdate;
using netplay::gameserver::MessageType;
using services::Clock;

namespace {

// Into the first match of a new player, which is followed closely.
bool IsFirstWay() {
  return Storage::Instance().VexOnboardingState->FirstOnboardingGame();
}
void LogOnFirstWay(std::string_view event) {
  if (IsFirstWay()) VexAnalytics::LogSimpleEvent(event);
}

}  // namespace

void GameServerModule::Connect(const model::GameServerTarget& target, const Player& player,
                               std::unique_ptr<GameServerLink> link) {
  VexAnalytics::CreateBreadcrumb("Game Connect");
  _playerId = player.Id;
  _link = std::move(link);
  _talk = std::make_unique<netplay::gameserver::ClientConversation>(
      Clock::Steady(),
      netplay::gameserver::ConnectionRequest{.playerId = player.Id,
                                             .gameMode = target.GameMode,
                                             .partyRequest = target.PartyRequest,
                                             .authToken = player.AuthToken},
      [this](const GameServerMessage& message) { Send(message); });
}

void GameServerModule::Send(const GameServerMessage& message) {
  if (_link) _link->Send(netplay::gameserver::VornUDPMessage(message));
}

void GameServerModule::Disconnect() {
  if (!_link) return;
  if (!std::exchange(_hasLeft, true)) VexAnalytics::CreateBreadcrumb("Game Disconnect");
  if (_link->IsDisconnected()) return;
  if (_link->IsUp()) {
    GameServerMessage message{.type = MessageType::DISCONNECTED};
    _link->SendData(GameNetworkingSerializer::Serialize(message));
  }
  _link->Disconnect();
}

void GameServerModule::OnFrame() {
  if (!_link) return;
  if (_link->IsDisconnected()) {
    Disconnect();
    _link.reset();
    OnDisconnectedFromServer();
    Owner().Destroy();
    return;
  }
  FlushIncomingUdpMessageQueue();
  if (_talk->IsRefused() || _isClosed) return Disconnect();
  _link->Update();
  _link->In().Update(Time::RenderedFrame());
  _link->Out().Update(Time::RenderedFrame());
  if (_link->HasKnocked() && !std::exchange(_hasKnocked, true)) LogOnFirstWay("onboarding_construct_syn");
  if (_link->IsUp() && !std::exchange(_hasAsked, true)) {
    _talk->Introduce();
    LogOnFirstWay("onboarding_connected_gameserver");
  }
  _talk->Update();
}

void GameServerModule::FlushIncomingUdpMessageQueue() {
  while (auto received = _link ? _link->Receive() : std::nullopt) {
    if (!std::exchange(_hasHeard, true) && IsFirstWay()) VexAnalytics::OnboardingFirstUdp();
    try {
      const GameServerMessage message = GameNetworkingSerializer::Deserialize(received->Bytes);
      if (!HasBody(message, netplay::gameserver::Sender::Server)) continue;
      ReportOrder(message.type);
      _talk->OnMessage(message, received->ReceivedAt,
                       [this](const GameServerMessage& one) { HandleMessage(one); });
    } catch (const core::ProtoError& error) {
      Loggers::NetworkGame.Error("A message can't be read: {0}", error.what());
    }
  }
}

void GameServerModule::ReportOrder(MessageType type) {
  constexpr MessageType Order[] = {MessageType::CONNECT, MessageType::LOBBY_STATE,
                                   MessageType::UPDATE_PLAYER_COUNT, MessageType::LOBBY_STATE,
                                   MessageType::GAME_STATE_CHANGE};
  if (_expected == std::size(Order) || type != Order[_expected]) return;
  VexAnalytics::LogSimpleEvent(fmt::format("received_game_udp_{}_{}", _expected, describe::EnumName(type)));
  ++_expected;
}

void GameServerModule::HandleMessage(const GameServerMessage& message) {
  GameStateData& state = *Storage::Instance().GameStateData;
  switch (message.type) {
    case MessageType::LOBBY_STATE: {
      state.LobbyState = message.lobbyState;
      if (!message.lobbyState) break;
      const auto& players = message.lobbyState->players;
      const auto self = std::ranges::find(players, _playerId, [](const auto& one) { return one.playerId; });
      if (self == players.end()) break;
      Identity = self->identity;
      Team = self->team;
      break;
    }
    case MessageType::MAP_VOTING:
      _votes.push_back(*message.mapVoteMessage);
      break;
    case MessageType::SET_SPAWN_POSITIONS:
      state.StartSpawnPositions = message.setSpawnPositionsMessage;
      break;
    case MessageType::GAME_STATE_CHANGE: {
      const GameStateUpdate& update = *message.gameStateUpdate;
      // With the seed, a match that somebody reports can be played again.
      Loggers::System.Info("Got update with seed {0} with state {1}", update.sessionSeed,
                           describe::EnumName(update.state));
      state.Settings = {update.gameMode, update.mapId};
      _phase = update.state;
      _phaseBegan = Clock::Steady().Now();
      if (_phase != Phase::START) break;
      state.StartGameWatch(Clock::Now(), _talk->GetStartOffset());
      state.CreateNewGameSession(update.mapId, update.gameMode, update.sessionSeed,
                                 state.LobbyState && state.LobbyState->isOnboardingGame);
      if (IsFirstWay()) VexAnalytics::OnboardingGotStartMessage();
      break;
    }
    case MessageType::SERVER_CLOSES_CONNECTION:
      _isClosed = true;
      break;
    default:
      break;
  }
  navigation::TellAll(navigation::GameNetworkListener<GameServerMessage>::Scenes,
                      "a message of the game server", [&](auto& one) { one.GameServerCallback(message); });
}

void GameServerModule::OnPause(bool paused) {
  const core::Time now = Clock::Steady().Now();
  if (paused) {
    _timePaused = now;
    return;
  }
  // Watching an advertisement or sharing a picture is no absence.
  const bool isTemporary = Storage::Instance().PlayerAccount->UserTemporaryPaused();
  if (isTemporary || now - _timePaused <= DisconnectForInactivityTime) {
    Loggers::NetworkGame.Debug("Paused application short enough");
    return;
  }
  Loggers::NetworkGame.Debug("Paused application too long, shutting down");
  Disconnect();
  Storage::Instance().GameStateData->LobbyState.reset();
  OnAwayTooLong();
}

}  // namespace nimbrel::vexmoor::network
