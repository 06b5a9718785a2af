/*
 * Counts a day's remaining coin videos and the games played, starting a new day from the maximum
 * in the award configuration.
 */
#pragma once
#include "describe/Fields.h"
#include "records/AwardConfiguration.h"

namespace nimbrel::vexmoor::records {

// What is left of a day's rewarded videos.
struct DailyRewards {
  int RemainingDailyCoinVideos = 0;
  int GamesPlayedToday = 0;

  static DailyRewards CreateDailyRewardsForNewDay(const AwardConfiguration& awards) {
    // The values fill the members in the order of their declaration, so the two must keep that
    // order.
    return {awards.DailyCoinVideos.Max, 0};
  }
  int GetRemainingRewardsForType(RewardType type) const {
    return type == RewardType::CoinVideo ? RemainingDailyCoinVideos : 0;
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("fd", &DailyRewards::RemainingDailyCoinVideos),
                          describe::Field("g", &DailyRewards::GamesPlayedToday));
  }
};

}  // namespace nimbrel::vexmoor::records
