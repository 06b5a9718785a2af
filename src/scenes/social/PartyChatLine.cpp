/*
 * Turns an entry of the party's chat backlog into what is shown for it. Something that happened
 * gets a term and perhaps a name, and is done early; a spoken line also gets its text and the
 * looks of its sender.
 */
#include "scenes/social/PartyChatLine.h"

#include <algorithm>

namespace nimbrel::vexmoor::scenes {

using network::PartyMessageType;

static std::string_view TermOf(PartyMessageType type) {
  switch (type) {
    case PartyMessageType::Joined:
      return "CHAT/PARTY_PLAYER_JOINED";
    case PartyMessageType::Left:
      return "CHAT/PARTY_PLAYER_LEFT";
    case PartyMessageType::YouAreTheLeader:
      return "CHAT/PARTY_YOU_ARE_THE_LEADER_NOW";
    case PartyMessageType::NotInAGroup:
      return "CHAT/NOT_IN_A_GROUP_WARNING_LABEL";
    case PartyMessageType::ChatDisabled:
      return "CHAT/CHAT_DISABLED_LABEL";
    default:
      return "";
  }
}

std::optional<PartyChatLine> PartyChatLine::Of(const network::ChatMessageBacklog& line,
                                               const network::PartyModule::Party& party,
                                               const std::string& ownId) {
  PartyChatLine shown;
  shown.Timestamp = line.Timestamp;
  // A parameter that wasn't sent reads as an empty text, so a short list does no harm.
  const auto parameter = [&](std::size_t index) {
    return index < line.Parameters.size() ? line.Parameters[index] : std::string();
  };
  if (line.MessageType != PartyMessageType::Chat) {
    shown.Term = TermOf(line.MessageType);
    shown.Username = parameter(0);
    return shown;
  }
  shown.PlayerId = parameter(0);
  shown.Text = parameter(1);
  shown.IsMine = shown.PlayerId == ownId;
  // Below 0 the sender isn't in the party. Then the state kept with the line stands in, and
  // without that there is no line.
  const int place = party.GetPlayerIndexInTeam(shown.PlayerId);
  if (place < 0 && !line.Sender) return std::nullopt;
  const network::PlayerLobbyState& sender =
      place < 0 ? *line.Sender : party.players[static_cast<std::size_t>(place)];
  shown.Username = sender.username;
  shown.Icon = sender.icon;
  shown.Crowns = sender.progressionRating;
  const int own = party.GetPlayerIndexInTeam(ownId);
  // The player's own place is skipped: with the player at 1, the mate at 3 becomes 2 and the one
  // at 0 stays 0. A sender who has left, at -1, becomes 0.
  shown.MateIndex = std::max(own >= 0 && own < place ? place - 1 : place, 0);
  return shown;
}

}  // namespace nimbrel::vexmoor::scenes
