#pragma once
#include <chrono>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "describe/OrderedMap.h"
#include "platform/objects/Event.h"
#include "records/Friends.h"

namespace nimbrel::vexmoor::model {

using FriendPtr = std::shared_ptr<records::Friend>;
using FriendList = std::vector<FriendPtr>;

// The player's friends, what they are doing, and who wants to become one or to play now. The server tells of
// everything; lists may share their friends.
class FriendsState {
 public:
  using Friend = records::Friend;
  using PlayerState = records::PlayerState;
  using PartyInvite = records::PartyInvite;

  FriendList AllFriends;  // and those who want to become one
  FriendList FriendsFromAuthentication;
  FriendList FriendRequestsFromAuthentication;
  FriendList PendingMentorRequests;  // nothing fills them yet
  int RecruitmentNotifications = 0;
  // False until the server has sent the friends on this connection: changes wait until then.
  bool HasFriends = false;

  // The lists that come with signing in. What friends were doing before is forgotten.
  void SetFriends(std::vector<Friend> friends, std::vector<Friend> requests);

  // --- what friends are doing

  // Applied by ApplyFriendStateChanges, in their order.
  std::vector<records::FriendStateChange> FriendStateChanges;
  void ApplyFriendStateChanges();
  // After each round of changes, and when the lists are new.
  static inline platform::Event<> OnFriendStatesChanged;

  FriendList& GetFriendsByState(PlayerState state) { return _friendsByState[state]; }
  // Everybody who isn't offline.
  FriendList GetOnlineFriends() const;

  // --- lists

  // Null for somebody who isn't a friend. For the player's own id a new record of the player.
  FriendPtr GetFriendForId(const std::string& id) const;
  static bool FriendInList(const FriendList& list, std::string_view playerId);
  static void AddToFriendListIfNotAlreadyAdded(FriendList& list, FriendPtr one);
  static void RemoveFriendFromList(FriendList& list, std::string_view playerId);
  void RemoveFriendFromAllLists(const std::string& playerId);
  void RemoveAllFriendRequests() { FriendRequestsFromAuthentication.clear(); }
  void RemoveAllFriendRequestsFrom(std::string_view playerId) {
    RemoveFriendFromList(FriendRequestsFromAuthentication, playerId);
  }

  // --- invites into a party

  static constexpr std::chrono::minutes InvitesLast{1};
  void AddPartyInvite(PartyInvite invite);
  const std::vector<PartyInvite>& GetPartyInvites();
  bool RemoveTimedOutPartyInvites();  // whether there were any
  bool HasGameInviteFrom(std::string_view playerId) const;
  void RemoveAllGameInvitesFrom(std::string_view playerId);
  // What the player has declined doesn't come back by itself: the server repeats invites when the player
  // signs in, and a friend's game does when the friend does. Whoever asks once more means it anew.
  void DeclineGameInvitesFrom(std::string_view playerId);
  // True for one that waits for an answer, or had one. It uses up the one time that a declined invite comes
  // back by itself.
  bool IgnoreIfKnown(const PartyInvite& invite, bool isRepeated);

  // --- what the badge shows: requests and gifts

  static inline int FriendNotifications = 0;
  static void RecalculateFriendNotifications();

 private:
  void ApplyState(const FriendPtr& one, PlayerState state);

  struct DeclinedInvite : PartyInvite {
    bool ComesAgain = false;
  };
  std::vector<PartyInvite> _partyInvites;
  std::vector<DeclinedInvite> _declinedInvites;
  describe::OrderedMap<PlayerState, FriendList> _friendsByState;
};

// Tells what one friend is doing, right when it changes:
//
//   _listener = FriendStateListener::On(id).Add(*this, [this](const records::Friend& one) { Show(one); });
//   ... FriendStateListener::On(id).Remove(_listener);
struct FriendStateListener {
  static platform::Event<const records::Friend&>& On(const std::string& playerId);
  static void OnFriendStateChange(const records::Friend& one);
};

}  // namespace nimbrel::vexmoor::model
