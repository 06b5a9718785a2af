#pragma once
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "core/json/JsonForm.h"
#include "core/net/TcpStream.h"
#include "netplay/party/PartyServerMessage.h"
#include "network/SocialServerModule.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/Ports.h"
#include "servers/match/UdpPeers.h"
#include "servers/party/PartyServer.h"
#include "servers/social/SocialServer.h"
#include "services/Clock.h"

namespace nimbrel::tests {

using netplay::partyserver::PartyServerMessage;
using netplay::partyserver::PlayerLobbyState;

// Somebody else, at another phone without a screen.
class Mate {
 public:
  using SocialMessage = vexmoor::records::VexRequestTypes::Normal;
  using PartyMessage = netplay::partyserver::MessageType;
  using PregameState = netplay::partyserver::SetPregameStateMessage::PregameState;

  Mate(std::string id, std::string token, const std::string& address, const servers::GameData& data)
      : _id(std::move(id)),
        _token(std::move(token)),
        _address(address),
        _data(data),
        _social(Open(vexmoor::records::Ports::Social)),
        _party(Open(vexmoor::records::Ports::Party)) {}

  const std::string& GetId() const { return _id; }

  // --- to the servers of accounts

  void SignIn() {
    vexmoor::records::AuthenticationRequest hello;
    hello.PlayerId = _id;
    hello.AuthToken = _token;
    hello.BuildNumber = 1000;  // servers refuse old ones
    Ask(hello);
  }
  // On another line.
  void SignInAnew() {
    _social = Open(vexmoor::records::Ports::Social);
    SignIn();
  }
  bool IsSignedIn() { return !Hear(SocialMessage::Autentication).empty(); }
  template <class Request>
  void Ask(const Request& request) {
    const std::string text = core::Serialize(request);
    _social->SendData({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
  }
  // The next of this kind that has come; empty when there is none. What came before it is forgotten.
  std::string Hear(SocialMessage type) {
    const std::string beginning = fmt::format(R"({{"m":{},"r":0)", static_cast<int>(type));
    while (const auto message = _social->RemoveNextMessageInQueue()) {
      std::string text(message->Bytes.begin(), message->Bytes.end());
      if (text.starts_with(beginning)) return text;
    }
    return "";
  }

  // --- to the party

  // Without an id: one of the mate's own.
  void Join(const std::string& partyId) {
    using Type = netplay::partyserver::ConnectionRequest::PartyRequestType;
    PartyServerMessage join{.type = PartyMessage::CONNECT};
    join.connectionRequest = {.playerId = _id,
                              .requestType = partyId.empty() ? Type::CREATE : Type::JOIN,
                              .partyId = partyId,
                              .authToken = _token};
    Send(join);
  }
  void GetReady(PlayerLobbyState self, bool isReady = true) {
    self.readyToPlay = isReady;
    _self = self;
    PartyServerMessage update{.type = PartyMessage::UPDATE_PLAYER_LOBBY_STATE};
    update.updatePlayerLobbyState = {.lobbyState = self};
    Send(update);
  }
  void CancelSearch() {
    PartyServerMessage message{.type = PartyMessage::SET_PREGAME_STATE};
    message.setPregameStateMessage = {.pregameState = PregameState::CANCEL};
    Send(message);
  }
  void SendAway(const std::string& playerId) {
    PartyServerMessage message{.type = PartyMessage::PLAYER_LEFT};
    message.playerLeftMessage = {.playerId = playerId, .wasKicked = true};
    Send(message);
  }
  void Say(const std::string& text) {
    PartyServerMessage chat{.type = PartyMessage::CHAT};
    chat.chatMessage = {.playerId = _id, .messageText = text};
    Send(chat);
  }
  std::string PartyId;
  PlayerLobbyState LastSeen;        // who has changed last
  std::string LastLine;             // of the chat
  bool IsCalled = false;            // into a match
  std::set<PregameState> Searches;  // what has been said of the search for one
  // Follows the leader into a match, and stays in no party alone.
  void Update(bool comes) {
    while (const auto received = _party->RemoveNextMessageInQueue()) {
      const auto message = netplay::partyserver::PartySerializer::Deserialize(received->Bytes);
      if (message.partyState) PartyId = message.partyState->partyId;
      if (message.playerLeftMessage) return _party->Disconnect();
      if (message.updatePlayerLobbyState) LastSeen = message.updatePlayerLobbyState->lobbyState.value();
      if (message.chatMessage) LastLine = message.chatMessage->messageText;
      IsCalled = IsCalled || message.gameServerAddress;
      if (message.setPregameStateMessage) Searches.insert(message.setPregameStateMessage->pregameState);
      if (!message.gameServerAddress || !comes) continue;
      _self.state = netplay::partyserver::PlayerState::IN_GAME;
      GetReady(_self, false);
      using Request = netplay::gameserver::PartyRequest;
      _player.emplace(
          vexmoor::network::SocialServerModule::Io(), vexmoor::services::Clock::Steady(), _data,
          servers::HeadlessClient::Settings{
              .PlayerId = _id,
              .AuthToken = _token,
              .PartyRequest = Request{.partyId = message.gameServerAddress->partyId,
                                      .partyRequestType = Request::PartyRequestType::JOIN}},
          core::Endpoint::FromText(_address, static_cast<std::uint16_t>(message.gameServerAddress->port)));
    }
    if (_player) (*_player)->Update();
  }

 private:
  std::unique_ptr<core::TcpStream> Open(std::uint16_t port) const {
    auto stream = std::make_unique<core::TcpStream>(
        vexmoor::network::SocialServerModule::Io(), vexmoor::services::Clock::Steady(),
        core::Loggers::NetworkParty, _address, port, core::TcpStream::UpWith::Connection);
    stream->Connect({});
    // What is said before would be lost.
    while (!stream->IsConnected() && !stream->IsDisconnected())
      vexmoor::network::SocialServerModule::Io().CatchUp();
    return stream;
  }
  void Send(const PartyServerMessage& message) {
    _party->SendData(netplay::partyserver::PartySerializer::Serialize(message));
  }

  const std::string _id, _token, _address;
  const servers::GameData _data;
  std::unique_ptr<core::TcpStream> _social, _party;
  PlayerLobbyState _self;
  std::optional<servers::UdpHeadlessClient> _player;
};

}  // namespace nimbrel::tests
