/*
 * Describes the lobby, voting and spawn messages as plain structs, each with a constexpr Fields()
 * list that binds members to a name and a protobuf field number. LobbyState holds a list of
 * PlayerLobbyState, while the other messages stand alone and are filled by their sender member by
 * member. The enums count from 1, so members of those types start at a named constant rather than
 * at zero. The EnumNames tables at the end sit outside the namespace, because a specialization
 * must be declared in a namespace that encloses its template.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/proto/Proto.h"

// The messages that carry a match from matchmaking to its start, and the notice of its end. Each travels
// inside a GameServerMessage.
//
// Two units meet here: spawn positions are fixed-point numbers, the storm's first circle and the votes are
// whole tiles.
namespace nimbrel::netplay::gameserver {

using core::Proto;
using describe::Field;

// A player of the match. Accessories and avatar are item ids.
struct PlayerLobbyState {
  std::int32_t identity = 0;  // the player's number within the match
  std::string playerId{};
  std::string username{};
  std::int32_t team = 0;
  std::int32_t accessoryHead = 0;
  std::int32_t accessoryBody = 0;
  std::int32_t avatar = 0;
  std::int32_t accessoryGlasses = 0;
  std::int32_t accessoryShoes = 0;
  // 163840 here is 163840 / 65536 = 2.5 tiles. The int32 reaches just short of 32768 tiles either
  // way, and spawnPositionY uses the same scale.
  std::int32_t spawnPositionX = 0;  // fixed point, 65536 is one tile
  std::int32_t spawnPositionY = 0;
  std::int32_t level = 0;
  std::int32_t progressionRating = 0;
  std::int32_t avatarLevel = 0;
  std::int32_t avatarProgression = 0;
  // Left out of Fields(), as it has no field number of its own.
  core::UnknownFields Unknown{};

  // The number in Proto<>, not the place in the list or the struct, identifies a field on the
  // protobuf wire. A new field takes an unused number; changing or reusing one can make a peer
  // read one value as another.
  static constexpr auto Fields() {
    return describe::List(Field("identity", &PlayerLobbyState::identity, Proto<1>{}),
                          Field("playerId", &PlayerLobbyState::playerId, Proto<2>{}),
                          Field("username", &PlayerLobbyState::username, Proto<3>{}),
                          Field("team", &PlayerLobbyState::team, Proto<4>{}),
                          Field("accessoryHead", &PlayerLobbyState::accessoryHead, Proto<5>{}),
                          Field("accessoryBody", &PlayerLobbyState::accessoryBody, Proto<6>{}),
                          Field("avatar", &PlayerLobbyState::avatar, Proto<7>{}),
                          Field("accessoryGlasses", &PlayerLobbyState::accessoryGlasses, Proto<8>{}),
                          Field("accessoryShoes", &PlayerLobbyState::accessoryShoes, Proto<9>{}),
                          Field("spawnPositionX", &PlayerLobbyState::spawnPositionX, Proto<10>{}),
                          Field("spawnPositionY", &PlayerLobbyState::spawnPositionY, Proto<11>{}),
                          Field("level", &PlayerLobbyState::level, Proto<12>{}),
                          Field("progressionRating", &PlayerLobbyState::progressionRating, Proto<13>{}),
                          Field("avatarLevel", &PlayerLobbyState::avatarLevel, Proto<14>{}),
                          Field("avatarProgression", &PlayerLobbyState::avatarProgression, Proto<15>{}));
  }
};

// The players of a match together with the storm's first circle. The alias lets callers write
// LobbyState::PlayerLobbyState for the struct above.
struct LobbyState {
  using PlayerLobbyState = gameserver::PlayerLobbyState;

  // A repeated field in protobuf: an empty list takes no bytes, so a reader can't tell it from a
  // list that wasn't sent.
  std::vector<PlayerLobbyState> players{};
  std::int32_t gameId = 0;
  // The circle is in whole tiles, unlike the spawn positions in players: a length of 40 here
  // equals 40 * 65536 = 2621440 there. Convert before comparing the two.
  std::int32_t firstEyeCenterX = 0;
  std::int32_t firstEyeCenterY = 0;
  std::int32_t firstEyeRadius = 0;
  std::int64_t lobbyTime = 0;
  bool isOnboardingGame = false;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("players", &LobbyState::players, Proto<1>{}),
                          Field("gameId", &LobbyState::gameId, Proto<2>{}),
                          Field("firstEyeCenterX", &LobbyState::firstEyeCenterX, Proto<3>{}),
                          Field("firstEyeCenterY", &LobbyState::firstEyeCenterY, Proto<4>{}),
                          Field("firstEyeRadius", &LobbyState::firstEyeRadius, Proto<5>{}),
                          Field("lobbyTime", &LobbyState::lobbyTime, Proto<6>{}),
                          Field("isOnboardingGame", &LobbyState::isOnboardingGame, Proto<7>{}));
  }
};

// The server enters a phase of the match.
struct GameStateUpdate {
  // No phase has the value 0, so a GameState made with {} would match none of the constants; the
  // member below therefore names its default.
  enum class GameState : std::int32_t { MATCHMAKING = 1, VOTING = 2, RESOLVE_VOTING = 3, START = 4 };

  // A default-built update announces MATCHMAKING, so a sender has to set the state for any other
  // phase.
  GameState state = GameState::MATCHMAKING;
  // Needs the 64 bits: an int32 count of milliseconds overflows after about 24.8 days.
  std::int64_t time = 0;  // START: the server's time in ms at which the match begins
  std::int32_t mapId = 0;
  // Generators started from different seeds draw different numbers, so the value has to be passed
  // on whole, without narrowing it to 32 bits.
  std::int64_t sessionSeed = 0;  // START: seed of the match's random generators
  std::int32_t gameMode = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("state", &GameStateUpdate::state, Proto<1>{}),
                          Field("time", &GameStateUpdate::time, Proto<2>{}),
                          Field("mapId", &GameStateUpdate::mapId, Proto<3>{}),
                          Field("sessionSeed", &GameStateUpdate::sessionSeed, Proto<4>{}),
                          Field("gameMode", &GameStateUpdate::gameMode, Proto<5>{}));
  }
};

// A player's vote for a landing spot.
struct MapVoteMessage {
  std::int32_t senderIdentity = 0;
  // Whole tiles, for y as well. Tile 12 here corresponds to 12 * 65536 = 786432 in the scale of
  // spawnPositionX.
  std::int32_t x = 0;
  std::int32_t y = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("senderIdentity", &MapVoteMessage::senderIdentity, Proto<1>{}),
                          Field("x", &MapVoteMessage::x, Proto<2>{}),
                          Field("y", &MapVoteMessage::y, Proto<3>{}));
  }
};

// Three lists side by side instead of a list of records: entry i of each belongs to the same
// player. With playerId {4, 7}, spawnGroupId {2, 2} and spawnPointIndex {0, 1}, player 7 gets
// point 1 of group 2. The struct doesn't tie the lengths together, so a reader has to compare them
// before it uses one index for all three.
struct SetSpawnPositionsMessage {
  // Numbers, whereas PlayerLobbyState::playerId is a string; the two can't be compared directly.
  std::vector<std::int32_t> playerId{};
  std::vector<std::int32_t> spawnGroupId{};
  std::vector<std::int32_t> spawnPointIndex{};
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("playerId", &SetSpawnPositionsMessage::playerId, Proto<1>{}),
                          Field("spawnGroupId", &SetSpawnPositionsMessage::spawnGroupId, Proto<2>{}),
                          Field("spawnPointIndex", &SetSpawnPositionsMessage::spawnPointIndex, Proto<3>{}));
  }
};

// How many players the match has gathered so far.
struct UpdatePlayerCount {
  // A total and not a difference, so applying the same message twice changes nothing.
  std::int32_t playerCount = 0;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("playerCount", &UpdatePlayerCount::playerCount, Proto<1>{}));
  }
};

// Whether every member of the party reached the server.
struct PartyAssemblyMessage {
  enum class PartyAssemblyState : std::int32_t { COMPLETED = 1, TIMED_OUT = 2 };

  // A default-built message reports success; a sender must set TIMED_OUT expressly.
  PartyAssemblyState state = PartyAssemblyState::COMPLETED;
  core::UnknownFields Unknown{};

  static constexpr auto Fields() {
    return describe::List(Field("state", &PartyAssemblyMessage::state, Proto<1>{}));
  }
};

// The notice has no content: its field list is empty, so its arrival is all that a receiver learns
// from it.
struct GameResultMessage {
  core::UnknownFields Unknown{};

  static constexpr auto Fields() { return describe::List(); }
};

}  // namespace nimbrel::netplay::gameserver

// The table is written by hand and nothing derives it from the enum, so a constant added to
// GameState needs a row here too.
template <>
struct nimbrel::describe::EnumNames<nimbrel::netplay::gameserver::GameStateUpdate::GameState> {
  using E = nimbrel::netplay::gameserver::GameStateUpdate::GameState;
  static constexpr std::pair<std::string_view, E> Names[] = {{"MATCHMAKING", E::MATCHMAKING},
                                                             {"VOTING", E::VOTING},
                                                             {"RESOLVE_VOTING", E::RESOLVE_VOTING},
                                                             {"START", E::START}};
};

// Has to be kept in step with PartyAssemblyState in the same way.
template <>
struct nimbrel::describe::EnumNames<nimbrel::netplay::gameserver::PartyAssemblyMessage::PartyAssemblyState> {
  using E = nimbrel::netplay::gameserver::PartyAssemblyMessage::PartyAssemblyState;
  static constexpr std::pair<std::string_view, E> Names[] = {{"COMPLETED", E::COMPLETED},
                                                             {"TIMED_OUT", E::TIMED_OUT}};
};
