#pragma once
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/net/UdpRelay.h"
#include "netplay/messages/GameNetworkingSerializer.h"
#include "servers/match/GameServer.h"
#include "servers/match/HeadlessClient.h"

namespace nimbrel::tests {

// A game server and its clients on a network and in a time of their own: minutes pass in a moment, and the
// same seeds give the same course.
//
//   OnlineGame game(rules, {.OneWayLatency = 100ms, .PacketLossRate = 0.02});
//   servers::HeadlessClient& client = game.Join("p1");
//   game.PlayUntil([&] { return client.GetState() == servers::HeadlessClient::State::Playing; });
class OnlineGame {
 public:
  explicit OnlineGame(
      std::shared_ptr<const vexmoorcore::VornConfig> rules, core::LagAmount lag = {},
      servers::GameServer::Settings settings = {},
      std::shared_ptr<const vexmoorcore::QuestConfig> quests = std::make_shared<vexmoorcore::QuestConfig>())
      : Data{std::move(rules), std::move(quests)},
        _lag(lag),
        Server(Time, Data, settings, [this](const core::Endpoint& to, core::ByteView datagram) {
          const Busy elsewhere(ServerTook, -1);
          if (OnAnswered) OnAnswered(to, Read(datagram));
          const auto queue = Queue(to, datagram.size());
          if (!queue) return;
          Post(datagram, *queue, [this, to](const core::Bytes& bytes) {
            const auto client = _clients.find(to);
            if (client != _clients.end()) client->second->OnReceiveDatagram(bytes);
          });
        }) {}

  // From a port of its own.
  servers::HeadlessClient& Join(const std::string& playerId, servers::HeadlessClient::Settings settings = {},
                                const std::string& from = "10.0.0.1") {
    const auto address = core::Endpoint::FromText(from, ++_lastPort);
    settings.PlayerId = playerId;
    return *(_clients[address] = std::make_unique<servers::HeadlessClient>(
                 Time, Data, std::move(settings), [this, address, playerId](core::ByteView datagram) {
                   if (OnSent) OnSent(address, datagram);
                   if (HoldsBack && HoldsBack(playerId, Read(datagram))) return;
                   Post(datagram, {}, [this, address](const core::Bytes& bytes) {
                     const Busy busy(ServerTook);
                     Server.OnReceiveDatagram(address, bytes);
                   });
                 }));
  }
  // Without a word, as when a device loses its network.
  void Drop(const servers::HeadlessClient& client) {
    std::erase_if(_clients, [&](const auto& entry) { return entry.second.get() == &client; });
  }

  // From now on.
  void SetLag(core::LagAmount lag) { _lag = core::LagPlan(lag); }

  // False when it takes longer than that. The server looks at its clock 120 times a second.
  bool PlayUntil(const std::function<bool()>& isDone, core::Ticks atMost = std::chrono::minutes(20)) {
    for (const core::Time end = Time.Now() + atMost; Time.Now() < end;) {
      if (isDone()) return true;
      Time.Advance(std::chrono::microseconds(8333));
      while (!_underWay.empty() && _underWay.begin()->first <= Time.Now()) {
        const auto arrive = std::move(_underWay.begin()->second);
        _underWay.erase(_underWay.begin());
        arrive();
      }
      {
        const Busy busy(ServerTook);
        Server.Update();
      }
      if (++_tick % TicksPerPicture != 0) continue;
      for (const auto& [address, client] : _clients) client->Update();
    }
    return isDone();
  }
  void PlayFor(core::Ticks duration) {
    PlayUntil([] { return false; }, duration);
  }
  // Until the first match is decided and everybody has heard of it.
  bool PlayToTheEnd() {
    const auto isOver = [this] {
      return !Server.GetMatches().empty() &&
             Server.GetMatches()[0]->GetPhase() == servers::OnlineMatch::Phase::Over;
    };
    if (!PlayUntil(isOver)) return false;
    PlayFor(std::chrono::seconds(5));
    return true;
  }

  const servers::MatchHost& Match() const { return *Server.GetMatches().at(0)->GetMatch(); }

  const servers::GameData Data;
  using Message = netplay::gameserver::GameServerMessage;

 private:
  // Adds the real time until it goes.
  class Busy {
   public:
    explicit Busy(std::chrono::nanoseconds& sum, int sign = 1) : _sum(sum), _sign(sign) {}
    ~Busy() { _sum += _sign * (std::chrono::steady_clock::now() - _began); }

   private:
    std::chrono::nanoseconds& _sum;
    const int _sign;
    const std::chrono::steady_clock::time_point _began = std::chrono::steady_clock::now();
  };

  static Message Read(core::ByteView datagram) {
    return netplay::gameserver::GameNetworkingSerializer::Deserialize(datagram);
  }
  // How long a datagram waits for those before it; nothing when it finds no room.
  std::optional<core::Ticks> Queue(const core::Endpoint& to, std::size_t size) {
    constexpr std::size_t Headers = 28;
    if (BytesPerSecond == 0) return core::Ticks(0);
    core::Time& free = _lineIsFree[to];
    free = std::max(free, Time.Now());
    if (free - Time.Now() > std::chrono::seconds(4)) return std::nullopt;
    free += core::Ticks(std::chrono::seconds(size + Headers)) / BytesPerSecond;
    return free - Time.Now();
  }
  void Post(core::ByteView datagram, core::Ticks queue, std::function<void(const core::Bytes&)> arrive) {
    _lag.Next([&](std::chrono::microseconds delay) {
      _underWay.emplace(Time.Now() + queue + delay,
                        [arrive, bytes = core::Bytes(datagram.begin(), datagram.end())] { arrive(bytes); });
    });
  }

  core::LagPlan _lag;
  std::multimap<core::Time, std::function<void()>> _underWay;
  std::map<core::Endpoint, std::unique_ptr<servers::HeadlessClient>> _clients;
  std::map<core::Endpoint, core::Time> _lineIsFree;
  std::uint16_t _lastPort = 0;
  int _tick = 0;

 public:
  core::ManualClock Time;
  int TicksPerPicture = 4;                // of the clients; a tick is 1/120 s
  int BytesPerSecond = 0;                 // that the line to each client carries; 0: any number
  std::chrono::nanoseconds ServerTook{};  // of real time, without what its datagrams go through
  servers::GameServer Server;
  // Sees what clients send.
  std::function<void(const core::Endpoint& from, core::ByteView datagram)> OnSent;
  // Sees what the server sends. Clients have the ports 1, 2, 3 in the order in which they join.
  std::function<void(const core::Endpoint& to, const Message& message)> OnAnswered;
  // Whether what a client sends gets lost.
  std::function<bool(const std::string& playerId, const Message& message)> HoldsBack;
};

}  // namespace nimbrel::tests
