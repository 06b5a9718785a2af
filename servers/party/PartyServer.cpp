#include "servers/party/PartyServer.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "records/servers/Ports.h"
#include "servers/accounts/AccountStore.h"
#include "servers/match/GameServer.h"

namespace nimbrel::servers {

using namespace netplay::partyserver;
using core::Loggers;

namespace {

constexpr int TeamMode = 1;
constexpr std::size_t LongestChat = 500;
constexpr int MostAtATime = 100;

// Far more than anybody types or taps.
constexpr int MostMessages = 100;

}  // namespace

PartyServer::PartyServer(core::IoThread& io, const core::Clock& clock, IsToken isToken, FindPlayer findPlayer,
                         PartyGuests& guests, const core::Endpoint& address)
    : _clock(clock),
      _isToken(std::move(isToken)),
      _findPlayer(std::move(findPlayer)),
      _guests(guests),
      _clients(io, Loggers::NetworkParty, address) {
  // Whoever has left over a dead line would stay there for the others.
  _guests.OnDoubt = [this](const std::string& playerId, const std::string& partyId) {
    for (const Member& member : _parties.at(partyId).Members) {
      if (member.State.playerId != playerId) continue;
      _clients.DoubtLine(member.Client);
      Send(member.Client, {.type = MessageType::HEARTBEAT});
    }
  };
}

void PartyServer::Update() {
  for (int i = 0; i < MostAtATime; ++i) {
    const auto event = _clients.RemoveNextEvent();
    if (!event) return;
    if (!event->Message) {
      Remove(event->Client, Leaving::Gone);
      continue;
    }
    try {
      Hear(*event);
    } catch (const core::ProtoError& error) {
      // Strangers could fill the log with it.
      if (!_partyOf.contains(event->Client)) {
        _clients.Close(event->Client);
        continue;
      }
      Loggers::NetworkParty.Warn("{0} sent a broken message: {1}", event->From.ToString(), error.what());
    } catch (const std::exception& error) {
      Loggers::NetworkParty.Error("{0} can't be answered: {1}", event->From.ToString(), error.what());
      _clients.Close(event->Client);
    }
  }
}

bool PartyServer::MayPlay(const std::string& playerId,
                          const netplay::gameserver::PartyRequest& request) const {
  if (_guests.IsOutside(playerId, request.partyId)) return false;
  const auto found = _parties.find(request.partyId);
  if (found == _parties.end()) return true;
  const Party& party = found->second;
  const bool leads = party.Members.front().State.playerId == playerId;
  return leads || (request.partyRequestType != netplay::gameserver::PartyRequest::PartyRequestType::CREATE &&
                   party.Calls(playerId));
}

void PartyServer::Hear(const core::TcpServer::Event& event) {
  const auto where = _partyOf.find(event.Client);
  if (where == _partyOf.end()) {
    const Message message = PartySerializer::Deserialize(*event.Message);
    if (message.connectionRequest) Connect(event, *message.connectionRequest);
    return;
  }
  Party& party = _parties.at(where->second);
  const auto sender = std::ranges::find(party.Members, event.Client, &Member::Client);
  if (sender->Said.IsTooMuch(_clock.Now(), event.Message->size(), MostMessages)) {
    Loggers::NetworkParty.Warn("{0} floods its party", sender->State.playerId);
    Remove(event.Client, Leaving::Kicked);
    return _clients.Close(event.Client);
  }
  PassOn(party, static_cast<std::size_t>(sender - party.Members.begin()), event.From,
         PartySerializer::Deserialize(*event.Message));
}

void PartyServer::Connect(const core::TcpServer::Event& event, const ConnectionRequest& request) {
  using Error = ConnectionRequest::ConnectionErrorCode;
  const std::string playerId = request.playerId.value_or("");
  const bool isNew = request.requestType == ConnectionRequest::PartyRequestType::CREATE;
  const auto found = _parties.find(request.partyId);
  if (!isNew && found == _parties.end()) return Refuse(event.Client, Error::PARTY_NOT_FOUND);
  const bool mayEnter =
      _guests.IsExpected(playerId, isNew ? "" : request.partyId) && _isToken(playerId, request.authToken);
  const auto player = mayEnter ? _findPlayer(playerId, event.From) : std::nullopt;
  if (!player) return Refuse(event.Client, Error::PARTY_NOT_FOUND);
  const auto isPlayer = [&](const Member& member) { return member.State.playerId == playerId; };
  if (!isNew && std::ssize(found->second.Members) >= MaxPartySize &&
      std::ranges::none_of(found->second.Members, isPlayer)) {
    return Refuse(event.Client, Error::PARTY_FULL);
  }
  // A connection that broke without a word may still seem to be there.
  for (auto& [id, party] : _parties) {
    const auto before = std::ranges::find_if(party.Members, isPlayer);
    if (before == party.Members.end()) continue;
    const ClientId client = before->Client;
    if (id == request.partyId) {
      // The same place on a new line. Somebody left alone for a moment would end the party.
      before->Client = event.Client;
      before->At = event.At;
      _partyOf.erase(client);
      _partyOf[event.Client] = id;
      _clients.Welcome(event.Client);
      _clients.Close(client);
      _guests.OnEntered(playerId, id, false);
      return Show(party, event.Client);
    }
    Remove(client, Leaving::Moved);
    _clients.Close(client);
    break;
  }

  const std::string id = isNew ? AccountStore::MakeSecret(20) : request.partyId;
  Party& party = _parties[id];
  party.Id = id;
  party.Members.push_back({.Client = event.Client, .State = *player, .At = event.At});
  _partyOf[event.Client] = id;
  _clients.Welcome(event.Client);
  _guests.OnEntered(playerId, id, isNew);
  Show(party, event.Client);
  Message joined{.type = MessageType::PLAYER_JOINED};
  joined.playerJoinedMessage = {.state = *player};
  SendToOthers(party, event.Client, joined);
}

void PartyServer::Show(const Party& party, ClientId client) {
  Message state{.type = MessageType::PARTY_STATE};
  state.partyState = {.partyId = party.Id, .gameMode = TeamMode};
  for (const Member& member : party.Members) state.partyState->players.push_back(member.State);
  Send(client, state);
}

void PartyServer::Refuse(ClientId client, ConnectionRequest::ConnectionErrorCode reason) {
  Message refusal{.type = MessageType::CONNECT};
  refusal.connectionRequest = {.errorCode = reason};
  Send(client, refusal);
  _clients.Close(client);
}

// Members speak for themselves only, and the leader for the party. An answer never goes back to who asked.
// Games take a message for whatever it carries, so that nothing but what its type says may pass.
void PartyServer::PassOn(Party& party, std::size_t sender, const core::Endpoint& from, Message message) {
  Member& member = party.Members[sender];
  const bool leads = sender == 0;
  Message passed{.type = message.type};
  switch (message.type) {
    case MessageType::CHAT:
      if (!message.chatMessage || message.chatMessage->messageText.size() > LongestChat) return;
      passed.chatMessage = {.playerId = member.State.playerId,
                            .messageText = ToOneLine(std::move(message.chatMessage->messageText))};
      break;
    case MessageType::UPDATE_STATE:
      if (!message.playerStateUpdate) return;
      member.State.state = message.playerStateUpdate->playerState;
      passed.playerStateUpdate = {.playerId = member.State.playerId, .playerState = member.State.state};
      break;
    case MessageType::UPDATE_PLAYER_LOBBY_STATE: {
      if (!message.updatePlayerLobbyState || !message.updatePlayerLobbyState->lobbyState) return;
      PlayerLobbyState& changed = *message.updatePlayerLobbyState->lobbyState;
      changed.playerId = member.State.playerId;
      if (const auto player = _findPlayer(member.State.playerId, from))
        member.State.username = player->username;
      changed.username = member.State.username;
      member.State = changed;
      passed.updatePlayerLobbyState = {.lobbyState = std::move(changed)};
      break;
    }
    case MessageType::SET_PREGAME_STATE: {
      if (!message.setPregameStateMessage) return;
      using State = SetPregameStateMessage::PregameState;
      if (!leads && message.setPregameStateMessage->pregameState != State::CANCEL) return;
      if (message.setPregameStateMessage->pregameState == State::FIND_SERVER) {
        party.Ready.emplace();
        for (const Member& each : party.Members) {
          if (each.State.readyToPlay) party.Ready->push_back(each.State.playerId);
        }
      }
      passed.setPregameStateMessage = message.setPregameStateMessage;
      break;
    }
    case MessageType::GAME_SERVER_ADDRESS:
      if (!leads || !message.gameServerAddress) return;
      // Each member's game shows its token there: it must be ours, whatever the leader says.
      for (const Member& other : party.Members) {
        if (other.Client == member.Client) continue;
        if (!party.Calls(other.State.playerId)) continue;
        passed.gameServerAddress = {.address = other.At.GetAddressText(),
                                    .port = vexmoor::records::Ports::Match,
                                    .partyId = message.gameServerAddress->partyId};
        Send(other.Client, passed);
      }
      return;
    case MessageType::PLAYER_LEFT: {
      if (!leads || !message.playerLeftMessage) return;
      const auto kicked = std::ranges::find_if(party.Members, [&](const Member& each) {
        return each.State.playerId == message.playerLeftMessage->playerId;
      });
      if (kicked != party.Members.end()) Remove(kicked->Client, Leaving::Kicked);
      return;
    }
    default:
      return;
  }
  SendToOthers(party, member.Client, passed);
}

void PartyServer::Remove(ClientId client, Leaving how) {
  const auto entry = _partyOf.find(client);
  if (entry == _partyOf.end()) return;
  Party& party = _parties.at(entry->second);
  _partyOf.erase(entry);
  const auto member = std::ranges::find(party.Members, client, &Member::Client);
  _guests.OnLeft(member->State.playerId, how == Leaving::Gone);
  const bool wasKicked = how == Leaving::Kicked;
  Message left{.type = MessageType::PLAYER_LEFT};
  left.playerLeftMessage = {.playerId = member->State.playerId, .wasKicked = wasKicked};
  party.Members.erase(member);
  // Who is kicked learns it by this.
  if (wasKicked) Send(client, left);
  if (party.Members.empty()) {
    _parties.erase(std::string(party.Id));
    return;
  }
  left.playerLeftMessage->newHostId = party.Members[0].State.playerId;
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
