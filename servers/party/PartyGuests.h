#pragma once
#include <map>
#include <string>
#include <unordered_map>

#include "core/time/Clock.h"

namespace nimbrel::servers {

// Whom the party server lets in. Whoever connects there only says who it is, and many may share an address:
// so each player gets in once for each time that the social server, which knows who speaks, has sent them
// there. Members whose line broke, or who have signed in anew, may come back to their party.
class PartyGuests {
 public:
  explicit PartyGuests(const core::Clock& clock) : _clock(clock) {}

  // What the social server says. Without an id: a party that the player makes.
  void Expect(const std::string& playerId, const std::string& partyId = "");
  void OnSignedIn(const std::string& playerId);

  // What the party server asks and says.
  bool IsExpected(const std::string& playerId, const std::string& partyId) const;
  void OnEntered(const std::string& playerId, const std::string& partyId, bool isNew);
  // Whoever was kicked needs a new invitation.
  void OnLeft(const std::string& playerId, bool mayReturn);

  void ForgetOld();

 private:
  struct Guest {
    std::map<std::string, core::Time> ExpectedUntil;  // by the parties' ids
    std::string Party;                                // the one that it is in, or was in last
    bool IsThere = false;
    core::Time MayReturnUntil{};
  };

  const core::Clock& _clock;
  std::unordered_map<std::string, Guest> _guests;  // by the players' ids
};

}  // namespace nimbrel::servers
