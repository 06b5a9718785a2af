#include "core/net/UdpRelay.h"

#include "core/net/Asio.h"

namespace nimbrel::core {

void LagPlan::Next(const std::function<void(std::chrono::microseconds delay)>& deliver) {
  const bool isLost = Draw() < _lag.PacketLossRate;
  const bool isDoubled = Draw() < _lag.PacketDoublingRate;
  for (int i = 0; i < (isDoubled ? 2 : 1); ++i) {
    const std::chrono::duration<double, std::milli> jitter = _lag.Jitter * Draw();
    if (!isLost) {
      deliver(_lag.OneWayLatency + std::chrono::duration_cast<std::chrono::microseconds>(jitter));
    }
  }
}

UdpRelay::UdpRelay(IoThread& io, const Logger& logger, const Endpoint& server, const LagAmount& lag)
    : _io(io), _logger(logger), _server(server), _plan(lag), _front(io, logger) {
  _front.Open(Endpoint::FromText("127.0.0.1", 0),
              [this](const Endpoint& client, ByteView datagram) { FromClient(client, datagram); });
}

void UdpRelay::FromClient(const Endpoint& client, ByteView datagram) {
  Back& back = _back[client];
  back.LastUsed = _clock.Now();
  if (!back.Socket) {
    std::erase_if(_back, [&](const auto& entry) {
      return back.LastUsed - entry.second.LastUsed > std::chrono::seconds(30);
    });
    back.Socket = std::make_unique<UdpSocket>(_io, _logger);
    back.Socket->Connect(_server, [this, client](const Endpoint&, ByteView answer) {
      Delay([this, client, bytes = Bytes(answer.begin(), answer.end())] { _front.SendTo(client, bytes); });
    });
  }
  Delay([this, client, bytes = Bytes(datagram.begin(), datagram.end())] {
    if (const auto found = _back.find(client); found != _back.end()) found->second.Socket->Send(bytes);
  });
}

UdpRelay::~UdpRelay() {
  _io.Run([this] {
    *_isAlive = false;
    _front.Close();
    _back.clear();
  });
}

void UdpRelay::Delay(std::function<void()> send) {
  _plan.Next([&](std::chrono::microseconds delay) {
    const auto timer = std::make_shared<asio::steady_timer>(_io.Context(), delay);
    timer->async_wait([timer, isAlive = _isAlive, send](const asio::error_code&) {
      if (*isAlive) send();
    });
  });
}

}  // namespace nimbrel::core
