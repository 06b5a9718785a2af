/*
 * Describes the party protocol as plain structs, each with a Fields() list that binds its members
 * to names and protobuf field numbers. PartyServerMessage is the envelope: its type tells the
 * receiver which of the optional bodies to read, and PartySerializer turns one envelope into bytes
 * and back. PlayerLobbyState appears in the whole party's state, in the notice of a new player and
 * in the update of a member, so a change to it reaches all three. The EnumNames tables follow
 * outside the namespace, where specializations of a template from nimbrel::describe may be
 * declared.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/proto/Proto.h"

// The messages between a client and a party server, each framed by its length (core::TcpStream does that).
namespace nimbrel::netplay::partyserver {

using core::Proto;
using describe::Field;

// Separate from gameserver::MessageType although several names coincide: 3 is PARTY_STATE here and
// LOBBY_STATE there, so a number has meaning only together with the protocol it came by.
enum class MessageType : std::int32_t {
  INVALID = 0,
  CONNECT = 1,
  HEARTBEAT = 2,
  PARTY_STATE = 3,
  CHAT = 4,
  // The value 5 is not used. Closing the gap would renumber everything after it and break the
  // understanding with peers.
  UPDATE_STATE = 6,
  GAME_SERVER_ADDRESS = 7,
  PLAYER_JOINED = 8,
  PLAYER_LEFT = 9,
  SET_PREGAME_STATE = 10,
  UPDATE_PLAYER_LOBBY_STATE = 11,
};

// What a member does, as the others in the party see it.
enum class PlayerState : std::int32_t {
  // The states count from 1, so 0 names none of them and members of this type need an explicit
  // default.
  ONLINE = 1,
  IN_GAME = 2,  // or on the way into one
  POST_GAME = 3,
  WATCHING_VIDEO = 4,
  IN_STORE = 5,
  CHATTING = 6,
};

// A limit for the code that manages parties; PartyState::players is a plain vector and doesn't
// enforce it.
inline constexpr int MaxPartySize = 3;

// A member of a party.
struct PlayerLobbyState {
  std::string playerId{};
  std::string username{};
  // The position gives each id its meaning: outfit[0] is the animal, outfit[3] the shoes,
  // outfit[4] the body. The vector can be shorter than five, so check its size before indexing.
  std::vector<std::int32_t> outfit{};  // product ids: animal, head, glasses, shoes, body
  std::int32_t level = 0;
  PlayerState state = PlayerState::ONLINE;
  std::int32_t icon = 0;
  bool readyToPlay = false;            // has pressed play
  // The leader is the first entry of PartyState::players, so the comparison is with players[0] and
  // needs a list that isn't empty.
  std::int32_t engineVersion = 0;      // a party plays only when all have the leader's
  std::int32_t progressionRating = 0;  // crowns of all animals
  std::int32_t avatarLevel = 0;        // of the animal that is worn
  std::int32_t avatarProgression = 0;  // its crowns
  core::UnknownFields Unknown{};

  // Compares every member, Unknown included, so two states that differ only there are unequal. A
  // member added to the struct joins the comparison by itself, provided that its type has an
  // equality operator.
  bool operator==(const PlayerLobbyState&) const = default;

  // The numbers must agree with PartyServer.proto. Reordering the lines is harmless on the wire,
  // but a changed or reused number can make a peer read one value as another.
  static constexpr auto Fields() {
    return describe::List(Field("playerId", &PlayerLobbyState::playerId, Proto<1>{}),
                          Field("username", &PlayerLobbyState::username, Proto<2>{}),
                          Field("outfit", &PlayerLobbyState::outfit, Proto<3>{}),
                          Field("level", &PlayerLobbyState::level, Proto<4>{}),
                          Field("state", &PlayerLobbyState::state, Proto<5>{}),
                          Field("icon", &PlayerLobbyState::icon, Proto<6>{}),
                          Field("readyToPlay", &PlayerLobbyState::readyToPlay, Proto<7>{}),
                          Field("engineVersion", &PlayerLobbyState::engineVersion, Proto<8>{}),
                          Field("progressionRating", &PlayerLobbyState::progressionRating, Proto<9>{}),
                          Field("avatarLevel", &PlayerLobbyState::avatarLevel, Proto<10>{}),
                          Field("avatarProgression", &PlayerLobbyState::avatarProgression, Proto<11>{}));
  }
};

// From a client: who wants into which party. From the server: why it can't.
struct ConnectionRequest {
  enum class PartyRequestType : std::int32_t { CREATE = 1, JOIN = 2 };
  enum class ConnectionErrorCode : std::int32_t { PARTY_NOT_FOUND = 1, PARTY_FULL = 2 };

  // Optional, so that an id that wasn't given differs from an empty one; the plain strings below
  // can't express that.
  std::optional<std::string> playerId{};
  PartyRequestType requestType = PartyRequestType::CREATE;
  std::string partyId{};
  // There is no constant for the absence of an error, so a client's request holds PARTY_NOT_FOUND
  // as well. The value means something only in an answer from the server.
  ConnectionErrorCode errorCode = ConnectionErrorCode::PARTY_NOT_FOUND;
  std::string authToken{};  // of whoever asks; never logged
  core::UnknownFields Unknown{};

  // Only requestType is marked Written::Always, so that the wish is stated on the wire even when
  // it is CREATE, the default of the struct.
  static constexpr auto Fields() {
    return describe::List(
        Field("playerId", &ConnectionRequest::playerId, Proto<1>{}),
        Field("requestType", &ConnectionRequest::requestType, Proto<2, core::Written::Always>{}),
        Field("partyId", &ConnectionRequest::partyId, Proto<3>{}),
        Field("errorCode", &ConnectionRequest::errorCode, Proto<4>{}),
        Field("authToken", &ConnectionRequest::authToken, Proto<5>{}));
  }
};

// The whole party. The first player leads.
struct PartyState {
  // The order carries meaning, since the first entry is the leader: sorting the list or inserting
  // at the front would change who leads.
  std::vector<PlayerLobbyState> players{};
  std::string partyId{};
  std::int32_t gameMode = 0;
  std::int32_t mapId = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("players", &PartyState::players, Proto<1>{}),
                          Field("partyId", &PartyState::partyId, Proto<2>{}),
                          Field("gameMode", &PartyState::gameMode, Proto<3>{}),
                          Field("mapId", &PartyState::mapId, Proto<4>{}));
  }
};

// Neither Serialize nor Deserialize calls ToOneLine, so messageText can hold line breaks until a
// caller flattens it.
struct ChatMessage {
  std::string playerId{};
  std::string messageText{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("playerId", &ChatMessage::playerId, Proto<1>{}),
                          Field("messageText", &ChatMessage::messageText, Proto<2>{}));
  }
};

// Carries a member's state alone; a change of outfit or level needs UpdatePlayerLobbyState, which
// holds the full record.
struct PlayerStateUpdate {
  std::string playerId{};
  PlayerState playerState = PlayerState::ONLINE;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("playerId", &PlayerStateUpdate::playerId, Proto<1>{}),
                          Field("playerState", &PlayerStateUpdate::playerState, Proto<2>{}));
  }
};

// Where the leader has a place for the party.
struct GameServerAddress {
  std::string address{};
  // Protobuf has no 16-bit integer, so the port travels as an int32. Check the range before
  // narrowing it to uint16_t: 65616 would turn into 65616 - 65536 = 80.
  std::int32_t port = 0;
  std::string partyId{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("address", &GameServerAddress::address, Proto<1>{}),
                          Field("port", &GameServerAddress::port, Proto<2>{}),
                          Field("partyId", &GameServerAddress::partyId, Proto<3>{}));
  }
};

// Text without a speaker: unlike ChatMessage, it has no playerId.
struct ServerMessage {
  std::string messageText{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("messageText", &ServerMessage::messageText, Proto<1>{}));
  }
};

struct PlayerJoinedMessage {
  // A nested message can be absent on the wire, so test the optional before reading the player
  // from it.
  std::optional<PlayerLobbyState> state{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("state", &PlayerJoinedMessage::state, Proto<1>{}));
  }
};

struct PlayerLeftMessage {
  std::string playerId{};
  // A default-built notice tells of a player who wasn't kicked, so a kick has to be set expressly.
  bool wasKicked = false;
  std::string newHostId{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("playerId", &PlayerLeftMessage::playerId, Proto<1>{}),
                          Field("wasKicked", &PlayerLeftMessage::wasKicked, Proto<2>{}),
                          Field("newHostId", &PlayerLeftMessage::newHostId, Proto<3>{}));
  }
};

// How far the leader's search for a match is.
struct SetPregameStateMessage {
  enum class PregameState : std::int32_t { FIND_SERVER = 1, FIND_GAME = 2, CANCEL = 3 };

  // A default-built message says FIND_SERVER. Whoever ends the search must set CANCEL, or the
  // others read it as a search under way.
  PregameState pregameState = PregameState::FIND_SERVER;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("pregameState", &SetPregameStateMessage::pregameState, Proto<1>{}));
  }
};

// Holds the full record, not a difference. A plain member left at its default can't be told from
// one that is meant to have that value, so fill in all of them before sending.
struct UpdatePlayerLobbyState {
  std::optional<PlayerLobbyState> lobbyState{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("lobbyState", &UpdatePlayerLobbyState::lobbyState, Proto<1>{}));
  }
};

// Everything that passes between a client and a party server: a type and at most one body for it.
// PartyServer.proto is the same for peers in other languages.
struct PartyServerMessage {
  // Type and body are set separately and nothing in the struct makes them agree: a message can say
  // CHAT while chatMessage is empty. Test the body that belongs to the type before dereferencing
  // it.
  MessageType type = MessageType::INVALID;
  // std::optional keeps its value in place, so an envelope has room for every body at once even
  // when it carries one. Pass it by reference, as Serialize does.
  std::optional<ConnectionRequest> connectionRequest{};
  std::optional<PartyState> partyState{};
  std::optional<ChatMessage> chatMessage{};
  std::optional<PlayerStateUpdate> playerStateUpdate{};
  std::optional<GameServerAddress> gameServerAddress{};
  std::optional<ServerMessage> serverMessage{};
  std::optional<PlayerJoinedMessage> playerJoinedMessage{};
  std::optional<PlayerLeftMessage> playerLeftMessage{};
  std::optional<SetPregameStateMessage> setPregameStateMessage{};
  std::optional<UpdatePlayerLobbyState> updatePlayerLobbyState{};
  core::UnknownFields Unknown{};

  // The type is marked Written::Always here, whereas GameServerMessage leaves its own unmarked so
  // that INVALID costs no bytes.
  static constexpr auto Fields() {
    return describe::List(
        Field("type", &PartyServerMessage::type, Proto<1, core::Written::Always>{}),
        Field("connectionRequest", &PartyServerMessage::connectionRequest, Proto<2>{}),
        Field("partyState", &PartyServerMessage::partyState, Proto<3>{}),
        Field("chatMessage", &PartyServerMessage::chatMessage, Proto<4>{}),
        Field("playerStateUpdate", &PartyServerMessage::playerStateUpdate, Proto<5>{}),
        Field("gameServerAddress", &PartyServerMessage::gameServerAddress, Proto<6>{}),
        Field("serverMessage", &PartyServerMessage::serverMessage, Proto<7>{}),
        Field("playerJoinedMessage", &PartyServerMessage::playerJoinedMessage, Proto<8>{}),
        Field("playerLeftMessage", &PartyServerMessage::playerLeftMessage, Proto<9>{}),
        Field("setPregameStateMessage", &PartyServerMessage::setPregameStateMessage, Proto<10>{}),
        Field("updatePlayerLobbyState", &PartyServerMessage::updatePlayerLobbyState, Proto<11>{}));
  }
};

// What is said fills one line: each line break and other control character becomes a space. One message could
// push everything else out of sight.
std::string ToOneLine(std::string_view text);

struct PartySerializer {
  // One message without its frame. When something is wrong with it, both raise core::ProtoError.
  static core::Bytes Serialize(const PartyServerMessage& message);
  // Needs the bytes of exactly one message. Protobuf doesn't mark where a message ends, so the
  // length has to be taken from the frame beforehand.
  static PartyServerMessage Deserialize(core::ByteView bytes);
};

}  // namespace nimbrel::netplay::partyserver

// One row for each constant, kept by hand; there is none for 5, which the enum skips.
template <>
struct nimbrel::describe::EnumNames<nimbrel::netplay::partyserver::MessageType> {
  using E = nimbrel::netplay::partyserver::MessageType;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"INVALID", E::INVALID},
      {"CONNECT", E::CONNECT},
      {"HEARTBEAT", E::HEARTBEAT},
      {"PARTY_STATE", E::PARTY_STATE},
      {"CHAT", E::CHAT},
      {"UPDATE_STATE", E::UPDATE_STATE},
      {"GAME_SERVER_ADDRESS", E::GAME_SERVER_ADDRESS},
      {"PLAYER_JOINED", E::PLAYER_JOINED},
      {"PLAYER_LEFT", E::PLAYER_LEFT},
      {"SET_PREGAME_STATE", E::SET_PREGAME_STATE},
      {"UPDATE_PLAYER_LOBBY_STATE", E::UPDATE_PLAYER_LOBBY_STATE}};
};

// A state added to PlayerState needs a row here as well.
template <>
struct nimbrel::describe::EnumNames<nimbrel::netplay::partyserver::PlayerState> {
  using E = nimbrel::netplay::partyserver::PlayerState;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"ONLINE", E::ONLINE},       {"IN_GAME", E::IN_GAME},
      {"POST_GAME", E::POST_GAME}, {"WATCHING_VIDEO", E::WATCHING_VIDEO},
      {"IN_STORE", E::IN_STORE},   {"CHATTING", E::CHATTING}};
};

template <>
struct nimbrel::describe::EnumNames<nimbrel::netplay::partyserver::ConnectionRequest::PartyRequestType> {
  using E = nimbrel::netplay::partyserver::ConnectionRequest::PartyRequestType;
  static constexpr std::pair<std::string_view, E> Names[] = {{"CREATE", E::CREATE}, {"JOIN", E::JOIN}};
};

// The table is chosen by the enum's type and not by the number: 1 is PARTY_NOT_FOUND here and
// CREATE in the table above.
template <>
struct nimbrel::describe::EnumNames<nimbrel::netplay::partyserver::ConnectionRequest::ConnectionErrorCode> {
  using E = nimbrel::netplay::partyserver::ConnectionRequest::ConnectionErrorCode;
  static constexpr std::pair<std::string_view, E> Names[] = {{"PARTY_NOT_FOUND", E::PARTY_NOT_FOUND},
                                                             {"PARTY_FULL", E::PARTY_FULL}};
};

// PregameState is nested in its message, so the specialization names it with its full path.
template <>
struct nimbrel::describe::EnumNames<nimbrel::netplay::partyserver::SetPregameStateMessage::PregameState> {
  using E = nimbrel::netplay::partyserver::SetPregameStateMessage::PregameState;
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"FIND_SERVER", E::FIND_SERVER}, {"FIND_GAME", E::FIND_GAME}, {"CANCEL", E::CANCEL}};
};
