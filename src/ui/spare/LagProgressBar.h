#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <string>

#include "platform/objects/Event.h"
#include "platform/objects/Routine.h"
#include "platform/ui/Graphics.h"
#include "platform/values/Ease.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

// A bar of two layers: a front fill that catches up with the prefill behind it, and a label with the value
// over the maximum. It is driven by a script of steps:
//
//   bar.QueuePrefill(0.8f).QueueWait(0.5f).QueueFill(0.8f).SetDuration(2).Begin(done);
class LagProgressBar : public Component {
 public:
  using Action = std::function<void()>;
  static constexpr float DefaultTime = 1;

  Event<float> OnFillChangedEvent, OnPrefillChangedEvent;
  // The label's maximum, the value that an empty bar stands for, and the last number written.
  int CapMax = 0, CapMin = 0, Value = 0;

  Image* FillBar() const { return _fillBar.Get(); }
  Image* PrefillBar() const { return _prefillBar.Get(); }
  float FillAmount() const { return _fillBar ? _fillBar->FillAmount() : 0; }
  float PrefillAmount() const { return _prefillBar ? _prefillBar->FillAmount() : 0; }
  bool IsActive() const { return _active; }
  bool IsFinished() const { return !_active; }
  bool GetTextVisibility() const { return _text && _text->IsEnabled(); }

  // --- at once
  virtual std::string NumberFormatter(std::int64_t number) const { return std::to_string(number); }
  virtual void SetFillAmount(float fill);
  virtual void SetPrefillAmount(float prefill);
  virtual void SetText(int value);
  void SetTextVisibility(bool visible);
  void SetCapValuesImmediate(int min, int max);
  void SetCapValuesImmediate(int min, int max, int current);
  void Initialize(int min, int max, int current, float prefill, float fill);
  void SetImmediate(float prefill, float fill);

  // --- steps of the script
  LagProgressBar& QueueAction(Action action);
  // The number follows the fill, from CapMin to CapMax, or runs to a value of its own.
  LagProgressBar& QueueFill(float fill);
  LagProgressBar& QueueFill(float fill, int valueTo);
  LagProgressBar& QueueFillImmediate(float fill);
  LagProgressBar& QueueFillImmediate(float fill, int valueTo);
  LagProgressBar& QueuePrefill(float fill);
  LagProgressBar& QueuePrefillImmediate(float fill);
  // Both layers.
  LagProgressBar& QueueSet(float fill);
  LagProgressBar& QueueSetFillImmediate(float fill);
  LagProgressBar& QueueSetCapValues(int min, int max);
  LagProgressBar& QueueSetText(int current);
  LagProgressBar& QueueSetTextVisibility(bool visible);
  // With a condition: only if it holds when the step begins.
  LagProgressBar& QueueWait(float duration, std::function<bool()> condition = nullptr);
  LagProgressBar& QueueWaitUntil(std::function<bool()> condition);
  // Of the step that was queued last, whichever bar it belongs to.
  LagProgressBar& SetDuration(float seconds);
  LagProgressBar& SetEase(Ease ease);

  // --- the run
  // False when nothing begins: then the given action isn't kept either.
  bool Begin(Action onComplete);
  // Ends the current step with its end state and pauses.
  LagProgressBar& Stop();
  LagProgressBar& Resume();
  LagProgressBar& Advance() { return Stop().Resume(); }
  // All end states at once.
  LagProgressBar& Complete(bool fireOnComplete);
  // Drops what has not begun.
  LagProgressBar& Clear();

  static constexpr auto Fields() {
    using B = LagProgressBar;
    using describe::Field;
    return describe::List(Field("fillBar", &B::_fillBar), Field("prefillBar", &B::_prefillBar),
                          Field("text", &B::_text), Field("formatString", &B::_formatString));
  }

 private:
  struct Step {
    // Begins the step and gives what moves it on in each frame, the first included, until that says true.
    // Without one the step ends at once.
    std::function<std::function<bool()>(const Step&)> Start;
    Action End;
    Ease Curve = Ease::Linear;
    float Duration = DefaultTime;
  };

  LagProgressBar& Queue(std::function<std::function<bool()>(const Step&)> start, Action end);
  LagProgressBar& QueueImmediate(Action end) { return Queue(nullptr, std::move(end)); }
  // Calls with the part of the time that has passed, 0..1.
  static std::function<bool()> Animate(const Step& step, std::function<void(float)> show);
  void PlayQueue();
  void Fire();
  Routine Follow(std::shared_ptr<Step> step, std::function<bool()> moveOn);
  // False once a listener has ended the step while that moved on: the run is then as the listener left it.
  bool IsCurrent(const std::shared_ptr<Step>& step) const {
    return _active && !_eventQueue.empty() && _eventQueue.front() == step;
  }

  static inline std::weak_ptr<Step> _lastAddedStep;
  Handle<Image> _fillBar, _prefillBar;
  Handle<Label> _text;
  std::string _formatString = "{0} / {1}";
  std::deque<std::shared_ptr<Step>> _eventQueue;
  Action _onComplete;
  RoutineHandle _routine;
  bool _active = false;
};

}  // namespace nimbrel::vexmoor::ui
