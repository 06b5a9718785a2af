/*
 * Picks, of the two ids that an achievement step carries, the one for the given phone system.
 * Other platforms get a warning in the log and an empty string, which callers have to expect.
 */
#include "config/Achievements.h"

#include "core/log/Logger.h"

namespace nimbrel::vexmoor::config {

std::string GetPlatformAchievementId(const records::AchievementStep& step, platform::Platform platform) {
  switch (platform) {
    case platform::Platform::IPhone:
      return step.AppleAchievementId;
    case platform::Platform::Android:
      return step.GoogleAchievementId;
    case platform::Platform::Other:
      break;
  }
  core::Loggers::Config.Warn("No platform achievement {0} for {1}", step.Text,
                             platform::Device::PlatformName());
  return "";
}

}  // namespace nimbrel::vexmoor::config
