/*
 * Describes the messages by which a player looks up and claims quests, daily challenges,
 * achievements and steps of the crown path. Requests name their target by a plain number; the
 * answers carry the new state, the reward, or both. Waiting times are sent as seconds still to go,
 * not as points in time, so a receiver has to count from when the answer came. Each Fields()
 * extends the base's description with keys of its own, which differ between a request and its
 * answer in places.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "core/json/JsonMessages.h"
#include "records/Achievements.h"
#include "records/DailyChallenges.h"
#include "records/Quests.h"
#include "records/Rewards.h"
#include "records/servers/RequestTypes.h"

// Quests, challenges, achievements and the crown path. How to use these records: AccountMessages.h.
namespace nimbrel::vexmoor::records {

struct GetQuestsRequest : core::Request {
  bool claimCompletedQuests = false;

  // Without an argument it is false, so a plain GetQuestsRequest only looks and does not ask for
  // completed quests to be claimed.
  explicit GetQuestsRequest(bool itsClaimCompletedQuests = {})
      : Request(VexRequestTypes::Normal::GetQuests), claimCompletedQuests(itsClaimCompletedQuests) {}

  static constexpr auto Fields() {
    using S = GetQuestsRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::claimCompletedQuests));
  }
};

struct GetQuestsResponse : core::Response {
  std::vector<Quest::Progression> QuestProgressions;
  // A remainder, not a clock time: 5400 means an hour and a half after the answer. It grows stale
  // if stored without the moment of arrival.
  std::int64_t SecondsUntilNextQuestUnlock = 0;
  // Apart from the list above and possibly empty, so check it before reading its progress.
  std::optional<Quest::Progression> DailyCrownQuest;
  std::int64_t SecondsTilNextDailyCrownQuest = 0;

  static constexpr auto Fields() {
    using S = GetQuestsResponse;
    using describe::Field;
    return describe::Extend<core::Response>(
        Field("a", &S::QuestProgressions), Field("b", &S::SecondsUntilNextQuestUnlock),
        Field("c", &S::DailyCrownQuest), Field("d", &S::SecondsTilNextDailyCrownQuest));
  }
};

struct ClaimQuestRequest : core::Request {
  int QuestId = 0;

  explicit ClaimQuestRequest(int questId = {})
      : Request(VexRequestTypes::Normal::ClaimQuest), QuestId(questId) {}

  static constexpr auto Fields() {
    using S = ClaimQuestRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::QuestId));
  }
};

// No member here says which quest was claimed. Whoever handles the reward and needs the quest has
// to remember the QuestId it sent.
struct ClaimQuestResponse : core::Response {
  RewardContainer Reward;

  static constexpr auto Fields() {
    using S = ClaimQuestResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::Reward));
  }
};

struct GetDailyChallengesResponse : core::Response {
  // Qualified because the member bears the name of its type; the same goes for
  // TossDailyChallengeResponse.
  records::DailyChallenges DailyChallenges;
  std::int64_t SecondsToNextDailyChallengeUnlock = 0;

  static constexpr auto Fields() {
    using S = GetDailyChallengesResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::DailyChallenges),
                                            Field("b", &S::SecondsToNextDailyChallengeUnlock));
  }
};

struct TossDailyChallengeRequest : core::Request {
  // 0 is the default as well as a number a caller may pass, so a forgotten argument cannot be told
  // from slot 0.
  int SlotToToss = 0;

  explicit TossDailyChallengeRequest(int slotToToss = {})
      : Request(VexRequestTypes::Normal::TossDailyChallenge), SlotToToss(slotToToss) {}

  static constexpr auto Fields() {
    using S = TossDailyChallengeRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("s", &S::SlotToToss));
  }
};

// Brings the whole set of challenges along with the slot, so the receiver can replace what it
// holds instead of patching one entry. The slot is "a" here and "s" in the request, and the
// seconds move from "b" in GetDailyChallengesResponse to "c".
struct TossDailyChallengeResponse : core::Response {
  int SlotClaimed = 0;
  records::DailyChallenges DailyChallenges;
  std::int64_t SecondsToNextDailyChallengeUnlock = 0;

  static constexpr auto Fields() {
    using S = TossDailyChallengeResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::SlotClaimed), Field("b", &S::DailyChallenges),
                                            Field("c", &S::SecondsToNextDailyChallengeUnlock));
  }
};

struct GetAchievementsResponse : core::Response {
  AchievementMap Achievements;

  static constexpr auto Fields() {
    using S = GetAchievementsResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::Achievements));
  }
};

struct ClaimAchievementRequest : core::Request {
  int AchievementId = 0;

  // The message type is a plural, ClaimAchievements, yet the request carries one id.
  explicit ClaimAchievementRequest(int achievementId = {})
      : Request(VexRequestTypes::Normal::ClaimAchievements), AchievementId(achievementId) {}

  static constexpr auto Fields() {
    using S = ClaimAchievementRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::AchievementId));
  }
};

struct ClaimAchievementResponse : core::Response {
  // Coins and gems are plain numbers, where 0 means none of them. ItemReward is optional instead,
  // so that an item numbered 0 is not taken for no item.
  int CoinReward = 0;
  int GemReward = 0;
  int AchievementId = 0;
  AchievementData NewAchievementStatus;
  std::optional<int> ItemReward;

  static constexpr auto Fields() {
    using S = ClaimAchievementResponse;
    using describe::Field;
    // "s" is the coins here, but the layer in GotAchievementCompletedResponse; "i" is the
    // achievement's id in both.
    return describe::Extend<core::Response>(Field("s", &S::CoinReward), Field("h", &S::GemReward),
                                            Field("i", &S::AchievementId),
                                            Field("a", &S::NewAchievementStatus), Field("b", &S::ItemReward));
  }
};

// Said by the server.
struct GotAchievementCompletedResponse : core::Response {
  int AchievementId = 0;
  int AchievementType = 0;
  // Since layers count from 1, the 0 it starts with is no layer. To index a list that starts at 0,
  // subtract one: layer 3 is entry 2.
  int LayerIndex = 0;  // from 1

  static constexpr auto Fields() {
    using S = GotAchievementCompletedResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("i", &S::AchievementId), Field("t", &S::AchievementType),
                                            Field("s", &S::LayerIndex));
  }
};

struct GetProgressionPathStateResponse : core::Response {
  // Holds the leagues themselves, not a count or the highest one, so gaps are possible: with 1 and
  // 3 in it, 2 is still unclaimed. Search it for a league rather than comparing.
  std::vector<int> AlreadyClaimedProgressionPathLeagues;

  static constexpr auto Fields() {
    using S = GetProgressionPathStateResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::AlreadyClaimedProgressionPathLeagues));
  }
};

struct ClaimProgressionPathStepRequest : core::Request {
  int League = 0;  // a ProgressionPathLeague

  // Takes an int, so a scoped enumerator has to be cast by the caller.
  explicit ClaimProgressionPathStepRequest(int league = {})
      : Request(VexRequestTypes::Normal::ClaimProgressionPathStep), League(league) {}

  static constexpr auto Fields() {
    using S = ClaimProgressionPathStepRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::League));
  }
};

struct ClaimProgressionPathStepResponse : core::Response {
  int LeagueClaimed = 0;
  // Optional, unlike the reward of ClaimQuestResponse: LeagueClaimed can arrive without it.
  std::optional<RewardContainer> Reward;

  static constexpr auto Fields() {
    using S = ClaimProgressionPathStepResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::LeagueClaimed), Field("b", &S::Reward));
  }
};

}  // namespace nimbrel::vexmoor::records
