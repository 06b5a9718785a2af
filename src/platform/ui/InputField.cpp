#include "platform/ui/InputField.h"

#include "platform/text/Utf8.h"

namespace nimbrel::platform {

static Handle<InputField> focused;

void InputField::SetText(const std::string& text) {
  if (text == _text) return;
  _text = text;
  if (TextLabel) TextLabel->Text = _text;
  OnValueChanged(_text);
}

InputField* InputField::Focused() {
  return focused.Get();
}

void InputField::FocusOn(InputField* field) {
  if (field && (!field->Interactable || !field->IsActive())) field = nullptr;
  InputField* const last = focused.Get();
  if (last == field) return;
  focused = field;
  if (last && last->TextLabel) last->TextLabel->HasCaret = false;
  if (field && field->TextLabel) field->TextLabel->HasCaret = true;
  if (last) last->OnEndEdit(last->_text);
}

void InputField::HandleKey(Key key) {
  InputField* const field = focused.Get();
  if (!field) return;
  if (key == Key::Return) {
    FocusOn(nullptr);
  } else if (key == Key::Backspace) {
    std::string text = field->_text;
    EraseLast(text);
    field->SetText(text);
  }
}

void InputField::HandleText(const std::string& typed) {
  InputField* const field = focused.Get();
  if (!field) return;
  std::string text = field->_text;
  AddTyped(text, typed, field->CharacterLimit);
  field->SetText(text);
}

void InputField::OnWake() {
  if (TextLabel) TextLabel->Text = _text;
}

void InputField::OnDisable() {
  if (focused == this) FocusOn(nullptr);
}

}  // namespace nimbrel::platform
