#include "servers/party/PartyServer.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "servers/accounts/AccountStore.h"

namespace nimbrel::servers {

using namespace netplay::partyserver;
using core::Loggers;

namespace {

constexpr int TeamMode = 1;
constexpr std::size_t LongestChat = 500;

}  // namespace

PartyServer::PartyServer(core::IoThread& io, FindPlayer findPlayer, const core::Endpoint& address)
    : _findPlayer(std::move(findPlayer)), _clients(io, Loggers::NetworkParty, address) {}

void PartyServer::Update() {
  while (const auto event = _clients.RemoveNextEvent()) {
    if (!event->Message) {
      Remove(event->Client, false);
      continue;
    }
    try {
      Message message = PartySerializer::Deserialize(*event->Message);
      const auto member = _partyOf.find(event->Client);
      if (member == _partyOf.end()) {
        if (message.connectionRequest) Connect(*event, *message.connectionRequest);
        continue;
      }
      Party& party = _parties.at(member->second);
      const auto sender = std::ranges::find(party.Members, event->Client, &Member::Client);
      PassOn(party, static_cast<std::size_t>(sender - party.Members.begin()), std::move(message));
    } catch (const core::ProtoError& error) {
      Loggers::NetworkParty.Warn("{0} sent a broken message: {1}", event->From.ToString(), error.what());
    } catch (const std::exception& error) {
      Loggers::NetworkParty.Error("{0} can't be answered: {1}", event->From.ToString(), error.what());
      _clients.Close(event->Client);
    }
  }
}

void PartyServer::Connect(const core::TcpServer::Event& event, const ConnectionRequest& request) {
  using Error = ConnectionRequest::ConnectionErrorCode;
  auto player = _findPlayer(request.playerId.value_or(""), event.From);
  if (!player) return Refuse(event.Client, Error::PARTY_NOT_FOUND);
  // A connection that broke without a word may still seem to be there.
  for (const auto& [id, party] : _parties) {
    const auto before = std::ranges::find_if(
        party.Members, [&](const Member& member) { return member.State.playerId == player->playerId; });
    if (before == party.Members.end()) continue;
    const ClientId client = before->Client;
    Remove(client, false);
    _clients.Close(client);
    break;
  }

  std::string id = request.partyId;
  if (request.requestType == ConnectionRequest::PartyRequestType::CREATE) {
    id = AccountStore::MakeSecret(20);
    _parties[id].Id = id;
  }
  const auto found = _parties.find(id);
  if (found == _parties.end()) return Refuse(event.Client, Error::PARTY_NOT_FOUND);
  Party& party = found->second;
  if (party.Members.size() >= MaxMembers) return Refuse(event.Client, Error::PARTY_FULL);

  party.Members.push_back({event.Client, *player});
  _partyOf[event.Client] = id;
  Message state{.type = MessageType::PARTY_STATE};
  state.partyState = {.partyId = id, .gameMode = TeamMode};
  for (const Member& member : party.Members) state.partyState->players.push_back(member.State);
  Send(event.Client, state);
  Message joined{.type = MessageType::PLAYER_JOINED};
  joined.playerJoinedMessage = {.state = *player};
  SendToOthers(party, event.Client, joined);
}

void PartyServer::Refuse(ClientId client, ConnectionRequest::ConnectionErrorCode reason) {
  Message refusal{.type = MessageType::CONNECT};
  refusal.connectionRequest = {.errorCode = reason};
  Send(client, refusal);
  _clients.Close(client);
}

// Members speak for themselves only, and the leader for the party. An answer never goes back to who asked.
void PartyServer::PassOn(Party& party, std::size_t sender, Message message) {
  Member& member = party.Members[sender];
  const bool leads = sender == 0;
  switch (message.type) {
    case MessageType::CHAT:
      if (!message.chatMessage || message.chatMessage->messageText.size() > LongestChat) return;
      message.chatMessage->playerId = member.State.playerId;
      break;
    case MessageType::UPDATE_STATE:
      if (!message.playerStateUpdate) return;
      message.playerStateUpdate->playerId = member.State.playerId;
      member.State.state = message.playerStateUpdate->playerState;
      break;
    case MessageType::UPDATE_PLAYER_LOBBY_STATE: {
      if (!message.updatePlayerLobbyState || !message.updatePlayerLobbyState->lobbyState) return;
      PlayerLobbyState& changed = *message.updatePlayerLobbyState->lobbyState;
      changed.playerId = member.State.playerId;
      changed.username = member.State.username;
      member.State = changed;
      break;
    }
    case MessageType::SET_PREGAME_STATE: {
      if (!message.setPregameStateMessage) return;
      using State = SetPregameStateMessage::PregameState;
      if (!leads && message.setPregameStateMessage->pregameState != State::CANCEL) return;
      break;
    }
    case MessageType::GAME_SERVER_ADDRESS:
      if (!leads || !message.gameServerAddress) return;
      break;
    case MessageType::PLAYER_LEFT: {
      if (!leads || !message.playerLeftMessage) return;
      const auto kicked = std::ranges::find_if(party.Members, [&](const Member& each) {
        return each.State.playerId == message.playerLeftMessage->playerId;
      });
      if (kicked != party.Members.end()) Remove(kicked->Client, true);
      return;
    }
    default:
      return;
  }
  SendToOthers(party, member.Client, message);
}

void PartyServer::Remove(ClientId client, bool wasKicked) {
  const auto entry = _partyOf.find(client);
  if (entry == _partyOf.end()) return;
  Party& party = _parties.at(entry->second);
  _partyOf.erase(entry);
  const auto member = std::ranges::find(party.Members, client, &Member::Client);
  Message left{.type = MessageType::PLAYER_LEFT};
  left.playerLeftMessage = {.playerId = member->State.playerId, .wasKicked = wasKicked};
  party.Members.erase(member);
  if (party.Members.empty()) {
    _parties.erase(std::string(party.Id));
    return;
  }
  left.playerLeftMessage->newHostId = party.Members[0].State.playerId;
  // Who is kicked learns it by this.
  if (wasKicked) Send(client, left);
  SendToOthers(party, client, left);
}

void PartyServer::Send(ClientId client, const Message& message) {
  _clients.Send(client, PartySerializer::Serialize(message));
}

void PartyServer::SendToOthers(const Party& party, ClientId sender, const Message& message) {
  for (const Member& member : party.Members) {
    if (member.Client != sender) Send(member.Client, message);
  }
}

}  // namespace nimbrel::servers
