#pragma once
#include "Options.h"
#include "servers/match/OnlineMatch.h"

namespace nimbrel::app {

// A game server and its clients on this machine, each with a socket of its own and a bot for its player.
// Plays one match in real time, and tells how well each client kept up with the server.
void PlayOnline(const servers::GameData& data, const vexmoorcore::LevelConfig& level, const Options& options,
                std::int64_t seed);

// Is everything that the game talks to, until the program is ended. `level` null: one that fits each match.
void Serve(const servers::GameData& data, const vexmoorcore::LevelConfig* level, const Options& options,
           std::int64_t seed);

// One line for whoever wants to play there from another machine.
void TellOfServers(const std::string& address, const std::string& certificateFile);

}  // namespace nimbrel::app
