/*
 * Numbers the kinds of game server message and pairs each number with its name; GameServerMessage
 * carries the number as its first field, and HasBody chooses by it which body must be there.
 */
#pragma once
#include <cstdint>

#include "describe/Enums.h"

namespace nimbrel::netplay::gameserver {

// What a GameServerMessage is.
enum class MessageType : std::int32_t {
  // Also the value of a default-built message. It is in regular use for the client's frames, so a
  // receiver must not drop a message for this type alone.
  INVALID = 0,
  CONNECT = 1,
  HEARTBEAT = 2,
  LOBBY_STATE = 3,
  GAME_STATE_CHANGE = 4,
  GAME_RESULT = 5,
  DISCONNECTED = 6,
  SERVER_CLOSES_CONNECTION = 7,
  PARTY_ASSEMBLY_STATE = 8,
  PING_SERVER = 9,
  PING_CLIENT = 10,
  ACK = 11,
  P2P_CLIENT_INFO = 12,
  P2P_CONNECT = 13,
  P2P_CONNECTED_TO_PEER = 14,
  P2P_CONNECTED_TO_SERVER = 15,
  // The client's inputs don't travel under this type but under INVALID with controlData.
  PLAYER_INPUT = 16,
  SERVER_STATE = 17,
  MAP_VOTING = 18,
  SET_SPAWN_POSITIONS = 19,
  RELIABLE_SERVER_STATE = 20,
  UPDATE_PLAYER_COUNT = 21,
  // The numbers are part of the wire format: a new kind takes the next free one, 23, and the
  // existing ones stay as they are.
  EXIT = 22
};

}  // namespace nimbrel::netplay::gameserver

// Kept by hand beside the enum: its 23 rows cover the values 0 to 22, and a new constant needs its
// own.
template <>
struct nimbrel::describe::EnumNames<nimbrel::netplay::gameserver::MessageType> {
  using E = nimbrel::netplay::gameserver::MessageType;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"INVALID", E::INVALID},
      {"CONNECT", E::CONNECT},
      {"HEARTBEAT", E::HEARTBEAT},
      {"LOBBY_STATE", E::LOBBY_STATE},
      {"GAME_STATE_CHANGE", E::GAME_STATE_CHANGE},
      {"GAME_RESULT", E::GAME_RESULT},
      {"DISCONNECTED", E::DISCONNECTED},
      {"SERVER_CLOSES_CONNECTION", E::SERVER_CLOSES_CONNECTION},
      {"PARTY_ASSEMBLY_STATE", E::PARTY_ASSEMBLY_STATE},
      {"PING_SERVER", E::PING_SERVER},
      {"PING_CLIENT", E::PING_CLIENT},
      {"ACK", E::ACK},
      {"P2P_CLIENT_INFO", E::P2P_CLIENT_INFO},
      {"P2P_CONNECT", E::P2P_CONNECT},
      {"P2P_CONNECTED_TO_PEER", E::P2P_CONNECTED_TO_PEER},
      {"P2P_CONNECTED_TO_SERVER", E::P2P_CONNECTED_TO_SERVER},
      {"PLAYER_INPUT", E::PLAYER_INPUT},
      {"SERVER_STATE", E::SERVER_STATE},
      {"MAP_VOTING", E::MAP_VOTING},
      {"SET_SPAWN_POSITIONS", E::SET_SPAWN_POSITIONS},
      {"RELIABLE_SERVER_STATE", E::RELIABLE_SERVER_STATE},
      {"UPDATE_PLAYER_COUNT", E::UPDATE_PLAYER_COUNT},
      {"EXIT", E::EXIT}};
};
