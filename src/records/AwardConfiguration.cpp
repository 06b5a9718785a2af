/*
 * Works out where quests begin and how much experience a level needs.
 */
#include "records/AwardConfiguration.h"

#include <algorithm>
#include <limits>

#include "core/log/Logger.h"

namespace nimbrel::vexmoor::records {

void AwardConfiguration::Init() {
  const auto& steps = ProgressionPath.Steps;
  const auto quests = std::find_if(steps.begin(), steps.end(),
                                   [](const ProgressionPathStep& step) { return step.QuestsUnlocked; });
  // The first such step replaces the number from the file, which stays when there is none.
  if (quests != steps.end()) ProgressionRatingRequiredForQuests = quests->RatingRequired;
}

int AwardConfiguration::GetXpNeededToLevelUp(int level) const {
  // MaxLevel may exceed the list: with 30 and 20 values, level 25 has no entry.
  if (CanLevelUp(level) && level >= 0 && level < static_cast<int>(XpValues.size())) {
    return XpValues[static_cast<std::size_t>(level)];
  }
  core::Loggers::Config.Debug("Can't level up {0} vs {1}", level, MaxLevel);
  return std::numeric_limits<int>::max();
}

}  // namespace nimbrel::vexmoor::records
