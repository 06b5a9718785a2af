#pragma once
#include "describe/Enums.h"
#include "platform/input/Input.h"
#include "platform/ui/Graphics.h"
#include "platform/values/Curve.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

enum class DpadStyle { Free = 0, FourDirections = 1, EightDirections = 2 };

// The pad that moves the player: base and knob jump to where the finger goes down within the pad's area, the
// knob follows the finger, and a finger that runs further than the pad's radius pulls the base along. What it
// says holds until the next event, so the match can read it in every frame.
class TouchInputDPad : public Component, public PressTarget, public DragTarget {
 public:
  // Without a finger it fades, so that nobody hides below it.
  float BasePadAlphaActive = 1, BasePadAlphaInactive = 0.6f;
  float KnobAlphaActive = 1, KnobAlphaInactive = 0.6f;
  bool ResetPositionOnRelease = true;
  Handle<Image> BasePad, Knob;
  // Touches are measured and the pad is placed in this object's units, from its centre.
  Handle<Node> Area;
  DpadStyle Style = DpadStyle::Free;
  // What a share of the radius counts for; without keys, for itself.
  Curve Sensitivity;

  // No longer than 1.
  Vector2 GetCurrentNormalizedDrag() const { return NormalizedToMax(_lastDrag, _radius, Sensitivity); }
  static Vector2 NormalizedToMax(Vector2 drag, float max, const Curve& sensitivity = {});
  static Vector2 ClampDirections(Vector2 drag, DpadStyle style);
  bool IsDragging() const { return _dragging; }
  // Lets go, whatever the finger does.
  void ResetDragPad();

  void OnWake() override;
  void OnFrame() override;
  void OnDisable() override { ResetDragPad(); }
  void OnPointerDown(const Touch& touch) override;
  void OnPointerUp(const Touch&) override { ResetDragPad(); }
  void OnDrag(const Touch& touch) override;
  void OnEndDrag(const Touch&) override { ResetDragPad(); }

  static constexpr auto Fields() {
    using P = TouchInputDPad;
    using describe::Field;
    return describe::List(Field("BasePadAlphaActive", &P::BasePadAlphaActive),
                          Field("BasePadAlphaInactive", &P::BasePadAlphaInactive),
                          Field("KnobAlphaActive", &P::KnobAlphaActive),
                          Field("KnobAlphaInactive", &P::KnobAlphaInactive),
                          Field("ResetPositionOnRelease", &P::ResetPositionOnRelease),
                          Field("BasePad", &P::BasePad), Field("Knob", &P::Knob), Field("Canvas", &P::Area),
                          Field("Style", &P::Style), Field("Sensitivity", &P::Sensitivity));
  }

 private:
  // The knob stays left of the middle of the screen, and in its lower half.
  static constexpr float KnobRightmost = -166.75f, KnobTopmost = 0;

  Vector2 ToArea(const Touch& touch) const;
  void Show(Vector2 base, Vector2 knob);

  bool _dragging = false;
  Vector2 _lastDrag{0}, _base{0}, _besideFinger{0};
  Vector3 _startPos{0};
  float _radius = 0, _presence = 1;
};

}  // namespace nimbrel::vexmoor::gameplay

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::gameplay::DpadStyle> {
  using S = vexmoor::gameplay::DpadStyle;
  static constexpr std::pair<std::string_view, S> Names[] = {
      {"Free", S::Free}, {"FourDirections", S::FourDirections}, {"EightDirections", S::EightDirections}};
};
