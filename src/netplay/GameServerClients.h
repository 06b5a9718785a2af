#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <random>
#include <unordered_map>

#include "netplay/GameServerConnection.h"

namespace nimbrel::netplay::gameserver {

// All clients of a game server, over one port:
//
//   GameServerClients clients(clock, logger, maxClients,
//                             [&](const Endpoint& to, ByteView datagram) { socket.SendTo(to, datagram); });
//   socket.Open(address, [&](const Endpoint& from, ByteView datagram) {
//     clients.OnReceiveDatagram(from, datagram);
//   });
//   each frame:
//     clients.Update();
//     while (auto client = clients.Accept()) ...   // the first message in its queue is its CONNECT
//
// Close the socket before this object goes, and let go of the connections too.
//
// Nothing is kept for a stranger, however many there are, until it has shown that it receives what is sent to
// its address: the handshake is answered without memory of it, and the CONNECT is met with a PING_CLIENT that
// carries a secret number. Clients return such a ping as it is. So nobody can direct a match's traffic at
// somebody else, or come in with a recorded CONNECT. Only a small, fixed number of CONNECTs wait for their
// ping at a time; an honest client that is crowded out sends its own again.
//
// Clients are told the time with each answered ping: the milliseconds of the clock given here. The START of
// a match names its beginning on the same scale.
class GameServerClients {
 public:
  static constexpr std::size_t MaxDatagramByteSize = 4096;  // from a client
  static constexpr std::size_t MaxKnocks = 256;

  using SendTo = std::function<void(const core::Endpoint& to, core::ByteView datagram)>;

  GameServerClients(const core::Clock& clock, const core::Logger& logger, std::size_t maxClients,
                    SendTo sendTo)
      : _clock(clock), _logger(logger), _maxClients(maxClients), _sendTo(std::move(sendTo)) {}

  // One thread at a time.
  void OnReceiveDatagram(const core::Endpoint& from, core::ByteView datagram);

  // Once per frame: resends, notices silence, forgets connections that have ended.
  void Update();

  // A client that has asked for a place since, or null. Whether it gets one is the caller's decision:
  // Disconnect refuses it.
  std::shared_ptr<GameServerConnection> Accept();

 private:
  // A CONNECT whose sender has yet to show that it is where it says.
  struct Knock {
    core::Endpoint From;
    std::int64_t Secret;
    core::Bytes Connect;
  };

  void OnStranger(const core::Endpoint& from, core::ByteView datagram);
  void Admit(const Knock& knock);

  const core::Clock& _clock;
  const core::Logger& _logger;
  const std::size_t _maxClients;
  const SendTo _sendTo;

  // Only OnReceiveDatagram touches these.
  std::random_device _random;
  std::deque<Knock> _knocks;  // oldest first

  std::mutex _lock;  // guards what follows
  std::unordered_map<core::Endpoint, std::shared_ptr<GameServerConnection>, core::EndpointHash> _clients;
  std::deque<std::shared_ptr<GameServerConnection>> _accepted;
};

}  // namespace nimbrel::netplay::gameserver
