#pragma once
#include "model/Storage.h"
#include "platform/scene/Time.h"
#include "platform/ui/Graphics.h"
#include "utils/BaseScene.h"
#include "utils/ChangeScene.h"

namespace nimbrel::vexmoor::scenes {

// The player has reached a new level.
class LevelUpScene : public utils::BaseScene {
 public:
  Handle<Label> levelLabel;

  void OnStart() override {
    BaseScene::OnStart();
    levelLabel->Text = std::to_string(model::Storage::Instance().PlayerAccount->GetLevel());
  }
  void OnFrame() override { _shownFor += Time::Frame(); }
  // A tap that was meant for what lay below doesn't take it away.
  void Close() {
    constexpr float SeenAfter = 0.5f;
    if (_shownFor >= SeenAfter) utils::ChangeScene::UnloadSceneOf(*this);
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("levelLabel", &LevelUpScene::levelLabel));
  }
  static constexpr auto Operations() { return std::tuple(Operation("Close", &LevelUpScene::Close)); }

 private:
  float _shownFor = 0;  // seconds
};

}  // namespace nimbrel::vexmoor::scenes
