#pragma once
#include "navigation/BaseScene.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::gameplay {
class VornSpriteMapper;
}

namespace nimbrel::vexmoor::scenes {

// Some gems for watching a video, a few times a day: the server knows how many.
class GemVideo : public navigation::BaseScene {
 public:
  Handle<ui::VornButton> _button;
  Handle<Node> _comeBackTomorrow;  // in the button's place; says why there is none
  // The gems fly from here to their counter.
  Handle<Node> _particleSource, _particleTarget;
  std::shared_ptr<const gameplay::VornSpriteMapper> spriteMapper;

  void ShowRewardedVideo();

  void OnStart() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using V = GemVideo;
    using describe::Field;
    return describe::List(Field("_button", &V::_button), Field("_comeBackTomorrow", &V::_comeBackTomorrow),
                          Field("_particleSource", &V::_particleSource),
                          Field("_particleTarget", &V::_particleTarget),
                          Field("spriteMapper", &V::spriteMapper));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("ShowRewardedVideo", &GemVideo::ShowRewardedVideo));
  }

 private:
  void Refresh();
};

}  // namespace nimbrel::vexmoor::scenes
