#pragma once
#include <string>
#include <string_view>

#include "records/servers/FriendMessages.h"

namespace nimbrel::vexmoor::scenes {

// Whom the player looks for: a name, and the number that tells players with that name apart: "Bob#42".
struct PlayerSearch {
  std::string Name;
  int Code = 0;  // 0 for anybody with that name

  // Whatever can't stand in a name is left out, spaces above all.
  static PlayerSearch Parse(std::string_view text);
  // Shorter names aren't searched for.
  bool IsValid() const { return Name.size() >= 2; }
  // As it was understood, for the field.
  std::string Text() const { return Code > 0 ? Name + "#" + std::to_string(Code) : Name; }
  records::PlayerSearchRequest Request() const {
    return records::PlayerSearchRequest(Name, Code > 0 ? std::optional(Code) : std::nullopt);
  }
};

}  // namespace nimbrel::vexmoor::scenes
