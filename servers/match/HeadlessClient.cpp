/*
 * Plays matches as a client without a screen, steered by a bot or by the function in Settings.
 * Datagrams come in through OnReceiveDatagram, and the messages made of them wait in a queue until
 * Update, which has to be called again and again. Update makes contact, introduces the player,
 * handles the messages and steps the match. The server's START message makes StartMatch build a
 * session of its own from the same seed, map and mode, which then predicts what the server will
 * say. After each step JudgePredictions counts how often that went wrong.
 */
#include "servers/match/HeadlessClient.h"

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "netplay/VornUDPMessage.h"
#include "netplay/match/MatchPlayers.h"
#include "netplay/messages/GameNetworkingSerializer.h"

namespace nimbrel::servers {

using namespace vexmoorcore;
using core::Loggers;
using netplay::gameserver::GameNetworkingSerializer;
using netplay::gameserver::GameServerMessage;
using netplay::gameserver::GameStateUpdate;
using netplay::gameserver::MessageType;

namespace {

// Counted from the construction on, so a server that never answers is given up after 15 seconds
// too.
constexpr std::chrono::seconds ReadTimeout{15};
constexpr int PathsPerFrame = 1;
// Frames of the server: at 30 steps a second, 30 of them are one second.
constexpr int SurpriseLastsFrames = 30;

}  // namespace

// The callbacks given to _talk and _manager hold this, so the object must stay where it is.
// Without an AuthToken the player's id is sent in its place.
HeadlessClient::HeadlessClient(const core::Clock& clock, GameData data, Settings settings,
                               core::ReliableUdpManager::WriteDatagram write)
    : _clock(clock),
      _data(std::move(data)),
      _settings(std::move(settings)),
      _write(std::move(write)),
      _manager(clock, Loggers::NetworkUdp, _settings.PlayerId),
      _lastReceived(clock.Now()),
      _talk(clock,
            {.playerId = _settings.PlayerId,
             .gameMode = _settings.GameMode,
             .partyRequest = _settings.PartyRequest,
             .authToken = _settings.AuthToken.empty() ? _settings.PlayerId : _settings.AuthToken},
            [this](const GameServerMessage& message) { Send(message); }) {
  _manager.Setup(
      [this](core::ByteView datagram) {
        _bytesOut += static_cast<std::int64_t>(datagram.size());
        _write(datagram);
      },
      [this](core::MessageReceived message) { _received.Add(std::move(message)); });
}

HeadlessClient::~HeadlessClient() = default;

// Each datagram counts as a sign of life, whatever the manager makes of it.
void HeadlessClient::OnReceiveDatagram(core::ByteView datagram) {
  _bytesIn += static_cast<std::int64_t>(datagram.size());
  _lastReceived = _clock.Now();
  _manager.OnReceiveDatagram(datagram, _clock.Now());
}

// The order matters: messages are handled before the refusal is looked at and before the match
// steps, so a refusal or a START takes effect within the same call.
void HeadlessClient::Update() {
  if (_state == State::Disconnected) return;
  if (_clock.Now() - _lastReceived.load() >= ReadTimeout) {
    Loggers::NetworkGame.Info("{0} has lost the server", _settings.PlayerId);
    // Set directly, not through Disconnect, so nothing more is written to a server that is silent.
    _state = State::Disconnected;
    return;
  }
  // The exchange lets this happen in the first Update only. The introduction below is sent once as
  // well, but waits until both sides have heard each other.
  if (!std::exchange(_hasKnocked, true)) _manager.SendSynMessage();
  _manager.ResendMessagesTimedOutInQueue();
  if (_manager.HasTwoWayCommunication() && !std::exchange(_hasAsked, true)) _talk.Introduce();
  ReceiveMessages();
  if (_talk.IsRefused()) return Disconnect();
  _talk.Update();
  if (_match) {
    _match->Step();
    JudgePredictions();
  }
}

void HeadlessClient::Disconnect() {
  // Whoever calls again, or after a timeout, sends nothing. The farewell goes straight to _write,
  // past the manager and its resending.
  if (std::exchange(_state, State::Disconnected) == State::Disconnected) return;
  _write(GameNetworkingSerializer::Serialize(GameServerMessage{.type = MessageType::DISCONNECTED}));
}

void HeadlessClient::Leave() {
  // The state stays as it is. The server's answer, also an EXIT, fills _exitResult in
  // HandleMessage.
  Send({.type = MessageType::EXIT});
}

// --- The server ---

void HeadlessClient::ReceiveMessages() {
  while (const auto received = _received.RemoveNextMessageInQueue()) {
    // Inside the loop, so that one unreadable message doesn't keep back those behind it.
    try {
      const GameServerMessage message = GameNetworkingSerializer::Deserialize(received->Bytes);
      // HandleMessage uses gameStateUpdate without a test and relies on this check.
      if (!HasBody(message, netplay::gameserver::Sender::Server)) continue;
      _talk.OnMessage(message, received->ReceivedAt,
                      [this](const GameServerMessage& one) { HandleMessage(one); });
    } catch (const core::ProtoError& error) {
      Loggers::NetworkGame.Error("A message can't be read: {0}", error.what());
    }
  }
}

void HeadlessClient::Send(const GameServerMessage& message) {
  _manager.SendMessageWhole(netplay::gameserver::VornUDPMessage(message));
}

void HeadlessClient::HandleMessage(const GameServerMessage& message) {
  switch (message.type) {
    case MessageType::CONNECT:
      _state = State::InLobby;
      break;
    case MessageType::LOBBY_STATE:
      // StartMatch makes the players from this copy, so the lobby has to come before START.
      if (message.lobbyState) _lobby = *message.lobbyState;
      break;
    case MessageType::GAME_STATE_CHANGE:
      if (message.gameStateUpdate->state == GameStateUpdate::GameState::VOTING)
        Vote(message.gameStateUpdate->mapId);
      if (message.gameStateUpdate->state == GameStateUpdate::GameState::START) {
        StartMatch(*message.gameStateUpdate);
      }
      break;
    case MessageType::SERVER_CLOSES_CONNECTION:
      Disconnect();
      break;
    case MessageType::EXIT:
      _exitResult = netplay::ClientMatch::ReadExitResult(message);
      break;
    default:
      break;
  }
  // After the switch, so a match that START has just created gets that message too.
  if (_match) _match->OnMessage(message);
}

void HeadlessClient::Vote(int mapId) {
  std::optional<Vector2D> wish = _settings.LandAt;
  const LevelConfig* level = _data.Rules->GetLevelConfig(mapId);
  if (!wish && level && !level->RegularGameSpawnPoints.empty()) {
    // Everybody wants another one.
    const auto& starts = level->RegularGameSpawnPoints;
    // The same id chooses the same start from the same list: a hash of 17 with 5 starts gives
    // index 2. The list isn't empty here, so the remainder is defined.
    wish = starts[std::hash<std::string>()(_settings.PlayerId) % starts.size()].Points[0];
  }
  if (!wish) return;
  GameServerMessage message{.type = MessageType::MAP_VOTING};
  message.mapVoteMessage = {.x = FixedMath::ToInt(wish->X), .y = FixedMath::ToInt(wish->Y)};
  Send(message);
}

// --- The match ---

void HeadlessClient::StartMatch(const GameStateUpdate& start) {
  // Both refer to the old session and have to go before it is replaced.
  _bot.reset();
  _match.reset();
  _session =
      VornSession::CreateSession(start.sessionSeed, false, *_data.Rules,
                                 _data.Rules->GetLevelConfig(start.mapId), start.gameMode, *_data.Quests);
  // Without a session or a player there is no _match, and Update goes on with messages alone.
  if (!_session) return;
  if (_lobby.isOnboardingGame) _session->SetFirstGameEyeOfTheStorm();
  VornPlayer* player = netplay::CreatePlayers(*_session, _lobby, _settings.PlayerId, false);
  if (!player) return;
  _session->SetupWorld();
  // ReadControls uses _bot without a test whenever Steer is empty, so one of the two must be
  // there.
  if (!_settings.Steer) _bot.emplace(*player, *_session);
  // One entry for each team, -1 until its GameOverEvent arrives.
  _placements.assign(static_cast<std::size_t>(_session->GetGameModeConfig().NumberOfTeams), -1);

  _match = std::make_unique<netplay::ClientMatch>(*_session, static_cast<MatchOwner&>(*this));
  _match->Clock.AdjustInputBuffer(netplay::MatchClock::DefaultInputBufferFrames,
                                  netplay::MatchClock::DefaultLatencyCompensationThreshold, GetHalfRTT());
  _state = State::Playing;
}

void HeadlessClient::ReadControls(VornInput& input, bool isShown) {
  if (_settings.Steer) return _settings.Steer(*_session, input, isShown);
  // Answered before the bot decides, and only a few per frame, which limits the time spent on
  // paths. Without a decision the input stays as it was.
  _session->GetPathRequests().Answer(PathsPerFrame);
  if (const std::optional<VornInput> decision = _bot->Decide()) decision->CopyTo(input, false);
}

void HeadlessClient::HandleServerEvent(const VornEvent& event, int /*frame*/) {
  if (const auto* over = std::get_if<GameOverEvent>(&event)) {
    if (over->ForTeam < static_cast<int>(_placements.size())) {
      _placements[static_cast<std::size_t>(over->ForTeam)] = over->TeamPlacement;
    }
  }
}

void HeadlessClient::JudgePredictions() {
  const VornPlayer& player = *_session->GetClientMainPlayer();
  if (const VornPlayerState* state = player.GetLastServerState()) {
    // Compared with the state kept from the last call: health and shield count when they change
    // either way, the knockback counter only when it rises. A stun renews the surprise as long as
    // it lasts.
    const bool isSurprised = state->Health != _serverState.Health || state->Shield != _serverState.Shield ||
                             state->KnockbackCounter > _serverState.KnockbackCounter ||
                             state->HasActiveGear(VornLootType::Stun);
    if (isSurprised) _lastSurprise = player.GetLastReceivedUpdateFrame();
    _serverState = *state;
  }
  // The session gives a running total, of which only the growth counts: 12 after 9 makes 3. It is
  // taken before the test below, so what happens while the player is out isn't added later.
  const std::int64_t desyncs = _session->GetMainPlayerDesyncs();
  const int wrong = static_cast<int>(desyncs - std::exchange(_desyncsSeen, desyncs));
  // Who is out looks at somebody else, whose place its state then has.
  if (!VornPlayer::IsAlive(_serverState)) return;
  // After a surprise at frame 100, frames up to 130 count as sudden and 131 no longer does.
  const bool sudden = player.GetLastReceivedUpdateFrame() - _lastSurprise <= SurpriseLastsFrames;
  (sudden ? _figures.SuddenMispredictions : _figures.Mispredictions) += wrong;
}

// The byte counts are kept outside _figures and only join the copy that is returned.
HeadlessClient::Figures HeadlessClient::GetFigures() const {
  Figures figures = _figures;
  figures.BytesIn = _bytesIn;
  figures.BytesOut = _bytesOut;
  return figures;
}

}  // namespace nimbrel::servers
