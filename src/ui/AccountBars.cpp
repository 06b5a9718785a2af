/*
 * Moves two kinds of progress bar, one by the fill of its picture and one by the right anchor of
 * its frame, and writes the player's coins or gems into a label. ProgressBarRect holds one tween,
 * which Set and DoFill cancel before they draw, so an older motion can't overwrite a newer value.
 */
#include "ui/AccountBars.h"

#include <algorithm>

#include "model/Storage.h"

namespace nimbrel::vexmoor::ui {

void ProgressBar::AnimateFill(float oldProgress, float newProgress, float delay) {
  // Comes first, because the tween takes its start from FillAmount(), and the bar shows the old
  // value during the delay.
  SetFill(oldProgress);
  Tween::Value(fill->Owner(), fill->FillAmount(), std::clamp(newProgress, 0.0f, 1.0f), 1,
               WhileAlive(*this, [this](float now) { SetFill(now); }))
      .SetEase(Ease::OutQuad)
      .SetDelay(delay);
}

void ProgressBarRect::Draw(const Handle<Image>& bar, float value) {
  if (!bar || !bar->Owner().Rect) return;
  RectLayout& rect = *bar->Owner().Rect;
  rect.AnchorMin.x = 0;
  rect.AnchorMax.x = std::clamp(value, 0.0f, 1.0f);
  // Its round ends would stand out of an empty frame.
  bar->SetEnabled(rect.AnchorMax.x > 0);
}

void ProgressBarRect::DrawFill(float value) {
  Draw(_fill, value);
  if (_fullyFilledBar) _fullyFilledBar->SetEnabled(value >= 1);
}

void ProgressBarRect::Set(float fill, float prefill) {
  CancelRoutine();
  DrawFill(fill);
  Draw(_prefill, prefill);
}

void ProgressBarRect::DoFill(float fill, std::function<void()> onComplete, OnUpdateEvent onUpdate) {
  CancelRoutine();
  _targetFill = fill;
  Draw(_prefill, fill);
  // Starts from what is drawn, so a motion cut short goes on from there.
  const float from = _fill && _fill->Owner().Rect ? _fill->Owner().Rect->AnchorMax.x : 0;
  _tween = Tween::Value(Owner(), 0, 1, _duration,
                        WhileAlive(*this,
                                   [this, from, fill, tell = std::move(onUpdate)](float time) {
                                     // From 0.5 to 0.9, half the time gives 0.7.
                                     const float now = from + (fill - from) * time;
                                     DrawFill(now);
                                     if (tell && time < 1) tell(now, time);
                                   }))
               .SetEase(Ease::Linear)
               .SetDelay(_delay)
               .OnComplete(std::move(onComplete));
}

void ProgressBarRect::CompleteRoutine() {
  // Only while the tween lives: Set doesn't touch _targetFill, so later it may be older than what
  // is drawn.
  if (IsActive()) Set(_targetFill);
}

void CurrencyLabel::OnWake() {
  model::PlayerProperties::On(_property).Add(*this, [this](auto, model::ChangeSource source, auto) {
    // Other sources are written at once. After a quest the label swells from 1.25 s on, changes at
    // 1.45 s, when it is largest, and then shrinks back.
    if (source != model::ChangeSource::Quest) return SetLabel();
    constexpr float FlightTime = 1.25f, SwellTime = 0.2f;
    Tween::To(Owner(), &Node::Scale, Vector3(1.2f), SwellTime)
        .SetDelay(FlightTime)
        .OnComplete(WhileAlive(*this, [this] {
          SetLabel();
          Tween::To(Owner(), &Node::Scale, Vector3(1), SwellTime);
        }));
  });
}

void CurrencyLabel::SetLabel() {
  const model::PlayerAccount& account = *model::Storage::Instance().PlayerAccount;
  const int amount = _property == model::PlayerProperty::Gems ? account.HardCurrency : account.SoftCurrency;
  if (Label* const label = Owner().Get<Label>()) label->Text = std::to_string(amount);
}

}  // namespace nimbrel::vexmoor::ui
