#pragma once
#include "platform/audio/Audio.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

// The music of the menus. It begins with the first main menu, outlives all screens, and falls silent for
// matches, web pages and videos.
class MusicHandler : public Component {
 public:
  Handle<AudioSource> audioSource;

  // Null when there is none.
  static MusicHandler* Get() { return _singleton.Get(); }
  // Makes it from its template, unless it is there.
  static void MakeOnce();
  static void Clear();
  static void OnStartVideoAd();
  static void OnFinishedVideoAd();

  // Reads the player's setting.
  void OnUpdateMusicSettings();
  void Mute() { Fade(0, 0.5f); }
  void UnMute();

  void OnWake() override;
  void OnFrame() override;
  void OnDestroy() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("audioSource", &MusicHandler::audioSource));
  }

 private:
  void Fade(float target, float seconds);

  static inline Handle<MusicHandler> _singleton;
  int _onLoaded = 0, _onUnloaded = 0;
  bool _musicEnabled = false, _mainMenuLoadOnce = false;
  float _originalVolume = 1;
  float _volumeChangeTime = 0, _volumeChangeTimer = 0;
  float _volumChangeStartVolume = 0, _volumChangeTargetVolume = 0;  // shares of the original one
};

}  // namespace nimbrel::vexmoor::ui
