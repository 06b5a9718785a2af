/*
 * Turns a player's use of an item into the state its gear starts with, and keeps the clock by
 * which gear runs out on a client. CreateGearStartState chooses by gear type: shots get a
 * velocity, throws an end point clipped at walls, traps and totems the owner's place. Speeds and
 * ranges are configured in tenths, times in frames. A gear's step passes the time in its state
 * through GetTimeLeft before it relies on it.
 */
#include "engine/vexmoorcore/entity/gear/VornGear.h"

#include <algorithm>

#include "engine/hux/collision/HuxTileCollider.h"
#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

namespace {

VornProjectileState StartProjectile(int gearType, int ownerId, const VornPlayerState& owner,
                                    const std::optional<Vector2D>& target, const VornConfig& config) {
  VornProjectileState state;
  state.Position = owner.Position;
  state.Rotation = owner.Rotation;
  state.OwnerId = ownerId;
  state.TeamId = owner.Team;
  state.FramesRemaining = config.Stat(gearType, ItemStateType::ProjectileLifetime);
  const int speed = config.Stat(gearType, ItemStateType::ProjectileSpeed);
  if (target) {
    Vector2D direction = *target - owner.Position;
    direction.Normalize();
    // A speed of 50 is 5.0, so a target at (3, 4) from the owner gives the direction (0.6, 0.8)
    // and the velocity (3, 4). The rotation stays the owner's, wherever the target lies.
    state.Velocity = Vector2D::Mul(direction, speed * FixedMath::OneTenth);
  } else {
    state.Velocity = {VornPlayer::GetVelocityX(speed, owner.Rotation),
                      VornPlayer::GetVelocityY(speed, owner.Rotation)};
  }
  return state;
}

// A throw that covers part of its range flies for that part of its time, then lies until the fuse is burnt.
VornThrownProjectileState StartThrow(int gearType, int ownerId, const VornPlayerState& owner,
                                     const std::optional<Vector2D>& target, const VornConfig& config,
                                     const LevelConfig& level, const VornInput& input) {
  const Fixed range = config.Stat(gearType, ItemStateType::ThrowRadius) * FixedMath::OneTenth;
  const Vector2D wanted = GetThrownEndPosition(range, target, owner.Position, owner.Rotation, input);
  VornThrownProjectileState state;
  state.Start = owner.Position;
  state.End = HuxTileCollider::ClipThrownProjectilePosition(owner.Position.X, owner.Position.Y, wanted.X,
                                                            wanted.Y, level.LevelTiles);
  state.OwnerId = ownerId;
  state.TeamId = owner.Team;
  // Measured to the clipped end, so a wall shortens the flight too. With a range of 6.0, a throw
  // stopped after 3.0 has the share 0.5; a Duration of 20 then gives 10 frames of flight, and a
  // fuse of 30 makes 40 in all. A range of 0 must not reach the division.
  const Fixed share = range < 1 ? 0 : FixedMath::Div(owner.Position.Distance(state.End), range);
  const int flight = FixedMath::ToInt(
      FixedMath::Mul(share, FixedMath::Create(config.Stat(gearType, ItemStateType::Duration))));
  state.FramesRemaining = config.Stat(gearType, ItemStateType::FuseLifetime) + flight;
  return state;
}

}  // namespace

void VornGear::WriteEntityHeader(HuxBitStream& stream, bool deltaEncoded) const {
  VornEntity::WriteEntityHeader(stream, deltaEncoded);
  // A reader has to take the type right after the common header.
  GearId::Write(stream, _gearType);
}

int VornGear::GetTimeLeft(int framesRemaining) {
  if (GetSession().IsServer()) return framesRemaining;
  const int frame = GetSession().GetFrameCounter();
  // The first call fixes the end, 0 meaning not fixed yet. At frame 100 with 30 left it is 130; if
  // the gear is then left out until frame 120, its state still says 30, but 10 is returned. Past
  // the end the result is 0 or less, so callers test for less than 1. A time that a hit has set to
  // 0 stays 0.
  if (_endFrame == 0) _endFrame = frame + framesRemaining;
  return std::min(framesRemaining, _endFrame - frame);
}

Vector2D GetThrownEndPosition(Fixed range, const std::optional<Vector2D>& target, const Vector2D& position,
                              int rotation, const VornInput& input) {
  if (target) {
    Vector2D way = *target - position;
    Fixed distance;
    way.Normalize(distance);
    // With a range of 6, a target 10 away gives the point 6 along the way, and one 4 away is the
    // end itself.
    return distance > range ? position + Vector2D::Mul(way, range) : *target;
  }
  // The stick tells direction and distance; without it the throw goes all the way ahead.
  const bool aimed = input.AttackJoystickStrength != 0;
  Vector2D way = VornInput::GetRotationVector(aimed ? input.AttackJoystickRotation : rotation);
  way.Normalize();
  const Fixed share = aimed ? VornInput::GetNormalizedStrength(input.AttackJoystickStrength,
                                                               VornInput::MaxAttackStrengthNumber)
                            : FixedMath::One;
  return position + Vector2D::Mul(way, FixedMath::Mul(range, share));
}

GearStartState CreateGearStartState(int gearType, int ownerId, const VornPlayerState& owner,
                                    const std::optional<Vector2D>& lockedTarget, const VornConfig& config,
                                    const LevelConfig& level, const VornInput& input) {
  switch (gearType) {
    case VornLootType::Bow:
    case VornLootType::SyrupGun:
      return StartProjectile(gearType, ownerId, owner, lockedTarget, config);
    case VornLootType::Sawbow: {
      VornSawBowState state;
      // Fills the common part alone; the blade's list of hits keeps its initial value.
      static_cast<VornProjectileState&>(state) =
          StartProjectile(gearType, ownerId, owner, lockedTarget, config);
      return state;
    }
    case VornLootType::Bomb:
    case VornLootType::Magnet:
      return StartThrow(gearType, ownerId, owner, lockedTarget, config, level, input);
    case VornLootType::BearTrap: {
      VornBearTrapState state;
      state.Position = owner.Position;
      state.OwnerId = ownerId;
      state.TeamId = owner.Team;
      state.FramesRemaining = config.Stat(gearType, ItemStateType::ProjectileLifetime);
      return state;
    }
    case VornLootType::HealingTotem: {
      VornHealingTotemState state;
      state.Position = owner.Position;
      state.OwnerId = ownerId;
      state.TeamId = owner.Team;
      state.FramesRemaining = config.Stat(gearType, ItemStateType::Duration);
      state.RepeatsLeft = config.Stat(gearType, ItemStateType::Repeat);
      return state;
    }
    default:
      Console::Line("ERROR missing gear type {0} in CreateGearStartState", gearType);
      return {};
  }
}

}  // namespace nimbrel::vexmoorcore
