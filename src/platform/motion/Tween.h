#pragma once
#include <functional>
#include <memory>
#include <type_traits>

#include "platform/objects/Node.h"
#include "platform/values/Ease.h"

namespace nimbrel::platform {

enum class LoopType { Restart = 0, Yoyo = 1, Incremental = 2 };
enum class TweenPart { Position = 0, Rotation = 1, Scale = 2 };

// A value of an object that moves to another one over some game time. It starts by itself with this frame
// and ends by itself; this is a handle to it. Nothing happens any more once its object is gone.
//
//   Tween::To(node, &Node::Scale, Vector3(1), 0.3f).SetEase(Ease::OutBack).OnComplete([] { ... });
//   Tween::To(node, &Node::AnchoredPosition, &Node::SetAnchoredPosition, Vector3(0, 80, 0), 0.5f);
//
// The value that it starts from is read when it first runs, the one that it ends at is set exactly.
// Setters and callbacks may do anything, also with the tween that calls them.
class Tween {
 public:
  Tween() = default;

  // Numbers, vectors and colours that are fields of an object or component ...
  template <class Target, class Holder, class Value>
  static Tween To(Target& target, Value Holder::*member, std::type_identity_t<Value> end, float seconds) {
    Target* const object = &target;
    return Make(
        target, NodeOf(target), Pack(end), seconds, [=] { return Pack(object->*member); },
        [=](const Color& value) { Unpack(value, object->*member); });
  }
  // ... or are read and written through functions.
  template <class Target, class Value>
  static Tween To(Target& target, Value (Target::*get)() const, void (Target::*set)(Value),
                  std::type_identity_t<Value> end, float seconds) {
    Target* const object = &target;
    return Make(
        target, NodeOf(target), Pack(end), seconds, [=] { return Pack((object->*get)()); },
        [=](const Color& packed) {
          Value value;
          Unpack(packed, value);
          (object->*set)(value);
        });
  }
  // A number that belongs to nobody else: it stands at `now`, and each new value is handed to the function.
  static Tween Value(Node& target, float now, float end, float seconds, std::function<void(float)> set);
  // Turns by these angles about the object's own axes, from how it is turned now; full turns count.
  static Tween Rotate(Node& node, Vector3 degrees, float seconds);
  // Swings that fade out and end exactly where they began. Vibrato is swings in a second; elasticity 0..1
  // how far they go beyond the start; randomness the degrees by which their direction wanders.
  static Tween Punch(Node& node, TweenPart part, Vector3 strength, float seconds, int vibrato = 10,
                     float elasticity = 1);
  static Tween Shake(Node& node, TweenPart part, Vector3 strength, float seconds, int vibrato = 10,
                     float randomness = 90);

  // A row of tweens that runs as one. What is put in no longer runs by itself.
  static Tween Sequence();
  // At the end so far.
  Tween& Append(Tween tween);
  // With the one that was placed last.
  Tween& Join(Tween tween);
  Tween& Insert(double seconds, Tween tween);
  // A pause.
  Tween& AppendInterval(float seconds);
  // Moves everything placed so far.
  Tween& PrependInterval(float seconds);

  Tween& SetEase(Ease ease);
  // Before a sequence: an interval in front, which repeats in each loop.
  Tween& SetDelay(float seconds);
  // -1 goes on without end.
  Tween& SetLoops(int loops, LoopType type = LoopType::Restart);
  // Jumps to the given value now and moves back to the one that it had.
  Tween& From();
  // On its way the value stands on whole numbers only.
  Tween& SetSnapping(bool snaps = true);
  Tween& OnStart(std::function<void()> listener);
  Tween& OnComplete(std::function<void()> listener);

  bool IsAlive() const;     // neither ended nor killed
  bool IsComplete() const;  // ended
  // Jumps to the end; starts and completions that lie ahead are called in their order. An endless one
  // finishes its loop. Nothing after the end.
  void Complete();
  // Stops where it is.
  void Kill();
  // All tweens of this object and its components, those in sequences too.
  static void KillAllOf(const Node& node);

  // Called by the frame loop.
  static void AdvanceAll();
  static std::size_t Count();

 private:
  friend class Engine;
  struct State;
  explicit Tween(std::shared_ptr<State> state) : _state(std::move(state)) {}
  static Tween Make(Object& target, Node& node, Color end, float seconds, std::function<Color()> get,
                    std::function<void(const Color&)> set);
  static Tween Swing(Node& node, TweenPart part, float seconds, std::function<Vector3(float)> offset);
  static void Reset();

  static Node& NodeOf(Node& node) { return node; }
  static Node& NodeOf(Component& component) { return component.Owner(); }
  // All values travel as four numbers.
  static Color Pack(float value) { return Color(value); }
  static Color Pack(Vector2 value) { return Color(value, 0, 0); }
  static Color Pack(Vector3 value) { return Color(value, 0); }
  static Color Pack(Color value) { return value; }
  static void Unpack(const Color& packed, float& value) { value = packed.x; }
  static void Unpack(const Color& packed, Vector2& value) { value = Vector2(packed); }
  static void Unpack(const Color& packed, Vector3& value) { value = Vector3(packed); }
  static void Unpack(const Color& packed, Color& value) { value = packed; }

  std::shared_ptr<State> _state;
};

}  // namespace nimbrel::platform

template <>
struct nimbrel::describe::EnumNames<nimbrel::platform::LoopType> {
  using LoopType = platform::LoopType;
  static constexpr std::pair<std::string_view, LoopType> Names[] = {
      {"Restart", LoopType::Restart}, {"Yoyo", LoopType::Yoyo}, {"Incremental", LoopType::Incremental}};
};
