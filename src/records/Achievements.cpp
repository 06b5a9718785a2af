/*
 * Looks up a tier of an achievement by its index; one out of range, negative ones included, is
 * logged as an error and gives null.
 */
#include "records/Achievements.h"

#include "core/log/Logger.h"

namespace nimbrel::vexmoor::records {

const AchievementStep* AchievementConfig::GetStep(int stepIndex) const {
  if (stepIndex >= 0 && stepIndex < GetNumberOfSteps()) return &Steps[static_cast<std::size_t>(stepIndex)];
  core::Loggers::Config.Error("Could not find Achievement stepIndex {0} of {1} steps available", stepIndex,
                              GetNumberOfSteps());
  return nullptr;
}

}  // namespace nimbrel::vexmoor::records
