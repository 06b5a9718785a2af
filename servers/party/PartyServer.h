#pragma once
#include <algorithm>
#include <functional>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/net/TcpServer.h"
#include "netplay/messages/ConnectionMessages.h"
#include "netplay/party/PartyServerMessage.h"
#include "servers/MessageCount.h"
#include "servers/party/PartyGuests.h"

namespace nimbrel::servers {

// Keeps parties: friends who chat, get ready and play together. It passes on what members say, and says who
// is there. The first member leads.
class PartyServer {
 public:
  // Whether the player signs in with this secret.
  using IsToken = std::function<bool(const std::string& playerId, const std::string& token)>;
  // The player as the others see it, or nothing when it isn't signed in from this address.
  using FindPlayer = std::function<std::optional<netplay::partyserver::PlayerLobbyState>(
      const std::string& playerId, const core::Endpoint& from)>;

  PartyServer(core::IoThread& io, const core::Clock& clock, IsToken isToken, FindPlayer findPlayer,
              PartyGuests& guests, const core::Endpoint& address);

  void Update();
  core::Endpoint GetAddress() const { return _clients.GetAddress(); }

  // What matches ask. Only the leader takes a party into one, and only those come along who were called:
  // anybody else would take a member's place, or lead it away from the match that it is in.
  bool MayPlay(const std::string& playerId, const netplay::gameserver::PartyRequest& request) const;

 private:
  using ClientId = core::TcpServer::ClientId;
  using Message = netplay::partyserver::PartyServerMessage;

  struct Member {
    ClientId Client = 0;
    netplay::partyserver::PlayerLobbyState State;
    core::Endpoint At;  // this machine, as the member knows it
    MessageCount Said{};
  };
  enum class Leaving { Gone, Kicked, Moved };
  struct Party {
    std::string Id;  // whoever knows it may join
    std::vector<Member> Members;
    // Who was ready when the leader began to search. Somebody who comes later would take a place from them.
    std::optional<std::vector<std::string>> Ready{};
    bool Calls(const std::string& playerId) const {
      return !Ready || std::ranges::find(*Ready, playerId) != Ready->end();
    }
  };

  void Connect(const core::TcpServer::Event& event, const netplay::partyserver::ConnectionRequest& request);
  void Show(const Party& party, ClientId client);
  void Refuse(ClientId client, netplay::partyserver::ConnectionRequest::ConnectionErrorCode reason);
  void Hear(const core::TcpServer::Event& event);
  void PassOn(Party& party, std::size_t sender, const core::Endpoint& from, Message message);
  void Remove(ClientId client, Leaving how);
  void Send(ClientId client, const Message& message);
  void SendToOthers(const Party& party, ClientId sender, const Message& message);

  const core::Clock& _clock;
  const IsToken _isToken;
  const FindPlayer _findPlayer;
  PartyGuests& _guests;
  std::unordered_map<std::string, Party> _parties;  // by their ids
  std::unordered_map<ClientId, std::string> _partyOf;
  core::TcpServer _clients;
};

}  // namespace nimbrel::servers
