#include "ui/ForceClickOverlay.h"

#include "platform/loading/SceneFiles.h"
#include "platform/objects/Time.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::ui {

ForceClickOverlay* ForceClickOverlay::CreateOverlay(OverlayParameters parameters) {
  if (parameters.OnPressCallback) _actionList.push_back(parameters.OnPressCallback);
  if (!_lastInstantiatedOverlay) {
    const Node* const original = SceneFiles::Template("Prefab/UI/ForcePressOverlay");
    if (!original) return nullptr;
    _lastInstantiatedOverlay = original->Copy().Get<ForceClickOverlay>();
  }
  ForceClickOverlay& overlay = *_lastInstantiatedOverlay;
  overlay.UnhookButton();
  overlay._step = std::move(parameters);
  overlay.HookButton();
  overlay.ShowHint();
  const OverlayParameters& step = overlay._step;
  overlay.Background->Owner().SetActive(!step.HideBackground);
  if (step.TransparentBackground) overlay.Background->Tint = Color(0);
  const bool hasNoWayOut = step.TransparentBackground && !step.HideBackground && step.KeepAlive;
  overlay._forcedCloseIn = hasNoWayOut && !step.OnPressCallback ? SecondsWithoutWayOut : 0;
  return &overlay;
}

void ForceClickOverlay::ForceCloseOverlay() {
  _actionList.clear();
  if (!_lastInstantiatedOverlay) return;
  _lastInstantiatedOverlay->UnhookButton();
  _lastInstantiatedOverlay->Owner().Destroy();
  _lastInstantiatedOverlay = nullptr;
}

void ForceClickOverlay::HookButton() {
  VornButton* const button = _step.ButtonToAllowPressesOn.Get();
  if (!button) return;
  if (_step.DoNotCopyButton) {
    _listener = button->onPointerUpCallback.Add(WhileAlive(*this, [this] { Close(); }));
    return PlaceHand(button->Owner());
  }
  Node& copy = button->Owner().Copy(CopyContainer.Get());
  copy.Scale = Vector3(1);
  copy.Rect = RectLayout{};
  copy.SetSize(button->Owner().Size());
  copy.SetPosition(button->Owner().Position());
  _copy = copy.Get<VornButton>();
  _copy->onPointerUpCallback.Add(*this, [this] { Close(); });
  PlaceHand(copy);
  CanvasGroup* const group = button->Owner().Get<CanvasGroup>();
  _hidden = group ? group : &button->Owner().Add<CanvasGroup>();
  _hidden->Alpha = 0;
}

void ForceClickOverlay::UnhookButton() {
  if (_copy) _copy->Owner().Destroy();
  if (_hand) _hand->Destroy();
  if (_hidden) _hidden->Alpha = 1;
  if (_step.ButtonToAllowPressesOn && _listener)
    _step.ButtonToAllowPressesOn->onPointerUpCallback.Remove(_listener);
  _copy = nullptr;
  _hand = nullptr;
  _hidden = nullptr;
  _listener = 0;
}

void ForceClickOverlay::PlaceHand(Node& parent) {
  const Node* const original = SceneFiles::Template("Prefab/UI/Hand_Click");
  if (!original) return;
  _hand = &original->Copy(&parent);
  const auto isZero = [](Vector3 value) { return value == Vector3(0); };
  if (!isZero(_step.HelperClickScale)) _hand->Scale = _step.HelperClickScale;
  _hand->SetAnchoredPosition(isZero(_step.HelperClickPosition) ? Vector3(0, 110, 0)
                                                               : _step.HelperClickPosition);
  _hand->Rotation = FromEuler(Vector3(0, 0, _step.HelperClickRotation));
}

void ForceClickOverlay::ShowHint() {
  const bool isHinting = !_step.HelperText.empty();
  Bubble->SetActive(isHinting);
  Guide->SetActive(isHinting);
  if (!isHinting) return;
  HelperLabel->SetTerm(_step.HelperText);
  LocalizationParamUtils::Apply(_step.LocalizationParameters, HelperLabel->Owner().Get<LocalizationParams>());
  if (!_bubbleStart) _bubbleStart = Bubble->AnchoredPosition();
  Vector3 place = *_bubbleStart;
  if (_step.OverrideTextXPosition) place.x = static_cast<float>(*_step.OverrideTextXPosition);
  if (_step.OverrideTextYPosition) place.y = static_cast<float>(*_step.OverrideTextYPosition);
  Bubble->SetAnchoredPosition(place);
  MoveLeft(-_step.AvatarOffset);
}

void ForceClickOverlay::MoveLeft(float delta) {
  Guide->SetAnchoredPosition(Guide->AnchoredPosition() - Vector3(delta, 0, 0));
}

void ForceClickOverlay::ClickedOnFadedArea() {
  if (!_copy && !_step.DoNotCopyButton) Close();
}

void ForceClickOverlay::Close() {
  UnhookButton();
  if (_step.KeepAlive) {
    Bubble->SetActive(false);
    Guide->SetActive(false);
  } else {
    Owner().Destroy();
    _lastInstantiatedOverlay = nullptr;
  }
  if (_actionList.empty()) return;
  const auto next = std::move(_actionList.front());
  _actionList.pop_front();
  next();
}

void ForceClickOverlay::OnFrame() {
  // The screen below may move.
  if (_copy && _step.ButtonToAllowPressesOn)
    _copy->Owner().SetPosition(_step.ButtonToAllowPressesOn->Owner().Position());
  if (_forcedCloseIn <= 0) return;
  _forcedCloseIn -= Time::Frame();
  if (_forcedCloseIn <= 0) ForceCloseOverlay();
}

}  // namespace nimbrel::vexmoor::ui
