#include "ui/MusicHandler.h"

#include <algorithm>

#include "model/Storage.h"
#include "platform/loading/SceneFiles.h"
#include "platform/loading/Scenes.h"
#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::ui {

static bool HasSoundsOfItsOwn(const Scene& scene) {
  return scene.Name == "ingame" || scene.Name == "webview";
}

void MusicHandler::MakeOnce() {
  if (_singleton) return;
  if (Node* const made = SceneFiles::Template("Prefab/Music")) made->Copy().KeepAlive();
}

void MusicHandler::Clear() {
  if (_singleton) _singleton->Owner().Destroy();
}

void MusicHandler::OnStartVideoAd() {
  if (_singleton) _singleton->Mute();
}
void MusicHandler::OnFinishedVideoAd() {
  if (_singleton && _singleton->_musicEnabled) _singleton->UnMute();
}

void MusicHandler::OnWake() {
  _singleton = this;
  _originalVolume = audioSource->Volume;
  _onLoaded = Scenes::OnLoaded().Add([this](const Scene& scene) {
    if (scene.Name == "mainmenu" && !std::exchange(_mainMenuLoadOnce, true)) {
      audioSource->Play();
      OnUpdateMusicSettings();
    }
    if (HasSoundsOfItsOwn(scene) && _musicEnabled) Mute();
  });
  _onUnloaded = Scenes::OnUnloaded().Add([this](const Scene& scene) {
    if (HasSoundsOfItsOwn(scene) && _musicEnabled) UnMute();
  });
}

void MusicHandler::OnDestroy() {
  Scenes::OnLoaded().Remove(_onLoaded);
  Scenes::OnUnloaded().Remove(_onUnloaded);
}

void MusicHandler::OnUpdateMusicSettings() {
  const bool isEnabled = model::Storage::Instance().Settings->MusicEnabled;
  if (isEnabled == std::exchange(_musicEnabled, isEnabled)) return;
  isEnabled ? UnMute() : Mute();
}

void MusicHandler::UnMute() {
  audioSource->Mute = false;
  Fade(1, 1);
}

void MusicHandler::Fade(float target, float seconds) {
  _volumChangeStartVolume = audioSource->Volume / _originalVolume;
  _volumChangeTargetVolume = target;
  _volumeChangeTime = _volumeChangeTimer = seconds;
}

void MusicHandler::OnFrame() {
  if (_volumeChangeTimer <= 0) return;
  _volumeChangeTimer -= Time::Frame();
  const float passed = std::clamp((_volumeChangeTime - _volumeChangeTimer) / _volumeChangeTime, 0.0f, 1.0f);
  audioSource->Volume =
      _originalVolume * std::lerp(_volumChangeStartVolume, _volumChangeTargetVolume, passed);
  if (audioSource->Volume <= 0) audioSource->Mute = true;
}

}  // namespace nimbrel::vexmoor::ui
