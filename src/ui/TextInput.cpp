#include "ui/TextInput.h"

#include "core/log/Logger.h"
#include "platform/text/Utf8.h"
#include "utils/StringUtils.h"

namespace nimbrel::vexmoor::ui {
namespace {

std::string KeepAscii(std::string_view text, bool keepHash) {
  std::string kept;
  for (const char c : text) {
    const bool isAlphanumeric = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
    if (isAlphanumeric || (keepHash && c == '#')) kept += c;
  }
  return kept;
}

}  // namespace

std::string InputChecker::SanitizeUsername(std::string_view text) {
  return KeepAscii(text, false);
}
std::string InputChecker::SanitizePlayerSearch(std::string_view text) {
  return KeepAscii(text, true);
}

std::string InputChecker::CheckInputString(std::string_view text, bool onlyAllowLettersAndDigits,
                                           bool checkArabic, bool allowHashTag, Label* textLabel) {
  std::u32string characters = ToCharacters(text);
  std::erase_if(characters, [&](char32_t c) {
    const bool isWanted =
        !onlyAllowLettersAndDigits || IsLetter(c) || IsDigit(c) || (allowHashTag && c == U'#');
    return c > 0xFFFF || !isWanted;
  });
  std::string checked = ToUtf8(characters);
  if (checkArabic) checked = vexapp::StringUtils::CheckArabic(checked);
  if (textLabel) {
    std::erase_if(characters, [](char32_t c) { return !IsLetter(c); });
    vexapp::StringUtils::RightAdjustTextIfContainsArabic(ToUtf8(characters), textLabel);
  }
  return checked;
}

void InputChecker::Check(bool checkArabic) {
  if (!Input) return;
  Input->SetText(
      CheckInputString(Input->Text(), RemoveWhitespace, checkArabic, AllowHashTag, Input->TextLabel.Get()));
}

void MobileKeyboardController::OnWake() {
  if (_instance) core::Loggers::System.Error("Error! Already have a mobile keyboard controller instance");
  _instance = this;
}

void MobileKeyboardController::OpenKeyboard(InputField& field, Action onChange, Action onSubmit,
                                            Action onCancel) {
  MobileKeyboardController* const controller = Instance();
  if (!controller) {
    core::Loggers::System.Error("Error! No mobile keyboard controller instance");
    return;
  }
  controller->_onChange = std::move(onChange);
  controller->_onSubmit = std::move(onSubmit);
  controller->_onCancel = std::move(onCancel);
  controller->_field = &field;
  controller->_wipString = field.Text();
  controller->_mobileKeyboard = ScreenKeyboard::Open(field.Text(), field.CharacterLimit);
}

void MobileKeyboardController::CloseKeyboard() {
  if (MobileKeyboardController* const controller = Instance()) controller->Clear();
}

void MobileKeyboardController::Clear() {
  if (_mobileKeyboard) _mobileKeyboard->Close();
  _mobileKeyboard = nullptr;
  _onChange = _onSubmit = _onCancel = nullptr;
  _wipString.clear();
}

void MobileKeyboardController::OnFrame() {
  const auto keyboard = _mobileKeyboard;
  if (!keyboard) return;
  // As when the party's leader begins a match, or another page is opened.
  if (!_field || !_field->Interactable || !_field->Owner().IsActive()) return Clear();
  if (keyboard->IsActive) {
    if (!_onChange || keyboard->Text == _wipString) return;
    // The callback may clear what it is called from.
    const Action onChange = _onChange;
    onChange(std::string(keyboard->Text));
    // What the field doesn't take can't be seen, and nobody would know what the next key erases.
    if (_field) _wipString = keyboard->Text = _field->Text();
    return;
  }
  if (!keyboard->IsCancelled && !keyboard->IsDone) return;
  const Action answer = keyboard->IsCancelled ? _onCancel : _onSubmit;
  if (answer) answer(keyboard->IsCancelled ? std::string(_wipString) : keyboard->Text);
  Clear();
}

void MobileKeyboardBlocker::OnWake() {
  if (!Device::IsMobile()) return Owner().Destroy();
  InputField* field = Owner().Parent() ? Owner().Parent()->Get<InputField>() : nullptr;
  if (field) field->SetEnabled(false);
}

}  // namespace nimbrel::vexmoor::ui
