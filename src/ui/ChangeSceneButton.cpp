#include "ui/ChangeSceneButton.h"

#include <cmath>

#include "model/AchievementState.h"
#include "platform/device/Device.h"
#include "platform/device/Log.h"
#include "services/GameService.h"
#include "ui/ModalDialogue.h"

namespace nimbrel::vexmoor::ui {

using navigation::ChangeScene;

void ChangeSceneButton::OpenScenes() {
  if (IsScrollButton) return LoadScrollScene();
  if (sceneToEnter == ChangeScene::NONE) {
    return Log::Error("OpenScenes(): Set sceneIndex : sceneToEnter.Count == 0");
  }
  if (sceneToEnter == ChangeScene::MainMenu) return ChangeScene::LoadMainMenu();
  ChangeScene::LoadScene(sceneToEnter, mode == Mode::Additive, CloseOnAndroidBackButton);
}

void ChangeSceneButton::CloseScene() {
  if (sceneToExit == ChangeScene::NONE) {
    return Log::Error("CloseScene(): Set sceneIndex : sceneToExit.Count == 0");
  }
  ChangeScene::UnloadScene(sceneToExit);
}

void ChangeSceneButton::LoadScrollSceneIfNeeded(float currentScroll) {
  const auto isThere = [&](float scroll) { return std::abs(scroll - Scroll) < 1e-4f; };
  if (isThere(std::ceil(currentScroll)) || isThere(std::floor(currentScroll))) LoadScrollScene();
}

void ChangeSceneButton::OpenNativeAchievementsOverlay() {
  services::GameService& service = services::GameService::Instance();
  const auto show = model::AchievementState::ShowList;
  if (service.IsValid()) return show();
  const auto tell = [] {
    if (!Device::IsMobile())
      return ModalDialogue::CreateForceYes("QUESTS/ACHIEVEMENTS", services::GameService::OnlyOnPhones);
    ModalDialogue::CreateForceYes("SETTINGS/GOOGLE_PLAY_GAMES_ERROR_HEADER",
                                  "SETTINGS/GOOGLE_PLAY_GAMES_ERROR_BODY");
  };
  service.Authenticate([&service, show, tell] { service.IsValid() ? show() : tell(); }, tell);
}

}  // namespace nimbrel::vexmoor::ui
