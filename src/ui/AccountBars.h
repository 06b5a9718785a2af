#pragma once
#include <functional>

#include "model/PlayerProperties.h"
#include "platform/motion/Tween.h"
#include "platform/ui/Graphics.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

// A bar of one picture that is drawn as far as it is filled.
class ProgressBar : public Component {
 public:
  Handle<Image> fill;

  void SetFill(float progress) { fill->SetFillAmount(progress); }
  // In a second, after the delay.
  void AnimateFill(float oldProgress, float newProgress, float delay);

  static constexpr auto Fields() { return describe::List(describe::Field("fill", &ProgressBar::fill)); }
  static constexpr auto Operations() { return std::tuple(Operation("SetFill", &ProgressBar::SetFill)); }
};

// A bar whose front grows to where the layer behind it stands already. Both are pictures in the same frame;
// a value of 0..1 is the part of its width.
class ProgressBarRect : public Component {
 public:
  using OnUpdateEvent = std::function<void(float fill, float time)>;

  // The second one may be missing, and so may the last, which lies over them when there is nothing left to
  // fill.
  Handle<Image> _fill, _prefill, _fullyFilledBar;
  // Seconds before the front moves, and while it does.
  float _delay = 1, _duration = 1;

  bool IsActive() const { return _tween.IsAlive(); }
  void Set(float fill) { Set(fill, fill); }
  void Set(float fill, float prefill);
  // Calls onUpdate on the way, with the share of the time that has passed, and onComplete at its end.
  void DoFill(float fill, std::function<void()> onComplete, OnUpdateEvent onUpdate);
  // Ends the way at its end or where it is. Nobody hears of it.
  void CompleteRoutine();
  void CancelRoutine() { _tween.Kill(); }

  static constexpr auto Fields() {
    using B = ProgressBarRect;
    using describe::Field;
    return describe::List(Field("_fill", &B::_fill), Field("_prefill", &B::_prefill),
                          Field("_fullyFilledBar", &B::_fullyFilledBar), Field("_delay", &B::_delay),
                          Field("_duration", &B::_duration));
  }

 private:
  static void Draw(const Handle<Image>& bar, float value);
  void DrawFill(float value);

  Tween _tween;
  float _targetFill = 0;
};

// Writes how many coins or gems the player has into the label beside it, and stays right. What a quest brings
// is counted once it has flown there.
class CurrencyLabel : public Component {
 public:
  void SetLabel();

  void OnWake() override;
  void OnStart() override { SetLabel(); }

 protected:
  explicit CurrencyLabel(model::PlayerProperty property) : _property(property) {}

 private:
  model::PlayerProperty _property;
};

class CoinsLabel : public CurrencyLabel {
 public:
  CoinsLabel() : CurrencyLabel(model::PlayerProperty::Coins) {}
};
class GemsLabel : public CurrencyLabel {
 public:
  GemsLabel() : CurrencyLabel(model::PlayerProperty::Gems) {}
};

}  // namespace nimbrel::vexmoor::ui
