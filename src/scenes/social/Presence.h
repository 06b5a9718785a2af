#pragma once
#include <cstdint>
#include <string>

#include "platform/values/Vectors.h"
#include "records/Friends.h"

namespace nimbrel::vexmoor::scenes {

// What a friend is doing, in the player's language, and the colour that goes with it on a light row.
struct Presence {
  std::string Text;
  platform::Color Tint{1};

  static Presence Of(const records::Friend& one);
  // How the players stand to each other decides about the words.
  static Presence Of(const records::Friend& one, bool isInAParty, bool isInMyParty);
  // "Seen 3 days ago". What is long ago isn't counted.
  static std::string LastOnline(std::int64_t minutes);
};

}  // namespace nimbrel::vexmoor::scenes
