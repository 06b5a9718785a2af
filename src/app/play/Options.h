#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/net/UdpRelay.h"
#include "servers/Servers.h"

namespace nimbrel::app {

struct Options {
  // Tells of a match in text; so do those below that measure something.
  bool Bots = false;
  bool Watch = false;
  std::string Pictures;
  std::string Player;  // empty: the usual one
  bool Solo = false;
  std::string Map;  // empty: one that fits the mode
  std::int64_t Seed = 0;
  bool HasSeed = false;
  int Matches = 1;
  bool Hash = false;
  int OnlineClients = 0;  // 0: nobody plays over the network
  core::LagAmount Lag;    // between those clients and their server
  bool Serve = false;
  servers::Servers::Settings Servers;
  bool Help = false;
};

// Throws std::invalid_argument with one sentence for the player.
Options ParseOptions(const std::vector<std::string>& arguments);

extern const char* const Usage;

}  // namespace nimbrel::app
