#pragma once
#include "navigation/BaseScene.h"
#include "platform/ui/Graphics.h"
#include "scenes/common/ChangeName.h"

namespace nimbrel::vexmoor::scenes {

// After the first matches: what shall the others call you? For three seconds nothing but the field can be
// touched, so that nobody closes it with a tap that was meant for the menu.
class ChooseNameScene : public navigation::BaseScene {
 public:
  Handle<ChangeName> ChangeNameScript;
  Handle<Image> Backgroun;
  Handle<Node> QuitButton;

  void OnWake() override;
  void OnFrame() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using S = ChooseNameScene;
    return describe::List(describe::Field("ChangeNameScript", &S::ChangeNameScript),
                          describe::Field("Backgroun", &S::Backgroun),
                          describe::Field("QuitButton", &S::QuitButton));
  }

 private:
  void ToggleRaycastButtons(bool canLeave);

  float TurnOnExitButtonsTimer = 3;
};

}  // namespace nimbrel::vexmoor::scenes
