#pragma once
#include <optional>

#include "core/time/Clock.h"
#include "records/Achievements.h"

namespace nimbrel::vexmoor::model {

// How far the player has come with each achievement. The phone's own list follows.
class AchievementState {
 public:
  // Nothing until the server has sent them.
  std::optional<records::AchievementMap> Achievements;
  core::Time LastAskedForAchievements{};

  const records::AchievementData* GetAchievement(int id) const {
    return Achievements ? Achievements->Find(id) : nullptr;
  }
  // At most once a minute.
  bool ShouldAskForAchievements() const;

  // After the server has sent them anew.
  void CheckForCompletedAchievementsAndUpdateGameServices() const;
  static void UnlockAchievement(const records::AchievementConfig* config,
                                const records::AchievementData* data);
  static void UnlockAchievementsStepsBelowCurrent(const records::AchievementConfig& config, int stepIndex);
  // The phone's list, over the game, which is no reason to hang up.
  static void ShowList();
};

}  // namespace nimbrel::vexmoor::model
