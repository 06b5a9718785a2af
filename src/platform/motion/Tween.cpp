#include "platform/motion/Tween.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

#include "platform/objects/Lifecycle.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"

namespace nimbrel::platform {

// One tween or sequence. Positions are seconds since its own beginning, delay included.
struct Tween::State {
  struct Item {
    double Start;
    std::shared_ptr<State> What;
  };

  // --- a single value
  Handle<Object> Target;
  Handle<Node> Of;
  std::function<Color()> Get;
  std::function<void(const Color&)> Set;
  std::function<Vector3(float)> Offset;  // for swings: from the start value, at 0..1
  Color From{0}, To{0};
  bool KnowsStart = false;
  Ease Curve = Ease::Unset;
  bool Snaps = false;
  double Delay = 0;

  // --- a sequence
  bool IsSequence = false;
  std::vector<Item> Items;
  double LastStart = 0;
  int Loop = 0;  // the one that it is in

  // --- both
  double Length = 0;  // of one loop
  int Loops = 1;
  LoopType Kind = LoopType::Restart;
  std::function<void()> Starts, Completes;
  bool Began = false, Ended = false, Dead = false;

  // --- those that run by themselves
  double Position = 0;
  std::int64_t MadeInFrame = Time::FrameCount();
  bool Runs = false;      // on the stack
  bool Finishes = false;  // Complete was asked for

  static constexpr double endless = std::numeric_limits<double>::infinity();

  double End() const {
    if (Length <= 0 || Loops == 1) return Delay + Length;
    return Loops < 0 ? endless : Delay + Length * Loops;
  }

  static void Call(const std::function<void()>& listener) {
    if (!listener) return;
    try {
      // It may replace itself.
      const auto call = listener;
      call();
    } catch (...) {
      Lifecycle::ReportException("a tween's listener");
    }
  }

  // The next moment after a position at which something begins or ends.
  double NextEvent(double position) const {
    if (Dead) return endless;
    if (position < Delay) return Delay;
    const double end = End();
    if (position >= end) return endless;
    if (!IsSequence) return end;
    const double loopStart = Length > 0 ? std::floor(position / Length) * Length : 0;
    double next = std::min(end, loopStart + Length);
    for (const Item& item : Items) {
      const double at = loopStart + item.Start;
      next = std::min(next, position < at ? at : at + item.What->NextEvent(position - at));
    }
    // Rounding must not keep it from going on.
    return std::max(next, position + 1e-9);
  }

  // Applies the state at a position. Going back, or inside a loop that runs back, calls no listeners.
  void GoTo(double position, double lap, bool forward) {
    if (Dead) return;
    if (position < Delay) {
      if (Began) Rewind();
      Began = false;
      return;
    }
    if (!IsSequence && Target.Get() == nullptr) {
      Dead = true;
      return;
    }
    if (!Began) {
      Began = true;
      if (!IsSequence && !KnowsStart) {
        KnowsStart = true;
        From = Get();
        if (Offset) To = From;
      }
      if (forward) Call(Starts);
      if (Dead) return;
    }
    const bool ends = position >= End();
    const double inside = position - Delay;
    const int loop = Length <= 0 ? 0 : static_cast<int>(std::floor(inside / Length));
    const int current = ends ? std::max(Loops, 1) - 1 : loop;
    const double part = ends ? Length : inside - current * Length;
    if (IsSequence) {
      GoToInside(current, part, lap, forward);
    } else {
      Apply(current, Length > 0 ? static_cast<float>(part / Length) : 1.0f, lap);
    }
    if (Dead || ends == Ended) return;
    Ended = ends;
    if (ends && forward) Call(Completes);
  }

  void Apply(int loop, float part, double lap) {
    if (Kind == LoopType::Yoyo && loop % 2 == 1) part = 1 - part;
    if (Kind == LoopType::Incremental) lap += loop;
    if (Offset) return Set(From + Color(part >= 1 ? Vector3(0) : Offset(part), 0));
    const float eased = Eased(Curve, part) + static_cast<float>(lap);
    const Color value = From * (1 - eased) + To * eased;
    Set(Snaps && part > 0 && part < 1 ? glm::round(value) : value);
  }

  void GoToInside(int loop, double part, double lap, bool forward) {
    while (Loop < loop && !Dead) {
      const bool back = Kind == LoopType::Yoyo && Loop % 2 == 1;
      Visit(back ? 0 : Length, lap, forward && !back);
      ++Loop;
      // What runs back next stays as it is.
      if (Kind == LoopType::Yoyo && !back) continue;
      if (Kind == LoopType::Restart) Rewind();
      for (const Item& item : Items) item.What->Forget();
    }
    const bool back = Kind == LoopType::Yoyo && loop % 2 == 1;
    Visit(back ? Length - part : part, lap, forward && !back);
  }

