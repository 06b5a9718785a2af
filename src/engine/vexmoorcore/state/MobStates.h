#pragma once
#include "engine/vexmoorcore/state/VornState.h"

namespace nimbrel::vexmoorcore {

struct VornMobType {
  static constexpr int Unknown = 0;
  static constexpr int Small = 1;
  static constexpr int Big = 2;
  static constexpr int Patrol = 3;
};

// What every mob has. The ...ToFrame fields name the last frame of something.
struct VornMobState : VornState<VornMobState> {
  static constexpr std::string_view Name = "MobState";

  Vector2D HomePosition;  // the centre of the group that it was spawned with
  Vector2D Position;
  Vector2D Velocity;
  int Rotation = 0;  // in 64 steps of a turn
  bool Dead = false;
  int ActiveState = 0;  // what the mob is up to; the numbers belong to its kind
  int ChangeStateFrame = 0;
  int Health = 0;
  int InvulnerableToFrame = 0;
  int KnockbackToFrame = 0;
  int StunnedToFrame = 0;
  int Target = 0;  // an entity's id; the mob's own while it has no target
  int Type = 0;    // VornMobType

  bool HasTarget(int ownId) const { return Target != ownId; }
  bool IsKnockback(int currentFrame) const { return KnockbackToFrame >= currentFrame; }
  bool IsInvulnerable(int currentFrame) const { return InvulnerableToFrame >= currentFrame; }
  bool IsStunned(int currentFrame) const { return StunnedToFrame >= currentFrame; }
  bool CanBeTargeted() const { return !Dead; }

  static constexpr auto Fields() {
    using S = VornMobState;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("HomePosition",        &S::HomePosition,        SignedInt<5>{}),
        Field("Position",            &S::Position,            SignedInt<5>{}),
        Field("Velocity",            &S::Velocity,            SignedInt<5>{}),
        Field("Rotation",            &S::Rotation,            FixedBits<6>{}),
        Field("Dead",                &S::Dead,                Flag{}),
        Field("ActiveState",         &S::ActiveState,         NotCompared<Int<2>>{}),
        Field("ChangeStateFrame",    &S::ChangeStateFrame,    Int<4>{}),
        Field("Health",              &S::Health,              Int<4>{}),
        Field("InvulnerableToFrame", &S::InvulnerableToFrame, Int<4>{}),
        Field("KnockbackToFrame",    &S::KnockbackToFrame,    Int<4>{}),
        Field("StunnedToFrame",      &S::StunnedToFrame,      Int<4>{}),
        Field("Target",              &S::Target,              Int<6>{}),
        Field("Type",                &S::Type,                Int<2>{}));
    // clang-format on
  }
};

struct VornSmallMobState : VornState<VornSmallMobState, VornMobState> {
  static constexpr std::string_view Name = "SmallMobState";
  static constexpr int StateIdle = 0;
  static constexpr int StateWander = 1;
  static constexpr int StateAttack = 2;

  Vector2D TargetPosition;  // where it goes

  bool CanBeTargeted() const { return !Dead && ActiveState != StateWander; }

  // A new mob that stands still and has no target.
  static VornSmallMobState CreateMobStartState(int id, const Vector2D& homePosition, const Vector2D& position,
                                               int health, int type) {
    VornSmallMobState state;
    state.HomePosition = homePosition;
    state.Position = state.TargetPosition = position;
    state.Health = health;
    state.Target = id;
    state.Type = type;
    return state;
  }

  static constexpr auto Fields() {
    return describe::Extend<VornMobState>(
        describe::Field("TargetPosition", &VornSmallMobState::TargetPosition, SignedInt<5>{}));
  }
};

}  // namespace nimbrel::vexmoorcore
