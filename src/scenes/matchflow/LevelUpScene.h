#pragma once
#include "model/Storage.h"
#include "navigation/BaseScene.h"
#include "navigation/ChangeScene.h"
#include "platform/objects/Time.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::scenes {

// The player has reached a new level.
class LevelUpScene : public navigation::BaseScene {
 public:
  Handle<Label> levelLabel;

  static void Show() { navigation::ChangeScene::LoadScene(navigation::ChangeScene::LevelUp, true); }

  void OnStart() override {
    BaseScene::OnStart();
    levelLabel->Text = std::to_string(model::Storage::Instance().PlayerAccount->GetLevel());
  }
  void OnFrame() override { _shownFor += Time::Frame(); }
  // A tap that was meant for what lay below doesn't take it away.
  void Close() {
    constexpr float SeenAfter = 0.5f;
    if (_shownFor >= SeenAfter) navigation::ChangeScene::UnloadSceneOf(*this);
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("levelLabel", &LevelUpScene::levelLabel));
  }
  static constexpr auto Operations() { return std::tuple(Operation("Close", &LevelUpScene::Close)); }

 private:
  float _shownFor = 0;  // seconds
};

}  // namespace nimbrel::vexmoor::scenes
