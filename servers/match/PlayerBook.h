#pragma once
#include <future>
#include <optional>
#include <string>
#include <vector>

#include "engine/vexmoorcore/entity/VornPlayerInfo.h"
#include "engine/vexmoorcore/quest/Quest.h"
#include "netplay/messages/ConnectionMessages.h"
#include "records/ProgressionPath.h"

namespace nimbrel::servers {

// The quests that a match counts for one player.
struct PlayerQuests {
  std::vector<vexmoorcore::Quest::Progression> Quests;
  std::optional<vexmoorcore::Quest::Progression> CrownBoxQuest;
};

// What a player is before a match.
struct PlayerProfile {
  vexmoorcore::VornPlayerInfo Info;  // name, looks, the animal's level, crowns of all animals
  int Level = 0;                     // the account's
  int AvatarCrowns = 0;              // the animal's
  PlayerQuests Quests;
  bool IsFirstMatch = false;
  bool IsOfAnotherParty = false;                        // may not play with the one that it has named
  vexmoor::records::ProgressionPathLeague League = {};  // opens maps
};

// What a match brought one player.
struct MatchResult {
  int Placement = 0;  // 0: won
  int Avatar = 0;
  int Crowns = 0;
  PlayerQuests Quests;
};

// Who the players of matches are, and what becomes of their results. A game server without one takes
// everybody at their word, and its matches leave no trace. Matches wait for nothing: a book that has to does
// it elsewhere, in the order in which it is told and asked.
class PlayerBook {
 public:
  virtual ~PlayerBook() = default;
  // Nothing when the token isn't the player's.
  using Found = std::future<std::optional<PlayerProfile>>;
  virtual Found FindPlayer(const std::string& playerId, const std::string& token,
                           const std::optional<netplay::gameserver::PartyRequest>& party) = 0;
  virtual void OnMatchStarted(const std::string& playerId, int gameMode) = 0;
  // Before the player hears of it. Once for each start: who got lost on the way has what was done until then.
  virtual void OnMatchFinished(const std::string& playerId, const MatchResult& result) = 0;
};

}  // namespace nimbrel::servers
