#include "netplay/ClientConversation.h"

#include <utility>

namespace nimbrel::netplay::gameserver {
namespace {

bool IsStart(const GameServerMessage& message) {
  return message.type == MessageType::GAME_STATE_CHANGE &&
         message.gameStateUpdate->state == GameStateUpdate::GameState::START;
}

}  // namespace

void ClientConversation::Introduce() {
  GameServerMessage message{.type = MessageType::CONNECT};
  message.connectionRequest = _request;
  _send(message);
}

void ClientConversation::Update() {
  const core::Ticks every = !_waiting.empty()  ? PingEveryWhileWaiting
                            : _unansweredSince ? PingAgainAfter
                                               : PingEvery;
  if (_isAuthenticated && _clock.Now() - _lastPingSent >= every) SendPing();
}

void ClientConversation::SendPing() {
  _lastPingSent = _clock.Now();
  if (!_unansweredSince) _unansweredSince = _lastPingSent;
  const std::int64_t now = core::Milliseconds(_lastPingSent);
  GameServerMessage message{.type = MessageType::PING_SERVER};
  message.ping = {.timestamp = now};
  _serverClock.OnPingSent(now);
  _send(message);
}

void ClientConversation::OnPingAnswered(const Ping& ping, core::Time receivedAt) {
  if (_unansweredSince && ping.timestamp >= core::Milliseconds(*_unansweredSince)) _unansweredSince.reset();
  const bool counts =
      _serverClock.OnPingAnswered(ping.timestamp, core::Milliseconds(receivedAt), ping.serverGameTimeMs);
  // Only an answer that counts asks for the next one: each repeated datagram would begin a round of its own.
  if (counts && _serverClock.WantsPing()) SendPing();
}

void ClientConversation::OnMessage(const GameServerMessage& message, core::Time receivedAt,
                                   const Handle& handle) {
  switch (message.type) {
    case MessageType::CONNECT:
      if (!std::exchange(_isAuthenticated, true)) SendPing();
      break;
    case MessageType::DISCONNECTED:
      // Later it tells of others who have left.
      _isRefused = !_isAuthenticated;
      break;
    case MessageType::PING_CLIENT:
      _send(message);
      return handle(message);
    case MessageType::PING_SERVER:
      OnPingAnswered(*message.ping, receivedAt);
      break;
    default:
      break;
  }
  // A server that doesn't tell the time has had its chance after the first pings.
  const bool knowsTime = _serverClock.HasServerTime() || !_serverClock.WantsPing();
  if (knowsTime) {
    for (const GameServerMessage& waiting : std::exchange(_waiting, {})) Pass(waiting, handle);
  }
  if (message.type == MessageType::PING_SERVER) return handle(message);
  if (!knowsTime && (!_waiting.empty() || IsStart(message))) {
    _waiting.push_back(message);
  } else {
    Pass(message, handle);
  }
}

void ClientConversation::Pass(const GameServerMessage& message, const Handle& handle) {
  if (IsStart(message)) {
    // A connection is there for one match. The second START would take away what the first one's is shown by.
    if (_startedAt >= 0) return;
    _startedAt = Now();
    _knewServerTimeAtStart = _serverClock.HasServerTime();
    _startOffset =
        _knewServerTimeAtStart ? _serverClock.GetServerTime(_startedAt) - message.gameStateUpdate->time : 0;
  }
  handle(message);
}

std::int64_t ClientConversation::GetMatchTime() const {
  return _startedAt < 0 ? 0 : Now() - _startedAt + _startOffset;
}

}  // namespace nimbrel::netplay::gameserver
