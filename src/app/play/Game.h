#pragma once
#include <cstdint>
#include <string>

namespace nimbrel::app {

struct GameOptions {
  bool Solo = false;
  std::string Map;
  std::int64_t Seed = 0;
  // A bot plays, and the player looks on.
  bool IsWatched = false;
  // One match without a screen, with a picture every few seconds in this folder.
  std::string Pictures;
  // Has an account and settings of its own; empty for the usual ones.
  std::string Player;
  // Where the servers are. On this machine they run beside the game, unless they are there already, and have
  // their accounts in the folder; of others it holds the certificate.
  std::string Address, Folder;
  bool HasOwnServers = true;
};

// The game in its window, until it is closed. False when this machine has nothing to draw with.
bool PlayGame(GameOptions options);

}  // namespace nimbrel::app
