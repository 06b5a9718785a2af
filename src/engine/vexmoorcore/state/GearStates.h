#pragma once
#include "engine/vexmoorcore/state/HitList.h"
#include "engine/vexmoorcore/state/VornState.h"

// What a player's use of gear leaves in the world. OwnerId is that player's id, TeamId the team that the
// player was in.
namespace nimbrel::vexmoorcore {

struct VornProjectileState : VornState<VornProjectileState> {
  Vector2D Position;
  int Rotation = 0;  // the owner's at the shot, in 64 steps of a turn
  Vector2D Velocity;
  int OwnerId = 0;
  int TeamId = 0;
  int FramesRemaining = 0;

  static constexpr auto Fields() {
    using S = VornProjectileState;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("Position",        &S::Position,        Int32{}),
        Field("Rotation",        &S::Rotation,        Int<4>{}),
        Field("Velocity",        &S::Velocity,        Int32{}),
        Field("OwnerId",         &S::OwnerId,         Int<3>{}),
        Field("TeamId",          &S::TeamId,          Int<3>{}),
        Field("FramesRemaining", &S::FramesRemaining, Int<3>{}));
    // clang-format on
  }
};

using VornBowState = VornProjectileState;
using VornNetBowState = VornProjectileState;

struct VornSawBowState : VornState<VornSawBowState, VornProjectileState> {
  HitList AttackPlayerHits;  // who touches the blade, once for each frame

  static constexpr auto Fields() {
    return describe::Extend<VornProjectileState>(
        describe::Field("AttackPlayerHits", &VornSawBowState::AttackPlayerHits, PlayerHits{}));
  }
};

// A bomb or a magnet, thrown from Start to End.
struct VornThrownProjectileState : VornState<VornThrownProjectileState> {
  Vector2D Start;
  Vector2D End;
  int OwnerId = 0;
  int TeamId = 0;
  int FramesRemaining = 0;  // until it takes effect: the flight and the fuse

  static constexpr auto Fields() {
    using S = VornThrownProjectileState;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("Start",           &S::Start,           Int32{}),
        Field("End",             &S::End,             Int32{}),
        Field("OwnerId",         &S::OwnerId,         Int<3>{}),
        Field("TeamId",          &S::TeamId,          Int<3>{}),
        Field("FramesRemaining", &S::FramesRemaining, Int<3>{}));
    // clang-format on
  }
};

struct VornBearTrapState : VornState<VornBearTrapState> {
  Vector2D Position;
  int OwnerId = 0;
  int TeamId = 0;
  int FramesRemaining = 0;  // -1 once the trap has closed; a closed trap is never sent
  bool HitPlayer = false;   // it has closed on something

  static constexpr auto Fields() {
    using S = VornBearTrapState;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("Position",        &S::Position,        Int32{}),
        Field("OwnerId",         &S::OwnerId,         Int<3>{}),
        Field("TeamId",          &S::TeamId,          Int<3>{}),
        Field("FramesRemaining", &S::FramesRemaining, Int<4>{}),
        Field("HitPlayer",       &S::HitPlayer,       Flag{}));
    // clang-format on
  }
};

struct VornHealingTotemState : VornState<VornHealingTotemState> {
  Vector2D Position;
  int OwnerId = 0;
  int TeamId = 0;
  int FramesRemaining = 0;  // until the next pulse
  int RepeatsLeft = 0;      // pulses still to come

  static constexpr auto Fields() {
    using S = VornHealingTotemState;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("Position",        &S::Position,        Int32{}),
        Field("OwnerId",         &S::OwnerId,         Int<3>{}),
        Field("TeamId",          &S::TeamId,          Int<3>{}),
        Field("FramesRemaining", &S::FramesRemaining, Int<3>{}),
        Field("RepeatsLeft",     &S::RepeatsLeft,     FixedBits<3>{}));
    // clang-format on
  }
};

}  // namespace nimbrel::vexmoorcore
