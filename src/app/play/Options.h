#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace nimbrel::app {

struct Options {
  bool Solo = false;
  std::string Map;  // empty: one that fits the mode
  std::int64_t Seed = 0;
  bool HasSeed = false;
  int Matches = 1;
  bool Hash = false;
  bool Help = false;
};

// Throws std::invalid_argument with one sentence for the player.
Options ParseOptions(const std::vector<std::string>& arguments);

extern const char* const Usage;

}  // namespace nimbrel::app
