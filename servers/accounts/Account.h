#pragma once
#include <cstdint>
#include <exception>
#include <string>
#include <vector>

#include "core/time/Clock.h"
#include "records/DirectMessage.h"
#include "records/servers/AccountMessages.h"

namespace nimbrel::servers {

// All that the servers know of a player, but for tokens and friends. It is kept as JSON, by these names.
struct Account {
  std::string Id;
  // The account as the game gets it at each sign-in. What depends on the clock or on others is filled in
  // then.
  vexmoor::records::AuthenticationResponse Shown;
  std::vector<vexmoor::records::DirectMessage> Inbox;
  static constexpr std::size_t LongestDeviceId = 128;
  std::string DeviceId;  // the last one that signed in
  std::string SupportCode;
  int MatchesWon = 0;
  bool HasFriends = false;  // when the player signed in last

  // Times are milliseconds of the servers' clock, days count from the same beginning.
  std::int64_t LastOnline = 0;
  std::int64_t CrownBoxAt = 0;  // when its next quest begins
  std::int64_t DeleteAt = 0;    // 0: never
  std::int64_t Day = 0;         // that these counts belong to
  int QuestsToday = 0;
  int GemVideosToday = 0;
  int ReportsToday = 0;
  int NextQuest = 0;            // a place in the list of daily quests
  std::optional<int> NewsSeen;  // of the items that there are
  std::vector<int> Achieved;    // steps of achievements, as 100 * achievement + step

  static constexpr auto Fields() {
    using S = Account;
    using describe::Field;
    return describe::List(Field("id", &S::Id), Field("shown", &S::Shown), Field("inbox", &S::Inbox),
                          Field("deviceId", &S::DeviceId), Field("supportCode", &S::SupportCode),
                          Field("matchesWon", &S::MatchesWon), Field("hasFriends", &S::HasFriends),
                          Field("lastOnline", &S::LastOnline), Field("crownBoxAt", &S::CrownBoxAt),
                          Field("deleteAt", &S::DeleteAt), Field("day", &S::Day),
                          Field("questsToday", &S::QuestsToday), Field("gemVideosToday", &S::GemVideosToday),
                          Field("reportsToday", &S::ReportsToday), Field("nextQuest", &S::NextQuest),
                          Field("newsSeen", &S::NewsSeen), Field("achieved", &S::Achieved));
  }

  int GetCrowns() const {
    int crowns = 0;
    for (const auto& [animal, earned] : Shown.progressionPerAnimal) crowns += earned;
    return crowns;
  }
  const vexmoor::records::Outfit& GetOutfit() const {
    return Shown.Outfits.at(static_cast<std::size_t>(Shown.SelectedOutfitIndex));
  }
  bool Owns(int productId) const;
};

// A request that can't be granted; nothing of it remains. The code is what the game is told.
struct Refusal : std::exception {
  int Code;

  explicit Refusal(int code) : Code(code) {}
  const char* what() const noexcept override { return "refused"; }
};

}  // namespace nimbrel::servers
