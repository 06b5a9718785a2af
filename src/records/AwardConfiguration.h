#pragma once
#include <vector>

#include "describe/Fields.h"
#include "describe/OrderedMap.h"
#include "records/Achievements.h"
#include "records/DailyChallenges.h"
#include "records/ProgressionPath.h"

namespace nimbrel::vexmoor::records {

// How often a day a kind of video is rewarded, and with how much.
struct DailyRewardConfig {
  int Max = 0;
  int Reward = 0;
  float Likelihood = 0;
  float Likelihood100 = 0;

  static constexpr auto Fields() {
    using S = DailyRewardConfig;
    using describe::Field;
    return describe::List(Field("max", &S::Max), Field("reward", &S::Reward),
                          Field("likelihood", &S::Likelihood), Field("likelihood100", &S::Likelihood100));
  }
};

struct DailyChallengeDataBase {
  DailyChallengeMap challenges;

  static constexpr auto Fields() {
    return describe::List(describe::Field("challenges", &DailyChallengeDataBase::challenges));
  }
};

// A player's long way: the file "awards" with levels, the crown path, challenges and achievements.
struct AwardConfiguration {
  static constexpr std::string_view Path = "awards";
  static constexpr std::string_view RequiredMembers[] = {"dailyChallenges", "xpValues"};

  DailyChallengeDataBase dailyChallenges;
  int version = 0;
  int MaxLevel = 0;
  std::vector<int> XpValues;  // experience from each level to the next
  DailyRewardConfig DailyCoinVideos;
  describe::OrderedMap<int, AchievementConfig> Achievements;
  ProgressionPathContainer ProgressionPath;
  int ProgressionRatingRequiredForQuests = 0;  // crowns
  int MaxProgressionPerAnimal = 0;             // crowns
  static constexpr int HighestCrowns = 500;    // of an animal, whatever the file says

  // Once, after reading: finds out from where on there are quests.
  void Init();

  bool CanLevelUp(int level) const { return level < MaxLevel; }
  // The largest number when there is no next level.
  int GetXpNeededToLevelUp(int level) const;
  bool HasUnlockedQuests(int progressionRating) const {
    return progressionRating >= ProgressionRatingRequiredForQuests;
  }
  bool HasNextLeague() const { return true; }
  // Null for what isn't there.
  const DailyRewardConfig* GetRewardConfigForRewardType(RewardType type) const {
    return type == RewardType::CoinVideo ? &DailyCoinVideos : nullptr;
  }
  const DailyChallengeData* GetDailyChallengeData(int id) const {
    return dailyChallenges.challenges.Find(id);
  }
  const AchievementConfig* GetAchievement(int id) const { return Achievements.Find(id); }

  static constexpr auto Fields() {
    using S = AwardConfiguration;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("dailyChallenges",                    &S::dailyChallenges),
        Field("version",                            &S::version),
        Field("maxLevel",                           &S::MaxLevel),
        Field("xpValues",                           &S::XpValues),
        Field("dailyCoinVideos",                    &S::DailyCoinVideos),
        Field("achievements",                       &S::Achievements),
        Field("progressionPath",                    &S::ProgressionPath),
        Field("ProgressionRatingRequiredForQuests", &S::ProgressionRatingRequiredForQuests),
        Field("maxProgressionPerAnimal",            &S::MaxProgressionPerAnimal));
    // clang-format on
  }
};

}  // namespace nimbrel::vexmoor::records
