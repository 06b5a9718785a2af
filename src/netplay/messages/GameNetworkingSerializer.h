#pragma once
#include <cstddef>
#include <optional>
#include <type_traits>
#include <utility>
#include <variant>

#include "netplay/messages/GameServerMessage.h"

namespace nimbrel::netplay::gameserver {

// Every type of the protocol, in the order of their names. A type's place is its key.
using KnownType =
    std::variant<AckMessage, ConnectionRequest, PartyRequest, PartyRequest::PartyRequestType,
                 DisconnectionMessage, ErrorMessage, ExitResponse, GameResultMessage, GameServerMessage,
                 GameStateUpdate, GameStateUpdate::GameState, LobbyState, PlayerLobbyState, MapVoteMessage,
                 MessageType, P2PConnectedToPeerMessage, P2PConnectedToUdpMessage, P2PConnectMessage,
                 P2PMessage, PartyAssemblyMessage, PartyAssemblyMessage::PartyAssemblyState, Ping,
                 ServerState, SetSpawnPositionsMessage, TransformState, UpdatePlayerCount>;

// Writes and reads the messages of this namespace. It keeps no state: any thread may use it at any time.
// When something is wrong with a message, both directions raise core::ProtoError and deliver nothing.
struct GameNetworkingSerializer {
  // A whole datagram. The second form replaces what `out` holds and spares the allocation.
  static core::Bytes Serialize(const GameServerMessage& message);
  static void Serialize(const GameServerMessage& message, core::Bytes& out);
  static GameServerMessage Deserialize(core::ByteView bytes);

  // A single part of a message; an enumeration alone travels as field 1.
  static core::Bytes Serialize(const KnownType& object);
  static std::optional<KnownType> Deserialize(int key, core::ByteView bytes);

  // -1 for a type that is none of the protocol's.
  template <class T>
  static constexpr int GetKeyImpl() {
    return [&]<std::size_t... Key>(std::index_sequence<Key...>) {
      int key = -1;
      ((std::is_same_v<T, std::variant_alternative_t<Key, KnownType>> ? void(key = Key) : void()), ...);
      return key;
    }
    (std::make_index_sequence<std::variant_size_v<KnownType>>());
  }
};

}  // namespace nimbrel::netplay::gameserver
