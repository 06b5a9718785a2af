#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "core/log/OnceAMinute.h"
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
// carries the request back, sealed with a secret number. Clients return such a ping as it is, and that brings
// them in. So nobody can direct a match's traffic at somebody else, or come in with a recorded CONNECT.
//
// A client that vanished may leave its address and port to another one. Whoever begins a handshake there is
// answered as soon as nothing else has come from that address for two seconds.
//
// Clients are told the time with each answered ping: the milliseconds of the clock given here. The START of
// a match names its beginning on the same scale.
class GameServerClients {
 public:
  static constexpr std::size_t MaxDatagramByteSize = 4096;  // from a client
  // What all clients together can make the server hold. Beyond it the greediest have to go.
  static constexpr std::size_t MaxHeldBytes = 32 << 20;

  using SendTo = std::function<void(const core::Endpoint& to, core::ByteView datagram)>;

  GameServerClients(const core::Clock& clock, const core::Logger& logger, std::size_t maxClients,
                    SendTo sendTo);

  // One thread at a time.
  void OnReceiveDatagram(const core::Endpoint& from, core::ByteView datagram);

  // Once per frame: resends, notices silence, forgets connections that have ended.
  void Update();

  // A client that has asked for a place since, or null. Whether it gets one is the caller's decision:
  // Disconnect refuses it.
  std::shared_ptr<GameServerConnection> Accept();

 private:
  void OnStranger(const core::Endpoint& from, core::ByteView datagram);
  // Seals a request for this address. Nobody else can make the number, and it changes after some seconds.
  std::int64_t Seal(const core::Endpoint& from, const ConnectionRequest& request, core::Time when) const;
  void Admit(const core::Endpoint& from, ConnectionRequest request);
  // When all places are taken, an address that has many gives one up to somebody from another.
  bool MakeRoom(const core::Endpoint& from);
  void BoundMemory();

  const core::Clock& _clock;
  const core::Logger& _logger;
  const std::size_t _maxClients;
  const SendTo _sendTo;
  const core::Bytes _key;  // of the seals

  std::mutex _lock;  // guards what follows
  core::OnceAMinute _fullHouse;
  std::unordered_map<core::Endpoint, std::shared_ptr<GameServerConnection>, core::EndpointHash> _clients;
  std::deque<std::shared_ptr<GameServerConnection>> _accepted;
};

}  // namespace nimbrel::netplay::gameserver
