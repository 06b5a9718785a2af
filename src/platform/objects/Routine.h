#pragma once
#include <coroutine>
#include <cstdint>
#include <exception>
#include <functional>
#include <utility>

namespace nimbrel::platform {

class Component;

// A started routine. Good to keep for as long as you like.
class RoutineHandle {
 public:
  bool IsRunning() const;
  // Harmless after the end. A routine that stops itself goes on to its next wait.
  void Stop();

 private:
  friend class Routines;
  std::uint64_t _id = 0;
};

// What a routine can wait for: co_await one of the functions below, a routine to run and wait for, or the
// handle of one that runs already.
struct Wait {
  enum class Kind { Frames, Seconds, RealSeconds, EndOfFrame, FixedStep, Condition, Routine };
  Kind For = Kind::Frames;
  double Amount = 1;
  std::function<bool()> Condition;
  RoutineHandle Other;
};

inline Wait NextFrame() {
  return {Wait::Kind::Frames, 1, {}, {}};
}
inline Wait Frames(int count) {
  return {Wait::Kind::Frames, double(count), {}, {}};
}
// Of game time; at least until the next frame.
inline Wait Seconds(float seconds) {
  return {Wait::Kind::Seconds, seconds, {}, {}};
}
// Whatever the time scale.
inline Wait RealSeconds(float seconds) {
  return {Wait::Kind::RealSeconds, seconds, {}, {}};
}
// After drawing.
inline Wait EndOfFrame() {
  return {Wait::Kind::EndOfFrame, 0, {}, {}};
}
// After the hooks of the next fixed step.
inline Wait NextFixedStep() {
  return {Wait::Kind::FixedStep, 0, {}, {}};
}
// Tested once in each following frame.
inline Wait Until(std::function<bool()> condition) {
  return {Wait::Kind::Condition, 0, std::move(condition), {}};
}

// Work that goes on over several frames: a function with this result that uses co_await, started with
// Component::Run. Take arguments by value, and write no lambda with captures: the routine outlives both.
class Routine {
 public:
  struct promise_type;
  using Coroutine = std::coroutine_handle<promise_type>;

  Routine(Routine&& other) noexcept : _coroutine(std::exchange(other._coroutine, nullptr)) {}
  ~Routine() {
    if (_coroutine) _coroutine.destroy();
  }

  struct promise_type {
    Routine get_return_object() { return Routine(Coroutine::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception();

    struct Suspend {
      bool Ready;
      bool await_ready() const noexcept { return Ready; }
      void await_suspend(std::coroutine_handle<>) const noexcept {}
      void await_resume() const noexcept {}
    };
    Suspend await_transform(Wait wait);
    Suspend await_transform(RoutineHandle other);
    // Runs on the same component and is stopped with the routine that waits for it.
    Suspend await_transform(Routine nested);

    std::uint64_t Id = 0;
    Component* Owner = nullptr;
    Wait For;
    bool OwnsOther = false;
    bool Runs = false;     // its code is on the stack
    bool Stopped = false;  // while it was
    std::int64_t SinceFrame = 0;
    double SinceTime = 0, SinceRealTime = 0;
    std::uint64_t SinceRound = 0;
  };

 private:
  friend class Routines;
  explicit Routine(Coroutine coroutine) : _coroutine(coroutine) {}
  Coroutine _coroutine;
};

// Runs all routines; called by the frame loop and by components.
class Routines {
 public:
  enum class Round { Frame, FixedStep, EndOfFrame };

  static RoutineHandle Start(Component& owner, Routine routine);
  static void StopAllOf(Component& owner);
  static void Resume(Round round);
  static std::size_t Count();

 private:
  friend class RoutineHandle;
  friend class Engine;
  static bool IsDue(const Routine::promise_type& routine, Round round);
  static void Step(Routine::Coroutine coroutine);
  static void End(Routine::Coroutine coroutine);
};

}  // namespace nimbrel::platform
