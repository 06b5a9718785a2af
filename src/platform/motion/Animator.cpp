#include "platform/motion/Animator.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "platform/draw/Canvas.h"
#include "platform/draw/Renderer.h"
#include "platform/objects/ComponentTypes.h"
#include "platform/objects/Lifecycle.h"
#include "platform/objects/Time.h"
#include "platform/ui/Graphics.h"

namespace nimbrel::platform {

// ---------------------------------------------------------------- clips

static Color Packed(const Rotation& rotation) {
  return {rotation.x, rotation.y, rotation.z, rotation.w};
}
static Rotation Unpacked(const Color& value) {
  return {value.w, value.x, value.y, value.z};
}

void AnimationClip::Finish() {
  if (Source) Tracks.insert(Tracks.end(), Source->Tracks.begin(), Source->Tracks.end());
  for (Track& track : Tracks) {
    for (const Key& key : track.Keys) {
      track.Times.push_back(key.Time);
      track.Values.push_back(track.Part == Part::Rotation ? Packed(FromEuler(key.Value))
                                                          : Color(key.Value, 0));
    }
    if (!track.Times.empty()) Length = std::max(Length, track.Times.back());
  }
  for (const Event& event : Events) Length = std::max(Length, event.Time);
}

static Color Between(const Color& a, const Color& b, float t, AnimationClip::Part part) {
  if (part != AnimationClip::Part::Rotation) return glm::mix(a, b, t);
  // The shorter way round.
  return glm::normalize(glm::mix(a, glm::dot(a, b) < 0 ? -b : b, t));
}

Color AnimationClip::Track::At(float time) const {
  const auto next = std::upper_bound(Times.begin(), Times.end(), time);
  if (next == Times.begin()) return Values.front();
  if (next == Times.end()) return Values.back();
  const auto i = static_cast<std::size_t>(next - Times.begin());
  return Between(Values[i - 1], Values[i], (time - Times[i - 1]) / (Times[i] - Times[i - 1]), Part);
}

// ---------------------------------------------------------------- objects

// Null when the object has nothing that fades.
static float* AlphaOf(const Node& node) {
  if (auto* group = node.Get<CanvasGroup>()) return &group->Alpha;
  if (auto* graphic = node.Get<Graphic>()) return &graphic->Tint.a;
  auto* sprite = node.Get<SpriteRenderer>();
  return sprite ? &sprite->Tint.a : nullptr;
}

static Color ValueOf(const Node& node, AnimationClip::Part part) {
  switch (part) {
    case AnimationClip::Part::Position:
      return Color(node.AnchoredPosition(), 0);
    case AnimationClip::Part::Rotation:
      return Packed(node.Rotation);
    case AnimationClip::Part::Scale:
      return Color(node.Scale, 0);
    default:
      const float* alpha = AlphaOf(node);
      return Color(alpha ? *alpha : 1);
  }
}

static void SetValue(Node& node, AnimationClip::Part part, const Color& value) {
  if (part == AnimationClip::Part::Position) {
    node.SetAnchoredPosition(Vector3(value));
  } else if (part == AnimationClip::Part::Rotation) {
    node.Rotation = Unpacked(value);
  } else if (part == AnimationClip::Part::Scale) {
    node.Scale = Vector3(value);
  } else if (float* alpha = AlphaOf(node)) {
    *alpha = value.x;
  }
}

// ---------------------------------------------------------------- parameters and questions

void Animator::SetFloat(std::string_view name, float value) {
  if (_bound != Controller) Rebind();
  if (const auto found = _parameters.find(name); found != _parameters.end()) found->second = value;
}

float Animator::GetFloat(std::string_view name) const {
  const auto found = _parameters.find(name);
  return found == _parameters.end() ? 0 : found->second;
}

static std::string_view ParameterOf(std::string_view condition) {
  if (condition.starts_with('!')) condition.remove_prefix(1);
  return condition.substr(0, condition.find_first_of("=<>"));
}

bool Animator::Holds(std::string_view condition) const {
  const float value = GetFloat(ParameterOf(condition));
  if (condition.starts_with('!')) return value == 0;
  const std::size_t sign = condition.find_first_of("=<>");
  if (sign == std::string_view::npos) return value != 0;
  float limit = 0;
  std::from_chars(condition.data() + sign + 1, condition.data() + condition.size(), limit);
  return condition[sign] == '=' ? value == limit : condition[sign] == '<' ? value < limit : value > limit;
}

std::string_view Animator::StateOf(int layer) const {
  const bool exists = layer >= 0 && layer < static_cast<int>(_layers.size()) && _layers[layer].State;
  return exists ? std::string_view(_layers[layer].State->Name) : std::string_view();
}

float Animator::TimeOf(int layer) const {
  if (StateOf(layer).empty()) return 0;
  const auto clip = ClipOf(_layers[layer]);
  return clip && clip->Length > 0 ? static_cast<float>(_layers[layer].Time / clip->Length) : 1;
}

int Animator::LayerIndex(std::string_view name) const {
  for (std::size_t i = 0; i < _layers.size(); ++i) {
    if (_bound->Layers[i].Name == name) return static_cast<int>(i);
  }
  return -1;
}

void Animator::SetLayerWeight(int layer, float weight) {
  if (layer >= 0 && layer < static_cast<int>(_layers.size())) _layers[layer].Weight = weight;
}

void Animator::SetOverride(std::string_view clip, std::shared_ptr<const AnimationClip> other) {
  _overrides[std::string(clip)] = std::move(other);
}

std::shared_ptr<const AnimationClip> Animator::ClipOf(const Layer& layer) const {
  const std::shared_ptr<AnimationClip>& clip = layer.State->Clip;
  if (!clip || _overrides.empty()) return clip;
  const auto found = _overrides.find(clip->Name);
  return found != _overrides.end() && found->second ? found->second : clip;
}

// ---------------------------------------------------------------- states

void Animator::Rebind() {
  for (const Target& target : _targets) {
    if (Node* const node = target.Moved.Get()) SetValue(*node, target.Part, target.Rest);
  }
  if (_bound != Controller) {
    _bound = Controller;
    _targets.clear();
    _parameters.clear();
    _layers.clear();
    if (!_bound) return;
    _layers.resize(_bound->Layers.size());
    for (const auto& layer : _bound->Layers) {
      for (const auto& change : layer.Changes) {
        for (const std::string& name : change.When) _parameters[std::string(ParameterOf(name))] = 0;
      }
    }
  }
  for (auto& [name, value] : _parameters) value = 0;
  for (std::size_t i = 0; i < _layers.size(); ++i) {
    const auto& layer = _bound->Layers[i];
    _layers[i].Weight = layer.Weight;
    if (!layer.States.empty()) Enter(i, layer.States.front(), 0);
    // Nothing to come from.
    _layers[i].SinceChange = layer.Blend;
  }
}

void Animator::Play(std::string_view state) {
  if (_bound != Controller) Rebind();
  for (std::size_t i = 0; i < _layers.size(); ++i) {
    if (StateOf(static_cast<int>(i)) != state) Play(state, static_cast<int>(i), 0);
  }
}

void Animator::Play(std::string_view state, int layer, float share) {
  if (_bound != Controller) Rebind();
  if (layer < 0 || layer >= static_cast<int>(_layers.size())) return;
  const auto& states = _bound->Layers[layer].States;
  const auto found = std::find_if(states.begin(), states.end(), [&](auto& one) { return one.Name == state; });
  if (found == states.end()) return;
  Enter(layer, *found, 0);
  if (const auto clip = ClipOf(_layers[layer])) _layers[layer].Time = share * clip->Length;
}

void Animator::Enter(std::size_t layer, const AnimatorController::State& state, float time) {
  Layer& entered = _layers[layer];
  entered.State = &state;
  entered.Time = time;
  entered.SinceChange = 0;
  entered.Bound = nullptr;
  // A layer that has nothing more to say lets go of what it has moved.
  if (ClipOf(entered)) return;
  for (const std::size_t target : entered.Targets) {
    if (const Node* node = _targets[target].Moved.Get())
      _targets[target].Before = ValueOf(*node, _targets[target].Part);
  }
}

void Animator::Step(std::size_t index, float seconds) {
  const auto* const state = _layers[index].State;
  if (!state) return;
  // What is called may change the clips.
  const auto clip = ClipOf(_layers[index]);
  const double before = _layers[index].Time, now = before + seconds * state->Speed;
  const bool isOver = now >= (clip ? clip->Length : 0);
  _layers[index].Time = now;
  _layers[index].SinceChange += seconds;
  if (clip && !clip->Events.empty()) CallEvents(*clip, before, now);
  // Something that was called has chosen another state, or begun anew.
  if (_layers.size() <= index || _layers[index].State != state || _layers[index].Time != now) return;

  for (const auto& change : _bound->Layers[index].Changes) {
    const bool fits = (change.From.empty() ? change.To != state->Name : change.From == state->Name) &&
                      (!change.AtEnd || isOver) &&
                      std::all_of(change.When.begin(), change.When.end(),
                                  [&](const std::string& one) { return Holds(one); });
    if (!fits) continue;
    for (const std::string& name : change.When) {
      if (std::find(_bound->Triggers.begin(), _bound->Triggers.end(), name) != _bound->Triggers.end())
        SetBool(name, false);
    }
    return Play(change.To, static_cast<int>(index), 0);
  }
  if (isOver && !state->Next.empty()) Play(state->Next, static_cast<int>(index), 0);
}

void Animator::CallEvents(const AnimationClip& clip, double from, double to) {
  const Handle<Animator> self(this);
  const double length = clip.Loops && clip.Length > 0 ? clip.Length : 0;
  // However long it took: nobody wants to hear hundreds of steps at once.
  constexpr int most = 10;
  if (length > 0) from = std::max(from, to - most * length);
  for (const AnimationClip::Event& event : clip.Events) {
    // Once in each round of a loop. What stands at the very beginning belongs to the first step.
    const double rounds = length > 0 ? std::max(std::floor((from - event.Time) / length), 0.0) : 0;
    for (int i = 0; i <= (length > 0 ? most : 0) && self; ++i) {
      const double time = event.Time + (rounds + i) * length;
      if (time <= to && (time > from || (time == 0 && from == 0))) Call(event.Operation);
    }
  }
}

// On all components of the object that have such an operation.
void Animator::Call(const std::string& name) {
  const Handle<Animator> self(this);
  for (std::size_t i = 0; self && i < Owner().Components().size(); ++i) {
    Component& component = *Owner().Components()[i];
    const ComponentType* type = ComponentType::Of(component);
    const OperationInfo* operation = type ? type->FindOperation(name) : nullptr;
    if (operation && operation->Accepts({}))
      Lifecycle::Guarded(Owner(), name, [&] { operation->Call(component, {}); });
  }
}

// ---------------------------------------------------------------- poses

void Animator::Bind(Layer& layer, const AnimationClip& clip) {
  layer.Bound = &clip;
  layer.Targets.clear();
  for (const AnimationClip::Track& track : clip.Tracks) {
    Node* const node = track.Path.empty() ? &Owner() : Owner().Find(track.Path);
    const auto found = std::find_if(_targets.begin(), _targets.end(), [&](const Target& target) {
      return target.Moved == node && target.Part == track.Part;
    });
    layer.Targets.push_back(static_cast<std::size_t>(found - _targets.begin()));
    if (found == _targets.end()) {
      const Color rest = node ? ValueOf(*node, track.Part) : Color(0);
      _targets.push_back({node, track.Part, rest, rest});
    }
  }
  // From here on the old pose gives way to the new one.
  for (Target& target : _targets) {
    if (const Node* node = target.Moved.Get()) target.Before = ValueOf(*node, target.Part);
  }
}

void Animator::Pose() {
  const auto shareOf = [&](std::size_t layer) {
    const float blend = _bound->Layers[layer].Blend;
    return blend > 0 ? std::min(_layers[layer].SinceChange / blend, 1.0f) : 1.0f;
  };
  // What no clip moves any more returns to its place.
  for (const Target& target : _targets) {
    if (Node* const node = target.Moved.Get())
      SetValue(*node, target.Part, Between(target.Before, target.Rest, shareOf(0), target.Part));
  }
  for (std::size_t i = 0; i < _layers.size(); ++i) {
    Layer& layer = _layers[i];
    const auto clip = layer.State ? ClipOf(layer) : nullptr;
    const float share = shareOf(i);
    if (!clip && i > 0 && share < 1) {
      for (const std::size_t index : layer.Targets) {
        const Target& target = _targets[index];
        if (Node* const node = target.Moved.Get())
          SetValue(*node, target.Part,
                   Between(target.Before, ValueOf(*node, target.Part), share, target.Part));
      }
    }
    if (!clip || layer.Weight <= 0) continue;
    if (layer.Bound != clip.get()) Bind(layer, *clip);
    const auto time = static_cast<float>(
        clip->Loops && clip->Length > 0 ? std::fmod(layer.Time, double(clip->Length)) : layer.Time);
    for (std::size_t k = 0; k < clip->Tracks.size(); ++k) {
      const Target& target = _targets[layer.Targets[k]];
      Node* const node = target.Moved.Get();
      if (!node || clip->Tracks[k].Times.empty()) continue;
      Color value = clip->Tracks[k].At(time);
      if (share < 1) value = Between(target.Before, value, share, target.Part);
      if (layer.Weight < 1) value = Between(ValueOf(*node, target.Part), value, layer.Weight, target.Part);
      SetValue(*node, target.Part, value);
    }
  }
}

void Animator::Advance(float seconds) {
  if (_bound != Controller) Rebind();
  for (std::size_t i = 0; i < _layers.size(); ++i) Step(i, seconds * Speed);
  Pose();
}

void Animator::OnAnimate() {
  Advance(Time::Frame());
}

}  // namespace nimbrel::platform
