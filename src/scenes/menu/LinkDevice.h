#pragma once
#include "navigation/BaseScene.h"
#include "platform/ui/InputField.h"
#include "platform/ui/Localisation.h"

namespace nimbrel::vexmoor::scenes {

// Takes the account to a phone of the other kind: the old one shows a code for two minutes, and the new one
// enters it. Both have to be signed in to their game service; whoever isn't is told so, and the page closes.
class LinkDevice : public navigation::BaseScene {
 public:
  static constexpr std::size_t RequiredCodeLength = 12;

  // One of them is shown at a time. LinkApple and LinkGoogle tell the old phone's player what to do on a new
  // one of that kind.
  Handle<Node> RootPanel, LinkApple, LinkGoogle, LinkCode, LinkEnterCode, LinkSamePlatform;
  Handle<Label> CodeLabel;
  Handle<Node> WaitingForCode;
  Handle<LocalizationParams> TimeRemaining;
  Handle<InputField> CodeInput;
  Handle<Localize> LinkSamePlatformText;

  // In three groups of four.
  static std::string FormatCode(const std::string& code);

  void Back() { Show(RootPanel); }
  void ThisIsTheOldDevice();
  void ThisIsTheNewDevice() { Show(LinkEnterCode); }
  void GetCode();
  void PressedCodeInput();
  void EnteredCode();
  void ShowHowToReconnectSameDevicePopup();
  void Close();

  void OnStart() override;
  void OnFrame() override;
  void SuccessCallback(const core::Response& reply) override;
  void ErrorCallback(const core::Response& reply) override;

  static constexpr auto Fields() {
    using L = LinkDevice;
    using describe::Field;
    return describe::List(Field("RootPanel", &L::RootPanel), Field("LinkApple", &L::LinkApple),
                          Field("LinkGoogle", &L::LinkGoogle), Field("LinkCode", &L::LinkCode),
                          Field("LinkEnterCode", &L::LinkEnterCode),
                          Field("LinkSamePlatform", &L::LinkSamePlatform), Field("CodeLabel", &L::CodeLabel),
                          Field("WaitingForCode", &L::WaitingForCode),
                          Field("TimeRemaining", &L::TimeRemaining), Field("CodeInput", &L::CodeInput),
                          Field("LinkSamePlatformText", &L::LinkSamePlatformText));
  }
  static constexpr auto Operations() {
    using L = LinkDevice;
    return std::tuple(Operation("Back", &L::Back), Operation("ThisIsTheOldDevice", &L::ThisIsTheOldDevice),
                      Operation("ThisIsTheNewDevice", &L::ThisIsTheNewDevice),
                      Operation("GetCode", &L::GetCode), Operation("PressedCodeInput", &L::PressedCodeInput),
                      Operation("EnteredCode", &L::EnteredCode),
                      Operation("ShowHowToReconnectSameDevicePopup", &L::ShowHowToReconnectSameDevicePopup),
                      Operation("Close", &L::Close));
  }

 private:
  void CloseWith(std::string_view headerTerm, std::string_view bodyTerm, const std::string& service = "");
  void Show(const Handle<Node>& panel);
  void ShowCode(const std::string& code, int seconds);
  void ShowTime();

  bool _receivedCode = false;
  float _timeRemaining = 0;
};

}  // namespace nimbrel::vexmoor::scenes
