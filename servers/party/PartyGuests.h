#pragma once
#include <functional>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/time/Clock.h"

namespace nimbrel::servers {

// Whom the party server lets in. That the players are who they say, their secrets prove; this knows where
// they may go. Each gets in once for each time that the social server has sent them there, to make a party or
// with a friend's invitation: an id alone, which anybody may have seen, opens no party. Members whose line
// broke, or who have signed in anew, may come back to theirs.
class PartyGuests {
 public:
  explicit PartyGuests(const core::Clock& clock) : _clock(clock) {}

  // What the social server says. A friend's later invitation takes the place of the one before. Only members
  // invite, since whoever was kicked has other friends: false for the rest.
  void ExpectLeader(const std::string& playerId) { _guests[playerId].Expected[playerId] = {"", Later()}; }
  bool ExpectGuest(const std::string& playerId, const std::string& inviter, const std::string& partyId) {
    if (!IsMember(_guests[inviter], partyId)) return false;
    _guests[playerId].Expected[inviter] = {partyId, Later()};
    return true;
  }
  void OnSignedIn(const std::string& playerId);
  // A member has signed in anew, and may have lost the line to the party without a word.
  std::function<void(const std::string& playerId, const std::string& partyId)> OnDoubt;
  struct Invitation {
    std::string Inviter, PartyId;
  };
  // Those that are still shown, into parties that there still are. Whoever has lost the line since then may
  // not have heard of them.
  std::vector<Invitation> GetOpenInvitations(const std::string& playerId) const;

  // What matches ask: whether others have that party, and the player isn't one of them.
  bool IsOutside(const std::string& playerId, const std::string& partyId) const;

  // What the party server asks and says. A party that is yet to be made has no id.
  bool IsExpected(const std::string& playerId, const std::string& partyId) const;
  void OnEntered(const std::string& playerId, const std::string& partyId, bool isNew);
  // Whoever was kicked needs a new invitation.
  void OnLeft(const std::string& playerId, bool mayReturn);

  void ForgetOld();

 private:
  struct Expectation {
    std::string PartyId;
    core::Time Until{};
  };
  struct Guest {
    std::map<std::string, Expectation> Expected;  // by who invites, the player among them
    std::string Party;                            // the one that it is in, or was in last
    bool IsThere = false;
    core::Time MayReturnUntil{};
  };

  core::Time Later() const;
  bool IsMember(const Guest& guest, const std::string& partyId) const {
    return !partyId.empty() && guest.Party == partyId && (guest.IsThere || !IsOver(guest.MayReturnUntil));
  }
  bool IsOver(core::Time time) const { return time < _clock.Now(); }

  const core::Clock& _clock;
  std::unordered_map<std::string, Guest> _guests;  // by the players' ids
};

}  // namespace nimbrel::servers
