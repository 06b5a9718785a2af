/*
 * Takes a connection from a host name to a socket and down again by atomic steps of _state, so
 * that of several threads racing over it one wins. Connect starts a look-up, whose answer moves
 * Idle to Connecting and calls the derived StartSocket. A failed look-up or an exception there
 * ends in Disconnect.
 */
#include "core/net/TarnixSocket.h"

#include <exception>

namespace nimbrel::core {

TarnixSocket::TarnixSocket(IoThread& io, const Clock& clock, const Logger& logger, std::string address,
                           std::uint16_t port)
    : _io(io),
      _clock(clock),
      _logger(logger),
      _lastReceivedData(clock.Now()),
      _targetAddress(std::move(address)),
      _targetPort(port) {}

void TarnixSocket::Connect(std::function<void()> onConnect, std::function<void()> onDisconnect) {
  _onConnect = std::move(onConnect);
  _onDisconnect = std::move(onDisconnect);
  _lastConnectActivity = _clock.Now();
  _io.LookUp(_targetAddress, _targetPort, [link = _self](const Endpoint* found, const std::string& error) {
    TarnixSocket* self = *link;
    auto idle = SocketState::Idle;
    // Fails when Disconnect came during the look-up: the state is then no longer Idle.
    if (!self || !self->_state.compare_exchange_strong(idle, SocketState::Connecting)) return;
    self->_lastConnectActivity = self->_clock.Now();
    try {
      if (found) return self->StartSocket(*found);
      self->_logger.Error("NETWORK: DNS lookup failed: {0}", error);
    } catch (const std::exception& failure) {
      self->_logger.Error("NETWORK: could not open the connection: {0}", failure.what());
    }
    self->Disconnect();
  });
}

void TarnixSocket::Disconnect() {
  if (_state.exchange(SocketState::Disconnected) == SocketState::Disconnected) return;
  CloseSocket();
  if (_onDisconnect) _onDisconnect();
}

bool TarnixSocket::SetConnected() {
  auto connecting = SocketState::Connecting;
  return _state.compare_exchange_strong(connecting, SocketState::Connected);
}

// Disconnect calls the virtual CloseSocket, so the derived part must still exist. A later look-up
// answer finds null and returns.
void TarnixSocket::Stop() {
  Disconnect();
  _io.Run([this] { *_self = nullptr; });
}

}  // namespace nimbrel::core
