#pragma once
#include <string>

#include "engine/vexmoorcore/entity/VornPlayerInfo.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "netplay/messages/LobbyMessages.h"

// The players of a match as its lobby names them. Server and clients make the same players of the same lobby:
// a player's identity becomes its id in the match.
namespace nimbrel::netplay {

vexmoorcore::VornPlayerInfo ToPlayerInfo(const gameserver::PlayerLobbyState& player);
gameserver::PlayerLobbyState ToLobbyState(const vexmoorcore::VornPlayerInfo& info, int identity,
                                          const std::string& playerId);

// Client: creates everybody in the order of their identities, and makes the one with that id the session's
// main player. Null, with one line, when the lobby has no such player, or one in a team that the mode doesn't
// have: there is nothing to play then.
vexmoorcore::VornPlayer* CreatePlayers(vexmoorcore::VornSession& session, const gameserver::LobbyState& lobby,
                                       const std::string& localPlayerId, bool inParty);

}  // namespace nimbrel::netplay
