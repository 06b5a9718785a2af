#pragma once
#include "navigation/BaseScene.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::scenes {

// The menu's way to the crown path: how many crowns the player has, and whether a reward waits there.
class CrownPlate : public navigation::BaseScene {
 public:
  Handle<Label> Crowns;
  Handle<Node> Claimable;

  void GoToCrownPath();
  void OnStart() override;
  void SuccessCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Crowns", &CrownPlate::Crowns),
                          describe::Field("Claimable", &CrownPlate::Claimable));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("GoToCrownPath", &CrownPlate::GoToCrownPath));
  }

 private:
  void Show();
};

}  // namespace nimbrel::vexmoor::scenes
