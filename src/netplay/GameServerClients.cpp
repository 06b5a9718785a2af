#include "netplay/GameServerClients.h"

#include <algorithm>

#include "netplay/messages/GameNetworkingSerializer.h"

namespace nimbrel::netplay::gameserver {
namespace {

// A client's first ordered messages.
constexpr std::int32_t SynNumber = 1, SynAckNumber = 2, ConnectNumber = 3;

}  // namespace

void GameServerClients::OnReceiveDatagram(const core::Endpoint& from, core::ByteView datagram) {
  if (datagram.size() > MaxDatagramByteSize) return;
  std::shared_ptr<GameServerConnection> client;
  bool isFull = false;
  {
    const std::lock_guard lock(_lock);
    const auto found = _clients.find(from);
    if (found != _clients.end()) client = found->second;
    isFull = _clients.size() >= _maxClients;
  }
  if (client) {
    client->OnReceiveDatagram(datagram);
  } else if (!isFull) {
    OnStranger(from, datagram);
  }
}

void GameServerClients::OnStranger(const core::Endpoint& from, core::ByteView datagram) {
  GameServerMessage message;
  try {
    message = GameNetworkingSerializer::Deserialize(datagram);
  } catch (const core::ProtoError&) {
    return;
  }
  auto knock = std::ranges::find(_knocks, from, &Knock::From);
  const std::int32_t number = message.sequenceNumber;

  if ((message.type == MessageType::P2P_CONNECT && number == SynNumber) ||
      (message.type == MessageType::P2P_CONNECTED_TO_SERVER && number == SynAckNumber)) {
    _sendTo(from, VexmoorReliableUdpManager::AckMessageFor(number));
  } else if (message.type == MessageType::CONNECT && number == ConnectNumber && message.connectionRequest) {
    if (knock == _knocks.end()) {
      if (_knocks.size() == MaxKnocks) _knocks.pop_front();
      const auto secret = static_cast<std::int64_t>(std::uint64_t{_random()} << 32 | _random());
      knock = _knocks.insert(_knocks.end(), {from, secret, {datagram.begin(), datagram.end()}});
    }
    GameServerMessage ping;
    ping.type = MessageType::PING_CLIENT;
    ping.ping = {.timestamp = knock->Secret};
    _sendTo(from, GameNetworkingSerializer::Serialize(ping));
  } else if (message.type == MessageType::PING_CLIENT && message.ping && knock != _knocks.end() &&
             message.ping->timestamp == knock->Secret) {
    Admit(*knock);
    _knocks.erase(knock);
  }
}

void GameServerClients::Admit(const Knock& knock) {
  const auto client = std::make_shared<GameServerConnection>(
      _clock, _logger, knock.From,
      [this, to = knock.From](core::ByteView datagram) { _sendTo(to, datagram); });
  client->_manager.SkipReceived(SynAckNumber);
  client->OnReceiveDatagram(knock.Connect);
  const std::lock_guard lock(_lock);
  _clients.emplace(knock.From, client);
  _accepted.push_back(client);
}

void GameServerClients::Update() {
  const std::lock_guard lock(_lock);
  for (const auto& [address, client] : _clients) client->Update();
  std::erase_if(_clients, [](const auto& entry) { return entry.second->IsDisconnected(); });
  std::erase_if(_accepted, [](const auto& client) { return client->IsDisconnected(); });
}

std::shared_ptr<GameServerConnection> GameServerClients::Accept() {
  const std::lock_guard lock(_lock);
  if (_accepted.empty()) return nullptr;
  const auto client = std::move(_accepted.front());
  _accepted.pop_front();
  return client;
}

}  // namespace nimbrel::netplay::gameserver
