/*
 * Describes what client and server say to each other about friends, presence, rankings and direct
 * messages. A request's constructor hands its message type to core::Request and stores the
 * arguments; a response has no constructor of its own and starts with default members, to be
 * filled in on reading. In both, Fields() pairs short keys with members and extends the
 * description of the base. The types share no state, and a key has its meaning within one message
 * only: the same letter can stand for something else in the next.
 */
#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/json/JsonMessages.h"
#include "records/DirectMessage.h"
#include "records/Friends.h"
#include "records/RankedPlayerDetails.h"
#include "records/servers/RequestTypes.h"

// Friends, what they are doing, and the inbox. How to use these records: AccountMessages.h.
namespace nimbrel::vexmoor::records {

// ManuallyAdded is no constructor argument: it stays true unless the caller assigns it before
// sending.
struct FriendRequest : core::Request {
  std::string PlayerId;
  bool ManuallyAdded = true;

  // The default argument lets a request be built without an id, to be set later; explicit keeps a
  // bare string from turning into a request by itself. The id is taken by value and moved, so a
  // temporary is not copied.
  explicit FriendRequest(std::string playerId = {})
      : Request(VexRequestTypes::Normal::FriendRequest), PlayerId(std::move(playerId)) {}

  static constexpr auto Fields() {
    using S = FriendRequest;
    using describe::Field;
    // The key is tied to the member, not to its name: renaming PlayerId in C++ leaves the message
    // as it was, while changing "p" changes what the other end has to read.
    return describe::Extend<core::Request>(Field("p", &S::PlayerId), Field("s", &S::ManuallyAdded));
  }
};

struct AcceptFriendInviteRequest : core::Request {
  std::string PlayerId;

  explicit AcceptFriendInviteRequest(std::string playerId = {})
      : Request(VexRequestTypes::Normal::AcceptFriendRequest), PlayerId(std::move(playerId)) {}

  static constexpr auto Fields() {
    using S = AcceptFriendInviteRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::PlayerId));
  }
};

// Goes out as RemoveFriendRequest, which is also the name of the next struct, while that one goes
// out as RemoveFriend. Both carry one id under "p", so only the message type tells the two apart.
struct RemoveFriendInviteRequest : core::Request {
  std::string PlayerId;

  explicit RemoveFriendInviteRequest(std::string playerId = {})
      : Request(VexRequestTypes::Normal::RemoveFriendRequest), PlayerId(std::move(playerId)) {}

  static constexpr auto Fields() {
    using S = RemoveFriendInviteRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::PlayerId));
  }
};

struct RemoveFriendRequest : core::Request {
  std::string PlayerId;

  explicit RemoveFriendRequest(std::string playerId = {})
      : Request(VexRequestTypes::Normal::RemoveFriend), PlayerId(std::move(playerId)) {}

  static constexpr auto Fields() {
    using S = RemoveFriendRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::PlayerId));
  }
};

struct PlayerSearchRequest : core::Request {
  std::string Username;
  // Keeps "no code" apart from code 0: PlayerSearchRequest("fox") leaves it empty,
  // PlayerSearchRequest("fox", 0) holds a 0.
  std::optional<int> UsernameCode;

  explicit PlayerSearchRequest(std::string username = {}, std::optional<int> usernameCode = {})
      : Request(VexRequestTypes::Normal::PlayerSearch),
        Username(std::move(username)),
        UsernameCode(usernameCode) {}

  static constexpr auto Fields() {
    using S = PlayerSearchRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("n", &S::Username), Field("t", &S::UsernameCode));
  }
};

struct PlayerSearchResponse : core::Response {
  // A list even if the search gave a code, so callers have to cope with no entry and with several.
  std::vector<Friend> Matches;

  static constexpr auto Fields() {
    using S = PlayerSearchResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("f", &S::Matches));
  }
};

// --- said by the server

struct GotFriendRequestResponse : core::Response {
  // Inside this struct the name means the member and hides the request type FriendRequest. It
  // holds a whole Friend, not just an id.
  Friend FriendRequest;

  static constexpr auto Fields() {
    using S = GotFriendRequestResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("f", &S::FriendRequest));
  }
};

struct GotFriendAcceptedResponse : core::Response {
  Friend NewFriend;

  static constexpr auto Fields() {
    using S = GotFriendAcceptedResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("f", &S::NewFriend));
  }
};

// Names the friend by id alone, under "p"; the two messages before it carry a whole Friend under
// "f".
struct GotFriendDeletedResponse : core::Response {
  std::string FriendIdToDelete;

