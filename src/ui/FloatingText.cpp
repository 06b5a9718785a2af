#include "ui/FloatingText.h"

#include <algorithm>

#include "platform/draw/Canvas.h"
#include "platform/loading/SceneFiles.h"
#include "platform/objects/Time.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::ui {

void FloatingText::CreateFloatingText(std::string_view term, float lifeTime,
                                      const ParamValues& headerParams) {
  if (_instance)
    _instance->_timer = std::max(_instance->_timer, _instance->_lifeTime - _instance->_fadeOutTime);
  const Node* original = SceneFiles::Template("Prefab/UI/FloatingText");
  FloatingText* made = original ? original->Copy().Get<FloatingText>() : nullptr;
  if (!made) return;
  made->_lifeTime = lifeTime;
  if (made->Text) {
    const Node& label = made->Text->Owner();
    if (Localize* localized = label.Get<Localize>()) localized->SetTerm(term);
    LocalizationParamUtils::Apply(headerParams, label.Get<LocalizationParams>());
  }
  _instance = made;
}

void FloatingText::OnStart() {
  Owner().KeepAlive();
  if (Text) Text->Tint.a = 0;
  if (Shadow) _shadowInitialAlpha = std::exchange(Shadow->Tint.a, 0.0f);
}

void FloatingText::OnFrame() {
  _timer += Time::Frame();
  float alpha = 1;
  if (_timer > 0 && _timer < _fadeInTime) {
    alpha = _timer / _fadeInTime;
  } else if (_timer > _lifeTime - _fadeOutTime) {
    alpha = 1 - (_timer - (_lifeTime - _fadeOutTime)) / _fadeOutTime;
  }
  alpha = std::clamp(alpha, 0.0f, 1.0f);
  if (Text) Text->Tint.a = alpha;
  if (Shadow) {
    Shadow->Tint.a = alpha * _shadowInitialAlpha;
    const float speed = _timer < _lifeTime * 0.25f ? 10.0f : 5.0f;
    Shadow->Owner().SetPosition(Shadow->Owner().Position() + Vector3(0, Time::Frame() * speed, 0));
  }
  if (_timer > _lifeTime) Owner().Destroy();
}

// ---------------------------------------------------------------- popups

void PopupText::LoadPopupTextResources() {
  SceneFiles::Template("Prefab/UI/PopupText");
}

PopupText* PopupText::CreateTextPopupInScreenSpace(Node& anchor, Vector3 screenPosition,
                                                   const std::string& text) {
  const Node* original = SceneFiles::Template("Prefab/UI/PopupText");
  PopupText* popup = original ? original->Copy(&anchor).Get<PopupText>() : nullptr;
  if (!popup) return nullptr;
  if (Canvas* canvas = popup->Owner().Get<Canvas>()) canvas->SortingLayer = SortingLayer::UIOverlay;
  popup->Owner().SetPosition(screenPosition);
  if (popup->TextLabel) popup->TextLabel->Text = text;
  return popup;
}

PopupText* PopupText::CreateTextPopupInScreenSpace(Node& anchor, Vector3 screenPosition,
                                                   const std::string& text, Color textColour,
                                                   Color outlineColour) {
  PopupText* popup = CreateTextPopupInScreenSpace(anchor, screenPosition, text);
  if (popup && popup->TextLabel) popup->TextLabel->Tint = textColour;
  if (popup && popup->OutlineEffect) popup->OutlineEffect->EffectColor = outlineColour;
  return popup;
}

void PopupText::DelayAnimation(float seconds) {
  _createdAtTimestamp = services::Clock::Steady().Now() +
                        std::chrono::duration_cast<core::Ticks>(std::chrono::duration<float>(seconds));
}

void PopupText::SetDeltaPosition(Vector3 delta) {
  _animatePosition = true;
  _startPosition = Owner().Position();
  _targetPosition = _startPosition + delta;
}

void PopupText::SetLocalDeltaPosition(Vector3 offset, Vector3 delta) {
  _animatePositionLocal = true;
  _startPosition = Owner().LocalPosition() + offset;
  _targetPosition = _startPosition + delta;
}

void PopupText::Show(bool shown) {
  if (TextLabel) TextLabel->SetEnabled(shown);
  if (OutlineEffect) OutlineEffect->SetEnabled(shown);
}

void PopupText::OnWake() {
  Show(false);
}

void PopupText::OnStart() {
  // A delay that was asked for already counts.
  if (!_createdAtTimestamp) _createdAtTimestamp = services::Clock::Steady().Now();
}

void PopupText::OnFrame() {
  const float age =
      std::chrono::duration<float>(services::Clock::Steady().Now() - *_createdAtTimestamp).count();
  if (age < 0) return;
  if (age > _secondsToLive) return Owner().Destroy();
  Show(true);
  if (TextLabel) TextLabel->Tint.a = std::min({age, 1.0f, _secondsToLive - age});
  const Vector3 position = glm::mix(_startPosition, _targetPosition, age / _secondsToLive);
  if (_animatePosition) Owner().SetPosition(position);
  if (_animatePositionLocal) Owner().SetLocalPosition(position);
}

}  // namespace nimbrel::vexmoor::ui
