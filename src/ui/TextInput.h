#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/device/Device.h"
#include "platform/ui/InputField.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

// What players may type. As a component, which no scene has so far, it filters an input field, whose events
// are bound to it.
class InputChecker : public Component {
 public:
  Handle<InputField> Input;
  // Leaves letters and digits alone, of any language.
  bool RemoveWhitespace = false;
  bool AllowHashTag = false;

  // ASCII letters and digits; a search keeps "#" as well.
  static std::string SanitizeUsername(std::string_view text);
  static std::string SanitizePlayerSearch(std::string_view text);
  static std::string SanitizeChat(std::string_view text) { return std::string(text); }
  // Characters beyond the basic plane, such as emoji, always go. The label may be null; it is aligned to the
  // right when the text reads from there.
  static std::string CheckInputString(std::string_view text, bool onlyAllowLettersAndDigits, bool checkArabic,
                                      bool allowHashTag, Label* textLabel);

  void OnValueChanged() { Check(false); }
  void OnEndEdit() { Check(true); }

  static constexpr auto Fields() {
    return describe::List(describe::Field("Input", &InputChecker::Input),
                          describe::Field("RemoveWhitespace", &InputChecker::RemoveWhitespace),
                          describe::Field("AllowHashTag", &InputChecker::AllowHashTag));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("OnValueChanged", &InputChecker::OnValueChanged),
                      Operation("OnEndEdit", &InputChecker::OnEndEdit));
  }

 private:
  void Check(bool checkArabic);
};

// The one user of the phone's on-screen keyboard. It reports the text in progress, and the end of it.
class MobileKeyboardController : public Component {
 public:
  using Action = std::function<void(const std::string&)>;

  // Null when there is none.
  static MobileKeyboardController* Instance() { return _instance.Get(); }
  // It begins with what stands in the field, which the actions fill, and goes when nobody can write there any
  // more. On cancel, the text is the last one that was reported while typing.
  static void OpenKeyboard(InputField& field, Action onChange, Action onSubmit, Action onCancel);
  // Also when there is none.
  static void CloseKeyboard();
  // Closes the keyboard and forgets who asked for it.
  void Clear();

  void OnWake() override;
  void OnFrame() override;

 private:
  static inline Handle<MobileKeyboardController> _instance;
  Handle<InputField> _field;
  std::shared_ptr<ScreenKeyboard> _mobileKeyboard;
  std::string _wipString;
  Action _onChange, _onSubmit, _onCancel;
};

// Below an input field: on a phone it turns the field off, so that a tap reaches the screen's own handler,
// which opens the keyboard above. Elsewhere it goes away.
class MobileKeyboardBlocker : public Component {
 public:
  void OnWake() override;
};

}  // namespace nimbrel::vexmoor::ui
