#pragma once
#include "navigation/BaseScene.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// Where help and other players are, and the code by which the support staff finds the account.
class SupportScene : public navigation::BaseScene {
 public:
  Handle<Label> version, supportCodeText;
  Handle<ui::VornButton> copyCode;
  Handle<Node> supportCodeCopiedBubble;

  void NeedHelp();
  // Into the players' chat.
  void OnFeedbackButtonPressed();
  void BUTTON_CopySupportCode();

  void OnWake() override;
  void OnStart() override;
  void SuccessCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using S = SupportScene;
    using describe::Field;
    return describe::List(Field("version", &S::version), Field("supportCodeText", &S::supportCodeText),
                          Field("copyCode", &S::copyCode),
                          Field("supportCodeCopiedBubble", &S::supportCodeCopiedBubble));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("NeedHelp", &SupportScene::NeedHelp),
                      Operation("OnFeedbackButtonPressed", &SupportScene::OnFeedbackButtonPressed),
                      Operation("BUTTON_CopySupportCode", &SupportScene::BUTTON_CopySupportCode));
  }
};

}  // namespace nimbrel::vexmoor::scenes
