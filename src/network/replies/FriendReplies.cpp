#include <algorithm>

#include "core/json/JsonForm.h"
#include "model/Storage.h"
#include "network/Screens.h"
#include "network/VexRequestMaps.h"
#include "records/servers/FriendMessages.h"

namespace nimbrel::vexmoor::network {

using core::Reply;
using model::FriendPtr;
using model::FriendsState;
using model::Storage;
using records::PlayerState;
using Normal = records::VexRequestTypes::Normal;

namespace {

FriendsState& Friends() {
  return *Storage::Instance().FriendsState;
}

struct AcceptFriendResponse : core::Response {
  void LogFailedResponse(const core::Logger& logger) const override {
    if (ErrorCode != records::SocialServerErrorCodes::FriendRequestTooManyFriends)
      return Response::LogFailedResponse(logger);
    Screens::Notify({"FRIENDS/OTHER_PLAYER_TOO_MANY_FRIENDS_HEADER", "FRIENDS/TOO_MANY_FRIENDS"});
  }
};

struct GotFriendRequestResponse : records::GotFriendRequestResponse {
  void Execute() override {
    FriendsState& friends = Friends();
    const bool isNew =
        !FriendsState::FriendInList(friends.FriendRequestsFromAuthentication, FriendRequest.PlayerId);
    const auto one = std::make_shared<records::Friend>(FriendRequest);
    one->ReceivedAtTimestamp = services::Clock::Steady().Now();
    one->GuessState();
    FriendsState::AddToFriendListIfNotAlreadyAdded(friends.FriendRequestsFromAuthentication, one);
    FriendsState::AddToFriendListIfNotAlreadyAdded(friends.AllFriends, one);
    if (!isNew) return;
    ++FriendsState::FriendNotifications;
    Screens::OnFriendRequest(*one);
  }
};

struct GotFriendAcceptedResponse : records::GotFriendAcceptedResponse {
  void Execute() override {
    FriendsState& friends = Friends();
    // Somebody who had asked as well is known already, and may be away.
    FriendPtr one = friends.GetFriendForId(NewFriend.PlayerId);
    if (!one) one = std::make_shared<records::Friend>(NewFriend);
    one->LastOnline = NewFriend.LastOnline;
    one->ReceivedAtTimestamp = services::Clock::Steady().Now();
    one->GuessState();
    for (model::FriendList* const list :
         {&friends.FriendsFromAuthentication, &friends.AllFriends, &friends.GetFriendsByState(one->State)})
      FriendsState::AddToFriendListIfNotAlreadyAdded(*list, one);
  }
};

struct GotFriendDeletedResponse : records::GotFriendDeletedResponse {
  void Execute() override {
    Friends().RemoveFriendFromAllLists(FriendIdToDelete);
    Friends().RemoveAllGameInvitesFrom(FriendIdToDelete);
  }
};

// Of several friends. What comes before the friends themselves waits for them.
struct GetOnlineFriendsResponse : records::GetOnlineFriendsResponse {
  void Execute() override {
    auto& waiting = Friends().FriendStateChanges;
    waiting.insert(waiting.end(), FriendStateChanges.begin(), FriendStateChanges.end());
    if (Friends().HasFriends) Friends().ApplyFriendStateChanges();
  }
};

struct SetPlayerStateResponse : records::SetPlayerStateResponse {
  void Execute() override {
    if (!FriendStateChange) return;
    Friends().FriendStateChanges.push_back(*FriendStateChange);
    Friends().ApplyFriendStateChanges();
  }
};

struct GetInboxResponse : records::GetInboxResponse {
  void Execute() override {
    Storage::Instance().DirectMessagesState->Set(std::move(Inbox));
    Screens::OnInboxChanged();
  }
};

struct ClaimDirectMessageResponse : records::ClaimDirectMessageResponse {
  void Execute() override {
    if (Reward) Storage::Instance().PlayerAccount->GiveReward(*Reward, model::ChangeSource::DirectMessage);
  }
};

}  // namespace

ReplyTable FriendReplies() {
  return {
      Reply<AcceptFriendResponse>(Normal::AcceptFriendRequest),
      Reply<records::PlayerSearchResponse>(Normal::PlayerSearch),
      Reply<GotFriendRequestResponse>(Normal::ReceiveFriendRequest),
      Reply<GotFriendAcceptedResponse>(Normal::ReceiveAcceptedFriend),
      Reply<GotFriendDeletedResponse>(Normal::ReceiveDeletedFriend),
      Reply<GetOnlineFriendsResponse>(Normal::GetOnlineFriends),
      Reply<SetPlayerStateResponse>(Normal::SetPlayerState),
      Reply<records::GetLeaderboardDetailsResponse>(Normal::GetLeaderboardDetails),
      Reply<GetInboxResponse>(Normal::GetDirectMessageInbox),
      Reply<ClaimDirectMessageResponse>(Normal::ClaimDirectMessageReward),
  };
}

}  // namespace nimbrel::vexmoor::network
