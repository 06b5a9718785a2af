/*
 * Turns lobby entries into player infos and back, and fills a session with the players of a lobby.
 * CreatePlayers sorts the entries and checks all teams before it creates anybody, then sends each
 * entry through ToPlayerInfo and picks out the local player. That this one is missing shows only
 * after the others have been created, so a null result doesn't mean an untouched session.
 */
#include "netplay/match/MatchPlayers.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::netplay {

using namespace vexmoorcore;
using gameserver::LobbyState;
using gameserver::PlayerLobbyState;

VornPlayerInfo ToPlayerInfo(const PlayerLobbyState& player) {
  VornPlayerInfo info;
  info.Name = player.username;
  info.Avatar = player.avatar;
  info.AccessoryHead = player.accessoryHead;
  info.AccessoryBody = player.accessoryBody;
  info.AccessoryGlasses = player.accessoryGlasses;
  info.AccessoryShoes = player.accessoryShoes;
  info.Team = player.team;
  info.SpawnPosition = Vector2D(Fixed{player.spawnPositionX}, Fixed{player.spawnPositionY});
  info.IsHuman = true;
  info.ProgressionPathRatingAtStart = player.progressionRating;
  info.Level = player.avatarLevel;
  return info;
}

// ToPlayerInfo doesn't copy the identity and the player id into the info, so the caller has to
// supply both here.
PlayerLobbyState ToLobbyState(const VornPlayerInfo& info, int identity, const std::string& playerId) {
  return {.identity = identity,
          .playerId = playerId,
          .username = info.Name,
          .team = info.Team,
          .accessoryHead = info.AccessoryHead,
          .accessoryBody = info.AccessoryBody,
          .avatar = info.Avatar,
          .accessoryGlasses = info.AccessoryGlasses,
          .accessoryShoes = info.AccessoryShoes,
          .spawnPositionX = static_cast<std::int32_t>(info.SpawnPosition.X),
          .spawnPositionY = static_cast<std::int32_t>(info.SpawnPosition.Y),
          .progressionRating = info.ProgressionPathRatingAtStart,
          .avatarLevel = info.Level};
}

VornPlayer* CreatePlayers(VornSession& session, const LobbyState& lobby, const std::string& localPlayerId,
                          bool inParty) {
  std::vector<PlayerLobbyState> players = lobby.players;
  // Creation follows this order, so it mustn't depend on how the lobby happens to list its
  // players.
  std::stable_sort(players.begin(), players.end(), [](const PlayerLobbyState& a, const PlayerLobbyState& b) {
    return a.identity < b.identity;
  });
  const int teams = session.GetGameModeConfig().NumberOfTeams;
  // A loop of its own, so that a bad team is found while the session is still unchanged. With two
  // teams, 0 and 1 pass.
  for (const PlayerLobbyState& player : players) {
    if (player.team >= 0 && player.team < teams) continue;
    core::Loggers::System.Error("The lobby has a player in team {0} of {1}", player.team, teams);
    return nullptr;
  }
  VornPlayer* local = nullptr;
  for (const PlayerLobbyState& player : players) {
    // Should the id occur twice, only the first entry becomes the local player.
    const bool isLocal = !local && player.playerId == localPlayerId;
    VornPlayerInfo info = ToPlayerInfo(player);
    info.PartyHash = isLocal && inParty;
    VornPlayer& created = session.CreatePlayer({info});
    // The pointer is kept while further players are created, so the session mustn't move them.
    if (isLocal) local = &created;
  }
  if (!local) {
    core::Loggers::System.Error("The lobby has {0} players, but not the one of this device", players.size());
    return nullptr;
  }
  local->LocalPlayer = true;
  session.SetClientMainPlayer(*local);
  return local;
}

}  // namespace nimbrel::netplay
