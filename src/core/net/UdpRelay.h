#pragma once
#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <random>

#include "core/net/UdpSocket.h"
#include "core/time/Clock.h"

namespace nimbrel::core {

// How bad a network is, for each way a datagram goes.
struct LagAmount {
  std::chrono::milliseconds OneWayLatency{0};
  // Each datagram takes up to so much longer, which also changes their order.
  std::chrono::milliseconds Jitter{0};
  double PacketLossRate = 0;      // 0 to 1
  double PacketDoublingRate = 0;  // 0 to 1
  // The same seed treats the same row of datagrams alike.
  std::uint32_t Seed = 1;
};

// Draws what becomes of one datagram after the other.
class LagPlan {
 public:
  explicit LagPlan(const LagAmount& lag) : _lag(lag), _random(lag.Seed) {}

  // Calls deliver with the delay of the next datagram: not at all when it is lost, twice when it is doubled.
  void Next(const std::function<void(std::chrono::microseconds delay)>& deliver);

 private:
  // In [0, 1).
  double Draw() { return _random() / 4294967296.0; }

  LagAmount _lag;
  std::mt19937 _random;
};

// A bad network between clients and a server on one machine: clients connect to the relay's address, and it
// passes their datagrams on to the server, late, twice, out of order or not at all, and the answers back.
// The server sees each client under an address of its own.
class UdpRelay {
 public:
  UdpRelay(IoThread& io, const Logger& logger, const Endpoint& server, const LagAmount& lag);
  ~UdpRelay();

  // On 127.0.0.1, at a port of its own.
  Endpoint GetAddress() const { return _front.GetLocalEndpoint(); }

 private:
  // The relay's side towards the server, of one client.
  struct Back {
    std::unique_ptr<UdpSocket> Socket;
    Time LastUsed;
  };

  void FromClient(const Endpoint& client, ByteView datagram);
  void Delay(std::function<void()> send);

  IoThread& _io;
  const Logger& _logger;
  const Endpoint _server;
  const SystemClock _clock;
  // Only the I/O thread touches these.
  LagPlan _plan;
  std::map<Endpoint, Back> _back;  // by the client's address
  std::shared_ptr<bool> _isAlive = std::make_shared<bool>(true);
  UdpSocket _front;
};

}  // namespace nimbrel::core
