#pragma once
#include <string>

#include "platform/objects/Event.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Touch.h"

namespace nimbrel::platform {

// A line of text that the player can write. A tap on it takes the focus; a tap elsewhere or the return key
// ends the editing.
class InputField : public Component, public PressTarget {
 public:
  Handle<Label> TextLabel;
  bool Interactable = true;
  // In code points; 0 is no limit.
  int CharacterLimit = 0;
  Event<std::string> OnValueChanged;
  Event<std::string> OnEndEdit;

  const std::string& Text() const { return _text; }
  // Setting the same text raises no event.
  void SetText(const std::string& text);

  // The field that gets what is typed; null when there is none.
  static InputField* Focused();
  static void FocusOn(InputField* field);
  static void HandleKey(Key key);
  static void HandleText(const std::string& text);

  void OnWake() override;
  void OnDisable() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Text", &InputField::_text),
                          describe::Field("Label", &InputField::TextLabel),
                          describe::Field("Interactable", &InputField::Interactable),
                          describe::Field("CharacterLimit", &InputField::CharacterLimit),
                          describe::Field("OnValueChanged", &InputField::OnValueChanged),
                          describe::Field("OnEndEdit", &InputField::OnEndEdit));
  }

 private:
  std::string _text;
};

// The engine's plain button. Most buttons are a VornButton instead.
class Button : public Component, public PressTarget {
 public:
  bool Interactable = true;
  Event<> OnClick;

  void OnPointerClick(const Touch&) override {
    if (Interactable) OnClick();
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("Interactable", &Button::Interactable),
                          describe::Field("OnClick", &Button::OnClick));
  }
};

}  // namespace nimbrel::platform
