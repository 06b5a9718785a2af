#pragma once
#include <cstdint>

namespace nimbrel::vexmoor::records {

// Where the servers listen. The game knows these by itself: a port that a message names is passed on, but not
// used.
struct Ports {
  static constexpr std::uint16_t Social = 6689;
  static constexpr std::uint16_t Secure = 6389;  // HTTPS; data/settings.json names it, too
  static constexpr std::uint16_t Party = 6788;
  static constexpr std::uint16_t Match = 9991;
};

}  // namespace nimbrel::vexmoor::records
