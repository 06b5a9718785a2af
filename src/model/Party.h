#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "describe/Enums.h"
#include "netplay/messages/ConnectionMessages.h"

// Where and with whom the player plays.
namespace nimbrel::vexmoor::model {

// As menus name them. Matches know solo (0) and team (1) by the same numbers.
enum class GameMode : int { QuickPlay, TwoVersusTwo, Arena, Custom, Onboarding };

struct GameModes {
  // In the player's language.
  static std::string GetDisplayName(GameMode gameMode);
};

// The player's party as its server tells of it. Members are the server's records; they have a playerId, and
// the first one leads.
template <class PlayerLobbyState>
struct Party {
  std::string partyServerAddress;
  std::string partyId;
  std::vector<PlayerLobbyState> players;
  bool InArena = false;
  int GameMode = 1;

  Party(std::string address, std::string id, std::vector<PlayerLobbyState> members)
      : partyServerAddress(std::move(address)), partyId(std::move(id)), players(std::move(members)) {}

  int Count() const { return static_cast<int>(players.size()); }
  std::vector<PlayerLobbyState>& Players() { return players; }
  void AddPlayer(PlayerLobbyState player) { players.push_back(std::move(player)); }
  // Of members with the same id the last one is meant.
  bool RemovePlayer(const std::string& playerId) {
    const int index = GetPlayerIndexInTeam(playerId);
    if (index < 0) return false;
    players.erase(players.begin() + index);
    return true;
  }
  PlayerLobbyState& GetPlayer(int index) { return players.at(static_cast<std::size_t>(index)); }
  // Null when there is none.
  PlayerLobbyState* GetPlayer(const std::string& playerId) {
    const int index = GetPlayerIndexInTeam(playerId);
    return index < 0 ? nullptr : &players[static_cast<std::size_t>(index)];
  }
  // -1 when there is none.
  int GetPlayerIndexInTeam(const std::string& playerId) const {
    int index = Count() - 1;
    while (index >= 0 && players[static_cast<std::size_t>(index)].playerId != playerId) --index;
    return index;
  }
};

struct PartyServerTarget {
  std::string address;
  int port = 0;
  std::string partyId;
};

// The server of the next match.
struct GameServerTarget {
  std::string address;
  int port = 0;
  int GameMode = 0;
  std::optional<netplay::gameserver::PartyRequest> PartyRequest;  // none when playing alone
};

}  // namespace nimbrel::vexmoor::model

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::model::GameMode> {
  using E = vexmoor::model::GameMode;
  static constexpr std::pair<std::string_view, E> Names[] = {{"QuickPlay", E::QuickPlay},
                                                             {"TwoVersusTwo", E::TwoVersusTwo},
                                                             {"Arena", E::Arena},
                                                             {"Custom", E::Custom},
                                                             {"Onboarding", E::Onboarding}};
};