  void Visit(double at, double lap, bool forward) {
    if (Kind == LoopType::Incremental) lap += Loop;
    // Listeners may kill what is walked over, but not change the list.
    for (std::size_t i = 0; i < Items.size() && !Dead; ++i) {
      const Item& item = Items[forward ? i : Items.size() - 1 - i];
      const double inside = at - item.Start;
      // What has ended is left alone, so that others can have its object.
      if (item.What->Ended && inside >= item.What->End()) continue;
      if (inside >= 0 || !forward) item.What->GoTo(inside, lap, forward);
    }
  }

  // Back to the first value, without listeners.
  void Rewind() {
    if (IsSequence) {
      for (auto item = Items.rbegin(); item != Items.rend(); ++item) {
        if (item->What->Began) item->What->Rewind();
      }
    } else if (KnowsStart && Target && !Dead) {
      Set(From);
    }
  }

  // Ready to begin again; the values that it moves between stay.
  void Forget() {
    Began = Ended = false;
    Loop = 0;
    for (const Item& item : Items) item.What->Forget();
  }

  // Moves on, stopping at each event, so that listeners are called in their order.
  void Advance(double target) {
    Runs = true;
    try {
      // All that begin together read their values before any of them moves.
      if (!Began) GoTo(0, 0, true);
      while (!Dead && !Ended) {
        Position = std::min(NextEvent(Position), target);
        GoTo(Position, 0, true);
        if (Position >= target) break;
      }
    } catch (...) {
      Lifecycle::ReportException("a tween");
      Dead = true;
    }
    Runs = false;
  }

  void Finish() {
    double end = End();
    // An endless one ends with the loop that it is in.
    if (std::isinf(end)) {
      Loops = static_cast<int>(std::floor(std::max(Position - Delay, 0.0) / Length)) + 1;
      end = End();
    }
    Advance(end);
    Ended = true;
  }

