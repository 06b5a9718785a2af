/*
 * Sorts the datagrams of one port by sender. Those from a known address go to its connection; the
 * others go to OnStranger, which answers without storing anything and calls Admit only for a
 * request that comes back with a valid seal. Admit finds a place, builds the connection and queues
 * it for Accept. Datagrams and frames may run on different threads, so _clients and _accepted are
 * touched only under _lock. Ended connections stay in both until Update clears them out.
 */
#include "netplay/GameServerClients.h"

#include <algorithm>
#include <map>

#include "core/Seal.h"
#include "core/net/Crowd.h"
#include "netplay/messages/GameNetworkingSerializer.h"

namespace nimbrel::netplay::gameserver {
namespace {

// A client's first ordered messages.
constexpr std::int32_t SynNumber = 1, SynAckNumber = 2, ConnectNumber = 3;
// A seal holds for this long at least, and for twice as long at most.
constexpr std::chrono::seconds SealLasts{10};

}  // namespace

GameServerClients::GameServerClients(const core::Clock& clock, const core::Logger& logger,
                                     std::size_t maxClients, SendTo sendTo)
    : _clock(clock),
      _logger(logger),
      _maxClients(maxClients),
      _sendTo(std::move(sendTo)),
      _key(core::MakeSealKey()) {}

void GameServerClients::OnReceiveDatagram(const core::Endpoint& from, core::ByteView datagram) {
  if (datagram.size() > MaxDatagramByteSize) return;
  std::shared_ptr<GameServerConnection> client;
  {
    // The lock covers only the lookup. The copied pointer keeps the connection alive while it
    // reads the datagram, even if Update erases it meanwhile.
    const std::lock_guard lock(_lock);
    const auto found = _clients.find(from);
    if (found != _clients.end()) client = found->second;
  }
  if (client) {
    try {
      client->OnReceiveDatagram(datagram);
    } catch (const core::ProtoError&) {
      // Anybody may have got this far, and could fill the log with it.
    }
    // If the connection has ended, perhaps by this very datagram, the sender is a stranger again
    // and the datagram is read once more as such.
    if (!client->IsDisconnected()) return;
  }
  OnStranger(from, datagram);
}

void GameServerClients::OnStranger(const core::Endpoint& from, core::ByteView datagram) {
  GameServerMessage message;
  try {
    message = GameNetworkingSerializer::Deserialize(datagram);
  } catch (const core::ProtoError&) {
    return;
  }
  const std::int32_t number = message.sequenceNumber;
  // Nothing remembers which step came before: type and number alone decide, so a repeated datagram
  // gets the same answer again.
  if ((message.type == MessageType::P2P_CONNECT && number == SynNumber) ||
      (message.type == MessageType::P2P_CONNECTED_TO_SERVER && number == SynAckNumber)) {
    return _sendTo(from, VexmoorReliableUdpManager::AckMessageFor(number));
  }
  if (!message.connectionRequest) return;
  const core::Time now = _clock.Now();
  if (message.type == MessageType::CONNECT && number == ConnectNumber) {
    GameServerMessage ping{.type = MessageType::PING_CLIENT};
    ping.ping = {.timestamp = Seal(from, *message.connectionRequest, now)};
    ping.connectionRequest = std::move(message.connectionRequest);
    _sendTo(from, GameNetworkingSerializer::Serialize(ping));
  } else if (message.type == MessageType::PING_CLIENT && message.ping) {
    // Seal counts time in steps of 10 seconds, so the current step and the one before are tried. A
    // seal made at 1229 s belongs to step 122; it is still found at 1239 s, through now -
    // SealLasts, but no longer at 1240 s, where steps 124 and 123 are tried.
    for (const core::Time when : {now, now - SealLasts}) {
      if (message.ping->timestamp != Seal(from, *message.connectionRequest, when)) continue;
      return Admit(from, std::move(*message.connectionRequest));
    }
  }
}

std::int64_t GameServerClients::Seal(const core::Endpoint& from, const ConnectionRequest& request,
                                     core::Time when) const {
  core::Bytes sealed = GameNetworkingSerializer::Serialize(request);
  sealed.insert(sealed.end(), from.Address.begin(), from.Address.end());
  // Port and time step follow as eight bytes each, lowest first: port 7777 gives 0x61, 0x1E and
  // six zeros. A change in request, address, port or step changes what is sealed.
  for (const std::int64_t number : {std::int64_t{from.Port}, when.time_since_epoch() / SealLasts}) {
    for (int shift = 0; shift < 64; shift += 8) sealed.push_back(static_cast<std::uint8_t>(number >> shift));
  }
  return core::Seal(_key, sealed);
}

bool GameServerClients::MakeRoom(const core::Endpoint& from) {
  // A successor needs no place of its own.
  if (_clients.size() < _maxClients || _clients.contains(from)) return true;
  const core::Crowd crowd =
      core::FindLargestCrowd(_clients, from, [](const auto& entry) { return &entry.first; });
  // Many friends may share an address, and nobody shall lose a match for a few places.
  if (!crowd.MayGiveWay(_maxClients / 5)) {
    if (_fullHouse.IsDue())
      _logger.Warn("{0} can't play: all {1} places are taken", from.GetAddressText(), _clients.size());
    return false;
  }
  // The first connection of the crowd in the map's order has to go; its age or activity isn't
  // weighed.
  const auto greedy =
      std::ranges::find_if(_clients, [&](const auto& entry) { return crowd.Holds(entry.first); });
  if (_fullHouse.IsDue())
    _logger.Warn("All {0} places are taken: {1}, which has {2}, gives one to {3}", _clients.size(),
                 greedy->first.GetAddressText(), crowd.Size, from.GetAddressText());
  // Sent before Disconnect, because Send drops everything once the connection has ended. Close and
  // erase follow here, as the place is needed now and not at the next Update.
  greedy->second->Send({.type = MessageType::SERVER_CLOSES_CONNECTION});
  greedy->second->Disconnect();
  greedy->second->_manager.Close();
  _clients.erase(greedy);
  return true;
}

void GameServerClients::Admit(const core::Endpoint& from, ConnectionRequest request) {
  {
    const std::lock_guard lock(_lock);
    // The lock is free again while the connection is built. Datagrams come on one thread at a
    // time, so no other client can take the place in between.
    if (!MakeRoom(from)) return;
  }
  const auto client = std::make_shared<GameServerConnection>(
      _clock, _logger, from, [this, from](core::ByteView datagram) { _sendTo(from, datagram); });
  // OnStranger has answered numbers 1 and 2 without a connection to note them, so the new manager
  // is told of them and the CONNECT, number 3, comes next.
  client->_manager.SkipReceived(SynAckNumber);
  GameServerMessage connect{.type = MessageType::CONNECT};
  connect.sequenceNumber = ConnectNumber;
  connect.connectionRequest = std::move(request);
  // Read like a datagram from the client and before the connection is queued, so whoever accepts
  // it finds the CONNECT waiting.
  client->OnReceiveDatagram(GameNetworkingSerializer::Serialize(connect));
  const std::lock_guard lock(_lock);
  _clients.insert_or_assign(from, client);
  _accepted.push_back(client);
}

void GameServerClients::Update() {
  const std::lock_guard lock(_lock);
  // Whoever can't stay is told several times, but takes nobody's place for that.
  const bool isFull = _clients.size() >= _maxClients;
  // Update comes first, so that a dismissed client gets a farewell sent before a full house ends
  // its connection.
  for (const auto& [address, client] : _clients) {
    client->Update();
    if (isFull && client->IsDismissed()) client->Disconnect();
  }
  // Stands before the erasing, so that connections released here leave in the same call.
  BoundMemory();
  std::erase_if(_clients, [](const auto& entry) {
    if (!entry.second->IsDisconnected()) return false;
    // Whoever played with it may keep it for long.
    entry.second->_manager.Close();
    return true;
  });
  std::erase_if(_accepted, [](const auto& client) { return client->IsDisconnected(); });
}

void GameServerClients::BoundMemory() {
  std::size_t held = 0;
  for (const auto& [address, client] : _clients) held += client->CountHeldBytes();
  // With 20, 15 and 5 MiB held, the sum of 40 is over the limit of 32: the client with 20 is
  // released, and the 20 left end the loop.
  while (held > MaxHeldBytes) {
    const auto greediest = std::ranges::max_element(
        _clients, {}, [](const auto& entry) { return entry.second->CountHeldBytes(); });
    held -= greediest->second->CountHeldBytes();
    _logger.Info("{0} makes the server hold too much", greediest->second->GetAddress().ToString());
    greediest->second->Release();
  }
}

// The connection may have ended since the last Update. _clients holds it too, so letting go of the
// result doesn't end it.
std::shared_ptr<GameServerConnection> GameServerClients::Accept() {
  const std::lock_guard lock(_lock);
  if (_accepted.empty()) return nullptr;
  const auto client = std::move(_accepted.front());
  _accepted.pop_front();
  return client;
}

}  // namespace nimbrel::netplay::gameserver
