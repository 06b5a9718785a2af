/*
 * Passes the achievement progress that the server sent on to the phone's game service. For each
 * entry the config supplies the steps: those below the player's tier are unlocked, then the
 * progression of the current step is reported, both under the id that this platform uses. Nothing
 * remembers what has been reported, so each check sends everything again.
 */
#include "model/AchievementState.h"

#include <algorithm>

#include "config/Achievements.h"
#include "config/Config.h"
#include "core/log/Logger.h"
#include "model/Storage.h"
#include "services/Clock.h"
#include "services/GameService.h"

namespace nimbrel::vexmoor::model {

using core::Loggers;
using platform::Device;
using services::GameService;

// Only compares. Whoever asks must set LastAskedForAchievements, and from the steady clock, since
// times of different clocks can't be subtracted.
bool AchievementState::ShouldAskForAchievements() const {
  return services::Clock::Steady().Now() - LastAskedForAchievements >= std::chrono::minutes(1);
}

void AchievementState::CheckForCompletedAchievementsAndUpdateGameServices() const {
  if (!Achievements) return;
  if (!GameService::Instance().IsValid()) {
    return Loggers::System.Info("No valid game service for doing Achievements");
  }
  const auto awards = config::Config::Instance()->AwardConfig;
  for (const auto& [id, data] : *Achievements) UnlockAchievement(awards->GetAchievement(id), &data);
}

void AchievementState::UnlockAchievement(const records::AchievementConfig* config,
                                         const records::AchievementData* data) {
  if (!config || !data || config->Hidden) return;
  Loggers::Config.Trace("Player has progression for ach {0} {1} claimed: {2} tier: {3}", config->Title,
                        data->Progression, data->Claimed, data->Tier);
  UnlockAchievementsStepsBelowCurrent(*config, data->Tier);
  const records::AchievementStep* const step = config->GetStep(data->Tier);
  // Without a step for this tier there is no progression to report, but the steps below have been
  // unlocked by now.
  if (!step) return;
  const std::string id = config::GetPlatformAchievementId(*step, Device::Kind);
  Loggers::Config.Trace("Platform id: {0}, config step {1} prog: {2}", id, step->Text, data->Progression);
  if (!id.empty()) GameService::Instance().SetAchievementProgression(id, data->Progression);
}

void AchievementState::UnlockAchievementsStepsBelowCurrent(const records::AchievementConfig& config,
                                                           int stepIndex) {
  // Counts down from the step below stepIndex: index 2 of 5 steps unlocks 1, then 0, while index 7
  // of 5 starts at 4. Index 0 unlocks nothing.
  if (!config.MultipleSteps()) return;
  // The server may be ahead of this app's file.
  for (int below = std::min(stepIndex, config.GetNumberOfSteps()); below-- > 0;) {
    const std::string id = config::GetPlatformAchievementId(*config.GetStep(below), Device::Kind);
    if (!id.empty()) GameService::Instance().UnlockAchievement(id);
  }
}

void AchievementState::ShowList() {
  // Set first, so that the flag already stands when the list covers the game.
  Storage::Instance().PlayerAccount->CurrentlyWatchingAchievements = true;
  GameService::Instance().ShowAchievements();
}

}  // namespace nimbrel::vexmoor::model
