#pragma once
#include "navigation/ChangeScene.h"

namespace nimbrel::vexmoor::ui {

// Opens or closes a screen from a scene file, where it is called ChangeScene:
//
//   "ChangeScene": {"sceneToEnter": "Settings", "mode": "Additive"},
//   "VornButton": {"OnClick": ["./ChangeScene.OpenScenes"]}
class ChangeSceneButton : public Component {
 public:
  enum class Mode : int { Single, Additive };

  navigation::ChangeScene::LoadableScene sceneToEnter = navigation::ChangeScene::NONE;
  Mode mode = Mode::Single;
  navigation::ChangeScene::LoadableScene sceneToExit = navigation::ChangeScene::NONE;
  bool CloseOnAndroidBackButton = false;
  float Scroll = 0;  // where LoadScrollSceneIfNeeded opens it
  bool IsScrollButton = false;

  void OpenScenes();
  void CloseScene();
  void LoadScrollScene() { navigation::ChangeScene::LoadScene(sceneToEnter, true); }
  void LoadScrollSceneIfNeeded(float currentScroll);
  // The phone's own list; whoever isn't signed in there is asked to first.
  void OpenNativeAchievementsOverlay();

  static constexpr auto Fields() {
    using S = ChangeSceneButton;
    using describe::Field;
    return describe::List(Field("sceneToEnter", &S::sceneToEnter), Field("mode", &S::mode),
                          Field("sceneToExit", &S::sceneToExit),
                          Field("CloseOnAndroidBackButton", &S::CloseOnAndroidBackButton),
                          Field("Scroll", &S::Scroll), Field("IsScrollButton", &S::IsScrollButton));
  }
  static constexpr auto Operations() {
    using S = ChangeSceneButton;
    return std::tuple(Operation("OpenScenes", &S::OpenScenes), Operation("CloseScene", &S::CloseScene),
                      Operation("StartScroll", &S::LoadScrollScene),
                      Operation("LoadScrollScene", &S::LoadScrollScene),
                      Operation("LoadScrollSceneIfNeeded", &S::LoadScrollSceneIfNeeded),
                      Operation("OpenNativeAchievementsOverlay", &S::OpenNativeAchievementsOverlay));
  }
};

}  // namespace nimbrel::vexmoor::ui

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::ui::ChangeSceneButton::Mode> {
  using E = vexmoor::ui::ChangeSceneButton::Mode;
  static constexpr std::pair<std::string_view, E> Names[] = {{"Single", E::Single},
                                                             {"Additive", E::Additive}};
};
