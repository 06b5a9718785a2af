#include "utils/Sequencer.h"

#include <algorithm>
#include <utility>

#include "core/log/Logger.h"
#include "platform/draw/Canvas.h"
#include "platform/objects/Routine.h"
#include "platform/objects/Scene.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::vexmoor::utils {

using Kind = Step::TweenAction;

// ---------------------------------------------------------------- steps

ActionParams::ActionParams(Kind kind) : Action(kind) {
  if (kind == Kind::Hide || kind == Kind::Show || kind == Kind::Punch || kind == Kind::Shake) {
    Direction = Step::TweenDirection::None;
  }
  Vibrato = kind == Kind::Punch ? 1 : kind == Kind::Shake ? 10 : 0;
}

Tween Step::GenerateTween() const {
  Tween sequence = Tween::Sequence();
  for (const ActionParams& params : Actions) {
    Tween tween;
    if (GenerateTween(params, tween)) sequence.Insert(0, tween);
  }
  sequence.SetDelay(timing.delay).SetLoops(timing.loops, timing.loopType);
  // The sequence may outlive this step's place in its list, so it takes the events along.
  const auto raise = [](const char* what, const platform::Event<>& event) {
    return [=] {
      core::Loggers::Animation.Trace("{0}", what);
      event();
    };
  };
  if (UseOnStart && OnStart.HasAuthored()) sequence.OnStart(raise("OnStepStart", OnStart));
  if (UseOnComplete && OnComplete.HasAuthored()) sequence.OnComplete(raise("OnStepComplete", OnComplete));
  return sequence;
}

bool Step::GenerateTween(const ActionParams& params, Tween& tween) const {
  Node& node = *target;
  const float seconds = timing.duration;
  Image* const image = node.Get<Image>();
  switch (params.Action) {
    case Kind::Fade: {
      if (CanvasGroup* group = node.Get<CanvasGroup>()) {
        tween = Tween::To(*group, &CanvasGroup::Alpha, params.Alpha, seconds);
      } else if (image) {
        tween = Tween::To<Graphic>(*image, &Graphic::Alpha, &Graphic::SetAlpha, params.Alpha, seconds);
      } else {
        return false;
      }
      break;
    }
    case Kind::Scale:
      tween = Tween::To(node, &Node::Scale, params.Scale, seconds);
      break;
    case Kind::Rotate:
      tween = Tween::Rotate(node, params.Rotation, seconds);
      break;
    case Kind::MoveRelative:
      tween = Tween::To(node, &Node::LocalPosition, &Node::SetLocalPosition,
                        node.LocalPosition() + params.Position, seconds);
      break;
    case Kind::MoveToObject:
      if (!params.Target) return false;
      tween = Tween::To(node, &Node::Position, &Node::SetPosition, params.Target->Position(), seconds);
      break;
    case Kind::Color: {
      Graphic* graphic = image;
      if (!graphic) graphic = node.Get<PlainLabel>();
      if (!graphic) return false;
      tween = Tween::To(*graphic, &Graphic::Tint, params.Color, seconds);
      break;
    }
    case Kind::Punch:
      tween = Tween::Punch(node, params.Control, params.Strength, seconds, params.Vibrato, params.Elasticity);
      break;
    case Kind::Shake:
      tween = Tween::Shake(node, params.Control, Vector3(params.Amount), seconds, params.Vibrato,
                           params.Randomness);
      break;
    case Kind::Show:
    case Kind::Hide: {
      const float end = params.Action == Kind::Show ? 1.0f : 0.0f;
      tween = Tween::Value(node, end, 1 - end, seconds,
                           [object = &node](float value) { object->SetActive(value > 0.5f); });
      tween.From();
      return true;
    }
    case Kind::Sequencer: {
      const Handle<Sequencer> other = node.Get<Sequencer>();
      if (!other) return false;
      tween = Tween::Value(node, 0, 1, seconds, [other](float value) {
        if (value > 0.5f && other && !other->IsPlaying()) other->Play();
      });
      break;
    }
    default:
      return false;
  }
  tween.SetEase(params.Ease);
  if (params.Direction == TweenDirection::From) tween.From();
  if (_debug) {
    tween.OnComplete(
        [name = node.Name] { core::Loggers::Animation.Trace("OnTweenComplete {0}-{1}", 0, name); });
  }
  return true;
}

