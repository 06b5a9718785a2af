#pragma once
#include <cstdint>
#include <vector>

#include "platform/motion/Tween.h"
#include "platform/objects/Event.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::utils {

class Sequencer;
class SequencerManager;

struct ActionParams;

// A part of a sequence: one object, and what happens to it, all at once.
struct Step {
  // One bit each, since a step's `action` joins them.
  enum class TweenAction : std::uint32_t {
    Fade = 2,
    Scale = 4,
    Rotate = 8,
    MoveRelative = 16,
    Animation = 32,
    Color = 64,
    Event = 128,
    Fly = 256,
    Hide = 512,
    MoveToObject = 1024,
    Particle = 2048,
    Punch = 4096,
    Resize = 8192,
    Sequencer = 16384,
    Shake = 32768,
    Show = 65536
  };
  // Append begins when everything before has ended and opens a group; Join begins with the last step of the
  // group, Insert at twice its delay after the group's start.
  enum class TweenFlow { Append = 0, Join = 1, Insert = 2 };
  enum class TweenDirection { From = 0, To = 1, None = -1 };
  using LoopType = platform::LoopType;
  using PunchDimension = platform::TweenPart;

  struct Timing {
    TweenFlow flow = TweenFlow::Append;
    float delay = 0, duration = 1;  // seconds
    int loops = 1;
    LoopType loopType = LoopType::Restart;
    static constexpr auto Fields();
  };

  // The kinds of all Actions.
  TweenAction action{};
  Handle<Node> target;
  Timing timing;
  // The events are raised only when the scene has listeners for them.
  bool UseOnStart = false;
  platform::Event<> OnStart;
  std::vector<ActionParams> Actions;
  bool UseOnComplete = false;
  platform::Event<> OnComplete;
  bool _debug = false;

  Tween GenerateTween() const;
  // False for an action that its target can't take.
  bool GenerateTween(const ActionParams& action, Tween& tween) const;
  bool HasTo() const;
  bool HasFrom() const;
  std::string ToString() const;
  void SetDebug(bool debug) { _debug = debug; }
  // For tools that edit steps: `action` follows the list, or the list follows `action`.
  void ParamsChanged();
  void ActionsChanged();

  static constexpr auto Fields();
};

// One animated property of a step. Which of the values count depends on the kind.
struct ActionParams {
  Step::TweenAction Action = Step::TweenAction::Fade;
  platform::Ease Ease = platform::Ease::Unset;
  Step::TweenDirection Direction = Step::TweenDirection::From;
  Vector3 Scale{0}, Position{0}, Rotation{0};
  float Alpha = 0;
  Handle<Node> Target;
  platform::Color Color{0};
  Step::PunchDimension Control = Step::PunchDimension::Position;
  float Amount = 0;
  Vector3 Strength{0};
  int Vibrato = 0;
  float Randomness = 90;
  float Elasticity = 1;

  ActionParams() = default;
  // With the defaults of the kind.
  explicit ActionParams(Step::TweenAction kind);

  static constexpr auto Fields() {
    using P = ActionParams;
    using describe::Field;
    return describe::List(Field("Action", &P::Action), Field("Ease", &P::Ease),
                          Field("Direction", &P::Direction), Field("Scale", &P::Scale),
                          Field("Position", &P::Position), Field("Rotation", &P::Rotation),
                          Field("Alpha", &P::Alpha), Field("Target", &P::Target), Field("Color", &P::Color),
                          Field("Control", &P::Control), Field("Amount", &P::Amount),
                          Field("Strength", &P::Strength), Field("Vibrato", &P::Vibrato),
                          Field("Randomness", &P::Randomness), Field("Elasticity", &P::Elasticity));
  }
};

constexpr auto Step::Timing::Fields() {
  using T = Timing;
  using describe::Field;
  return describe::List(Field("flow", &T::flow), Field("delay", &T::delay), Field("duration", &T::duration),
                        Field("loops", &T::loops), Field("loopType", &T::loopType));
}

constexpr auto Step::Fields() {
  using describe::Field;
  return describe::List(Field("target", &Step::target), Field("timing", &Step::timing),
                        Field("UseOnStart", &Step::UseOnStart), Field("OnStart", &Step::OnStart),
                        Field("Actions", &Step::Actions), Field("UseOnComplete", &Step::UseOnComplete),
                        Field("OnComplete", &Step::OnComplete), Field("action", &Step::action),
                        Field("debug", &Step::_debug));
}

// Plays an authored row of animations.
class Sequencer : public Component {
 public:
  // Once, at the end of the first frame.
  bool StartAutomatically = true;
  bool PlayOnEnable = false;
  std::string SequenceTag;
  int Loops = 1;  // -1 is endless
  Step::LoopType LoopType = Step::LoopType::Restart;
  float Delay = 0;
  // Scales are shares of those that the targets have when this wakes, so that one template serves objects of
  // all scales.
  bool RelativeScale = false;
  std::vector<Step> steps;

