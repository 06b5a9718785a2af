#include "model/Settings.h"

#include "platform/audio/Audio.h"

namespace nimbrel::vexmoor::model {
namespace {

struct Default {
  std::string_view Key;
  int Value;
};
constexpr Default Defaults[] = {{"graphics", 2},
                                {"chat", 1},
                                {"bonuschestonlywifi", 0},
                                {"completedOnboarding", 0},
                                {"sound", 1},
                                {"music", 1},
                                {"notifications", 1},
                                {"gameInvitesNotifications", 1},
                                {"dropdownDuringGameplay", 1},
                                {"timedNotifications", 1},
                                {"notificationsDailyChallenges", 1},
                                {"showedFriendNotification", 1},
                                {"clanMOTD", 1}};

}  // namespace

Settings::Settings() {
  for (const auto& [key, value] : Defaults) {
    if (!platform::Preferences::Has(key)) platform::Preferences::SetInt(key, value);
  }
  UpdateSoundVoulume();
}

void Settings::SetSoundEnabled(bool on) {
  _soundEnabled.Set(on);
  UpdateSoundVoulume();
}

void Settings::UpdateSoundVoulume() const {
  platform::Audio::Volume = _soundEnabled ? 1.0f : 0.0f;
}

}  // namespace nimbrel::vexmoor::model
