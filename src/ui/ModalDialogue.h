#pragma once
#include <functional>
#include <vector>

#include "ui/LocalizationParams.h"

namespace nimbrel::vexmoor::ui {

class VornButton;

// The one message box: a header, a body, and up to three ways to answer. Several can be open, the newest on
// top. Each gives one answer, however many buttons are hit before it is gone.
class ModalDialogue : public Component {
 public:
  using Action = std::function<void()>;

  Handle<RichLabel> HeaderText, BodyText;
  Handle<VornButton> YesButton, NoButton, RedButton, CheckmarkButton, CancelButton;
  // Covers everything around the box. It takes no taps in the first second, which are meant for something
  // else.
  Handle<VornButton> ClosingPanel;

  // Yes, No and Cancel; a tap outside and the back key cancel.
  static void Create(std::string_view headerTerm, std::string_view bodyTerm, Action yes, Action no,
                     Action cancel, const ParamValues& headerParams = {}, const ParamValues& bodyParams = {});
  // A notice: every way out runs the action.
  static void CreateForceYes(std::string_view headerTerm, std::string_view bodyTerm, Action action = nullptr,
                             const ParamValues& headerParams = {}, const ParamValues& bodyParams = {});
  // No, a red Yes and Cancel. Empty button terms keep what the buttons say.
  static void CreateRedYesButton(std::string_view headerTerm, std::string_view bodyTerm, Action yes,
                                 Action no, Action cancel, std::string_view yesButtonTerm,
                                 std::string_view noButtonTerm, const ParamValues& headerParams = {},
                                 const ParamValues& bodyParams = {});

  // Until the end of the frame in which the last one was answered.
  static bool DialogueExists() { return !_dialogues.empty(); }
  // Cancels the top one.
  static void DestroyDialogueInstance();

  void OnWake() override { _dialogues.push_back(this); }
  void OnDestroy() override { std::erase(_dialogues, this); }
  void OnFrame() override;

  static constexpr auto Fields() {
    using D = ModalDialogue;
    using describe::Field;
    return describe::List(Field("HeaderText", &D::HeaderText), Field("BodyText", &D::BodyText),
                          Field("YesButton", &D::YesButton), Field("NoButton", &D::NoButton),
                          Field("RedButton", &D::RedButton), Field("CheckmarkButton", &D::CheckmarkButton),
                          Field("CancelButton", &D::CancelButton), Field("ClosingPanel", &D::ClosingPanel));
  }

 private:
  using Buttons = std::initializer_list<Handle<VornButton> ModalDialogue::*>;
  // Null when the template is missing.
  static ModalDialogue* Open(std::string_view headerTerm, std::string_view bodyTerm, Action yes, Action no,
                             Action cancel, const ParamValues& headerParams, const ParamValues& bodyParams,
                             Buttons shown);
  void Answer(const Action& action);

  static inline std::vector<ModalDialogue*> _dialogues;
  float _planeCloseDelay = 1;
  bool _answered = false;
};

}  // namespace nimbrel::vexmoor::ui