  static constexpr auto Fields() {
    using S = GotFriendDeletedResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("p", &S::FriendIdToDelete));
  }
};

struct GetOnlineFriendsResponse : core::Response {
  std::vector<FriendStateChange> FriendStateChanges;

  static constexpr auto Fields() {
    using S = GetOnlineFriendsResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("f", &S::FriendStateChanges));
  }
};

// --- presence

struct SetPlayerStateRequest : core::Request {
  PlayerState NewState = PlayerState::Online;

  // The constructor's argument wins over the initialiser of the member: without an argument
  // NewState becomes a value-initialised PlayerState. Name the state when building the request.
  explicit SetPlayerStateRequest(PlayerState newState = {})
      : Request(VexRequestTypes::Normal::SetPlayerState), NewState(newState) {}

  static constexpr auto Fields() {
    using S = SetPlayerStateRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("s", &S::NewState));
  }
};

// The answer, without a friend; or said by the server, with one.
struct SetPlayerStateResponse : core::Response {
  // The type is written with its namespace because the member has the same name; unqualified, that
  // name would change its meaning within the class.
  std::optional<records::FriendStateChange> FriendStateChange;

  static constexpr auto Fields() {
    using S = SetPlayerStateResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("f", &S::FriendStateChange));
  }
};

// --- rankings

enum class Time : int { Current, Previous, Total };

struct GetLeaderboardDetailsRequest : core::Request {
  std::string PlayerId;
  records::Time Time = records::Time::Current;

  // Here {} is the enumerator with value 0, Current, so leaving out the time agrees with the
  // member's initialiser.
  explicit GetLeaderboardDetailsRequest(std::string playerId = {}, records::Time time = {})
      : Request(VexRequestTypes::Normal::GetLeaderboardDetails), PlayerId(std::move(playerId)), Time(time) {}

  static constexpr auto Fields() {
    using S = GetLeaderboardDetailsRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::PlayerId), Field("a", &S::Time));
  }
};

struct GetLeaderboardDetailsResponse : core::Response {
  RankedPlayerDetails Player;
  records::Time Time = records::Time::Current;

  static constexpr auto Fields() {
    using S = GetLeaderboardDetailsResponse;
    using describe::Field;
    // The time is "b" here but "a" in the request, where "a" of this answer is the player. Don't
    // copy the keys from one to the other.
    return describe::Extend<core::Response>(Field("a", &S::Player), Field("b", &S::Time));
  }
};

// --- inbox

struct GetInboxResponse : core::Response {
  std::vector<DirectMessage> Inbox;

  static constexpr auto Fields() {
    using S = GetInboxResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::Inbox));
  }
};

// Reading, claiming and deleting share this layout, the message's id under "a"; the type given to
// the base is what makes them different.
struct ReadDirectMessageRequest : core::Request {
  std::string DirectMessageId;

  explicit ReadDirectMessageRequest(std::string directMessageId = {})
      : Request(VexRequestTypes::Normal::ReadDirectMessage), DirectMessageId(std::move(directMessageId)) {}

  static constexpr auto Fields() {
    using S = ReadDirectMessageRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::DirectMessageId));
  }
};

struct ClaimDirectMessageRewardRequest : core::Request {
  std::string DirectMessageId;

  explicit ClaimDirectMessageRewardRequest(std::string directMessageId = {})
      : Request(VexRequestTypes::Normal::ClaimDirectMessageReward),
        DirectMessageId(std::move(directMessageId)) {}

  static constexpr auto Fields() {
    using S = ClaimDirectMessageRewardRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::DirectMessageId));
  }
};

struct DeleteDirectMessageRequest : core::Request {
  std::string DirectMessageId;

  explicit DeleteDirectMessageRequest(std::string directMessageId = {})
      : Request(VexRequestTypes::Normal::DeleteDirectMessage), DirectMessageId(std::move(directMessageId)) {}

  static constexpr auto Fields() {
    using S = DeleteDirectMessageRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::DirectMessageId));
  }
};

struct ClaimDirectMessageResponse : core::Response {
  std::string DirectMessageId;
  // Empty if the answer brings no reward, so test it before use.
  std::optional<RewardContainer> Reward;

  static constexpr auto Fields() {
    using S = ClaimDirectMessageResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::DirectMessageId), Field("b", &S::Reward));
  }
};

}  // namespace nimbrel::vexmoor::records
