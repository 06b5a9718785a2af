#include "scenes/startup/LoadingScene.h"

#include <fmt/format.h>

#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "navigation/Singularity.h"
#include "platform/device/Device.h"
#include "platform/loading/Scenes.h"
#include "platform/loop/Engine.h"
#include "platform/objects/Time.h"
#include "scenes/common/Bars.h"
#include "scenes/startup/ConfigUpdate.h"
#include "ui/FloatingText.h"
#include "ui/ModalDialogue.h"
#include "ui/ads/AdInterface.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using navigation::ChangeScene;

void LoadingScene::OnStart() {
  BaseScene::OnStart();
  // The account was refused, or another one is to be found by this device.
  if (Storage::IsWipeDue()) {
    Storage::WipeDevice();
    // Nobody has agreed yet to be known again.
    HasConsent = false;
  }
  navigation::Singularity::Instance();
  VersionText->Text = Device::AppVersion;
  ShowShare();
  _signIn.LoadScreens = [] {
    ui::AdInterface::Instance().InitAds();
    ui::PopupText::LoadPopupTextResources();
  };
}

void LoadingScene::ShowShare() {
  Bars::SetImageBarRectSize(*Bar, _shown);
  LoadingText->Text = fmt::format("{0:.0f}%", _shown * 100);
}

void LoadingScene::SayThereIsNoNetwork() {
  _isOffline = true;
  model::VexAnalytics::LogSimpleEvent("no_internet_available");
  ui::ModalDialogue::CreateForceYes("SETTINGS/NO_INTERNET_HEADER", "SETTINGS/NO_INTERNET_BODY",
                                    [] { Engine::Quit(); });
}

void LoadingScene::OnFrame() {
  // The first pictures come before anything that takes time.
  if (!SignsIn || _isOffline) return;
  ++_frames;
  if (_frames == 3) ChangeScene::LoadScene(ChangeScene::main, true);
  HasConsent = HasConsent || model::PlayerAccount::GetGDPRConsent();
  if (_frames == 4) {
    if (!Device::IsNetworkReachable()) return SayThereIsNoNetwork();
    if (!HasConsent) ChangeScene::LoadScene(ChangeScene::GDPR, true);
  }
  // The consent screen closes itself, and everything else waits for it.
  if (_frames >= 4 && !HasConsent) _frames = 4;
  if (_frames == 5) _signIn.Start();
  if (_frames < 5) return;
  _isOver = _signIn.Update(Time::Frame()) || _isOver;
  _shown = std::min(_signIn.GetBarTarget(), _shown + Time::Frame() * 1.6f);
  ShowShare();
  if (!_isOver || _shown < 1) return;
  ConfigUpdate::IsNeeded() ? Scenes::Load("configupdate", LoadMode::Single) : ChangeScene::LoadMainMenu();
}

}  // namespace nimbrel::vexmoor::scenes
