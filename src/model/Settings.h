#pragma once
#include "model/Preference.h"

namespace nimbrel::vexmoor::model {

// A switch of the settings pages. What the player has set is on the disk at once.
class Setting {
 public:
  constexpr explicit Setting(std::string_view key, bool whenMissing = true) : _stored(key, whenMissing) {}

  bool Get() const { return _stored.Get(); }
  void WriteIfMissing() const { _stored.WriteIfMissing(); }
  void Set(bool on) {
    _stored.Set(on);
    platform::Preferences::Save();
  }
  operator bool() const { return Get(); }

 private:
  Preference<bool> _stored;
};

// What the player has chosen for this device.
class Settings {
 public:
  // Writes the defaults that are missing, and sets the volume.
  Settings();

  Setting ChatEnabled{"chat"};
  Setting MusicEnabled{"music"};
  // Videos are loaded in a local network only.
  Setting BonusChestOnlyWifi{"bonuschestonlywifi", false};

  // Notices while the app is closed: all of them, the quest of the day's, the timed ones.
  Setting NotificationsEnabled{"notifications"};
  Setting DailyChallengeNotificationsEnabled{"notificationsDailyChallenges"};
  Setting ArenaNotificationsEnabled{"timedNotifications"};
  // What may drop down over a screen.
  Setting GameInviteNotificationsEnabled{"gameInvitesNotifications"};
  Setting FriendRequestNotificationsEnabled{"showedFriendNotification"};
  Setting DropdownDuringGameplay{"dropdownDuringGameplay"};
  Setting ClanMOTD{"clanMOTD"};
  // Shows latency in a match.
  Setting NetworkDebugging{"network_debugging", false};

  bool GetSoundEnabled() const { return _soundEnabled; }
  void SetSoundEnabled(bool on);
  void UpdateSoundVoulume() const;

  bool TargetedAdsOptout = false;
  bool HideNewsFeed = false;  // the server's wish

 private:
  Setting _soundEnabled{"sound"};
};

}  // namespace nimbrel::vexmoor::model
