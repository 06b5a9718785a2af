#include "scenes/social/FriendActions.h"

#include <functional>
#include <set>
#include <utility>
#include <vector>

#include "core/log/Logger.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "platform/device/Preferences.h"
#include "records/servers/FriendMessages.h"

namespace nimbrel::vexmoor::scenes {

using model::FriendPtr;
using model::FriendsState;
using network::PartyModule;
using network::Screens;
using network::SocialServer;
using Normal = records::VexRequestTypes::Normal;

namespace {

FriendsState& State() {
  return *model::Storage::Instance().FriendsState;
}

// Since the app has started.
std::set<std::string>& asked = *new std::set<std::string>;

// What the server hasn't answered yet. It answers in the order in which it was asked.
struct Unanswered {
  Normal Type;
  std::function<void()> Undo;
};
std::vector<Unanswered>& unanswered = *new std::vector<Unanswered>;

void SayThatNobodyHears() {
  if (Screens::ShowFloatingText) Screens::ShowFloatingText("MISC/DISCONNECTED_LABEL", 2);
}

bool CanReachServer() {
  if (SocialServer::Instance().IsAuthenticated()) return true;
  SayThatNobodyHears();
  return false;
}

template <class Request>
void Send(const Request& request, std::function<void()> undo) {
  unanswered.push_back({static_cast<Normal>(request.RequestType), std::move(undo)});
  SocialServer::Instance().SendRequest(request);
}

void TellOfChange() {
  // The friends screen opens the requests by itself when there are more than these.
  Preferences::SetInt("FriendRequests", static_cast<int>(State().FriendRequestsFromAuthentication.size()));
  Screens::OnInboxChanged();
  FriendActions::OnChanged();
}

// Somebody wants to be a friend after all.
void TakeBack(const FriendPtr& request) {
  FriendsState::AddToFriendListIfNotAlreadyAdded(State().FriendRequestsFromAuthentication, request);
  FriendsState::AddToFriendListIfNotAlreadyAdded(State().AllFriends, request);
}

void SayWhy(const core::Response& refusal) {
  using Code = records::SocialServerErrorCodes;
  // This one has a dialogue.
  const bool isKnown = refusal.RequestType == static_cast<int>(Normal::AcceptFriendRequest) &&
                       refusal.ErrorCode == Code::FriendRequestTooManyFriends;
  if (isKnown || !Screens::ShowFloatingText) return;
  const bool areFriends = refusal.ErrorCode == Code::FriendRequestAlreadyFriends;
  Screens::ShowFloatingText(areFriends ? "FRIENDS/ALREADY_FRIENDS_LABEL" : "MISC/TRY_AGAIN_LATER_BODY", 2);
}

// The account's lists are new. What was asked on the old connection may never have arrived.
void ForgetUnanswered() {
  for (const Unanswered& one : std::exchange(unanswered, {})) {
    if (one.Type == Normal::FriendRequest) one.Undo();
  }
}

void HandleReply(const core::Response& reply) {
  const auto type = static_cast<Normal>(reply.RequestType);
  switch (type) {
    case Normal::FriendRequest:
    case Normal::AcceptFriendRequest:
    case Normal::RemoveFriendRequest:
    case Normal::RemoveAllFriendRequests:
    case Normal::RemoveFriend: {
      const auto found = std::ranges::find(unanswered, type, &Unanswered::Type);
      if (found == unanswered.end()) return;
      const std::function<void()> undo = std::move(found->Undo);
      unanswered.erase(found);
      if (reply.Success()) return;
      undo();
      SayWhy(reply);
      return TellOfChange();
    }
    case Normal::ReceiveAcceptedFriend:
      if (const auto* accepted = dynamic_cast<const records::GotFriendAcceptedResponse*>(&reply))
        State().RemoveAllFriendRequestsFrom(accepted->NewFriend.PlayerId);
      break;
    case Normal::ReceiveDeletedFriend:
      // Can be asked once more.
      if (const auto* deleted = dynamic_cast<const records::GotFriendDeletedResponse*>(&reply))
        asked.erase(deleted->FriendIdToDelete);
      break;
    case Normal::Autentication:
    case Normal::ReceiveFriendRequest:
    case Normal::ReceivePartyInvite:
    case Normal::GetOnlineFriends:
    case Normal::SetPlayerState:
      break;
    default:
      return;
  }
  Screens::OnInboxChanged();
  FriendActions::OnChanged();
}

}  // namespace

void FriendActions::Listen() {
  SocialServer::Instance().OnReply.Add(HandleReply);
  SocialServer::Instance().OnSignedIn.Add(ForgetUnanswered);
}

// --- Friends ---

bool FriendActions::SendRequest(const std::string& playerId, std::string_view source) {
  core::Loggers::Game.Info("Send friend request {0}", playerId);
  if (playerId.empty() || HasSentRequest(playerId) || !CanReachServer()) return false;
  asked.insert(playerId);
  Send(records::FriendRequest(playerId), [playerId] { asked.erase(playerId); });
  model::VexAnalytics::LogSentFriendRequest(source);
  OnChanged();
  return true;
}

bool FriendActions::HasSentRequest(const std::string& playerId) {
  return asked.contains(playerId);
}

void FriendActions::AcceptRequest(const std::string& playerId) {
  FriendsState& friends = State();
  const FriendPtr one = friends.GetFriendForId(playerId);
  if (!one || !CanReachServer()) return;
  FriendsState::AddToFriendListIfNotAlreadyAdded(friends.FriendsFromAuthentication, one);
  friends.RemoveAllFriendRequestsFrom(one->PlayerId);
  Send(records::AcceptFriendInviteRequest(one->PlayerId), [one] {
    FriendsState::RemoveFriendFromList(State().FriendsFromAuthentication, one->PlayerId);
    TakeBack(one);
  });
  TellOfChange();
}

void FriendActions::DeclineRequest(const std::string& playerId) {
  FriendsState& friends = State();
  const FriendPtr one = friends.GetFriendForId(playerId);
  if (!one || !CanReachServer()) return;
  friends.RemoveAllFriendRequestsFrom(one->PlayerId);
  friends.RemoveAllGameInvitesFrom(one->PlayerId);
  FriendsState::RemoveFriendFromList(friends.AllFriends, one->PlayerId);
  Send(records::RemoveFriendInviteRequest(one->PlayerId), [one] { TakeBack(one); });
  TellOfChange();
}

void FriendActions::DeclineAllRequests() {
  if (!CanReachServer()) return;
  const model::FriendList requests = std::exchange(State().FriendRequestsFromAuthentication, {});
  for (const FriendPtr& one : requests) FriendsState::RemoveFriendFromList(State().AllFriends, one->PlayerId);
  Send(core::Request(Normal::RemoveAllFriendRequests), [requests] {
    for (const FriendPtr& one : requests) TakeBack(one);
  });
  TellOfChange();
}

void FriendActions::Delete(const std::string& playerId) {
  FriendsState& friends = State();
  const FriendPtr one = friends.GetFriendForId(playerId);
  if (!one || !CanReachServer()) return;
  friends.RemoveFriendFromAllLists(one->PlayerId);
  friends.RemoveAllGameInvitesFrom(one->PlayerId);
  asked.erase(one->PlayerId);
  Send(records::RemoveFriendRequest(one->PlayerId), [one] {
    FriendsState& friends = State();
    for (model::FriendList* const list :
         {&friends.FriendsFromAuthentication, &friends.AllFriends, &friends.GetFriendsByState(one->State)})
      FriendsState::AddToFriendListIfNotAlreadyAdded(*list, one);
  });
  TellOfChange();
}

// --- The party ---

bool FriendActions::IsInvited(const std::string& playerId) {
  const PartyModule& module = PartyModule::Instance();
  const PartyModule::Party* const party = module.GetParty();
  return (party && party->GetPlayerIndexInTeam(playerId) >= 0) || module.HasPlayerPendingInvite(playerId);
}

bool FriendActions::CanInvite(const std::string& playerId) {
  const PartyModule::Party* const party = PartyModule::Instance().GetParty();
  if (IsInvited(playerId) || (party && party->Count() >= PartyModule::MaxPartySize)) return false;
  const FriendPtr one = State().GetFriendForId(playerId);
  return one && one->State != records::PlayerState::Offline;
}

void FriendActions::Invite(const std::string& playerId) {
  if (!CanInvite(playerId)) return;
  // The invitation waits for the line, which after a short pause is there in a moment.
  if (!SocialServer::Instance().IsConnectedSoon()) SayThatNobodyHears();
  PartyModule::Instance().InviteFriend(playerId);
  OnChanged();
}

void FriendActions::AcceptInvite(const records::PartyInvite& invite) {
  // It may lie in the list that changes.
  const records::PartyInvite accepted = invite;
  State().RemoveAllGameInvitesFrom(accepted.playerId);
  PartyModule::Instance().JoinParty(accepted);
  TellOfChange();
}

void FriendActions::DeclineInvite(const records::PartyInvite& invite) {
  const std::string playerId = invite.playerId;
  State().DeclineGameInvitesFrom(playerId);
  TellOfChange();
}

void FriendActions::DeclineAllInvites() {
  const std::vector<records::PartyInvite> invites = State().GetPartyInvites();
  for (const records::PartyInvite& one : invites) State().DeclineGameInvitesFrom(one.playerId);
  TellOfChange();
}

}  // namespace nimbrel::vexmoor::scenes
