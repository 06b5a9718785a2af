#include "gameplay/hud/TouchInputDPad.h"

#include <algorithm>
#include <cmath>

#include "core/log/Logger.h"
#include "platform/ui/Canvas.h"

namespace nimbrel::vexmoor::gameplay {

Vector2 TouchInputDPad::NormalizedToMax(Vector2 drag, float max, const Curve& sensitivity) {
  const float length = glm::length(drag);
  if (length <= 0 || max <= 0) return Vector2(0);
  float share = std::min(length / max, 1.0f);
  if (!sensitivity.Keys.empty()) share = sensitivity.At(share);
  return drag / length * share;
}

Vector2 TouchInputDPad::ClampDirections(Vector2 drag, DpadStyle style) {
  const float length = glm::length(drag);
  if (length <= 0 || style == DpadStyle::Free) return drag;
  if (style == DpadStyle::FourDirections) {
    return std::abs(drag.x) >= std::abs(drag.y) ? Vector2(std::copysign(length, drag.x), 0)
                                                : Vector2(0, std::copysign(length, drag.y));
  }
  const auto whole = [&](float part) {
    return std::abs(part / length) > 0.5f ? std::copysign(1.0f, part) : 0.0f;
  };
  const Vector2 direction = glm::normalize(Vector2(whole(drag.x), whole(drag.y)));
  core::Loggers::Game.Debug("input dir {0} {1} final {2} {3}", drag.x / length, drag.y / length, direction.x,
                            direction.y);
  return direction;
}

void TouchInputDPad::OnWake() {
  _radius = BasePad->Owner().Size().x / 2;
  _startPos = BasePad->Owner().AnchoredPosition();
  _animator = Owner().Get<Animator>();
  ShowActive(false);
}

Vector2 TouchInputDPad::ToArea(const Touch& touch) const {
  const Canvas* canvas = Owner().GetInParents<Canvas>();
  return ScreenToLocal(*Area, touch.Position, canvas ? canvas->RenderCamera.Get() : nullptr);
}

void TouchInputDPad::ShowActive(bool active) {
  if (BasePad) BasePad->SetAlpha(active ? BasePadAlphaActive : BasePadAlphaInactive);
  if (Knob) Knob->SetAlpha(active ? KnobAlphaActive : KnobAlphaInactive);
}

void TouchInputDPad::OnPointerDown(const Touch& touch) {
  const Vector3 at(ToArea(touch), 0);
  BasePad->Owner().SetAnchoredPosition(at);
  Knob->Owner().SetAnchoredPosition(at);
  _dragging = true;
  ShowActive(true);
}

void TouchInputDPad::OnDrag(const Touch& touch) {
  if (!_dragging) return;
  const Vector2 finger = ToArea(touch);
  const Vector2 knob(std::min(finger.x, KnobRightmost), std::min(finger.y, KnobTopmost));
  Vector2 base(BasePad->Owner().AnchoredPosition());
  const float distance = glm::length(knob - base);
  if (distance > _radius) {
    // The base is kept inside only when it moves: a press near the edge would make the player run at once.
    base = glm::min(knob - (knob - base) / distance * _radius, Vector2(KnobRightmost - _radius, -_radius));
    BasePad->Owner().SetAnchoredPosition(Vector3(base, 0));
  }
  Knob->Owner().SetAnchoredPosition(Vector3(knob, 0));
  _lastDrag = ClampDirections(knob - base, Style);
}

void TouchInputDPad::ResetDragPad() {
  _lastDrag = Vector2(0);
  _dragging = false;
  ShowActive(false);
  if (ResetPositionOnRelease && BasePad && Knob) {
    BasePad->Owner().SetAnchoredPosition(_startPos);
    Knob->Owner().SetAnchoredPosition(_startPos);
  }
  if (_animator) _animator->Play("DragstickReset", 0, 0);
}

}  // namespace nimbrel::vexmoor::gameplay
