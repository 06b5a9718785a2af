#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "network/PartyModule.h"

namespace nimbrel::vexmoor::scenes {

// A line of the party's chat as it is shown: what somebody has said, or what has happened.
struct PartyChatLine {
  // Something that happened has a term, and may be about somebody.
  std::string_view Term;
  std::string PlayerId, Username, Text;
  bool IsMine = false;
  int MateIndex = 0;  // among the others in the party; for colours
  int Icon = 0, Crowns = 0;
  core::Time Timestamp{};  // UTC

  // Nothing for what somebody has said who isn't in the party any more.
  static std::optional<PartyChatLine> Of(const network::ChatMessageBacklog& line,
                                         const network::PartyModule::Party& party, const std::string& ownId);
};

}  // namespace nimbrel::vexmoor::scenes
