#pragma once
#include <string>
#include <vector>

#include "describe/Fields.h"
#include "describe/OrderedMap.h"

namespace nimbrel::vexmoor::records {

// A tier of an achievement. On a phone each tier is an achievement of the system's own.
struct AchievementStep {
  std::string Text;
  std::string GoogleAchievementId;
  std::string AppleAchievementId;
  int PlayerIcon = 0;  // that this tier awards

  static constexpr auto Fields() {
    using S = AchievementStep;
    using describe::Field;
    return describe::List(Field("text", &S::Text), Field("googleAchievementId", &S::GoogleAchievementId),
                          Field("appleAchievementId", &S::AppleAchievementId),
                          Field("playerIconAwarded", &S::PlayerIcon));
  }
};

struct AchievementConfig {
  std::string Title;
  bool Hidden = false;  // from the phone's own list
  std::vector<AchievementStep> Steps;

  int GetNumberOfSteps() const { return static_cast<int>(Steps.size()); }
  bool MultipleSteps() const { return Steps.size() > 1; }
  // Null, after a line, when there is no such step.
  const AchievementStep* GetStep(int stepIndex) const;

  static constexpr auto Fields() {
    return describe::List(describe::Field("title", &AchievementConfig::Title),
                          describe::Field("hidden", &AchievementConfig::Hidden),
                          describe::Field("steps", &AchievementConfig::Steps));
  }
};

// How far a player has come.
struct AchievementData {
  float Progression = 0;  // towards the current tier, as the phone's system wants it
  int Tier = 0;           // index of the current one
  int Claimed = 0;

  static constexpr auto Fields() {
    return describe::List(describe::Field("p", &AchievementData::Progression),
                          describe::Field("l", &AchievementData::Tier),
                          describe::Field("c", &AchievementData::Claimed));
  }
};

using AchievementMap = describe::OrderedMap<int, AchievementData>;

}  // namespace nimbrel::vexmoor::records
