#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/time/Clock.h"
#include "describe/Enums.h"
#include "describe/Fields.h"

namespace nimbrel::vexmoor::records {

// What a player is doing, as friends see it.
enum class PlayerState : int {
  Online = 1,
  Playing = 2,
  Offline = 3,
  InFriendParty = 4,
  Arena = 5,
  Shop = 6,
  WatchingAd = 7,
};

struct Friend {
  static constexpr std::int64_t SupporterSeconds = 3 * 24 * 60 * 60;

  std::string PlayerId;
  std::string Username;
  int UsernameCode = 0;  // shown after the name: "Ann#42"
  int Picture = 0;       // an icon
  bool Pushable = false;
  std::int64_t FacebookId = 0;
  std::int64_t LastOnline = 0;                // minutes before ReceivedAtTimestamp
  std::optional<std::int64_t> ClanSupporter;  // seconds left when it arrived
  int ProgressionRating = 0;                  // crowns
  PlayerState State = PlayerState::Offline;   // told by itself, never with the friend
  core::Time ReceivedAtTimestamp{};           // here

  // The order of lists: who can play comes first, then by name. Negative when this one comes before the
  // other.
  int CompareTo(const Friend& other) const;
  std::int64_t GetSupporterSecondsLeft(std::int64_t secondsSinceReceived) const;
  void SetNowIsSupporter() { ClanSupporter = SupporterSeconds; }
  // For who was no friend until now: nobody has told their state, but 0 minutes ago is now.
  void GuessState() {
    if (LastOnline > 0) {
      State = PlayerState::Offline;
    } else if (State == PlayerState::Offline) {
      State = PlayerState::Online;
    }
  }

  static constexpr auto Fields() {
    using S = Friend;
    using describe::Field;
    return describe::List(Field("p", &S::PlayerId), Field("n", &S::Username), Field("t", &S::UsernameCode),
                          Field("i", &S::Picture), Field("u", &S::Pushable), Field("f", &S::FacebookId),
                          Field("l", &S::LastOnline), Field("gj", &S::ClanSupporter),
                          Field("r", &S::ProgressionRating));
  }
};

struct FriendStateChange {
  std::string PlayerId;
  PlayerState State = PlayerState::Offline;
  std::optional<int> Progression;
  std::optional<int> Zone;

  // Low numbers come first.
  static int GetPlayerStateSortingPriority(PlayerState state);

  static constexpr auto Fields() {
    using S = FriendStateChange;
    using describe::Field;
    return describe::List(Field("p", &S::PlayerId), Field("s", &S::State), Field("g", &S::Progression),
                          Field("z", &S::Zone));
  }
};

// A friend asks the player into a party.
struct PartyInvite {
  std::string playerId;  // of the friend
  std::string inviterUsername;
  std::string serverAddress;  // of the party's server
  std::string partyId;
  core::Time ReceivedAtTimestamp{};  // here; invites get old

  // Whether it leads to the same party from the same friend.
  bool Equals(const PartyInvite& other) const {
    return playerId == other.playerId && serverAddress == other.serverAddress && partyId == other.partyId;
  }

  static constexpr auto Fields() {
    using S = PartyInvite;
    using describe::Field;
    return describe::List(Field("p", &S::playerId), Field("n", &S::inviterUsername),
                          Field("a", &S::serverAddress), Field("i", &S::partyId));
  }
};

// As a reader of English looks for names: case and accents matter only between names that are the same
// otherwise. Negative, 0 or positive.
int CompareNames(std::string_view a, std::string_view b);

}  // namespace nimbrel::vexmoor::records
