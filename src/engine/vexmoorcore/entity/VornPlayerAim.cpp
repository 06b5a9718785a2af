/*
 * Turns the attack stick or a target search into a rotation, and tests how far a weapon swing may
 * be nudged to hit somebody. Without the stick, GetTargetId picks from the nearby entities,
 * GetTargetLockPosition turns the id into a place and GetTargetLockRotation into a rotation. The
 * auto-aim search tries small turns around state.Rotation, so that rotation and the combo index
 * must be set before it. The searches read the state at a given offset and change nothing; the
 * rotation is written by the two methods that take the state as non-const.
 */
#include <algorithm>
#include <limits>

#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

// Where an attack goes: where the attack stick points, else at the target lock's choice.
namespace nimbrel::vexmoorcore {

// A full turn is 64 steps, and a quarter turn is taken off: rotation 16 gives 0 and 32 gives half
// of pi. The inverse is the same angle with its sign changed, so 32 gives minus half of pi.
Fixed VornPlayer::CurrentRotationToRadian(int rotation, bool inverse) {
  const Fixed angle = FixedMath::Mul(FixedMath::Create(rotation, 64), FixedMath::TwoPi);
  return inverse ? FixedMath::PiOverTwo - angle : angle - FixedMath::PiOverTwo;
}

Matrix2D VornPlayer::CurrentRotationToMatrix(int rotation, bool inverse) {
  return Matrix2D(CurrentRotationToRadian(rotation, inverse));
}

void VornPlayer::SetRotationBasedOnAttackType(VornPlayerState& state, const VornInput& input, int slot,
                                              int offset) {
  const bool stick = input.AttackJoystickStrength != 0;
  if (slot == AttackSlot::Primary) {
    state.ComboIndex = ComboAimed;
    state.AttackAutoAim =
        !stick && GetConfig().StatSafeDefaultZero(state.PrimaryWeapon, ItemStateType::AutoAim) == 1;
  } else {
    // Index 0 marks gear that was let go with neither stick nor full lock; CheckAttack goes on
    // turning such gear while it charges.
    state.*Slots[slot].ComboIndex = stick || IsTargetLocking(state, GetConfig()) ? ComboAimed : 0;
  }
  if (stick) {
    state.Rotation = input.AttackJoystickRotation;
  } else if (slot == AttackSlot::Primary) {
    TurnToTarget(state, offset);
  }
}

// With no target the position stays empty and the old rotation is kept.
void VornPlayer::TurnToTarget(VornPlayerState& state, int offset) const {
  state.Rotation = GetTargetLockRotation(
      state.Position, GetTargetLockPosition(GetTargetId(state, offset), offset), state.Rotation);
}

bool VornPlayer::IsTargetLocking(const VornPlayerState& state, const VornConfig& config) {
  return state.TargetLockCounter >= config.TargetLockFramesRequired;
}

// Breakables and mobs compete by distance alone, but the first player in reach replaces any of
// them. With a crate at squared distance 4 and a player at 9 the player wins, and from then on
// everything but players is skipped. Gives -1 if nothing fits.
int VornPlayer::GetTargetId(const VornPlayerState& state, int offset) const {
  const Fixed range = FixedMath::Mul(GetConfig().TargetLockRange, GetConfig().TargetLockRange);
  const VornEntity* best = nullptr;
  Fixed bestDistance = std::numeric_limits<Fixed>::max();
  bool bestIsPlayer = false;

  for (VornEntity* entity : _entitiesNearby) {
    const VornPlayer* player = AsPlayer(entity);
    if (player) {
      const VornPlayerState& other = player->GetState(offset);
      if (other.Team == state.Team || !IsAlive(other) || IsStealthy(other)) continue;
    } else if (bestIsPlayer) {
      continue;
    } else if (const IVornBreakable* breakable = AsBreakable(entity)) {
      if (breakable->IsBroken(offset)) continue;
    } else if (const VornMob* mob = AsMob(entity)) {
      const VornSmallMobState& other = mob->GetState(offset);
      if (other.Dead || !other.CanBeTargeted()) continue;
    } else {
      continue;
    }
    const Vector2D position = entity->GetSpatialPosition(offset);
    const Fixed distance = state.Position.SqrDistance(position);
    // Must come before the best distance is reset below, or a player out of reach would let a
    // farther object replace a nearer one.
    if (distance > range || !IsValidTargetPosition(state.Position, position)) continue;
    // Any player in reach comes before everything else.
    if (player && !bestIsPlayer) bestDistance = std::numeric_limits<Fixed>::max();
    if (distance >= bestDistance) continue;
    best = entity;
    bestDistance = distance;
    bestIsPlayer = player != nullptr;
  }
  return best ? best->GetId() : -1;
}

// Walls of houses and leaves of bushes hide what is behind them.
bool VornPlayer::IsValidTargetPosition(const Vector2D& from, const Vector2D& target) const {
  // Both ends must give the same house result. Bushes work one way: whoever stands in one can
  // target the open, but not the reverse.
  const HuxTileContainer& tiles = GetLevelConfig().LevelTiles;
  if (tiles.GetHouseAtWorld(from.X, from.Y) != tiles.GetHouseAtWorld(target.X, target.Y)) return false;
  const auto* bush = tiles.GetBushAtWorld(target.X, target.Y);
  return !bush || bush == tiles.GetBushAtWorld(from.X, from.Y);
}

std::optional<Vector2D> VornPlayer::GetTargetLockPosition(int targetId, int offset) const {
  const VornEntity* target = targetId < 0 ? nullptr : GetSession().GetEntityWithId(targetId);
  return target ? std::optional(target->GetSpatialPosition(offset)) : std::nullopt;
}

int VornPlayer::GetTargetLockRotation(const Vector2D& position, const std::optional<Vector2D>& target,
                                      int currentRotation) {
  return target ? VornInput::GetRotation(*target - position) : currentRotation;
}

// Tries the smallest turns first, the negative side before the positive: with AutoAimHelper 2 that
// is 0, -1, 1, -2, 2. A result of 0 means either a hit straight ahead or no hit at all.
int VornPlayer::GetAttackAutoAimOffset(const VornPlayerState& state, int offset) const {
  constexpr int FramesBeyondTheStrike = 3;
  const int frames =
      GetConfig().GetAttackFrames(state.PrimaryWeapon, state.ComboIndex) + FramesBeyondTheStrike;
  for (int turn = 0; turn <= GetConfig().AutoAimHelper; ++turn) {
    for (int rotationOffset : {-turn, turn}) {
      if (SensorCheckAttack(state, offset, rotationOffset, frames)) return rotationOffset;
    }
  }
  return 0;
}

// Moves the weapon's shape and everybody around on as they move now.
bool VornPlayer::SensorCheckAttack(const VornPlayerState& state, int offset, int rotationOffset,
                                   int framesToCheck) const {
  const VornConfig& config = GetConfig();
  const LootConfig* weapon = config.GetLootConfig(state.PrimaryWeapon);
  const HuxPolygon* shape = config.GetWeaponPolygon(state.PrimaryWeapon, state.ComboIndex);
  if (!weapon || !shape) return false;
  const Matrix2D rotation =
      CurrentRotationToMatrix(VornInput::RotationWithinRange(state.Rotation + rotationOffset), false);
  // A weapon with an attack speed overrides the current movement, as its lunge does in
  // CheckAttack.
  Vector2D sweep = state.Velocity;
  if (weapon->HasComboStat(state.ComboIndex, ItemStateType::AttackSpeed)) {
    const int speed = weapon->GetComboStat(state.ComboIndex, ItemStateType::AttackSpeed);
    sweep = {GetVelocityX(speed, state.Rotation), GetVelocityY(speed, state.Rotation)};
  }

  const Fixed step = config.OneOverFrameLengthInMilliseconds;
  Vector2D position = state.Position;
  for (int frame = 0; frame < framesToCheck; ++frame) {
    for (VornEntity* entity : _entitiesNearby) {
      // Works on a copy, so looking ahead moves nobody. Players and unbroken loot containers count
      // here, mobs do not, and containers stay where they are.
      Vector2D target = entity->GetSpatialPosition(offset);
      if (const VornPlayer* player = AsPlayer(entity)) {
        const VornPlayerState& other = player->GetState(offset);
        if (!CanDamageOtherPlayer(state, *player, other, false, false)) continue;
        target.Add(Vector2D::Mul(other.Velocity, frame * step));
      } else if (entity->GetEntityType() != VornEntityType::EntityTypeLootContainer ||
                 AsBreakable(entity)->IsBroken(offset)) {
        continue;
      }
      if (HuxCirclePolygonCollider::FastCollisionCheck(target, Radius, position, *shape, rotation))
        return true;
    }
    // Moves on after the tests, so frame 0 checks the present places and in each later frame both
    // sides have moved equally many steps.
    position.Add(Vector2D::Mul(sweep, step));
  }
  return false;
}

}  // namespace nimbrel::vexmoorcore
