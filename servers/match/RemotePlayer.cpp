#include "servers/match/RemotePlayer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/PlayerReceiver.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "netplay/match/InputRequests.h"

namespace nimbrel::servers {

using namespace vexmoorcore;
using core::Loggers;
using netplay::ConfirmedStates;
using netplay::InputPacket;
using netplay::StateHeader;
using netplay::gameserver::GameServerMessage;
using netplay::gameserver::MessageType;

namespace {

// Honest clients are at most a dozen frames ahead.
constexpr int MostFramesAhead = 60;

// A loading client's first inputs come late and in a burst: they say nothing about its clock.
constexpr int MeasureLeadAfterFrames = 60;
constexpr std::size_t LeadSamples = 10;
constexpr int ReportLeadEveryFrames = 30;

// Clients confirm twice a second.
constexpr int MostFramesUnconfirmed = 36;
constexpr int MostFramesPerUpdate = 10;

// Of these a client has the state in which the match began; the rest it hears of in full.
bool IsPartOfTheBeginning(const VornEntity& entity) {
  switch (entity.GetEntityType()) {
    case VornEntityType::EntityTypePlayer:
    case VornEntityType::EntityTypeLootContainer:
    case VornEntityType::EntityTypeBreakable:
    case VornEntityType::EntityTypeHouse:
    case VornEntityType::EntityTypeShrine:
      return true;
    default:
      return false;
  }
}

}  // namespace

RemotePlayer::RemotePlayer(VornSession& session, VornPlayer& player, core::Time startTime)
    : _session(session), _player(player), _startTime(startTime) {}

void RemotePlayer::Connect(std::shared_ptr<netplay::gameserver::GameServerConnection> connection,
                           core::Time now) {
  if (_connection) _connection->Disconnect();
  _connection = std::move(connection);
  _lastInput = now;
  _lastConfirmation = _session.GetFrameCounter();
  _shortestWay = std::numeric_limits<int>::max();
  _framesPerUpdate = 1;
  _isListening = false;
  _heldBack.clear();
  _leads.clear();
  _newestInputFrame = _firstInputFrame = 0;
  _player.GetRecentlySentEntityStates().Clear();
  _confirmed.Clear();
  for (const VornEntity* entity : _session.GetAllEntities()) {
    if (IsPartOfTheBeginning(*entity) && entity->HasStoredState(0)) _confirmed.Set(entity->GetId(), 0);
  }
  TellPlacements();
}

// Of the teams that are out already: whoever comes back has missed their end.
void RemotePlayer::TellPlacements() {
  std::vector<VornEvent> missed;
  for (int team = 0; team < _session.GetGameModeConfig().NumberOfTeams; ++team) {
    const int placement = _session.GetTeamPlacement(team);
    if (placement < 0) continue;
    missed.emplace_back(GameOverEvent{.ForTeam = team,
                                      .TeamPlacement = placement,
                                      .WinningTeam = -1,
                                      .TeamsLeft = _session.GetTeamsActiveCount()});
  }
  HoldBack(missed);
}

void RemotePlayer::Receive(core::Time now) {
  while (_connection) {
    const auto received = _connection->RemoveNextMessageInQueue();
    if (!received) break;
    const GameServerMessage& message = received->Message;
    if (message.type == MessageType::EXIT) Leave();
    // Broken packets are their sender's loss.
    try {
      if (message.controlData) ReceiveInputs(*message.controlData, received->ReceivedAt);
      if (message.confirmedStates) ReceiveConfirmation(*message.confirmedStates);
    } catch (const hux::StreamError& error) {
      Loggers::NetworkUdp.Debug("{0} sent a broken packet: {1}", _player.ToString(), error.what());
    }
  }
  if (_connection && _connection->IsDisconnected()) _connection.reset();
  SendHeldBack();
  if (_player.GetCurrentState().Eliminated || _player.IsControlledByBot()) return;
  if (!_connection || now - _lastInput >= MostSilence) {
    Loggers::NetworkGame.Info("A bot plays for {0}", _player.ToString());
    _player.SetControlledByBot();
  }
}

void RemotePlayer::ReceiveInputs(const core::Bytes& controlData, core::Time receivedAt) {
  if (_hasLeft) return;
  _stream.ResetWith(controlData);
  InputPacket packet = InputPacket::Read(_stream);
  _lastInput = receivedAt;
  _isListening = true;
  if (_player.IsControlledByBot()) {
    Loggers::NetworkGame.Info("{0} plays again", _player.ToString());
    _player.RemoveBotController();
  }
  MeasureInputLead(packet, receivedAt);
  const int frame = _session.GetFrameCounter();
  for (VornInput& input : packet.Inputs) {
    if (input.Frame < frame || input.Frame > frame + MostFramesAhead) continue;
    if (input.Frame < _session.GetConfig().CountDownFrames) netplay::LimitToCountdown(input);
    if (_player.MissingInputAtFrame(input.Frame)) _player.AddInput(input, false, frame);
  }
}

void RemotePlayer::ReceiveConfirmation(const core::Bytes& confirmedStates) {
  _isListening = true;
  _lastConfirmation = _session.GetFrameCounter();
  _stream.ResetWith(confirmedStates);
  const ConfirmedStates confirmed =
      ConfirmedStates::Read(_stream, [&](int id) { return _session.GetPlayer(id) != nullptr; });
  int newest = 0;
  for (const ConfirmedStates::Entity& entity : confirmed.Entities) {
    const VornEntity* known = _session.GetEntityWithId(entity.Id);
    if (!known || !entity.StateFrame || !known->HasStoredState(*entity.StateFrame)) continue;
    newest = std::max(newest, *entity.StateFrame);
    // Datagrams overtake each other.
    _confirmed.Set(entity.Id, std::max(_confirmed.Get(entity.Id), *entity.StateFrame));
  }
  if (newest > 0) SetPace(newest);
}

int RemotePlayer::GetPlacement() const {
  const int placement = _session.GetTeamPlacement(_player.Info.Team);
  return placement >= 0 ? placement : _session.GetTeamsActiveCount() - 1;
}

void RemotePlayer::Leave() {
  if (std::exchange(_hasLeft, true)) return;
  _player.SetDisconnected();
  _stream.Reset();
  EncodeEvent(_stream,
              GameOverEvent{.ForTeam = _player.Info.Team,
                            .TeamPlacement = GetPlacement(),
                            .WinningTeam = -1,
                            .TeamsLeft = _session.GetTeamsActiveCount()},
              PlayerReceiver(_player));
  GameServerMessage message{.type = MessageType::EXIT};
  message.exitResponse.emplace().result = _stream.ToByteArray();
  _connection->Send(std::move(message));
  _player.SetControlledByBot();
}

// Of each input that is new: slow devices send those of several frames at once.
void RemotePlayer::MeasureInputLead(const InputPacket& packet, core::Time receivedAt) {
  const std::chrono::duration<double> played = receivedAt - _startTime;
  for (int i = packet.Inputs.size(); i-- > 0;) {
    const int frame = packet.Inputs[i].Frame;
    if (_firstInputFrame == 0) _firstInputFrame = frame;
    if (frame <= _newestInputFrame) continue;
    _newestInputFrame = frame;
    if (frame < _firstInputFrame + MeasureLeadAfterFrames) continue;
    if (_leads.size() == LeadSamples) _leads.erase(_leads.begin());
    _leads.push_back(frame - played.count() * FramesPerSecond);
  }
}

void RemotePlayer::Send() {
  if (!_connection || _hasLeft) return;
  const int frame = _session.GetFrameCounter();
  if (frame - _lastConfirmation > MostFramesUnconfirmed) _framesPerUpdate = MostFramesPerUpdate;
  if (frame % _framesPerUpdate == 0) SendState();
  HoldBack(_session.GetAllServerEvents());
  SendHeldBack();
}

// An update that comes too late confirms nothing, so that the next ones are larger, and come still later: a
// line that has fallen behind would never catch up. So they get fewer as soon as they have to queue.
void RemotePlayer::SetPace(int confirmedFrame) {
  constexpr double Jitter = 2, LongerWayCountsAfter = 0.1;  // in frames, the latter for each confirmation
  const double way = _session.GetFrameCounter() - confirmedFrame;
  _shortestWay = std::min(_shortestWay + LongerWayCountsAfter, way);
  const double queue = way - _shortestWay - Jitter;
  _framesPerUpdate = std::clamp(1 + static_cast<int>(queue / 2), 1, MostFramesPerUpdate);
}

void RemotePlayer::SendState() {
  const int frame = _session.GetFrameCounter();
  StateHeader header{frame};
  if (frame % ReportLeadEveryFrames == 0 && _leads.size() == LeadSamples) {
    const double lead = std::accumulate(_leads.begin(), _leads.end(), 0.0) / LeadSamples;
    header.InputLead = std::clamp(static_cast<int>(std::lround(10 * lead)), -StateHeader::MaxInputLead,
                                  StateHeader::MaxInputLead);
  }
  GameServerMessage message{.type = MessageType::SERVER_STATE};
  _stream.Reset();
  header.Write(_stream);
  _session.WriteStateDataForPlayer(_player, _stream, _confirmed,
                                   _session.GetEntitiesToWrite(_player, _confirmed));
  message.stateData = _stream.ToByteArray();

  const std::vector<VornEvent>& events = _session.GetAllServerEvents();
  if (!events.empty()) {
    _stream.Reset();
    if (EncodeAllEvents(_stream, events, PlayerReceiver(_player), false)) {
      message.eventData = _stream.ToByteArray();
    }
  }
  _connection->Send(std::move(message));
}

void RemotePlayer::HoldBack(const std::vector<VornEvent>& events) {
  _stream.Reset();
  if (events.empty() || !EncodeAllEvents(_stream, events, PlayerReceiver(_player), true)) return;
  GameServerMessage message{.type = MessageType::RELIABLE_SERVER_STATE};
  message.eventData = _stream.ToByteArray();
  _heldBack.push_back(std::move(message));
}

void RemotePlayer::SendHeldBack() {
  if (!_connection || !_isListening) return;
  for (GameServerMessage& message : _heldBack) _connection->Send(std::move(message));
  _heldBack.clear();
}

}  // namespace nimbrel::servers
