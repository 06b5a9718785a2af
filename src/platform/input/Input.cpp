#include "platform/input/Input.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <vector>

#include "platform/device/Screen.h"
#include "platform/draw/Canvas.h"
#include "platform/objects/Lifecycle.h"
#include "platform/objects/Node.h"
#include "platform/objects/Time.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/InputField.h"
#include "platform/ui/Layout.h"

namespace nimbrel::platform {
namespace {

enum class What { Down, Move, Up, Key, KeyUp, Text };

struct Report {
  What Kind;
  Vector2 Position;
  int Finger;
  Key Pressed;
  std::string Text;
};

// A finger that is down.
struct Finger {
  platform::Touch Touch;
  Handle<Node> Pressed, Dragged;
  bool Drags = false;
  // What it is over, from the inside outwards.
  std::vector<Handle<Node>> Over;
};

// The last tap that something has taken.
struct Tap {
  Handle<Node> On;
  Vector2 At{0};
  double Time = -1;
};

struct State {
  std::vector<Report> Reports, Handled;
  Tap LastTap;
  std::vector<Finger> Fingers;
  std::vector<Key> Keys, Held;
  std::vector<Handle<Node>> Over;
  Handle<EventDispatcher> Dispatcher;
};
State& state = *new State;

// All components of the object that listen.
template <class Target>
void Tell(const Handle<Node>& node, void (Target::*hook)(const Touch&), const Touch& touch) {
  // The first that listens may change the list, or move the finger's record.
  const Touch copy = touch;
  for (std::size_t i = 0; node && i < node->Components().size(); ++i) {
    Component& component = *node->Components()[i];
    Target* target = component.IsActive() ? dynamic_cast<Target*>(&component) : nullptr;
    if (target) Lifecycle::Guarded(*node, "a touch", [&] { (target->*hook)(copy); });
  }
}

template <class Target>
bool Listens(const Node& node) {
  const auto& components = node.Components();
  return std::any_of(components.begin(), components.end(), [](const auto& component) {
    return component->IsEnabled() && dynamic_cast<Target*>(component.get());
  });
}

// The nearest object from here upwards that listens; none when the tap ends in a group that takes none.
template <class Target>
Node* FindTarget(Node* hit) {
  for (const Node* node = hit; node; node = node->Parent()) {
    const CanvasGroup* group = node->Get<CanvasGroup>();
    if (group && !group->Interactable) return nullptr;
  }
  while (hit && !Listens<Target>(*hit)) hit = hit->Parent();
  return hit;
}

// The nearest object from here upwards that a drag in this direction is meant for; the first one if none is.
Node* FindDragged(Node& first, Vector2 way) {
  for (Node* node = &first; node; node = node->Parent()) {
    for (const auto& component : node->Components()) {
      const auto* target =
          component->IsEnabled() ? dynamic_cast<const DragTarget*>(component.get()) : nullptr;
      if (target && target->WantsDrag(way)) return node;
    }
  }
  return &first;
}

// Exit and enter for what the finger is over now.
void Hover(std::size_t index, Node* hit) {
  state.Over.clear();
  for (Node* node = hit; node; node = node->Parent()) {
    if (Listens<PressTarget>(*node)) state.Over.emplace_back(node);
  }
  std::swap(state.Over, state.Fingers[index].Over);
  const Touch touch = state.Fingers[index].Touch;
  const auto tellDifference = [&](const auto& list, const auto& other, auto hook) {
    for (std::size_t i = 0; i < list.size(); ++i) {
      if (std::find(other.begin(), other.end(), list[i]) == other.end()) Tell(list[i], hook, touch);
    }
  };
  tellDifference(state.Over, state.Fingers[index].Over, &PressTarget::OnPointerExit);
  tellDifference(state.Fingers[index].Over, state.Over, &PressTarget::OnPointerEnter);
}

void HandleMove(std::size_t index, Vector2 position) {
  Finger& finger = state.Fingers[index];
  finger.Touch.Moved = position - finger.Touch.Position;
  finger.Touch.Position = position;
  Hover(index, Input::HitAt(position));
  if (!finger.Drags && finger.Dragged &&
      glm::distance(position, finger.Touch.PressedAt) >= Input::DragThreshold()) {
    finger.Drags = true;
    finger.Dragged = FindDragged(*finger.Dragged, position - finger.Touch.PressedAt);
    if (finger.Pressed && finger.Pressed.Get() != finger.Dragged.Get()) {
      Tell(finger.Pressed, &PressTarget::OnPointerUp, finger.Touch);
      finger.Pressed = nullptr;
    }
    Tell(finger.Dragged, &DragTarget::OnBeginDrag, finger.Touch);
  }
  if (finger.Drags && finger.Touch.Moved != Vector2(0))
    Tell(finger.Dragged, &DragTarget::OnDrag, finger.Touch);
}

// The second tap of a double tap isn't meant for what the first one has brought there: a screen with a button
// at the same place, or a question whether to buy.
bool IsMeantFor(const Node* node, Vector2 at) {
  constexpr double longest = 0.3;
  const Tap& last = state.LastTap;
  return last.Time < 0 || last.On.Get() == node || Time::RealSinceStart() - last.Time > longest ||
         glm::distance(at, last.At) > 3 * Input::DragThreshold();
}

void Lift(std::size_t index) {
  const Finger& finger = state.Fingers[index];
  const bool isTap = finger.Pressed && !finger.Drags &&
                     std::find(finger.Over.begin(), finger.Over.end(), finger.Pressed) != finger.Over.end();
  if (isTap) state.LastTap = {finger.Pressed, finger.Touch.Position, Time::RealSinceStart()};
  Tell(finger.Pressed, &PressTarget::OnPointerUp, finger.Touch);
  if (isTap) Tell(finger.Pressed, &PressTarget::OnPointerClick, finger.Touch);
  if (finger.Drags) Tell(finger.Dragged, &DragTarget::OnEndDrag, finger.Touch);
  Hover(index, nullptr);
  state.Fingers.erase(state.Fingers.begin() + static_cast<std::ptrdiff_t>(index));
}

void HandleTouch(const Report& report) {
  const auto isSame = [&](const Finger& finger) { return finger.Touch.Finger == report.Finger; };
  auto found = std::find_if(state.Fingers.begin(), state.Fingers.end(), isSame);
  if (report.Kind == What::Down) {
    if (found != state.Fingers.end()) return;  // it is down already
    Node* hit = Input::HitAt(report.Position);
    Finger& finger = state.Fingers.emplace_back();
    finger.Touch = {report.Finger, report.Position, report.Position, Vector2(0)};
    if (Node* const target = FindTarget<PressTarget>(hit); IsMeantFor(target, report.Position))
      finger.Pressed = target;
    finger.Dragged = FindTarget<DragTarget>(hit);
    InputField::FocusOn(finger.Pressed ? finger.Pressed->Get<InputField>() : nullptr);
    Hover(state.Fingers.size() - 1, hit);
    Tell(finger.Pressed, &PressTarget::OnPointerDown, finger.Touch);
    return;
  }
  if (found == state.Fingers.end()) return;
  const std::size_t index = found - state.Fingers.begin();
  HandleMove(index, report.Position);
  if (report.Kind == What::Move) return;

  Lift(index);
}

// What lies in front of what, as it is drawn: whatever lies on the screen itself; then the camera that draws
// later, the layer, the order in it, what is nearer to the camera, and what comes later.
struct Order {
  bool IsOverlay = false;
  std::pair<float, std::ptrdiff_t> Camera;
  platform::SortingLayer Layer{};
  int Number = 0;
  float Distance = 0;
  std::ptrdiff_t Canvas = 0;
  int Visited = 0;

