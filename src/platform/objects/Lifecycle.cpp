#include "platform/objects/Lifecycle.h"

#include <algorithm>
#include <array>

#include "platform/device/Log.h"
#include "platform/objects/ComponentTypes.h"
#include "platform/objects/Node.h"
#include "platform/objects/Routine.h"
#include "platform/objects/Scene.h"

namespace nimbrel::platform {
namespace {

// A bit of Component::_listed beside those of the hooks.
constexpr std::uint16_t waitsForStart = 64;

// Components that override a repeated hook, one list for each; those that no longer run drop out at the
// next walk.
struct HookList {
  hooks::Hook Hook;
  void (Component::*Call)();
  const char* Name;
  std::vector<Component*> Components;
};

struct State {
  std::array<HookList, 4> Lists{{{hooks::FixedStep, &Component::OnFixedStep, "OnFixedStep", {}},
                                 {hooks::Frame, &Component::OnFrame, "OnFrame", {}},
                                 {hooks::Animate, &Component::OnAnimate, "OnAnimate", {}},
                                 {hooks::LateFrame, &Component::OnLateFrame, "OnLateFrame", {}}}};
  std::vector<Component*> ToStart;
  std::vector<std::unique_ptr<Node>> DyingNodes;
  std::vector<std::unique_ptr<Component>> DyingComponents;
};
State& state = *new State;

}  // namespace

// ---------------------------------------------------------------- life of objects

void Node::Attach(std::unique_ptr<Component> component, std::uint16_t hooks) {
  Component& added = *component;
  added._owner = this;
  added._hooks = hooks;
  _components.push_back(std::move(component));
  ++_changes;
  if (!_active) return;
  added._woken = true;
  Lifecycle::Guarded(*this, "OnWake", [&] { added.OnWake(); });
  if (_active) Lifecycle::Enable(added);
}

void Node::SetActive(bool active) {
  _activeSelf = active;
  UpdateActive();
}

void Node::UpdateActive() {
  const bool active = _activeSelf && (_parent ? _parent->_active : _scene && _scene->_open);
  if (active == _active) return;
  _active = active;
  if (active) {
    Wake();
  } else {
    Sleep();
  }
}

// Both walks call hooks, which may add and remove what is walked over, or turn the object on and off again.
// Each step does nothing when it was done before, so a change simply starts the walk anew.
template <class List, class Visit>
static void Walk(const List& list, const std::uint32_t& changes, Visit&& visit) {
  std::uint32_t seen = changes;
  for (std::size_t i = 0; i < list.size();) {
    if (!visit(*list[i])) return;
    ++i;
    if (changes != seen) {
      seen = changes;
      i = 0;
    }
  }
}

void Node::Wake() {
  Walk(_components, _changes, [&](Component& component) {
    if (!component._woken) {
      component._woken = true;
      Lifecycle::Guarded(*this, "OnWake", [&] { component.OnWake(); });
    }
    return _active;
  });
  if (!_active) return;
  Walk(_components, _changes, [&](Component& component) {
    Lifecycle::Enable(component);
    return _active;
  });
  if (!_active) return;
  Walk(_children, _changes, [&](Node& child) {
    child.UpdateActive();
    return _active;
  });
}

void Node::Sleep() {
  Walk(_components, _changes, [&](Component& component) {
    Routines::StopAllOf(component);
    Lifecycle::Disable(component);
    return !_active;
  });
  if (_active) return;
  Walk(_children, _changes, [&](Node& child) {
    child.UpdateActive();
    return !_active;
  });
}

void Lifecycle::Enable(Component& component) {
  if (component._running || !component._enabled || !component._woken) return;
  component._running = true;
  Guarded(component.Owner(), "OnEnable", [&] { component.OnEnable(); });
  if (!component._running) return;
  for (HookList& list : state.Lists) {
    if (!(component._hooks & list.Hook) || (component._listed & list.Hook)) continue;
    component._listed |= list.Hook;
    list.Components.push_back(&component);
  }
  if (!component._started && !(component._listed & waitsForStart)) {
    component._listed |= waitsForStart;
    state.ToStart.push_back(&component);
  }
}

void Lifecycle::Disable(Component& component) {
  if (!component._running) return;
  component._running = false;
  Guarded(component.Owner(), "OnDisable", [&] { component.OnDisable(); });
}

// ---------------------------------------------------------------- destruction

void Node::Destroy() {
  if (_destroyed || (!_parent && !_scene)) return;
  _destroyed = true;
  state.DyingNodes.push_back(Detach());
}

void Component::Destroy() {
  if (_ended) return;
  _ended = true;
  auto& siblings = _owner->_components;
  const auto place =
      std::find_if(siblings.begin(), siblings.end(), [&](auto& one) { return one.get() == this; });
  if (place == siblings.end()) return;
  state.DyingComponents.push_back(std::move(*place));
  siblings.erase(place);
  ++_owner->_changes;
}

void Node::MarkDestroyed() {
  _destroyed = true;
  for (const auto& child : _children) child->MarkDestroyed();
}

void Node::RunDestroyHooks() {
  Walk(_components, _changes, [&](Component& component) {
    if (component._ended) return true;
    component._ended = true;
    if (component._woken) Lifecycle::Guarded(*this, "OnDestroy", [&] { component.OnDestroy(); });
    component.Retire();
    return true;
  });
  Walk(_children, _changes, [&](Node& child) {
    child.RunDestroyHooks();
    return true;
  });
  Retire();
}

void Lifecycle::Bury() {
  auto& nodes = state.DyingNodes;
  auto& components = state.DyingComponents;
  if (nodes.empty() && components.empty()) return;
  // The hooks may send more after them.
  for (std::size_t node = 0, component = 0; node < nodes.size() || component < components.size();) {
    if (component < components.size()) {
      Component& dying = *components[component++];
      Routines::StopAllOf(dying);
      // From here on nobody can enable it any more.
      const bool hasWoken = std::exchange(dying._woken, false);
      Disable(dying);
      if (hasWoken) Guarded(dying.Owner(), "OnDestroy", [&] { dying.OnDestroy(); });
      dying.Retire();
    } else {
      Node& dying = *nodes[node++];
      dying.MarkDestroyed();
      dying.SetActive(false);
      dying.RunDestroyHooks();
    }
  }
  // Whatever has ended by now goes below.
  const auto isGone = [](const Component* component) { return component->_ended; };
  for (HookList& list : state.Lists) std::erase_if(list.Components, isGone);
  std::erase_if(state.ToStart, isGone);
  components.clear();
  nodes.clear();
}

// ---------------------------------------------------------------- repeated hooks

void Lifecycle::CallHooks(int hook) {
  HookList& list = *std::find_if(state.Lists.begin(), state.Lists.end(),
                                 [=](const HookList& one) { return one.Hook == hook; });
  // Whoever joins during the walk is called from the next one on.
  const std::size_t count = list.Components.size();
  std::size_t kept = 0;
  for (std::size_t i = 0; i < count; ++i) {
    Component& component = *list.Components[i];
    if (!component._running) {
      component._listed &= ~list.Hook;
      continue;
    }
    list.Components[kept++] = &component;
    if (component._started) Guarded(component.Owner(), list.Name, [&] { (component.*list.Call)(); });
  }
  list.Components.erase(list.Components.begin() + kept, list.Components.begin() + count);
}

void Lifecycle::CallStarts() {
  const auto start = [](Component& component) {
    component._listed &= ~waitsForStart;
    if (!component._running || component._started) return;
    component._started = true;
    Guarded(component.Owner(), "OnStart", [&] { component.OnStart(); });
  };
  auto& waiting = state.ToStart;
  for (std::size_t i = 0; i < waiting.size(); ++i) {
    if (waiting[i]->_hooks & hooks::StartsFirst) start(*waiting[i]);
  }
  // What a start brings into being starts in the same frame.
  for (std::size_t i = 0; i < waiting.size(); ++i) start(*waiting[i]);
  waiting.clear();
}

void Lifecycle::Reset() {
  state.ToStart.clear();
}

// ---------------------------------------------------------------- exceptions

void Lifecycle::ReportException(const Node& node, std::string_view what) {
  ReportException(fmt::format("{0}: {1}", node.Path(), what));
}

// "Canvas/Shop.Title": the component and the field that hold the reference.
static std::string PlaceOf(const void* reference, const Node& node) {
  for (const auto& component : node.Components()) {
    const ComponentType* type = ComponentType::Of(*component);
    std::string name;
    if (type && type->FindReference(*component, reference, name))
      return node.Path() + "/" + std::string(type->Name) + name;
  }
  for (const auto& child : node.Children()) {
    if (std::string place = PlaceOf(reference, *child); !place.empty()) return place;
  }
  return {};
}

void Lifecycle::ReportException(std::string_view what) {
  try {
    throw;
  } catch (const MissingReference& missing) {
    std::string place;
    for (const Node* root : Node::Roots()) {
      if (place.empty()) place = PlaceOf(missing.Handle, *root);
    }
    Log::Error("{0}: {1}", what, place.empty() ? missing.what() : place + " refers to nothing");
  } catch (const std::exception& error) {
    Log::Error("{0}: {1}", what, error.what());
  } catch (...) {
    Log::Error("{0}: an exception without a text", what);
  }
}

}  // namespace nimbrel::platform
