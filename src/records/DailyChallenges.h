#pragma once
#include <cstdint>
#include <string>

#include "describe/Fields.h"
#include "describe/OrderedMap.h"

namespace nimbrel::vexmoor::records {

// What a challenge asks for, from the awards file. Fields have the names of the file's members.
struct DailyChallengeData {
  int id = 0;
  int pool = 0;
  std::string title = "INVALID CHALLENGE ID";
  std::string text = "INVALID CHALLENGE ID";
  int image = 0;
  bool hidden = false;
  int goal = 0;
  int refreshRate = 0;
  int rewardType = 1;
  int rewardAmount = 0;
  float saved = 0;

  // Challenges that stand in no file.
  static DailyChallengeData CreatePool2FakeDaily(int id, std::string title, std::string text, int goal);
  static DailyChallengeData CreatePool3FakeDaily(int id, std::string title, std::string text, int goal);

  static constexpr auto Fields() {
    using S = DailyChallengeData;
    using describe::Field;
    return describe::List(Field("id", &S::id), Field("pool", &S::pool), Field("title", &S::title),
                          Field("text", &S::text), Field("image", &S::image), Field("hidden", &S::hidden),
                          Field("goal", &S::goal), Field("refreshRate", &S::refreshRate),
                          Field("rewardType", &S::rewardType), Field("rewardAmount", &S::rewardAmount),
                          Field("saved", &S::saved));
  }
};

using DailyChallengeMap = describe::OrderedMap<int, DailyChallengeData>;

// A player's challenge, as the server sends it. What needs the definition takes it as an argument, null when
// the awards file has none.
class DailyChallengeInfo {
 public:
  static DailyChallengeInfo CreateOnboardingDailyChallenge(int id, int progression, bool achieved,
                                                           bool claimed,
                                                           const DailyChallengeData* definition);

  int GetChallengeId() const { return _challengeId; }
  int GetProgression() const { return _progression; }
  std::int64_t GetCompletedAtTimestamp() const { return _completedAt; }
  std::int64_t GetTimeLeft() const { return _timeLeft; }
  int GetEngagementEventId() const { return _engagementEventId; }

  bool IsOnboarding() const { return _challengeId >= 1000 && _challengeId <= 1999; }
  bool IsEngagementEvent() const { return _engagementEventId > 0; }
  bool IsCompleted() const { return _achieved == 1; }
  bool IsClaimed() const { return _claimed == 1; }
  void SetAchieved(bool achieved) { _achieved = achieved; }
  void SetClaimed(bool claimed) { _claimed = claimed; }
  // Reaching the goal achieves the challenge.
  void SetProgression(int progression, const DailyChallengeData* definition);
  float GetPercentComplete(const DailyChallengeData* definition) const;  // 0 to 1

  // The order of showing them: negative when this one comes first. It isn't one to sort by: of two that are
  // claimed each comes after the other.
  int CompareTo(const DailyChallengeInfo& other, const DailyChallengeMap& definitions) const;

  static constexpr auto Fields() {
    using S = DailyChallengeInfo;
    using describe::Field;
    return describe::List(Field("i", &S::_challengeId), Field("t", &S::_completedAt),
                          Field("l", &S::_timeLeft), Field("p", &S::_progression), Field("a", &S::_achieved),
                          Field("c", &S::_claimed), Field("d", &S::_engagementEventId));
  }

 private:
  int _challengeId = 0;
  std::int64_t _completedAt = 0;
  std::int64_t _timeLeft = 0;
  int _progression = 0;
  int _achieved = 0;  // 0 or 1, as is _claimed
  int _claimed = 0;
  int _engagementEventId = 0;
};

using DailyChallenges = describe::OrderedMap<int, DailyChallengeInfo>;

// The reward for logging in day after day.
struct ConsecutiveLogin {
  int Claimed = 0;

  static constexpr auto Fields() { return describe::List(describe::Field("c", &ConsecutiveLogin::Claimed)); }
};

}  // namespace nimbrel::vexmoor::records
