/*
 * Keeps the friend lists, applies queued state changes to them and manages party invites. The
 * lists share their Friend objects, so a state written once shows in each list. SetFriends
 * replaces the lists and empties the grouping by state, which ApplyFriendStateChanges then fills
 * as changes come in. Each change reaches the listeners of that one player at once, while
 * OnFriendStatesChanged follows once per round. Invites wait in one list and, once declined, in
 * another; both expire by the time at which the invite arrived.
 */
#include "model/FriendsState.h"

#include <algorithm>
#include <map>

#include "model/Storage.h"

namespace nimbrel::vexmoor::model {
namespace {

// One table for the whole process, by player id. It isn't tied to a FriendsState, so listeners
// stay when the friends are replaced.
std::map<std::string, platform::Event<const records::Friend&>, std::less<>> listeners;

// Captures only a view: the id's characters must outlive the predicate.
auto IsFrom(std::string_view playerId) {
  return [=](const FriendPtr& one) { return one->PlayerId == playerId; };
}

FriendList Share(std::vector<records::Friend> friends) {
  FriendList list;
  for (records::Friend& one : friends) {
    one.ReceivedAtTimestamp = services::Clock::Steady().Now();
    list.push_back(std::make_shared<records::Friend>(std::move(one)));
  }
  return list;
}

}  // namespace

void FriendsState::SetFriends(std::vector<Friend> friends, std::vector<Friend> requests) {
  FriendsFromAuthentication = Share(std::move(friends));
  FriendRequestsFromAuthentication = Share(std::move(requests));
  // AllFriends takes the same pointers below, so the guessed state shows there too.
  for (const FriendPtr& one : FriendRequestsFromAuthentication) one->GuessState();
  AllFriends = FriendsFromAuthentication;
  AllFriends.insert(AllFriends.end(), FriendRequestsFromAuthentication.begin(),
                    FriendRequestsFromAuthentication.end());
  // Not refilled here: ApplyState puts a friend into the group of its state, so GetOnlineFriends
  // has nobody until changes are applied.
  _friendsByState.Clear();
  // Set before the event, so that its listeners already see the friends as loaded.
  HasFriends = true;
  OnFriendStatesChanged();
}

void FriendsState::ApplyFriendStateChanges() {
  if (FriendStateChanges.empty()) return;
  // Listeners may queue others.
  for (const records::FriendStateChange& change : std::exchange(FriendStateChanges, {})) {
    const FriendPtr one = GetFriendForId(change.PlayerId);
    // A change for somebody who isn't in the lists is dropped.
    if (!one) continue;
    ApplyState(one, change.State);
    FriendStateListener::OnFriendStateChange(*one);
  }
  OnFriendStatesChanged();
}

void FriendsState::ApplyState(const FriendPtr& one, PlayerState state) {
  // The old state is needed to find the group that the friend has to leave. If the state is the
  // same, the friend just moves to the group's end.
  const PlayerState before = std::exchange(one->State, state);
  one->LastOnline = 0;
  one->ReceivedAtTimestamp = services::Clock::Steady().Now();
  RemoveFriendFromList(_friendsByState[before], one->PlayerId);
  AddToFriendListIfNotAlreadyAdded(_friendsByState[state], one);
  const bool canPlayWithUs =
      state != PlayerState::Playing && state != PlayerState::Offline && state != PlayerState::Arena;
  // Who is in a match or gone can't be joined, so the invites go as well. They aren't kept as
  // declined, so a later one is new.
  if (!canPlayWithUs) RemoveAllGameInvitesFrom(one->PlayerId);
  // Who is in a party is merely online for a moment, after a new sign-in.
  if (state != PlayerState::Online) return;
  // Lets IgnoreIfKnown swallow the next copy of each invite from this friend that the player has
  // declined.
  for (DeclinedInvite& invite : _declinedInvites)
    if (invite.playerId == one->PlayerId) invite.ComesAgain = true;
}

FriendList FriendsState::GetOnlineFriends() const {
  FriendList online;
  for (const auto& [state, friends] : _friendsByState) {
    if (state != PlayerState::Offline) online.insert(online.end(), friends.begin(), friends.end());
  }
  return online;
}

FriendPtr FriendsState::GetFriendForId(const std::string& id) const {
  const PlayerAccount& account = *Storage::Instance().PlayerAccount;
  if (!id.empty() && id == account.GetPlayerId()) {
    // A new record on each call, which is in no list: writing to it changes nothing elsewhere.
    const auto me = std::make_shared<Friend>();
    me->PlayerId = id;
    me->Username = account.GetUsername();
    me->UsernameCode = account.GetUsernameCode();
    me->State = PlayerState::Online;
    return me;
  }
  // Searched from the back, where SetFriends puts the requests: an id in both lists gives the
  // record of the request.
  const auto found = std::find_if(AllFriends.rbegin(), AllFriends.rend(), IsFrom(id));
  return found == AllFriends.rend() ? nullptr : *found;
}

bool FriendsState::FriendInList(const FriendList& list, std::string_view playerId) {
  return std::any_of(list.begin(), list.end(), IsFrom(playerId));
}

void FriendsState::AddToFriendListIfNotAlreadyAdded(FriendList& list, FriendPtr one) {
  if (one && !FriendInList(list, one->PlayerId)) list.push_back(std::move(one));
}

void FriendsState::RemoveFriendFromList(FriendList& list, std::string_view playerId) {
  // The id is read throughout the removal, so it must not belong to a friend that only this list
  // keeps alive.
  std::erase_if(list, IsFrom(playerId));
}

void FriendsState::RemoveFriendFromAllLists(const std::string& playerId) {
  for (auto& [state, friends] : _friendsByState) RemoveFriendFromList(friends, playerId);
  for (FriendList* list : {&AllFriends, &FriendsFromAuthentication, &FriendRequestsFromAuthentication}) {
    RemoveFriendFromList(*list, playerId);
  }
  OnFriendStatesChanged();
}

void FriendsState::AddPartyInvite(PartyInvite invite) {
  invite.ReceivedAtTimestamp = services::Clock::Steady().Now();
  // Drops the declined copy, so IgnoreIfKnown has to be asked before this. Nothing here checks
  // whether the same invite is already waiting.
  std::erase_if(_declinedInvites, [&](const PartyInvite& one) { return one.Equals(invite); });
  _partyInvites.push_back(std::move(invite));
}

// Returns the live list, not a copy: adding or removing invites while going through it breaks the
// iteration.
const std::vector<records::PartyInvite>& FriendsState::GetPartyInvites() {
  RemoveTimedOutPartyInvites();
  return _partyInvites;
}

bool FriendsState::RemoveTimedOutPartyInvites() {
  // One moment serves both lists, and an invite of exactly InvitesLast is over. Declined ones keep
  // their arrival time: declined after 40 seconds, an invite is forgotten 20 seconds later.
  const auto isOver = [now = services::Clock::Steady().Now()](const PartyInvite& one) {
    return now - one.ReceivedAtTimestamp >= InvitesLast;
  };
  std::erase_if(_declinedInvites, isOver);
  return std::erase_if(_partyInvites, isOver) > 0;
}

// Counts timed-out invites, too, until RemoveTimedOutPartyInvites has run.
bool FriendsState::HasGameInviteFrom(std::string_view playerId) const {
  return std::any_of(_partyInvites.begin(), _partyInvites.end(),
                     [=](const PartyInvite& one) { return one.playerId == playerId; });
}

void FriendsState::RemoveAllGameInvitesFrom(std::string_view playerId) {
  std::erase_if(_partyInvites, [=](const PartyInvite& one) { return one.playerId == playerId; });
}

void FriendsState::DeclineGameInvitesFrom(std::string_view playerId) {
  // Copied before the removal below. The id must not be a view into one of these invites, since
  // removing moves them.
  for (const PartyInvite& one : _partyInvites)
    if (one.playerId == playerId) _declinedInvites.push_back({one});
  RemoveAllGameInvitesFrom(playerId);
}

bool FriendsState::IgnoreIfKnown(const PartyInvite& invite, bool isRepeated) {
  const auto isSame = [&](const PartyInvite& one) { return one.Equals(invite); };
  if (std::ranges::any_of(_partyInvites, isSame)) return true;
  const auto declined = std::ranges::find_if(_declinedInvites, isSame);
  // ComesAgain is tested first, so it is used up even if isRepeated alone would do. Example: an
  // invite is declined and the friend comes online; the next copy is ignored, but another one with
  // isRepeated false gets through.
  return declined != _declinedInvites.end() && (std::exchange(declined->ComesAgain, false) || isRepeated);
}

void FriendsState::RecalculateFriendNotifications() {
  const FriendsState& friends = *Storage::Instance().FriendsState;
  const auto& gifts = Storage::Instance().PlayerAccount->GiftsReceived.GiftsReceived;
  // A snapshot that has to be taken anew whenever one of its parts changes: 1 recruitment, 2
  // requests and 3 gifts give 6.
  FriendNotifications = friends.RecruitmentNotifications +
                        static_cast<int>(friends.FriendRequestsFromAuthentication.size() +
                                         friends.PendingMentorRequests.size() + gifts.size());
}

platform::Event<const records::Friend&>& FriendStateListener::On(const std::string& playerId) {
  // Creates the event on first use. The reference stays valid when other players are added, as a
  // map doesn't move its elements.
  return listeners[playerId];
}

void FriendStateListener::OnFriendStateChange(const records::Friend& one) {
  // Looks up without creating, so players whom nobody listens to get no entry.
  const auto found = listeners.find(one.PlayerId);
  if (found != listeners.end()) found->second(one);
}

}  // namespace nimbrel::vexmoor::model
