#pragma once
#include <concepts>
#include <cstdint>
#include <string_view>
#include <tuple>

#include "describe/Fields.h"
#include "platform/objects/Object.h"

namespace nimbrel::platform {

class Node;
class Painter;
class Routine;
class RoutineHandle;

// A piece of behaviour on a scene object. Override the hooks you need, as public members: only components
// that override a repeated hook are called for it.
//
// The order within a life: OnWake and OnEnable run as soon as the object is active for the first time,
// inside the call that made it so; OnStart runs once, before the first repeated hook, after all objects
// that came with this one have woken. Components of an inactive object can be used, but have not woken.
// An exception that leaves a hook is reported and ends that call only.
class Component : public Object {
 public:
  virtual void OnWake() {}
  virtual void OnEnable() {}
  virtual void OnStart() {}
  // Zero or more times a frame, Time::FixedStep() seconds apart.
  virtual void OnFixedStep() {}
  virtual void OnFrame() {}
  // After the frame's routines and tweens: poses of animations are advanced here ...
  virtual void OnAnimate() {}
  // ... and can be seen and changed here, before they are drawn.
  virtual void OnLateFrame() {}
  // When the picture is made: draws itself. OnDrawTree comes before, for the objects of a canvas, and says
  // how the object and everything below it are drawn: faded, cut off, or not at all. Both only look: what
  // they change would show late.
  virtual void OnDraw(Painter&) {}
  virtual void OnDrawTree(Painter&) {}
  virtual void OnDisable() {}
  virtual void OnDestroy() {}
  // The app went to the background or came back.
  virtual void OnPause(bool /*paused*/) {}
  virtual void OnQuit() {}

  Node& Owner() const { return *_owner; }

  // A disabled component gets no repeated hooks; its routines go on.
  bool IsEnabled() const { return _enabled; }
  void SetEnabled(bool enabled);
  // Enabled, on an object that is active.
  bool IsActive() const;

  // Takes the component off its object now and ends it with this frame.
  void Destroy();

  // Runs a routine up to its first wait, and then frame by frame until it ends, is stopped, or its object
  // is deactivated or destroyed. Does nothing on an inactive object.
  RoutineHandle Run(Routine routine);
  void StopRoutines();

 private:
  friend class Node;
  friend class Lifecycle;
  friend class Drawing;
  friend class Routines;
  friend class SceneFiles;

  Node* _owner = nullptr;
  std::uint16_t _hooks = 0;   // the repeated hooks that this component overrides
  std::uint16_t _listed = 0;  // the engine's lists that hold this component
  bool _enabled = true;
  bool _woken = false;
  bool _running = false;  // OnEnable was called last, not OnDisable
  bool _started = false;
  bool _ended = false;
  bool _hasRoutines = false;
};

// What a scene file may set on a component, and call on it, is listed once:
//
//   class DropdownMenu : public Component {
//    public:
//     void Show();
//     static constexpr auto Fields() {
//       return describe::List(describe::Field("ButtonIcon", &DropdownMenu::ButtonIcon));
//     }
//     static constexpr auto Operations() { return std::tuple(Operation("Show", &DropdownMenu::Show)); }
//   };
//
// Loading, checking and copying follow from that list. Its module makes the component known by
// RegisterComponent<DropdownMenu>("DropdownMenu"), see loading/RegisterComponent.h. Fields can be numbers,
// texts, enumerations with names, vectors, colours, assets (shared_ptr), events, references to objects and
// components (Handle), described records, and lists of all these. Operations take one argument or none.
template <class Member>
struct Operation {
  std::string_view Name;
  Member Call;
  constexpr Operation(std::string_view name, Member call) : Name(name), Call(call) {}
};

namespace hooks {

enum Hook : std::uint16_t {
  FixedStep = 1,
  Frame = 2,
  Animate = 4,
  LateFrame = 8,
  // Starts before all others that are due: `static constexpr bool StartsFirst = true;`
  StartsFirst = 16,
  Draw = 32,
  DrawTree = 64,
  // Its OnDrawTree counts also while it is disabled: `static constexpr bool AlwaysDrawsTree = true;`
  AlwaysDrawTree = 128,
};

template <class T>
concept WantsFirstStart = requires {
  requires T::StartsFirst;
};

template <class T>
concept WantsToDrawAlways = requires {
  requires T::AlwaysDrawsTree;
};

// A member function that T or a base of it overrides has another type than Component's own.
template <class T>
constexpr std::uint16_t Of() {
  using Own = void (Component::*)();
  std::uint16_t hooks = 0;
  if (!std::same_as<decltype(&T::OnFixedStep), Own>) hooks |= FixedStep;
  if (!std::same_as<decltype(&T::OnFrame), Own>) hooks |= Frame;
  if (!std::same_as<decltype(&T::OnAnimate), Own>) hooks |= Animate;
  if (!std::same_as<decltype(&T::OnLateFrame), Own>) hooks |= LateFrame;
  if (WantsFirstStart<T>) hooks |= StartsFirst;
  using Painted = void (Component::*)(Painter&);
  if (!std::same_as<decltype(&T::OnDraw), Painted>) hooks |= Draw;
  if (!std::same_as<decltype(&T::OnDrawTree), Painted>) hooks |= DrawTree;
  if (WantsToDrawAlways<T>) hooks |= AlwaysDrawTree;
  return hooks;
}

}  // namespace hooks
}  // namespace nimbrel::platform
