#include "gameplay/hud/TouchInputDPad.h"

#include <algorithm>
#include <cmath>

#include "core/log/Logger.h"
#include "platform/draw/Canvas.h"
#include "platform/objects/Time.h"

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
}

Vector2 TouchInputDPad::ToArea(const Touch& touch) const {
  const Canvas* canvas = Owner().GetInParents<Canvas>();
  return ScreenToLocal(*Area, touch.Position, canvas ? canvas->RenderCamera.Get() : nullptr);
}

void TouchInputDPad::OnFrame() {
  constexpr float FadeSeconds = 0.4f;
  _presence = _dragging ? 1 : std::max(0.0f, _presence - Time::Frame() / FadeSeconds);
  if (BasePad) BasePad->SetAlpha(std::lerp(BasePadAlphaInactive, BasePadAlphaActive, _presence));
  if (Knob) Knob->SetAlpha(std::lerp(KnobAlphaInactive, KnobAlphaActive, _presence));
}

void TouchInputDPad::Show(Vector2 base, Vector2 knob) {
  // Whatever they are anchored to.
  BasePad->Owner().SetPosition(Area->ToWorld(Vector3(base, 0)));
  Knob->Owner().SetPosition(Area->ToWorld(Vector3(knob, 0)));
  _base = base;
}

void TouchInputDPad::OnPointerDown(const Touch& touch) {
  const Vector2 finger = ToArea(touch);
  // Near the edge the pad stands beside the finger: there is room to run in every direction, and nobody runs
  // before the finger moves.
  const Vector2 base = glm::min(finger, Vector2(KnobRightmost, KnobTopmost) - _radius);
  _besideFinger = base - finger;
  Show(base, base);
  _dragging = true;
}

void TouchInputDPad::OnDrag(const Touch& touch) {
  // A thumb that stayed down while there was nobody to steer goes on from where it was put.
  if (!_dragging) OnPointerDown({touch.Finger, touch.PressedAt, touch.PressedAt, Vector2(0)});
  const Vector2 most(KnobRightmost, KnobTopmost);
  const Vector2 knob = glm::min(ToArea(touch) + _besideFinger, most);
  Vector2 base = _base;
  const float distance = glm::length(knob - base);
  if (distance > _radius) base = glm::min(knob - (knob - base) / distance * _radius, most - _radius);
  Show(base, knob);
  _lastDrag = ClampDirections(knob - base, Style);
}

void TouchInputDPad::ResetDragPad() {
  _lastDrag = Vector2(0);
  _dragging = false;
  if (ResetPositionOnRelease && BasePad && Knob) {
    BasePad->Owner().SetAnchoredPosition(_startPos);
    Knob->Owner().SetAnchoredPosition(_startPos);
  }
}

}  // namespace nimbrel::vexmoor::gameplay
