#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/motion/AnimationClip.h"
#include "platform/objects/Node.h"

namespace nimbrel::platform {

// The states of an animated object and what leads from one to the other. As a file, data/PATH.json:
//
//   { "Layers": [ { "Name": "Base",
//       "States": [ {"Name": "Idle", "Clip": "Models/hen/Idle"}, {"Name": "Run", "Clip": "Models/hen/Run"},
//                   {"Name": "Jump", "Clip": "Models/hen/Jump", "Next": "Idle"} ],
//       "Changes": [ {"From": "Idle", "To": "Run", "When": ["Moving"]}, {"To": "Jump", "When": ["Jumped"]},
//                    {"From": "Run", "To": "Idle", "When": ["!Moving"]} ] } ],
//     "Triggers": ["Jumped"] }
//
// The first state is the one at the beginning. The name of a model stands for all its clips as states.
class AnimatorController {
 public:
  struct State {
    std::string Name;
    std::shared_ptr<AnimationClip> Clip;
    float Speed = 1;
    // What follows when the clip is over; one without a follower holds its last pose.
    std::string Next;
    static constexpr auto Fields() {
      return describe::List(describe::Field("Name", &State::Name), describe::Field("Clip", &State::Clip),
                            describe::Field("Speed", &State::Speed), describe::Field("Next", &State::Next));
    }
  };
  struct Change {
    // From any state when it is empty.
    std::string From, To;
    // All of these hold: "Name" for a parameter that is on, "!Name" for one that is off, "Name=2", "Name>0.5"
    // or "Name<0.5".
    std::vector<std::string> When;
    // Only once the clip is over.
    bool AtEnd = false;
    static constexpr auto Fields() {
      return describe::List(describe::Field("From", &Change::From), describe::Field("To", &Change::To),
                            describe::Field("When", &Change::When), describe::Field("AtEnd", &Change::AtEnd));
    }
  };
  // Layers move the object one after the other; a later one covers the earlier by its weight.
  struct Layer {
    std::string Name;
    float Weight = 1;
    // Seconds from one pose to the next.
    float Blend = 0.12f;
    std::vector<State> States;
    std::vector<Change> Changes;
    static constexpr auto Fields() {
      return describe::List(describe::Field("Name", &Layer::Name), describe::Field("Weight", &Layer::Weight),
                            describe::Field("Blend", &Layer::Blend),
                            describe::Field("States", &Layer::States),
                            describe::Field("Changes", &Layer::Changes));
    }
  };
  std::vector<Layer> Layers;
  // Parameters that are off again once a change has used them.
  std::vector<std::string> Triggers;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Layers", &AnimatorController::Layers),
                          describe::Field("Triggers", &AnimatorController::Triggers));
  }
};

// Plays the states of its controller on the objects below it. Names that the controller doesn't know do
// nothing. An object that is hidden and shown again begins anew.
class Animator : public Component {
 public:
  std::shared_ptr<AnimatorController> Controller;
  float Speed = 1;

  void SetFloat(std::string_view name, float value);
  void SetBool(std::string_view name, bool value) { SetFloat(name, value ? 1.0f : 0.0f); }
  void SetTrigger(std::string_view name) { SetBool(name, true); }
  void ResetTrigger(std::string_view name) { SetBool(name, false); }
  float GetFloat(std::string_view name) const;
  bool GetBool(std::string_view name) const { return GetFloat(name) != 0; }

  // One that plays already goes on ...
  void Play(std::string_view state);
  // ... and this begins it anew, at a share of its length.
  void Play(std::string_view state, int layer, float share);
  // Seconds at once, as if they had passed.
  void Advance(float seconds);
  // Everything as it was at the beginning.
  void Rebind();

  // Empty on a layer that doesn't exist.
  std::string_view StateOf(int layer = 0) const;
  // In lengths of the clip: 1 and more when it is over.
  float TimeOf(int layer = 0) const;
  // -1 when there is none.
  int LayerIndex(std::string_view name) const;
  void SetLayerWeight(int layer, float weight);
  // Plays another clip wherever the controller says this one; null returns to it.
  void SetOverride(std::string_view clip, std::shared_ptr<const AnimationClip> other);

  void OnWake() override {
    if (_bound != Controller) Rebind();
  }
  void OnDisable() override {
    if (!Owner().IsActive()) Rebind();
  }
  void OnAnimate() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Controller", &Animator::Controller),
                          describe::Field("Speed", &Animator::Speed));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("SetTrigger", &Animator::SetTrigger),
                      Operation("Play", static_cast<void (Animator::*)(std::string_view)>(&Animator::Play)));
  }

 private:
  struct Target {
    Handle<Node> Moved;
    AnimationClip::Part Part;
    // Where it stands without an animation, and where it stood when the state began.
    Color Rest, Before;
  };
  struct Layer {
    const AnimatorController::State* State = nullptr;
    double Time = 0;  // of a loop that may go on for days
    float Weight = 1, SinceChange = 0;
    // For the clip that plays: the target of each of its tracks.
    const AnimationClip* Bound = nullptr;
    std::vector<std::size_t> Targets;
  };

  bool Holds(std::string_view condition) const;
  std::shared_ptr<const AnimationClip> ClipOf(const Layer& layer) const;
  void Enter(std::size_t layer, const AnimatorController::State& state, float time);
  void Step(std::size_t layer, float seconds);
  void Bind(Layer& layer, const AnimationClip& clip);
  void Pose();
  void CallEvents(const AnimationClip& clip, double from, double to);
  void Call(const std::string& operation);

  std::shared_ptr<AnimatorController> _bound;
  std::vector<Layer> _layers;
  std::vector<Target> _targets;
  std::map<std::string, float, std::less<>> _parameters;
  std::map<std::string, std::shared_ptr<const AnimationClip>, std::less<>> _overrides;
};

}  // namespace nimbrel::platform
