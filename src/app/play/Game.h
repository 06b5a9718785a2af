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
  // Where the servers beside the game are, or those that run already, and where they keep their accounts.
  std::string Address, Folder;
};

// The game in its window, until it is closed. False when this machine has nothing to draw with.
bool PlayGame(GameOptions options);

}  // namespace nimbrel::app
