/*
 * Spaces out the requests for daily challenges and takes over the progress that a match has
 * counted.
 */
#include "model/DailyChallengeState.h"

#include <algorithm>

#include "config/Config.h"
#include "core/log/Logger.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::model {

using services::Clock;
using std::chrono::seconds;

bool DailyChallengeState::CanRefreshDailyChallenges() const {
  return Clock::Steady().Now() - _lastRefreshedDailyChallenges >= seconds(60);
}

// To be called with each request: CanRefreshDailyChallenges doesn't move the time itself.
void DailyChallengeState::RefreshDailyChallengeTimestamp() {
  _lastRefreshedDailyChallenges = Clock::Steady().Now();
}

void DailyChallengeState::UpdateWithGameServerValues(const std::vector<int>& ids,
                                                     const std::vector<int>& progressions) {
  const auto awards = config::Config::Instance()->AwardConfig;
  for (auto& [key, challenge] : DailyChallenges) {
    const int id = challenge.GetChallengeId();
    // An id that isn't found gets the place ids.size(), which the check below skips. It also skips
    // ids without a value: with 3 ids and 2 progressions, the id at place 2 is left alone. Of a
    // repeated id the first counts.
    const auto place = static_cast<std::size_t>(std::find(ids.begin(), ids.end(), id) - ids.begin());
    if (place >= std::min(ids.size(), progressions.size())) continue;
    challenge.SetProgression(progressions[place], awards->GetDailyChallengeData(id));
    core::Loggers::Player.Debug("Got updated daily challenge values from server {0} : {1}", id,
                                progressions[place]);
  }
}

}  // namespace nimbrel::vexmoor::model