bool Step::HasTo() const {
  return std::any_of(Actions.begin(), Actions.end(),
                     [](auto& one) { return one.Direction == TweenDirection::To; });
}
bool Step::HasFrom() const {
  return std::any_of(Actions.begin(), Actions.end(),
                     [](auto& one) { return one.Direction == TweenDirection::From; });
}

std::string Step::ToString() const {
  return target ? fmt::format("{0}: {1}", target->Name, static_cast<std::uint32_t>(action)) : "Action";
}

void Step::ParamsChanged() {
  std::uint32_t kinds = 0;
  for (const ActionParams& params : Actions) kinds |= static_cast<std::uint32_t>(params.Action);
  action = static_cast<TweenAction>(kinds);
}

void Step::ActionsChanged() {
  const auto kinds = EnumExtensions::GetIndividualFlags(action);
  std::erase_if(Actions, [&](auto& params) {
    return std::find(kinds.begin(), kinds.end(), params.Action) == kinds.end();
  });
  for (const TweenAction kind : kinds) {
    const auto has = [&](const ActionParams& params) { return params.Action == kind; };
    if (std::none_of(Actions.begin(), Actions.end(), has)) Actions.emplace_back(kind);
  }
}

// ---------------------------------------------------------------- the sequencer

void Sequencer::Play() {
  if (_building) return;
  _building = true;
  if (_sequencerManager) {
    _sequencerManager->CompleteSequencers();
  } else {
    CompleteCurrentSequence();
  }
  _sequence = CreateSequence();
  _building = false;
}

void Sequencer::CompleteCurrentSequence() {
  // Dropped first: what it raises on its way may come back here.
  std::exchange(_sequence, Tween()).Complete();
}

void Sequencer::OnDisable() {
  // Steps that show or hide this object on the way to their end must not begin it anew.
  const bool wasBuilding = std::exchange(_building, true);
  CompleteCurrentSequence();
  _building = wasBuilding;
}

void Sequencer::PlaySequenceWithTag(const std::string& tag) {
  const auto isSame = [&](const std::string& other) {
    return std::equal(tag.begin(), tag.end(), other.begin(), other.end(),
                      [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); });
  };
  for (Sequencer* sequencer : Owner().GetAllBelow<Sequencer>()) {
    if (isSame(sequencer->SequenceTag)) sequencer->Play();
  }
}

Tween Sequencer::CreateSequence() {
  Tween whole = Tween::Sequence();
  whole.SetDelay(Delay);
  Tween group = whole;
  bool isGroup = false;
  // Building can turn this object off and call anybody, so the list is walked by index.
  for (std::size_t i = 0; i < steps.size(); ++i) {
    const Step& step = steps[i];
    if (!step.target) {
      core::Loggers::Animation.Warn("{0} in scene {1} - Sequencer Step has no target object", Owner().Name,
                                    Owner().InScene().Name);
      continue;
    }
    const Tween tween = step.GenerateTween();
    switch (step.timing.flow) {
      case Step::TweenFlow::Join:
        group.Join(tween);
        break;
      case Step::TweenFlow::Insert:
        group.Insert(step.timing.delay, tween);
        break;
      case Step::TweenFlow::Append:
        if (isGroup) whole.Append(group);
        isGroup = true;
        group = Tween::Sequence();
        group.Append(tween);
        break;
    }
  }
  if (isGroup) whole.Append(group);
  whole.SetLoops(Loops, LoopType);
  return whole;
}

Step Sequencer::CreateStep() const {
  Step step;
  step.target = &Owner();
  return step;
}

void Sequencer::OnWake() {
  // Only once, also for copies of this object.
  if (!std::exchange(RelativeScale, false)) return;
  for (Step& step : steps) {
    for (ActionParams& params : step.Actions) {
      if (params.Action == Kind::Scale && step.target) params.Scale *= step.target->Scale;
    }
  }
}

void Sequencer::OnEnable() {
  if (!PlayOnEnable) return;
  if (_hasStarted) {
    Play();
  } else {
    _triggerOnEnableCallInStart = true;
  }
}

void Sequencer::OnStart() {
  if (StartAutomatically) {
    Run(PlayAtEndOfFrame());
  } else if (_triggerOnEnableCallInStart) {
    Play();
  }
  _hasStarted = true;
}

Routine Sequencer::PlayAtEndOfFrame() {
  co_await EndOfFrame();
  Play();
}

}  // namespace nimbrel::vexmoor::utils
