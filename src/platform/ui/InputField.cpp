#include "platform/ui/InputField.h"

#include <algorithm>

namespace nimbrel::platform {

static Handle<InputField> focused;

// The bytes after the first of a character.
static bool GoesOn(char byte) {
  return (byte & 0xC0) == 0x80;
}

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
  } else if (key == Key::Backspace && !field->_text.empty()) {
    std::string text = field->_text;
    while (GoesOn(text.back()) && text.size() > 1) text.pop_back();
    text.pop_back();
    field->SetText(text);
  }
}

void InputField::HandleText(const std::string& typed) {
  InputField* const field = focused.Get();
  if (!field) return;
  std::string text = field->_text;
  auto length = text.size() - std::count_if(text.begin(), text.end(), GoesOn);
  for (const char byte : typed) {
    if (!GoesOn(byte) && field->CharacterLimit > 0 &&
        length++ >= static_cast<std::size_t>(field->CharacterLimit))
      break;
    text += byte;
  }
  field->SetText(text);
}

void InputField::OnWake() {
  if (TextLabel) TextLabel->Text = _text;
}

void InputField::OnDisable() {
  if (focused == this) FocusOn(nullptr);
}

}  // namespace nimbrel::platform