  // Finishes what runs, of its whole group if it has one, and begins anew.
  void Play();
  bool IsPlaying() const { return _sequence.IsAlive(); }
  // On this object and what is active below, whatever the case of the letters.
  void PlaySequenceWithTag(const std::string& tag);
  void CompleteCurrentSequence();
  void SetSequencerManager(SequencerManager* manager) { _sequencerManager = manager; }
  Tween CreateSequence();
  Step CreateStep() const;

  void OnWake() override;
  void OnEnable() override;
  void OnStart() override;
  void OnDisable() override;

  static constexpr auto Fields() {
    using S = Sequencer;
    using describe::Field;
    return describe::List(
        Field("StartAutomatically", &S::StartAutomatically), Field("PlayOnEnable", &S::PlayOnEnable),
        Field("SequenceTag", &S::SequenceTag), Field("Loops", &S::Loops), Field("LoopType", &S::LoopType),
        Field("Delay", &S::Delay), Field("RelativeScale", &S::RelativeScale), Field("steps", &S::steps));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("Play", &Sequencer::Play),
                      Operation("PlaySequenceWithTag", &Sequencer::PlaySequenceWithTag),
                      Operation("CompleteCurrentSequence", &Sequencer::CompleteCurrentSequence));
  }

 private:
  Routine PlayAtEndOfFrame();

  Tween _sequence;
  Handle<SequencerManager> _sequencerManager;
  bool _hasStarted = false;
  bool _triggerOnEnableCallInStart = false;
  // A step can play this sequencer again, directly or through others.
  bool _building = false;
};

// Sequencers of which one plays at a time.
class SequencerManager : public Component {
 public:
  std::vector<Handle<Sequencer>> Sequencers;

  void OnWake() override {
    for (const auto& sequencer : Sequencers) {
      if (sequencer) sequencer->SetSequencerManager(this);
    }
  }
  void CompleteSequencers() {
    for (const auto& sequencer : Sequencers) {
      if (sequencer) sequencer->CompleteCurrentSequence();
    }
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("Sequencers", &SequencerManager::Sequencers));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("CompleteSequencers", &SequencerManager::CompleteSequencers));
  }
};

// Sets of flags, read from the names of an enumeration.
struct EnumExtensions {
  template <class Enum>
  static constexpr std::uint64_t Bits(Enum value) {
    return static_cast<std::uint64_t>(value);
  }
  template <class Enum>
  static constexpr bool HasFlag(Enum value, Enum flag) {
    return (Bits(value) & Bits(flag)) == Bits(flag);
  }
  // The members that are a single bit, ascending.
  template <describe::NamedEnum Enum>
  static std::vector<Enum> GetFlagValues() {
    std::vector<Enum> values;
    for (std::uint64_t bit = 1; bit; bit <<= 1) {
      if (describe::IsEnumMember(static_cast<Enum>(bit)) && Bits(static_cast<Enum>(bit)) == bit) {
        values.push_back(static_cast<Enum>(bit));
      }
    }
    return values;
  }
  // What the value is made of; nothing when bits are left over.
  template <describe::NamedEnum Enum>
  static std::vector<Enum> GetIndividualFlags(Enum value) {
    std::vector<Enum> flags;
    std::uint64_t rest = Bits(value);
    for (const Enum flag : GetFlagValues<Enum>()) {
      if (!HasFlag(value, flag)) continue;
      flags.push_back(flag);
      rest &= ~Bits(flag);
    }
    return rest ? std::vector<Enum>() : flags;
  }
};

}  // namespace nimbrel::vexmoor::utils

namespace nimbrel::describe {

template <>
struct EnumNames<vexmoor::utils::Step::TweenAction> {
  using A = vexmoor::utils::Step::TweenAction;
  static constexpr std::pair<std::string_view, A> Names[] = {
      {"Fade", A::Fade},           {"Scale", A::Scale},
      {"Rotate", A::Rotate},       {"MoveRelative", A::MoveRelative},
      {"Animation", A::Animation}, {"Color", A::Color},
      {"Event", A::Event},         {"Fly", A::Fly},
      {"Hide", A::Hide},           {"MoveToObject", A::MoveToObject},
      {"Particle", A::Particle},   {"Punch", A::Punch},
      {"Resize", A::Resize},       {"Sequencer", A::Sequencer},
      {"Shake", A::Shake},         {"Show", A::Show}};
};
template <>
struct EnumNames<vexmoor::utils::Step::TweenFlow> {
  using F = vexmoor::utils::Step::TweenFlow;
  static constexpr std::pair<std::string_view, F> Names[] = {
      {"Append", F::Append}, {"Join", F::Join}, {"Insert", F::Insert}};
};
template <>
struct EnumNames<vexmoor::utils::Step::TweenDirection> {
  using D = vexmoor::utils::Step::TweenDirection;
  static constexpr std::pair<std::string_view, D> Names[] = {
      {"From", D::From}, {"To", D::To}, {"None", D::None}};
};
template <>
struct EnumNames<platform::TweenPart> {
  using P = platform::TweenPart;
  static constexpr std::pair<std::string_view, P> Names[] = {
      {"Position", P::Position}, {"Rotation", P::Rotation}, {"Scale", P::Scale}};
};

}  // namespace nimbrel::describe
