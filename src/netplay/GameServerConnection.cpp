/*
 * Runs the link to one client. Datagrams go through _manager, which hands each message to Apply;
 * that answers pings itself and queues most others for RemoveNextMessageInQueue. Update does what
 * depends on time: it notices silence, repeats farewells and resends. Disconnect only sets a flag,
 * which Send, OnReceiveDatagram and Update check first, so it can be called on any thread;
 * messages queued before can still be taken out until Release clears them.
 */
#include "netplay/GameServerConnection.h"

#include "netplay/VornUDPMessage.h"
#include "netplay/messages/GameNetworkingSerializer.h"

namespace nimbrel::netplay::gameserver {
namespace {

// Datagrams get lost, so a client that can't stay is told several times.
constexpr std::chrono::milliseconds FarewellEvery{500};
// With a farewell every 500 ms, that makes six at most, the last before the third second is over.
constexpr std::chrono::seconds FarewellLasts{3};

}  // namespace

// The time of the last activity starts at now; otherwise the first Update would take the new
// client for one long silent.
GameServerConnection::GameServerConnection(const core::Clock& clock, const core::Logger& logger,
                                           const core::Endpoint& address,
                                           core::ReliableUdpManager::WriteDatagram write)
    : _clock(clock),
      _logger(logger),
      _address(address),
      _manager(clock, logger),
      _lastReadActivity(clock.Now()) {
  _manager.Setup(std::move(write), [this](const core::MessageReceived& received) { Apply(received); });
}

core::UdpHeader GameServerConnection::Manager::ReadHeader(core::ByteView datagram) const {
  // Cleared first, so that a datagram refused for its segment doesn't leave the answer of the one
  // before it.
  IsHandshake = false;
  const core::UdpHeader header = VexmoorReliableUdpManager::ReadHeader(datagram);
  // Clients send whole messages; nobody shall make a server collect parts.
  if (header.Segment.Id != 0) throw core::ProtoError("a segment from a client");
  // This client has it behind itself, and needs no answer.
  IsHandshake = header.SequenceNumber == 1;
  if (IsHandshake) throw core::ProtoError("a handshake from a known address");
  return header;
}

void GameServerConnection::Send(GameServerMessage message) {
  if (!IsDisconnected()) _manager.SendMessage(VornUDPMessage(std::move(message)));
}

std::optional<GameServerConnection::MessageReceived> GameServerConnection::RemoveNextMessageInQueue() {
  const std::lock_guard lock(_lock);
  if (_received.empty()) return std::nullopt;
  std::optional message(std::move(_received.front()));
  _received.pop_front();
  // Sizes aren't kept per message, so the sum only falls when the queue is empty: after one of
  // three messages is taken, all three still count.
  if (_received.empty()) _receivedBytes = 0;
  return message;
}

void GameServerConnection::OnReceiveDatagram(core::ByteView datagram) {
  if (IsDisconnected()) return;
  const core::Time now = _clock.Now();
  // Noted before the datagram is read, so even one that can't be read breaks the silence.
  _lastReadActivity = now;
  _manager.OnReceiveDatagram(datagram, now);
  if (!_manager.IsHandshake) {
    _knocksSince.reset();
  } else if (!_knocksSince) {
    _knocksSince = now;
  } else if (now - *_knocksSince >= VanishedAfter) {
    _logger.Info("{0} has vanished, and another client is there", _address.ToString());
    Disconnect();
  }
}

void GameServerConnection::Apply(const core::MessageReceived& received) {
  GameServerMessage message = GameNetworkingSerializer::Deserialize(received.Bytes);
  // Stands before the ping is used below, which relies on its body being there.
  if (!HasBody(message, Sender::Client)) {
    _logger.Debug("Dropped a {0} without its body", describe::EnumName(message.type));
    return;
  }
  if (message.type == MessageType::DISCONNECTED) return Disconnect();
  if (message.type == MessageType::PING_SERVER) {
    // At once: the client sets its clock by the time this takes.
    message.ping->serverGameTimeMs = core::Milliseconds(_clock.Now());
    // The client's own message goes back with the server's time added, so the timestamp it sent
    // returns unchanged.
    return Send(std::move(message));
  }

  const std::lock_guard lock(_lock);
  // Message 257 in a full queue is simply lost if its type needs no acknowledgement; otherwise it
  // ends the connection.
  if (_received.size() < MaxReceivedMessages) {
    _received.push_back({received.ReceivedAt, std::move(message)});
    _receivedBytes += sizeof(MessageReceived) + received.Bytes.size();
  } else if (VornUDPMessage::GetSequenceType(message.type) != core::UdpSequenceType::NoAck) {
    // Acknowledged already, so it can't be dropped like the others.
    _logger.Info("{0} sends too much", _address.ToString());
    Disconnect();
  }
}

void GameServerConnection::Dismiss() {
  // Only notes the time; the next Update sends the first farewell. Another call starts the three
  // seconds anew.
  _dismissedAt = _clock.Now();
}

void GameServerConnection::SayFarewell(core::Time now) {
  // The end is checked before the interval, so no farewell goes out once the time is up.
  if (now - _dismissedAt.load() >= FarewellLasts) return Disconnect();
  if (now - _lastFarewell < FarewellEvery) return;
  _lastFarewell = now;
  GameServerMessage message{.type = _farewell};
  if (message.type == MessageType::DISCONNECTED) message.disconnectedMessage.emplace();
  Send(std::move(message));
}

std::size_t GameServerConnection::CountHeldBytes() {
  const std::lock_guard lock(_lock);
  return _manager.CountWaitingBytes() + _receivedBytes;
}

void GameServerConnection::Release() {
  // Ends the connection first, so that Send adds nothing more to what is freed below.
  Disconnect();
  _manager.Close();
  const std::lock_guard lock(_lock);
  _received.clear();
  _receivedBytes = 0;
}

void GameServerConnection::Update() {
  if (IsDisconnected()) return;
  const core::Time now = _clock.Now();
  // Without the check of IsDismissed, a silent client would be dismissed anew in each frame and
  // its three seconds would never run out. Silent since 0 s, it is dismissed at 15 s and gone at
  // about 18 s.
  if (now - _lastReadActivity.load() >= ReadTimeout && !IsDismissed()) {
    _logger.Info("{0} has fallen silent", _address.ToString());
    // Only the way up may be dead.
    _farewell = MessageType::SERVER_CLOSES_CONNECTION;
    Dismiss();
  }
  if (IsDismissed()) SayFarewell(now);
  if (_manager.CountWaiting() > MaxWaitingMessages) {
    _logger.Info("{0} doesn't acknowledge", _address.ToString());
    Disconnect();
  } else {
    _manager.ResendMessagesTimedOutInQueue();
  }
}

}  // namespace nimbrel::netplay::gameserver
