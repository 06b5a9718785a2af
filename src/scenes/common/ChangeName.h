#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "core/json/JsonMessages.h"
#include "platform/ui/InputField.h"
#include "platform/ui/Localisation.h"
#include "scenes/common/WaitForReply.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {
class VornButton;
}

namespace nimbrel::vexmoor::scenes {

// A field for a new name, and what is wrong with it. The screen that has it hears the server's answer, and
// passes on a refusal.
class ChangeName : public Component {
 public:
  Handle<InputField> UsernernameInputField;
  Handle<Node> ChangeNameButton;
  Handle<ui::VornButton> acceptNameButton;
  Handle<Localize> InfoText, ErrorText;

  // The term of what is wrong with a name; empty when it can be asked for.
  static std::string_view FindFault(std::string_view name, std::string_view current, bool isWaiting);

  void OnChangeNameButtonPress();
  void PressedMobileKeyboardInputField();
  void CloseChangeName();
  void SetServerErrorFeedback(const core::Response& reply);

  void OnWake() override;
  void OnEnable() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using C = ChangeName;
    using describe::Field;
    return describe::List(Field("UsernernameInputField", &C::UsernernameInputField),
                          Field("ChangeNameButton", &C::ChangeNameButton),
                          Field("acceptNameButton", &C::acceptNameButton), Field("InfoText", &C::InfoText),
                          Field("ErrorText", &C::ErrorText));
  }
  static constexpr auto Operations() {
    using C = ChangeName;
    return std::tuple(Operation("OnChangeNameButtonPress", &C::OnChangeNameButtonPress),
                      Operation("PressedMobileKeyboardInputField", &C::PressedMobileKeyboardInputField),
                      Operation("CloseChangeName", &C::CloseChangeName));
  }

 private:
  void Check(const std::string& text);
  void Say(std::string_view error);

  // The first place in the name where a letter was typed that it can't have.
  std::optional<std::ptrdiff_t> _lostLetterAt;
  WaitForReply _reply;
};

}  // namespace nimbrel::vexmoor::scenes
