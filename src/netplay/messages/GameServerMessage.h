#pragma once
#include <cstdint>
#include <optional>

#include "core/proto/Proto.h"
#include "netplay/messages/ConnectionMessages.h"
#include "netplay/messages/EntityStateMessages.h"
#include "netplay/messages/LobbyMessages.h"
#include "netplay/messages/MessageType.h"

namespace nimbrel::netplay::gameserver {

using core::Proto;
using describe::Field;

// Everything that passes between a client and a game server: a type, at most one body for it, and the
// fields of the reliable-UDP layer. The four byte strings of a match are packed by the simulation; nothing
// here looks into them. GameServer.proto is the same for peers in other languages.
//
// The client's inputs go out with the type INVALID, so that a datagram a frame saves its first field;
// they are known by their controlData. Who is out of the match has none, and only says what it has heard of.
struct GameServerMessage {
  MessageType type = MessageType::INVALID;
  std::int32_t sequenceNumber = 0;
  float timestamp = 0;
  std::optional<ErrorMessage> errorMessage{};
  std::optional<ConnectionRequest> connectionRequest{};
  std::optional<LobbyState> lobbyState{};
  std::optional<GameStateUpdate> gameStateUpdate{};
  std::optional<DisconnectionMessage> disconnectedMessage{};
  std::optional<PartyAssemblyMessage> partyAssemblyMessage{};
  std::optional<GameResultMessage> gameResultMessage{};
  std::optional<Ping> ping{};
  std::optional<AckMessage> ackMessage{};
  std::optional<P2PMessage> p2pMessage{};
  std::optional<P2PConnectMessage> p2pConnectMessage{};
  std::optional<P2PConnectedToPeerMessage> p2pconnectedToPeer{};
  std::optional<gameserver::P2PConnectedToUdpMessage> P2PConnectedToUdpMessage{};
  std::optional<ServerState> serverState{};
  std::optional<core::Bytes> controlData{};      // the client's inputs for one frame
  std::optional<core::Bytes> stateData{};        // entity states of one frame
  std::optional<core::Bytes> confirmedStates{};  // frames the client has confirmed, per entity
  std::optional<core::Bytes> eventData{};        // match events
  std::int32_t salt = 0;
  std::optional<MapVoteMessage> mapVoteMessage{};
  std::optional<SetSpawnPositionsMessage> setSpawnPositionsMessage{};
  std::optional<UpdatePlayerCount> updatePlayerCount{};
  std::int32_t segmentationId = 0;
  std::int32_t segmentationIndex = 0;
  std::int32_t segmentationTotalCount = 0;
  std::optional<core::Bytes> segmentationBytes{};
  std::optional<ExitResponse> exitResponse{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(
        Field("type", &GameServerMessage::type, Proto<1>{}),
        Field("sequenceNumber", &GameServerMessage::sequenceNumber, Proto<2>{}),
        Field("timestamp", &GameServerMessage::timestamp, Proto<3>{}),
        Field("errorMessage", &GameServerMessage::errorMessage, Proto<4>{}),
        Field("connectionRequest", &GameServerMessage::connectionRequest, Proto<5>{}),
        Field("lobbyState", &GameServerMessage::lobbyState, Proto<6>{}),
        Field("gameStateUpdate", &GameServerMessage::gameStateUpdate, Proto<7>{}),
        Field("disconnectedMessage", &GameServerMessage::disconnectedMessage, Proto<8>{}),
        Field("partyAssemblyMessage", &GameServerMessage::partyAssemblyMessage, Proto<9>{}),
        Field("gameResultMessage", &GameServerMessage::gameResultMessage, Proto<10>{}),
        Field("ping", &GameServerMessage::ping, Proto<11>{}),
        Field("ackMessage", &GameServerMessage::ackMessage, Proto<12>{}),
        Field("p2pMessage", &GameServerMessage::p2pMessage, Proto<13>{}),
        Field("p2pConnectMessage", &GameServerMessage::p2pConnectMessage, Proto<14>{}),
        Field("p2pconnectedToPeer", &GameServerMessage::p2pconnectedToPeer, Proto<15>{}),
        Field("P2PConnectedToUdpMessage", &GameServerMessage::P2PConnectedToUdpMessage, Proto<16>{}),
        Field("serverState", &GameServerMessage::serverState, Proto<18>{}),
        Field("controlData", &GameServerMessage::controlData, Proto<19>{}),
        Field("stateData", &GameServerMessage::stateData, Proto<20>{}),
        Field("confirmedStates", &GameServerMessage::confirmedStates, Proto<21>{}),
        Field("eventData", &GameServerMessage::eventData, Proto<22>{}),
        Field("salt", &GameServerMessage::salt, Proto<23>{}),
        Field("mapVoteMessage", &GameServerMessage::mapVoteMessage, Proto<24>{}),
        Field("setSpawnPositionsMessage", &GameServerMessage::setSpawnPositionsMessage, Proto<25>{}),
        Field("updatePlayerCount", &GameServerMessage::updatePlayerCount, Proto<26>{}),
        Field("segmentationId", &GameServerMessage::segmentationId, Proto<27>{}),
        Field("segmentationIndex", &GameServerMessage::segmentationIndex, Proto<28>{}),
        Field("segmentationTotalCount", &GameServerMessage::segmentationTotalCount, Proto<29>{}),
        Field("segmentationBytes", &GameServerMessage::segmentationBytes, Proto<30>{}),
        Field("exitResponse", &GameServerMessage::exitResponse, Proto<31>{}));
  }
};

enum class Sender { Client, Server };

// Whether the message holds what the receivers of its type read. Test it once where messages come in: a
// message without its body is dropped there, so that no handler meets one.
bool HasBody(const GameServerMessage& message, Sender sender);

}  // namespace nimbrel::netplay::gameserver