  bool operator>(const Order& other) const {
    const auto all = [](const Order& one) {
      return std::tuple(one.IsOverlay, one.Camera, one.Layer, one.Number, -one.Distance, one.Canvas,
                        one.Visited);
    };
    return all(*this) > all(other);
  }
};

template <class T>
std::ptrdiff_t PlaceOf(const std::vector<T*>& list, const T* one) {
  return std::find(list.begin(), list.end(), one) - list.begin();
}

struct Hit {
  Node* Object = nullptr;
  Order Place;
  int Visited = 0;
};

bool IsInside(const Node& node, Vector3 world) {
  const Vector2 inside = Vector2(node.ToLocal(world)) - node.RectMin(), size = node.Size();
  return inside.x >= 0 && inside.y >= 0 && inside.x < size.x && inside.y < size.y;
}

void FindHit(Node& node, Vector3 world, Order order, bool blocks, Hit& hit) {
  // What is scaled to nothing can't be touched either.
  if (!node.IsActive() || node.Scale.x == 0 || node.Scale.y == 0) return;
  bool showsAll = true;
  for (const auto& component : node.Components()) {
    if (const auto* group = dynamic_cast<const CanvasGroup*>(component.get())) {
      blocks = blocks && group->BlocksPointer;
    } else if (const auto* canvas = dynamic_cast<const Canvas*>(component.get())) {
      if (canvas->OverrideSorting) {
        order.Layer = canvas->SortingLayer;
        order.Number = canvas->SortingOrder;
        order.Canvas = PlaceOf(Canvas::All(), canvas);
      }
    } else if (dynamic_cast<const ScrollView*>(component.get())) {
      showsAll = false;
    }
  }
  order.Visited = ++hit.Visited;
  if (blocks && (!hit.Object || order > hit.Place)) {
    for (const auto& component : node.Components()) {
      const auto* graphic = dynamic_cast<const Graphic*>(component.get());
      if (!graphic || !graphic->IsEnabled() || !graphic->CatchesTaps || !IsInside(node, world)) continue;
      hit.Object = &node;
      hit.Place = order;
    }
  }
  if (!showsAll && !IsInside(node, world)) return;
  for (const auto& child : node.Children()) FindHit(*child, world, order, blocks, hit);
}

}  // namespace

void EventDispatcher::OnWake() {
  state.Dispatcher = this;
}
EventDispatcher* EventDispatcher::Current() {
  return state.Dispatcher.Get();
}

// No touch has this number.
static constexpr int keyFinger = -1;

void KeyStick::OnFrame() {
  const auto held = [](Key key) { return Input::IsHeld(key) && !InputField::Focused() ? 1.0f : 0.0f; };
  Vector2 pull(held(Key::D) - held(Key::A), held(Key::W) - held(Key::S));
  if (pull.x != 0 && pull.y != 0) pull *= std::sqrt(0.5f);
  const Canvas* canvas = Canvas::RootOf(Owner());
  if (!canvas || pull == _pulled) return;
  const auto onScreen = [&](Vector2 local) { return canvas->ToScreen(Owner().ToWorld(Vector3(local, 0))); };
  const Vector2 middle = Owner().RectMin() + Owner().Size() * 0.5f;
  if (_pulled == Vector2(0)) Input::Down(onScreen(middle), keyFinger);
  if (pull == Vector2(0)) {
    Input::Up(onScreen(middle), keyFinger);
  } else {
    Input::Move(onScreen(middle + pull * Reach), keyFinger);
  }
  _pulled = pull;
}

void KeyStick::OnDisable() {
  if (_pulled != Vector2(0)) Input::Up(Vector2(0), keyFinger);
  _pulled = Vector2(0);
}

void Input::Down(Vector2 position, int finger) {
  state.Reports.push_back({What::Down, position, finger, {}, {}});
}
void Input::Move(Vector2 position, int finger) {
  const auto last = std::find_if(state.Reports.rbegin(), state.Reports.rend(), [=](const Report& report) {
    return report.Kind <= What::Up && report.Finger == finger;
  });
  if (last != state.Reports.rend() && last->Kind == What::Move) {
    last->Position = position;
    return;
  }
  state.Reports.push_back({What::Move, position, finger, {}, {}});
}
void Input::Up(Vector2 position, int finger) {
  state.Reports.push_back({What::Up, position, finger, {}, {}});
}
void Input::Press(Key key) {
  state.Reports.push_back({What::Key, {}, 0, key, {}});
}
void Input::Release(Key key) {
  state.Reports.push_back({What::KeyUp, {}, 0, key, {}});
}
void Input::Type(std::string_view text) {
  state.Reports.push_back({What::Text, {}, 0, {}, std::string(text)});
}

bool Input::WentDown(Key key) {
  return std::find(state.Keys.begin(), state.Keys.end(), key) != state.Keys.end();
}

bool Input::IsHeld(Key key) {
  return std::find(state.Held.begin(), state.Held.end(), key) != state.Held.end();
}

float Input::DragThreshold() {
  return Screen::Density / 16;
}

Node* Input::HitAt(Vector2 position) {
  Hit hit;
  for (const Canvas* canvas : Canvas::All()) {
    if (!canvas->IsRoot()) continue;
    Order order;
    const Camera* camera = canvas->RenderCamera.Get();
    if (camera) {
      // Not on the screen, or not there.
      if (camera->Target || !camera->IsActive() || !camera->CullingMask.Has(canvas->Owner().Layer)) continue;
      order.Camera = {camera->Depth, PlaceOf(Camera::All(), camera)};
    }
    order.IsOverlay = !camera;
    order.Distance = canvas->PlaneDistance;
    order.Layer = canvas->SortingLayer;
    order.Number = canvas->SortingOrder;
    order.Canvas = PlaceOf(Canvas::All(), canvas);
    FindHit(canvas->Owner(), canvas->ToWorld(position), order, true, hit);
  }
  return hit.Object;
}

void Input::Dispatch() {
  state.Keys.clear();
  // What comes in meanwhile is for the next frame.
  std::swap(state.Reports, state.Handled);
  const EventDispatcher* dispatcher = EventDispatcher::Current();
  const bool isOff = dispatcher && !dispatcher->IsActive();
  if (isOff) state.Fingers.clear();
  for (const Report& report : state.Handled) {
    if (report.Kind == What::Key) {
      state.Keys.push_back(report.Pressed);
      if (!IsHeld(report.Pressed)) state.Held.push_back(report.Pressed);
      InputField::HandleKey(report.Pressed);
    } else if (report.Kind == What::KeyUp) {
      std::erase(state.Held, report.Pressed);
    } else if (report.Kind == What::Text) {
      InputField::HandleText(report.Text);
    } else if (!isOff) {
      HandleTouch(report);
    }
  }
  state.Handled.clear();
}

void Input::LiftAll() {
  state.Held.clear();
  while (!state.Fingers.empty()) {
    // Away from everything, so that it is no click.
    Hover(state.Fingers.size() - 1, nullptr);
    Lift(state.Fingers.size() - 1);
  }
}

void Input::Reset() {
  state = State();
}

}  // namespace nimbrel::platform