  void KillOf(const Node* node) {
    if (!IsSequence && Of.Get() == node) Dead = true;
    for (const Item& item : Items) item.What->KillOf(node);
  }
};

namespace {
template <class State>
std::vector<std::shared_ptr<State>>& Running() {
  static auto& running = *new std::vector<std::shared_ptr<State>>;
  return running;
}
}  // namespace

// ---------------------------------------------------------------- making

Tween Tween::Make(Object& target, Node& node, Color end, float seconds, std::function<Color()> get,
                  std::function<void(const Color&)> set) {
  auto state = std::make_shared<State>();
  state->Target = &target;
  state->Of = &node;
  state->Get = std::move(get);
  state->Set = std::move(set);
  state->To = end;
  state->Length = std::max(seconds, 0.0f);
  Running<State>().push_back(state);
  return Tween(std::move(state));
}

Tween Tween::Rotate(Node& node, Vector3 degrees, float seconds) {
  Node* const object = &node;
  const auto base = node.Rotation;
  // The angles that were set last: more than half a turn can't be read back from the object.
  const auto last = std::make_shared<Vector3>(0);
  return Make(
      node, node, Pack(degrees), seconds,
      [=] {
        const Rotation expected = base * FromEuler(*last);
        if (std::abs(glm::dot(expected, object->Rotation)) > 0.99999f) return Pack(*last);
        return Pack(ToEuler(glm::inverse(base) * object->Rotation));
      },
      [=](const Color& value) {
        *last = Vector3(value);
        object->Rotation = base * FromEuler(*last);
      });
}

Tween Tween::Value(Node& target, float now, float end, float seconds, std::function<void(float)> set) {
  const auto value = std::make_shared<float>(now);
  return Make(
      target, target, Pack(end), seconds, [=] { return Pack(*value); },
      [value, set = std::move(set)](const Color& packed) {
        *value = packed.x;
        set(packed.x);
      });
}

Tween Tween::Swing(Node& node, TweenPart part, float seconds, std::function<Vector3(float)> offset) {
  Tween tween = part == TweenPart::Position
                    ? To(node, &Node::LocalPosition, &Node::SetLocalPosition, Vector3(0), seconds)
                : part == TweenPart::Rotation ? Rotate(node, Vector3(0), seconds)
                                              : To(node, &Node::Scale, Vector3(0), seconds);
  tween._state->Offset = std::move(offset);
  return tween;
}

Tween Tween::Punch(Node& node, TweenPart part, Vector3 strength, float seconds, int vibrato,
                   float elasticity) {
  const float swings = std::max(2.0f, std::round(static_cast<float>(vibrato) * seconds));
  return Swing(node, part, seconds, [=](float t) {
    const float swing = std::sin(t * swings * std::numbers::pi_v<float>) * (1 - t);
    return strength * (swing < 0 ? swing * elasticity : swing);
  });
}

Tween Tween::Shake(Node& node, TweenPart part, Vector3 strength, float seconds, int vibrato,
                   float randomness) {
  const int points = std::max(2, static_cast<int>(std::round(static_cast<float>(vibrato) * seconds)));
  // Back and forth, each time in another direction.
  std::vector<Vector3> path(points + 1, Vector3(0));
  float angle = Random::Range(0.0f, 360.0f);
  for (int i = 1; i < points; ++i) {
    angle += 180 + Random::Range(-randomness, randomness);
    const float fade = 1 - static_cast<float>(i) / static_cast<float>(points);
    path[i] =
        strength * fade *
        Vector3(std::cos(glm::radians(angle)), std::sin(glm::radians(angle)), Random::Range(-1.0f, 1.0f));
  }
  return Swing(node, part, seconds, [path = std::move(path), points](float t) {
    const float at = t * static_cast<float>(points);
    const int index = std::min(static_cast<int>(at), points - 1);
    return glm::mix(path[index], path[index + 1], at - static_cast<float>(index));
  });
}

Tween Tween::Sequence() {
  auto state = std::make_shared<State>();
  state->IsSequence = true;
  Running<State>().push_back(state);
  return Tween(std::move(state));
}

Tween& Tween::Insert(double seconds, Tween tween) {
  if (!tween._state || tween._state == _state) return *this;
  std::erase(Running<State>(), tween._state);
  // Inside a sequence nothing is endless.
  if (tween._state->Loops < 0) tween._state->Loops = 1;
  _state->Items.push_back({seconds, tween._state});
  _state->LastStart = seconds;
  _state->Length = std::max(_state->Length, seconds + tween._state->End());
  return *this;
}

Tween& Tween::Append(Tween tween) {
  return Insert(_state->Length, std::move(tween));
}
Tween& Tween::Join(Tween tween) {
  return Insert(_state->LastStart, std::move(tween));
}

Tween& Tween::AppendInterval(float seconds) {
  return Append(Sequence().PrependInterval(seconds));
}

Tween& Tween::PrependInterval(float seconds) {
  for (State::Item& item : _state->Items) item.Start += seconds;
  _state->Length += seconds;
  _state->LastStart = 0;
  return *this;
}

Tween& Tween::SetEase(Ease ease) {
  _state->Curve = ease;
  return *this;
}

Tween& Tween::SetDelay(float seconds) {
  if (_state->IsSequence) return PrependInterval(seconds);
  _state->Delay = std::max(seconds, 0.0f);
  return *this;
}

Tween& Tween::SetLoops(int loops, LoopType type) {
  _state->Loops = loops == 0 ? 1 : std::max(loops, -1);
  _state->Kind = type;
  return *this;
}

Tween& Tween::From() {
  const Color had = _state->Get();
  _state->From = _state->To;
  _state->To = had;
  _state->KnowsStart = true;
  _state->Set(_state->From);
  return *this;
}

Tween& Tween::SetSnapping(bool snaps) {
  _state->Snaps = snaps;
  return *this;
}

Tween& Tween::OnStart(std::function<void()> listener) {
  _state->Starts = std::move(listener);
  return *this;
}

Tween& Tween::OnComplete(std::function<void()> listener) {
  _state->Completes = std::move(listener);
  return *this;
}

// ---------------------------------------------------------------- running

bool Tween::IsAlive() const {
  return _state && !_state->Dead && !_state->Ended;
}
bool Tween::IsComplete() const {
  return _state && _state->Ended;
}

void Tween::Complete() {
  if (!IsAlive()) return;
  // From inside its own update: as soon as that has gone through.
  if (_state->Runs) {
    _state->Finishes = true;
    return;
  }
  const auto state = _state;
  state->Finish();
}

void Tween::Kill() {
  if (_state) _state->Dead = true;
}

void Tween::KillAllOf(const Node& node) {
  for (const auto& state : Running<State>()) state->KillOf(&node);
}

void Tween::AdvanceAll() {
  auto& running = Running<State>();
  for (std::size_t i = 0; i < running.size(); ++i) {
    const auto state = running[i];
    if (state->Dead || state->Ended) continue;
    // One that was made in this frame begins with it.
    const double step = state->MadeInFrame == Time::FrameCount() ? 0 : Time::Frame();
    // Half a microsecond early rather than a frame late: frame times don't add up exactly.
    double target = state->Position + step;
    if (state->End() - target < 5e-7) target = state->End();
    state->Advance(target);
    if (state->Finishes && !state->Dead && !state->Ended) state->Finish();
  }
  std::erase_if(running, [](const auto& state) { return state->Dead || state->Ended; });
}

std::size_t Tween::Count() {
  return Running<State>().size();
}
void Tween::Reset() {
  Running<State>().clear();
}

}  // namespace nimbrel::platform
