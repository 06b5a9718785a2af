#include "scenes/common/ChangeName.h"

#include <algorithm>

#include "model/Storage.h"
#include "network/SocialServer.h"
#include "records/servers/AccountMessages.h"
#include "ui/TextInput.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using network::SocialServer;
using ui::InputChecker;
using ui::MobileKeyboardController;

std::string_view ChangeName::FindFault(std::string_view name, std::string_view current, bool isWaiting) {
  if (isWaiting) return "NAME/WAIT";
  if (name.size() < 3) return "NAME/TOO_SHORT";
  if (name.size() > 15) return "NAME/TOO_LONG";
  return name == current ? "NAME/SAME" : "";
}

void ChangeName::OnWake() {
  UsernernameInputField->OnValueChanged.Add(*this, [this](const std::string& text) { Check(text); });
}

// Nobody learns only from their new name what can't be in one. What was wrong before it is forgotten.
void ChangeName::Check(const std::string& text) {
  const std::string name = InputChecker::SanitizeUsername(text);
  if (name != text) {
    UsernernameInputField->SetText(name);
    const auto at = std::ranges::mismatch(name, text).in1 - name.begin();
    _lostLetterAt = std::min(_lostLetterAt.value_or(at), at);
  } else if (_lostLetterAt && std::ssize(name) <= *_lostLetterAt) {
    // Whoever goes back to where it would stand writes it in another way.
    _lostLetterAt.reset();
  }
  Say(_lostLetterAt ? "NAME/LETTERS" : "");
}

void ChangeName::OnEnable() {
  _reply.End();
  _lostLetterAt.reset();
  Say("");
  if (Storage::Instance().PlayerAccount->HaveFreeNameChange) return;
  UsernernameInputField->SetText(Storage::Instance().PlayerAccount->GetUsername());
  UsernernameInputField->Interactable = false;
  ChangeNameButton->SetActive(false);
  acceptNameButton->SetIsInteractable(false);
}

// Without an error, how often a name can be chosen: before it is too late.
void ChangeName::Say(std::string_view error) {
  const bool canChange = Storage::Instance().PlayerAccount->HaveFreeNameChange;
  InfoText->SetTerm(!error.empty() ? "" : canChange ? "NAME/ONCE" : "NAME/ALREADY_CHANGED");
  ErrorText->SetTerm(error);
}

void ChangeName::PressedMobileKeyboardInputField() {
  if (!UsernernameInputField->Interactable) return;
  // What can't be in a name is taken out there, as on a computer.
  const auto write = [field = UsernernameInputField](const std::string& text) {
    if (field) field->SetText(text);
  };
  MobileKeyboardController::OpenKeyboard(*UsernernameInputField, write, write, write);
}

void ChangeName::OnChangeNameButtonPress() {
  const std::string name = InputChecker::SanitizeUsername(UsernernameInputField->Text());
  UsernernameInputField->SetText(name);
  MobileKeyboardController::CloseKeyboard();
  const auto fault = FindFault(name, Storage::Instance().PlayerAccount->GetUsername(), _reply.IsWaiting());
  if (!fault.empty()) return Say(fault);
  SocialServer& server = SocialServer::Instance();
  if (!server.IsConnected() || !server.IsAuthenticated()) return Say("MISC/DISCONNECTED_LABEL");
  _reply.Begin();
  _lostLetterAt.reset();
  Say("");
  server.SendRequest(records::ChangeUsernameRequest(name));
}

void ChangeName::OnFrame() {
  if (_reply.HasGivenUp()) Say("MISC/TRY_AGAIN_LATER_BODY");
}

void ChangeName::SetServerErrorFeedback(const core::Response&) {
  _reply.End();
  Say("NAME/INVALID");
}

void ChangeName::CloseChangeName() {
  Owner().SetActive(false);
}

}  // namespace nimbrel::vexmoor::scenes
