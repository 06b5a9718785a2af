#include "model/Settings.h"

#include "platform/audio/Audio.h"

namespace nimbrel::vexmoor::model {

Settings::Settings() {
  Preference<int>("graphics", 2).WriteIfMissing();
  Preference<int>("completedOnboarding").WriteIfMissing();
  for (const Setting* const one :
       {&ChatEnabled, &BonusChestOnlyWifi, &_soundEnabled, &MusicEnabled, &NotificationsEnabled,
        &GameInviteNotificationsEnabled, &DropdownDuringGameplay, &ArenaNotificationsEnabled,
        &DailyChallengeNotificationsEnabled, &FriendRequestNotificationsEnabled, &ClanMOTD})
    one->WriteIfMissing();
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
