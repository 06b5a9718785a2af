#include "gameplay/visuals/MobVisualizer.h"

#include <algorithm>
#include <cmath>

#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/Depth.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/ShownMatch.h"
#include "platform/values/Random.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::gameplay {

using vexmoorcore::VornSmallMobState;

void MobVisualizer::Initialize(vexmoorcore::VornMob& mob) {
  _mob = &mob;
  const State& state = mob.GetCurrentState();
  _prevHealth = state.Health;
  _prevDead = state.Dead;
  _prevStun = state.StunnedToFrame;
  // Nobody has seen it die.
  if (state.Dead) SetVisible(false);
  _moveFrames = std::max(1, mob.GetConfig().Mobs.SmallMob.MoveFrames);
  if (circleIndicator) circleIndicator->SetEnabled(false);
  if (Anim) Anim->Owner().Rotation = FromEuler({0, static_cast<float>(Random::Range(0, 360)), 0});
}

Color MobVisualizer::GetTargettingColor() const {
  const SmallMobColors& colors = Match().SpriteMapper->SmallMobColors;
  return _mob->GetCurrentState().HasTarget(_mob->GetId()) ? colors.Aggro : colors.Passive;
}

bool MobVisualizer::ShouldShowHealthBar(const vexmoorcore::VornMob& mob) {
  const State& state = mob.GetCurrentState();
  return !state.Dead && (state.HasTarget(mob.GetId()) || state.Health < mob.GetMaxHealth());
}

float MobVisualizer::GetLeapShare(int frame, int moveFrames, int changeStateFrame) {
  return std::min(
      1.0f, static_cast<float>(frame + moveFrames - changeStateFrame + 1) / static_cast<float>(moveFrames));
}

void MobVisualizer::Play(std::string_view state) {
  if (Anim && Anim->StateOf() != state) Anim->Play(state);
}

void MobVisualizer::LookAlong(Vector2 direction) {
  if (Anim && direction != Vector2(0)) {
    Anim->Owner().Rotation = FromEuler({0, glm::degrees(std::atan2(-direction.y, direction.x)) - 90, 0});
  }
}

void MobVisualizer::SetVisible(bool visible) {
  if (Graphic->IsActiveSelf() == visible) return;
  for (const auto& child : Owner().Children()) child->SetActive(visible);
}

void MobVisualizer::PostSimulationUpdate() {
  if (!_mob) return;
  const State& state = _mob->GetCurrentState();
  const int frame = Match().GetCurrentFrame();
  Owner().SetPosition(MathUtil::ToVector3(state.Position));
  CompareWithBefore(state, frame);

  if (state.Dead) {
    Die(state, frame);
    return;
  }
  SetVisible(true);
  Graphic->SetLocalPosition(Vector3(0));
  if (Anim) {
    const std::string_view playing = Anim->StateOf();
    Anim->Speed = playing == "Idle" && state.HasTarget(_mob->GetId()) ? aggroedIdleAnimationSpeed
                  : playing == "Jump"                                 ? 36 / static_cast<float>(_moveFrames)
                                                                      : 1;
  }
  const int order = GetSortingOrderBasedOnY(Owner().Position().y);
  for (auto* renderer : Graphic->GetAllBelow<Renderer>()) renderer->SortingOrder = order;
  if (shadow) shadow->SortingOrder = order - 1;
  if (state.IsKnockback(frame)) return;
  if (state.ActiveState == VornSmallMobState::StateWander) {
    Leap(state, frame);
  } else if (state.ActiveState == VornSmallMobState::StateIdle) {
    const std::string_view playing = Anim ? Anim->StateOf() : "";
    if (state.ChangeStateFrame == frame + 15) {
      Play("JumpCharge");
    } else if (playing != "Spawn" && playing != "JumpCharge" && playing != "Attack") {
      Play("Idle");
    }
  }
}

void MobVisualizer::Leap(const State& state, int frame) {
  const Vector3 from = MathUtil::ToVector3(state.Position), to = MathUtil::ToVector3(state.TargetPosition);
  const float share = GetLeapShare(frame, _moveFrames, state.ChangeStateFrame);
  Owner().SetPosition(glm::mix(from, to, share));
  Graphic->SetLocalPosition({0, jumpCurve.At(share), 0});
  LookAlong(Vector2(to - from));
  const int swing = state.ChangeStateFrame - attackAnimationOffset;
  if (frame < swing && frame < state.ChangeStateFrame - _moveFrames + 10) Play("Jump");
  if (frame == swing && state.HasTarget(_mob->GetId())) Play("Attack");
}

void MobVisualizer::CompareWithBefore(const State& state, int frame) {
  if (std::exchange(_prevHealth, state.Health) > state.Health) OnDamage(state);
  if (!std::exchange(_prevDead, state.Dead) && state.Dead) _deathFrame = frame;
  if (state.StunnedToFrame > _prevStun) {
    _prevStun = state.StunnedToFrame;
    Effects().CreateStunStars(*this, Owner(), Vector3(0, 1, 0), state.StunnedToFrame - frame);
  }
  if (circleIndicator) {
    circleIndicator->Tint = GetTargettingColor();
    circleIndicator->SetEnabled(!state.Dead && state.HasTarget(_mob->GetId()));
  }
}

void MobVisualizer::OnDamage(const State& state) {
  Play("Damaged");
  const Vector2 away = MathUtil::ToVector2(state.Velocity);
  LookAlong(-away);
  Effects().CreateMobDamageEffect(this, MathUtil::ToVector2(state.Position), away);
}

void MobVisualizer::Die(const State& state, int frame) {
  if (!Graphic->IsActiveSelf()) return;
  const bool sinks = _mob->IsOnTile(state.Position, hux::VornTileType::DeepWater);
  // The rules are done with it long before it has melted.
  const bool hasMelted = !Anim || (Anim->StateOf() == "Death" && Anim->TimeOf() >= 1);
  if (!sinks && (frame < _deathFrame + _mob->GetConfig().Mobs.SmallMob.DyingFrames || !hasMelted)) {
    Graphic->SetLocalPosition(Vector3(0));
    if (Anim) Anim->Speed = 1;
    Play("Death");
    return;
  }
  SetVisible(false);
  const Vector2 place = MathUtil::ToVector2(state.Position);
  if (sinks) {
    Effects().CreateEnterExitWaterEffect(Vector3(place, 0));
  } else {
    // The flash stands as high as an animal's chest, and this is a puddle.
    Effects().CreateMobDeathEffect(this, place - Vector2(0, 0.7f));
  }
}

}  // namespace nimbrel::vexmoor::gameplay
