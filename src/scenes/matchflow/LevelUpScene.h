#pragma once
#include "model/Storage.h"
#include "platform/ui/Graphics.h"
#include "utils/BaseScene.h"

namespace nimbrel::vexmoor::scenes {

// The player has reached a new level.
class LevelUpScene : public utils::BaseScene {
 public:
  Handle<Label> levelLabel;

  void OnStart() override {
    BaseScene::OnStart();
    levelLabel->Text = std::to_string(model::Storage::Instance().PlayerAccount->GetLevel());
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("levelLabel", &LevelUpScene::levelLabel));
  }
};

}  // namespace nimbrel::vexmoor::scenes
