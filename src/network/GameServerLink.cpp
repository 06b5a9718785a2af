#include "network/GameServerLink.h"

#include <utility>

#include "core/log/Logger.h"

namespace nimbrel::vexmoor::network {

using netplay::gameserver::VexmoorReliableUdpManager;

UdpGameServerLink::UdpGameServerLink(core::IoThread& io, const core::Clock& clock, std::string address,
                                     std::uint16_t port, const std::string& playerId)
    : _manager(new VexmoorReliableUdpManager(clock, core::Loggers::NetworkUdp, playerId)),
      _client(io, clock, core::Loggers::NetworkUdp, std::move(address), port,
              std::unique_ptr<core::ReliableUdpManager>(_manager)) {
  _client.Connect({});
}

LocalGameServerLink::LocalGameServerLink(const core::Clock& clock, const std::string& playerId,
                                         core::ReliableUdpManager::WriteDatagram write)
    : _clock(clock),
      _write(std::move(write)),
      _manager(clock, core::Loggers::NetworkUdp, playerId),
      _lastReceived(clock.Now()) {
  _manager.Setup(
      [this](core::ByteView datagram) {
        _out.AddBytes(static_cast<std::int64_t>(datagram.size()));
        _write(datagram);
      },
      [this](core::MessageReceived message) { _received.Add(std::move(message)); });
}

void LocalGameServerLink::OnReceiveDatagram(core::ByteView datagram) {
  if (_isDisconnected) return;
  _in.AddBytes(static_cast<std::int64_t>(datagram.size()));
  _lastReceived = _clock.Now();
  _manager.OnReceiveDatagram(datagram, _clock.Now());
}

void LocalGameServerLink::Update() {
  if (_isDisconnected) return;
  if (_clock.Now() - _lastReceived >= core::TarnixUdpClient::ReadTimeout) {
    _isDisconnected = true;
    return;
  }
  if (!std::exchange(_hasKnocked, true)) _manager.SendSynMessage();
  _manager.ResendMessagesTimedOutInQueue();
}

void LocalGameServerLink::Send(const core::IUdpMessage& message) {
  if (IsUp()) _manager.SendMessageWhole(message);
}

}  // namespace nimbrel::vexmoor::network
