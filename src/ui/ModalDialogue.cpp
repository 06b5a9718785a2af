#include "ui/ModalDialogue.h"

#include <algorithm>

#include "platform/loading/SceneFiles.h"
#include "platform/objects/Time.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::ui {

ModalDialogue* ModalDialogue::Open(std::string_view headerTerm, std::string_view bodyTerm, Action yes,
                                   Action no, Action cancel, const ParamValues& headerParams,
                                   const ParamValues& bodyParams, Buttons shown) {
  const Node* original = SceneFiles::Template("Prefab/UI/ModalDialogue");
  ModalDialogue* dialogue = original ? original->Copy().Get<ModalDialogue>() : nullptr;
  if (!dialogue) return nullptr;

  const auto write = [](const Handle<RichLabel>& label, std::string_view term, const ParamValues& params) {
    if (!label) return;
    if (Localize* localized = label->Owner().Get<Localize>()) localized->SetTerm(term);
    LocalizationParamUtils::Apply(params, label->Owner().Get<LocalizationParams>());
  };
  write(dialogue->HeaderText, headerTerm, headerParams);
  write(dialogue->BodyText, bodyTerm, bodyParams);

  const std::pair<Handle<VornButton>, Action> answers[] = {{dialogue->YesButton, yes},
                                                           {dialogue->RedButton, yes},
                                                           {dialogue->CheckmarkButton, yes},
                                                           {dialogue->NoButton, no},
                                                           {dialogue->CancelButton, cancel}};
  for (const auto& [button, action] : answers) {
    if (!button) continue;
    button->onPointerUpCallback.Add(*dialogue, [dialogue, run = action] { dialogue->Answer(run); });
    const bool isShown = std::any_of(shown.begin(), shown.end(),
                                     [&, &one = button](auto member) { return dialogue->*member == one; });
    button->Owner().SetActive(isShown);
  }
  if (dialogue->ClosingPanel) {
    dialogue->ClosingPanel->onPointerUpCallback.Add(*dialogue, [=] {
      if (dialogue->_planeCloseDelay <= 0) dialogue->Answer(cancel);
    });
  }
  return dialogue;
}

void ModalDialogue::Create(std::string_view headerTerm, std::string_view bodyTerm, Action yes, Action no,
                           Action cancel, const ParamValues& headerParams, const ParamValues& bodyParams) {
  Open(headerTerm, bodyTerm, std::move(yes), std::move(no), std::move(cancel), headerParams, bodyParams,
       {&ModalDialogue::YesButton, &ModalDialogue::NoButton, &ModalDialogue::CancelButton});
}

void ModalDialogue::CreateForceYes(std::string_view headerTerm, std::string_view bodyTerm, Action action,
                                   const ParamValues& headerParams, const ParamValues& bodyParams) {
  Open(headerTerm, bodyTerm, action, action, action, headerParams, bodyParams,
       {&ModalDialogue::CheckmarkButton});
}

void ModalDialogue::CreateRedYesButton(std::string_view headerTerm, std::string_view bodyTerm, Action yes,
                                       Action no, Action cancel, std::string_view yesButtonTerm,
                                       std::string_view noButtonTerm, const ParamValues& headerParams,
                                       const ParamValues& bodyParams) {
  const ModalDialogue* dialogue =
      Open(headerTerm, bodyTerm, std::move(yes), std::move(no), std::move(cancel), headerParams, bodyParams,
           {&ModalDialogue::NoButton, &ModalDialogue::RedButton, &ModalDialogue::CancelButton});
  const auto rename = [](const Handle<VornButton>& button, std::string_view term) {
    Localize* label = button && !term.empty() ? button->Owner().GetBelow<Localize>(true) : nullptr;
    if (label) label->SetTerm(term);
  };
  if (!dialogue) return;
  rename(dialogue->YesButton, yesButtonTerm);
  rename(dialogue->RedButton, yesButtonTerm);
  rename(dialogue->NoButton, noButtonTerm);
}

void ModalDialogue::Answer(const Action& action) {
  if (std::exchange(_answered, true)) return;
  Owner().Destroy();
  if (action) action();
}

void ModalDialogue::DestroyDialogueInstance() {
  if (!_dialogues.empty() && _dialogues.back()->CancelButton)
    _dialogues.back()->CancelButton->onPointerUpCallback();
}

void ModalDialogue::OnFrame() {
  if (_planeCloseDelay > 0) _planeCloseDelay -= Time::Frame();
}

}  // namespace nimbrel::vexmoor::ui
