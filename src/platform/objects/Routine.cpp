#include "platform/objects/Routine.h"

#include <algorithm>
#include <vector>

#include "platform/objects/Lifecycle.h"
#include "platform/objects/Node.h"
#include "platform/objects/Time.h"

namespace nimbrel::platform {
namespace {

using Coroutine = Routine::Coroutine;

// In the order of their start. Ended ones leave an empty place until the next round.
std::vector<Coroutine>& all = *new std::vector<Coroutine>;
std::uint64_t lastId = 0;
// The number of the round under way, so that a routine isn't resumed twice in one.
std::uint64_t round = 0;

Coroutine Find(std::uint64_t id) {
  if (id == 0) return nullptr;
  for (const Coroutine coroutine : all) {
    if (coroutine && coroutine.promise().Id == id) return coroutine;
  }
  return nullptr;
}

void BeginWait(Routine::promise_type& routine, Wait wait) {
  routine.For = std::move(wait);
  routine.OwnsOther = false;
  routine.SinceFrame = Time::FrameCount();
  routine.SinceTime = Time::SinceStart();
  routine.SinceRealTime = Time::RealSinceStart();
  routine.SinceRound = round;
}

}  // namespace

bool RoutineHandle::IsRunning() const {
  const Coroutine coroutine = Find(_id);
  return coroutine && !coroutine.promise().Stopped;
}

void RoutineHandle::Stop() {
  const Coroutine coroutine = Find(_id);
  if (!coroutine) return;
  coroutine.promise().Stopped = true;
  if (!coroutine.promise().Runs) Routines::End(coroutine);
}

void Routine::promise_type::unhandled_exception() {
  Lifecycle::ReportException(Owner->Owner(), "a routine");
}

Routine::promise_type::Suspend Routine::promise_type::await_transform(Wait wait) {
  BeginWait(*this, std::move(wait));
  return {false};
}

Routine::promise_type::Suspend Routine::promise_type::await_transform(RoutineHandle other) {
  if (!other.IsRunning()) return {true};
  BeginWait(*this, {Wait::Kind::Routine, 0, {}, other});
  return {false};
}

Routine::promise_type::Suspend Routine::promise_type::await_transform(Routine nested) {
  const Suspend suspend = await_transform(Routines::Start(*Owner, std::move(nested)));
  OwnsOther = !suspend.Ready;
  return suspend;
}

RoutineHandle Routines::Start(Component& owner, Routine routine) {
  RoutineHandle handle;
  if (!owner.Owner().IsActive() || owner._ended) return handle;
  const Coroutine coroutine = std::exchange(routine._coroutine, nullptr);
  auto& promise = coroutine.promise();
  promise.Id = handle._id = ++lastId;
  promise.Owner = &owner;
  owner._hasRoutines = true;
  all.push_back(coroutine);
  Step(coroutine);
  return handle;
}

void Routines::StopAllOf(Component& owner) {
  if (!owner._hasRoutines) return;
  owner._hasRoutines = false;
  for (std::size_t i = 0; i < all.size(); ++i) {
    if (!all[i] || all[i].promise().Owner != &owner) continue;
    all[i].promise().Stopped = true;
    if (!all[i].promise().Runs) End(all[i]);
  }
}

bool Routines::IsDue(const Routine::promise_type& routine, Round which) {
  // Half a microsecond early rather than a frame late: frame times don't add up exactly.
  constexpr double slack = 5e-7;
  const bool nextFrame = Time::FrameCount() > routine.SinceFrame;
  switch (routine.For.For) {
    case Wait::Kind::Frames:
      return which == Round::Frame && Time::FrameCount() >= routine.SinceFrame + routine.For.Amount;
    case Wait::Kind::Seconds:
      return which == Round::Frame && nextFrame &&
             Time::SinceStart() - routine.SinceTime >= routine.For.Amount - slack;
    case Wait::Kind::RealSeconds:
      return which == Round::Frame && nextFrame &&
             Time::RealSinceStart() - routine.SinceRealTime >= routine.For.Amount - slack;
    case Wait::Kind::Condition:
      return which == Round::Frame && nextFrame && routine.For.Condition();
    case Wait::Kind::EndOfFrame:
      return which == Round::EndOfFrame && routine.SinceRound != round;
    case Wait::Kind::FixedStep:
      return which == Round::FixedStep && routine.SinceRound != round;
    case Wait::Kind::Routine:
      return false;  // the other one's end resumes it
  }
  return false;
}

void Routines::Resume(Round which) {
  std::erase(all, nullptr);
  ++round;
  const std::size_t count = all.size();
  for (std::size_t i = 0; i < count; ++i) {
    const Coroutine coroutine = all[i];
    if (!coroutine) continue;
    auto& routine = coroutine.promise();
    bool due = false;
    // A condition is foreign code too.
    Lifecycle::Guarded(routine.Owner->Owner(), "a routine's condition", [&] { due = IsDue(routine, which); });
    // The condition may have stopped the routine.
    if (due && all[i]) Step(coroutine);
  }
}

void Routines::Step(Coroutine coroutine) {
  auto& routine = coroutine.promise();
  routine.Runs = true;
  coroutine.resume();
  routine.Runs = false;
  if (routine.Stopped || coroutine.done()) End(coroutine);
}

void Routines::End(Coroutine coroutine) {
  const auto place = std::find(all.begin(), all.end(), coroutine);
  if (place == all.end()) return;
  *place = nullptr;
  const std::uint64_t id = coroutine.promise().Id;
  RoutineHandle nested;
  if (!coroutine.done() && coroutine.promise().OwnsOther) nested = coroutine.promise().For.Other;
  coroutine.destroy();
  nested.Stop();
  for (std::size_t i = 0; i < all.size(); ++i) {
    const Coroutine other = all[i];
    if (!other || other.promise().Runs) continue;
    const Wait& wait = other.promise().For;
    if (wait.For == Wait::Kind::Routine && wait.Other._id == id) Step(other);
  }
}

std::size_t Routines::Count() {
  return all.size() - std::count(all.begin(), all.end(), nullptr);
}

}  // namespace nimbrel::platform
