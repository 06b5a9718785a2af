#pragma once
#include <vector>

#include "model/Countdowns.h"
#include "records/DailyChallenges.h"

namespace nimbrel::vexmoor::model {

// The player's challenges, and when the next one unlocks.
class DailyChallengeState {
 public:
  records::DailyChallenges DailyChallenges;
  Countdown NextUnlock;
  bool ForceRefreshOnLoadMainMenu = false;

  // The server is asked at most once a minute.
  bool CanRefreshDailyChallenges() const;
  void RefreshDailyChallengeTimestamp();

  // What a match has counted: the progress of each id. Others stay as they are.
  void UpdateWithGameServerValues(const std::vector<int>& ids, const std::vector<int>& progressions);

 private:
  core::Time _lastRefreshedDailyChallenges{};
};

}  // namespace nimbrel::vexmoor::model
