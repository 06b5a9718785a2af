#pragma once
#include "navigation/BaseScene.h"
#include "platform/ui/Graphics.h"
#include "ui/SpriteMapper.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// The picture that others see beside the player's name: all that the player may use, to choose from.
class Icons : public navigation::BaseScene {
 public:
  // With an Image "Icon", what is shown on a "Chosen" one, and a NotificationIcon for new ones.
  Handle<ui::VornButton> IconTemplate;
  Handle<Node> GridLayout;
  Handle<Image> Shown;  // the chosen one
  std::shared_ptr<const ui::SpriteMapper> SpriteMapper;

  void OnStart() override;

  static constexpr auto Fields() {
    using I = Icons;
    using describe::Field;
    return describe::List(Field("IconTemplate", &I::IconTemplate), Field("GridLayout", &I::GridLayout),
                          Field("Shown", &I::Shown), Field("SpriteMapper", &I::SpriteMapper));
  }

 private:
  void Select(int icon);
  void ShowSelected();

  std::vector<std::pair<int, Handle<Node>>> _cells;  // by icon
};

// Shows its object while there are icons that the player hasn't seen.
class NewIconsBadge : public Component {
 public:
  void OnStart() override;

 private:
  void Refresh();
};

}  // namespace nimbrel::vexmoor::scenes
