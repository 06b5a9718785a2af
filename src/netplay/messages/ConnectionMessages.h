#pragma once
#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/proto/Proto.h"

// The messages that open, keep and end the link between a client and a game server. Each travels inside
// a GameServerMessage.
namespace nimbrel::netplay::gameserver {

using core::Proto;
using describe::Field;

// So long a match goes on for players who have lost it and may come back.
inline constexpr std::chrono::seconds WaitForReturn(60);

// Opens the handshake: who calls.
struct P2PConnectMessage {
  std::string myPlayerId{};
  std::string myLocalAddress{};
  std::int32_t clientSalt = 0;
  std::int32_t serverSalt = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("myPlayerId", &P2PConnectMessage::myPlayerId, Proto<1>{}),
                          Field("myLocalAddress", &P2PConnectMessage::myLocalAddress, Proto<2>{}),
                          Field("clientSalt", &P2PConnectMessage::clientSalt, Proto<3>{}),
                          Field("serverSalt", &P2PConnectMessage::serverSalt, Proto<4>{}));
  }
};

// The leader creates the party on the server, the members join it.
struct PartyRequest {
  enum class PartyRequestType : std::int32_t { CREATE = 1, JOIN = 2 };

  std::string partyId{};
  PartyRequestType partyRequestType = PartyRequestType::CREATE;
  std::int32_t partySize = 0;  // set by the leader only
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("partyId", &PartyRequest::partyId, Proto<1>{}),
                          Field("partyRequestType", &PartyRequest::partyRequestType, Proto<2>{}),
                          Field("partySize", &PartyRequest::partySize, Proto<3>{}));
  }
};

// What a client asks for once the handshake is done. Player id and game mode are always sent.
struct ConnectionRequest {
  using PartyRequest = gameserver::PartyRequest;

  std::optional<std::string> playerId{};
  std::int32_t gameMode = 0;
  std::optional<PartyRequest> partyRequest{};
  std::string authToken{};  // never to be logged
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("playerId", &ConnectionRequest::playerId, Proto<1>{}),
                          Field("gameMode", &ConnectionRequest::gameMode, Proto<2, core::Written::Always>{}),
                          Field("partyRequest", &ConnectionRequest::partyRequest, Proto<3>{}),
                          Field("authToken", &ConnectionRequest::authToken, Proto<4>{}));
  }
};

struct AckMessage {
  std::int32_t sequenceNumberAck = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("sequenceNumberAck", &AckMessage::sequenceNumberAck, Proto<1>{}));
  }
};

struct Ping {
  std::int64_t timestamp = 0;         // the asking side's clock in ms, returned as it came
  std::int64_t serverGameTimeMs = 0;  // 0 or less: the server has no game time yet
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("timestamp", &Ping::timestamp, Proto<1>{}),
                          Field("serverGameTimeMs", &Ping::serverGameTimeMs, Proto<2>{}));
  }
};

// Another player of the match left.
struct DisconnectionMessage {
  std::int32_t identity = 0;
  std::int32_t placement = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("identity", &DisconnectionMessage::identity, Proto<1>{}),
                          Field("placement", &DisconnectionMessage::placement, Proto<2>{}));
  }
};

// Why the server closes the connection.
struct ErrorMessage {
  std::int32_t errorCode = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("errorCode", &ErrorMessage::errorCode, Proto<1>{}));
  }
};

// The answer to leaving a match: the player's game-over event as packed bits, its kind first.
struct ExitResponse {
  std::optional<core::Bytes> result{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("result", &ExitResponse::result, Proto<1>{}));
  }
};

// Links between clients. No client sends or reads these three; they only have to pass through.
struct P2PMessage {
  std::int32_t identity = 0;
  std::string address{};
  std::int32_t port = 0;
  std::string playerId{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("identity", &P2PMessage::identity, Proto<1>{}),
                          Field("address", &P2PMessage::address, Proto<2>{}),
                          Field("port", &P2PMessage::port, Proto<3>{}),
                          Field("playerId", &P2PMessage::playerId, Proto<5>{}));
  }
};

struct P2PConnectedToPeerMessage {
  std::int32_t connectedToIdentity = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(
        Field("connectedToIdentity", &P2PConnectedToPeerMessage::connectedToIdentity, Proto<1>{}));
  }
};

struct P2PConnectedToUdpMessage {
  std::int32_t senderIdentity = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("senderIdentity", &P2PConnectedToUdpMessage::senderIdentity, Proto<1>{}));
  }
};

}  // namespace nimbrel::netplay::gameserver

template <>
struct nimbrel::describe::EnumNames<nimbrel::netplay::gameserver::PartyRequest::PartyRequestType> {
  using E = nimbrel::netplay::gameserver::PartyRequest::PartyRequestType;
  static constexpr std::pair<std::string_view, E> Names[] = {{"CREATE", E::CREATE}, {"JOIN", E::JOIN}};
};
