#pragma once
#include <string>

#include "platform/device/Device.h"
#include "records/Achievements.h"

namespace nimbrel::vexmoor::config {

// What this phone's system calls the step. Empty, after a line, on devices without such a system.
std::string GetPlatformAchievementId(const records::AchievementStep& step, platform::Platform platform);

}  // namespace nimbrel::vexmoor::config
