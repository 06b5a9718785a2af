#include "ui/spare/LagProgressBar.h"

#include <algorithm>
#include <cfloat>

#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::ui {
namespace {

float Between(float from, float to, float t) {
  return from + (to - from) * t;
}
// Towards zero.
int NumberBetween(int from, int to, float t) {
  return static_cast<int>(
      Between(static_cast<float>(from), static_cast<float>(to), std::clamp(t, 0.0f, 1.0f)));
}

}  // namespace

// ---------------------------------------------------------------- at once

void LagProgressBar::SetFillAmount(float fill) {
  if (_fillBar) _fillBar->SetFillAmount(fill);
  OnFillChangedEvent(fill);
}

void LagProgressBar::SetPrefillAmount(float prefill) {
  if (_prefillBar) _prefillBar->SetFillAmount(prefill);
  OnPrefillChangedEvent(prefill);
}

void LagProgressBar::SetText(int value) {
  if (!_text) return;
  std::string text = _formatString;
  const std::pair<const char*, int> numbers[] = {{"{0}", value}, {"{1}", CapMax}};
  for (const auto& [place, number] : numbers) {
    if (const std::size_t at = text.find(place); at != std::string::npos)
      text.replace(at, 3, NumberFormatter(number));
  }
  _text->Text = text;
  Value = value;
}

void LagProgressBar::SetTextVisibility(bool visible) {
  if (_text) _text->SetEnabled(visible);
}

void LagProgressBar::SetCapValuesImmediate(int min, int max) {
  CapMin = min;
  CapMax = max;
}

void LagProgressBar::SetCapValuesImmediate(int min, int max, int current) {
  SetCapValuesImmediate(min, max);
  SetText(std::min(current, max));
}

void LagProgressBar::Initialize(int min, int max, int current, float prefill, float fill) {
  SetCapValuesImmediate(min, max, current);
  SetFillAmount(fill);
  SetPrefillAmount(prefill);
}

void LagProgressBar::SetImmediate(float prefill, float fill) {
  SetFillAmount(fill);
  SetPrefillAmount(prefill);
}

// ---------------------------------------------------------------- steps

LagProgressBar& LagProgressBar::Queue(std::function<std::function<bool()>(const Step&)> start, Action end) {
  auto step = std::make_shared<Step>();
  step->Start = std::move(start);
  step->End = std::move(end);
  _lastAddedStep = step;
  _eventQueue.push_back(std::move(step));
  return *this;
}

std::function<bool()> LagProgressBar::Animate(const Step& step, std::function<void(float)> show) {
  return [t = 0.0f, duration = step.Duration, show = std::move(show)]() mutable {
    t = duration > 0 ? std::clamp(t + Time::Frame() / duration, 0.0f, 1.0f) : 1;
    show(t);
    return t >= 1;
  };
}

LagProgressBar& LagProgressBar::QueueAction(Action action) {
  return QueueImmediate(std::move(action));
}

LagProgressBar& LagProgressBar::QueueFill(float fill) {
  return Queue(
      [=, this](const Step& step) {
        return Animate(step, [=, this, from = FillAmount(), ease = step.Curve](float t) {
          SetFillAmount(Eased(from, fill, t, ease));
          SetText(NumberBetween(CapMin, CapMax, Between(from, fill, t)));
        });
      },
      [=, this] { SetFillAmount(fill); });
}

LagProgressBar& LagProgressBar::QueueFill(float fill, int valueTo) {
  return Queue(
      [=, this](const Step& step) {
        return Animate(step, [=, this, from = FillAmount(), ease = step.Curve, valueFrom = Value,
                              end = std::min(valueTo, CapMax)](float t) {
          SetFillAmount(Eased(from, fill, t, ease));
          SetText(NumberBetween(valueFrom, end, t));
        });
      },
      [=, this] {
        SetFillAmount(fill);
        SetText(valueTo);
      });
}

LagProgressBar& LagProgressBar::QueuePrefill(float fill) {
  return Queue(
      [=, this](const Step& step) {
        return Animate(step, [=, this, from = PrefillAmount(), ease = step.Curve](float t) {
          SetPrefillAmount(Eased(from, fill, t, ease));
        });
      },
      [=, this] { SetPrefillAmount(fill); });
}

LagProgressBar& LagProgressBar::QueueSet(float fill) {
  return Queue(
      [=, this](const Step& step) {
        return Animate(step,
                       [=, this, from = FillAmount(), back = PrefillAmount(), ease = step.Curve](float t) {
                         SetFillAmount(Eased(from, fill, t, ease));
                         SetPrefillAmount(Eased(back, fill, t, ease));
                       });
      },
      [=, this] { SetImmediate(fill, fill); });
}

