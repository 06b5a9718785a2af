#pragma once
#include <cstdint>
#include <vector>

#include "core/time/Clock.h"
#include "records/DailyChallenges.h"

namespace nimbrel::vexmoor::model {

// The player's challenges, and when the next one unlocks.
class DailyChallengeState {
 public:
  records::DailyChallenges DailyChallenges;
  std::int64_t SecondsUntilNextUnlock = 0;  // counted from
  core::Time UnlockTimeSampledAt{};
  bool ForceRefreshOnLoadMainMenu = false;

  int SecondsToNextUnlock() const;
  // Since the times above were received.
  int GetTimeSinceTimestampUpdate() const;
  // The server is asked at most once a minute.
  bool CanRefreshDailyChallenges() const;
  void RefreshDailyChallengeTimestamp();

  // What a match has counted: the progress of each id. Others stay as they are.
  void UpdateWithGameServerValues(const std::vector<int>& ids, const std::vector<int>& progressions);

 private:
  core::Time _lastRefreshedDailyChallenges{};
};

}  // namespace nimbrel::vexmoor::model
