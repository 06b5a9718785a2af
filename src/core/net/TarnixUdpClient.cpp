/*
 * Joins a UDP socket to a ReliableUdpManager: datagrams pass from the socket through the manager
 * into _received, and what the manager writes leaves through SendData. StartSocket begins the
 * handshake, and Update, called repeatedly, resends, notices when the handshake is through and
 * checks the time-outs.
 */
#include "core/net/TarnixUdpClient.h"

namespace nimbrel::core {

TarnixUdpClient::TarnixUdpClient(IoThread& io, const Clock& clock, const Logger& logger, std::string address,
                                 std::uint16_t port, std::unique_ptr<ReliableUdpManager> manager)
    : TarnixSocket(io, clock, logger, std::move(address), port),
      _manager(std::move(manager)),
      _socket(io, logger) {
  _manager->Setup([this](ByteView datagram) { SendData(datagram); },
                  [this](MessageReceived message) { _received.Add(std::move(message)); });
}

void TarnixUdpClient::StartSocket(const Endpoint& server) {
  _logger.Debug("Udp socket target {0}", server.ToString());
  _socket.Connect(server, [this](const Endpoint&, ByteView datagram) { ReceivedDatagram(datagram); });
  // Comes after _socket.Connect, since the manager sends through that socket.
  _manager->SendSynMessage();
}

void TarnixUdpClient::CloseSocket() {
  _logger.Debug("Disconnecting UDP");
  _socket.Close();
  _manager->Close();
}

void TarnixUdpClient::ReceivedDatagram(ByteView datagram) {
  // An empty datagram doesn't count as activity, so it can't put off the read time-out.
  if (datagram.empty()) return;
  const Time now = _clock.Now();
  In.AddBytes(static_cast<std::int64_t>(datagram.size()));
  _lastReadActivity = now;
  _lastReceivedData = now;
  _manager->OnReceiveDatagram(datagram, now);
}

// A message given before the connection is up is dropped, not kept for later.
void TarnixUdpClient::SendMessageAndAddToPendingQueue(const IUdpMessage& message) {
  if (!IsConnected()) {
    _logger.Info("Not sending {0}, since we are not connected", message.GetMessageDescription());
  } else {
    _manager->SendMessageWhole(message);
  }
}

void TarnixUdpClient::SendData(ByteView datagram) {
  _socket.Send(datagram);
  Out.AddBytes(static_cast<std::int64_t>(datagram.size()));
}

void TarnixUdpClient::Update() {
  if (IsDisconnected()) return;
  _manager->ResendMessagesTimedOutInQueue();
  // SetConnected succeeds once, so OnConnect runs once. Standing before CheckTimeOut, it lets a
  // handshake that finishes just at the deadline still count.
  if (_manager->HasTwoWayCommunication() && SetConnected()) OnConnect();
  CheckTimeOut();
}

// While the look-up runs the state is Idle and neither limit applies; the connect limit counts
// from when the host was found.
void TarnixUdpClient::CheckTimeOut() {
  const Time now = _clock.Now();
  if (GetState() == SocketState::Connected && now - _lastReadActivity.load() >= ReadTimeout) {
    _logger.Error("UDP Disconnected, Read timeout");
    Disconnect();
  } else if (GetState() == SocketState::Connecting && now - _lastConnectActivity.load() >= ConnectTimeout) {
    _logger.Error("UDP Disconnected, Connection timeout");
    Disconnect();
  }
}

}  // namespace nimbrel::core