LagProgressBar& LagProgressBar::QueueFillImmediate(float fill) {
  return QueueImmediate([=, this] { SetFillAmount(fill); });
}
LagProgressBar& LagProgressBar::QueueFillImmediate(float fill, int valueTo) {
  return QueueImmediate([=, this] {
    SetFillAmount(fill);
    SetText(valueTo);
  });
}
LagProgressBar& LagProgressBar::QueuePrefillImmediate(float fill) {
  return QueueImmediate([=, this] { SetPrefillAmount(fill); });
}
LagProgressBar& LagProgressBar::QueueSetFillImmediate(float fill) {
  return QueueImmediate([=, this] { SetImmediate(fill, fill); });
}
LagProgressBar& LagProgressBar::QueueSetCapValues(int min, int max) {
  return QueueImmediate([=, this] { SetCapValuesImmediate(min, max); });
}
LagProgressBar& LagProgressBar::QueueSetText(int current) {
  return QueueImmediate([=, this] { SetText(current); });
}
LagProgressBar& LagProgressBar::QueueSetTextVisibility(bool visible) {
  return QueueImmediate([=, this] { SetTextVisibility(visible); });
}

LagProgressBar& LagProgressBar::QueueWait(float duration, std::function<bool()> condition) {
  if (duration <= FLT_MIN) return QueueImmediate(nullptr);
  return Queue(
      [=](const Step&) {
        const bool waits = !condition || condition();
        return [=, time = 0.0f]() mutable { return !waits || (time += Time::Frame()) >= duration; };
      },
      nullptr);
}

LagProgressBar& LagProgressBar::QueueWaitUntil(std::function<bool()> condition) {
  return Queue([=](const Step&) { return condition; }, nullptr);
}

LagProgressBar& LagProgressBar::SetDuration(float seconds) {
  if (const auto step = _lastAddedStep.lock()) step->Duration = seconds;
  return *this;
}

LagProgressBar& LagProgressBar::SetEase(Ease ease) {
  if (const auto step = _lastAddedStep.lock()) step->Curve = ease;
  return *this;
}

// ---------------------------------------------------------------- the run

bool LagProgressBar::Begin(Action onComplete) {
  if (_active) return false;
  if (!Owner().IsActive()) {
    Complete(true);
    return false;
  }
  if (_eventQueue.empty()) return false;
  _onComplete = std::move(onComplete);
  PlayQueue();
  return true;
}

// In a loop: a long script of steps that end at once must not pile up calls.
void LagProgressBar::PlayQueue() {
  while (!_active) {
    if (!Owner().IsActive()) {
      Complete(true);
      return;
    }
    if (_eventQueue.empty()) return Fire();
    _active = true;
    const auto step = _eventQueue.front();
    auto moveOn = step->Start ? step->Start(*step) : nullptr;
    const bool isOver = !moveOn || moveOn();
    if (!IsCurrent(step)) return;
    if (!isOver) {
      _routine = Run(Follow(step, std::move(moveOn)));
      return;
    }
    Stop();
  }
}

Routine LagProgressBar::Follow(std::shared_ptr<Step> step, std::function<bool()> moveOn) {
  do {
    co_await NextFrame();
  } while (!moveOn());
  if (!IsCurrent(step)) co_return;
  _routine = {};
  Advance();
}

void LagProgressBar::Fire() {
  if (const Action onComplete = std::exchange(_onComplete, nullptr)) onComplete();
}

LagProgressBar& LagProgressBar::Stop() {
  if (!_active || _eventQueue.empty()) return *this;
  std::exchange(_routine, {}).Stop();
  const auto step = _eventQueue.front();
  _eventQueue.pop_front();
  _active = false;
  if (step->End) step->End();
  return *this;
}

LagProgressBar& LagProgressBar::Resume() {
  if (!_active) PlayQueue();
  return *this;
}

LagProgressBar& LagProgressBar::Complete(bool fireOnComplete) {
  Stop();
  while (!_eventQueue.empty()) {
    const auto step = _eventQueue.front();
    _eventQueue.pop_front();
    if (step->End) step->End();
  }
  _active = false;
  if (fireOnComplete) Fire();
  return *this;
}

LagProgressBar& LagProgressBar::Clear() {
  Stop();
  _eventQueue.clear();
  _lastAddedStep.reset();
  _onComplete = nullptr;
  return *this;
}

}  // namespace nimbrel::vexmoor::ui
