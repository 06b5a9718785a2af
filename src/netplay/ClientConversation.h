#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "core/time/Clock.h"
#include "netplay/ServerClock.h"
#include "netplay/messages/GameServerMessage.h"

namespace nimbrel::netplay::gameserver {

// What a client and its game server say to each other once the handshake is through: who the player is, what
// time it is, and that the match begins. The game and clients without a screen both talk like this.
//
//   ClientConversation talk(clock, {.playerId = ..., .authToken = ...}, [&](const auto& message) { ... });
//   once the link is up:       talk.Introduce();
//   for each message:          talk.OnMessage(message, receivedAt, [&](const auto& message) { ... });
//   each frame:                talk.Update();
class ClientConversation {
 public:
  using Send = std::function<void(const GameServerMessage&)>;
  // Everything in its order. Pings are answered already; they only show that the server is there.
  using Handle = std::function<void(const GameServerMessage&)>;

  ClientConversation(const core::Clock& clock, ConnectionRequest request, Send send)
      : _clock(clock), _request(std::move(request)), _send(std::move(send)) {}

  void Introduce();
  // Pings now and then, once the server has answered.
  void Update();
  // A START, and what comes behind it, waits until the server's time is known: a match that runs already
  // would be taken up at its beginning.
  void OnMessage(const GameServerMessage& message, core::Time receivedAt, const Handle& handle);

  bool IsAuthenticated() const { return _isAuthenticated; }
  // The server has no place for this player: nothing more will come.
  bool IsRefused() const { return _isRefused; }
  const ServerClock& GetServerClock() const { return _serverClock; }
  // The match's time by the server's clock, in milliseconds since its START; 0 before.
  std::int64_t GetMatchTime() const;
  // Since when the server has owed the answer to a ping. Only the way there may be dead: then all that it
  // sends still comes in.
  core::Ticks GetWaitForAnswer() const {
    return _unansweredSince ? _clock.Now() - *_unansweredSince : core::Ticks{};
  }
  // How late the START was handled.
  std::int64_t GetStartOffset() const { return _startOffset; }
  // Without it, the match's time is only our own.
  bool KnewServerTimeAtStart() const { return _knewServerTimeAtStart; }

 private:
  static constexpr core::Ticks PingEvery = std::chrono::milliseconds(5500);
  // Pings get lost, and the match runs on.
  static constexpr core::Ticks PingEveryWhileWaiting = std::chrono::milliseconds(500);
  static constexpr core::Ticks PingAgainAfter = std::chrono::seconds(1);

  void SendPing();
  void OnPingAnswered(const Ping& ping, core::Time receivedAt);
  void Pass(const GameServerMessage& message, const Handle& handle);
  std::int64_t Now() const { return core::Milliseconds(_clock.Now()); }

  const core::Clock& _clock;
  const ConnectionRequest _request;
  const Send _send;
  bool _isAuthenticated = false, _isRefused = false;
  core::Time _lastPingSent;
  std::optional<core::Time> _unansweredSince;
  ServerClock _serverClock;
  std::vector<GameServerMessage> _waiting;  // from a START on

  std::int64_t _startedAt = -1, _startOffset = 0;
  bool _knewServerTimeAtStart = false;
};

}  // namespace nimbrel::netplay::gameserver
