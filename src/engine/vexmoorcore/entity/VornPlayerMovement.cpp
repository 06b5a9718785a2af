/*
 * Turns stick input into velocity and handles the tiles that push, hurt or launch a player.
 * SetVelocityBasedOnInput gets a speed in tenths from GetMovementSpeed, makes a vector of it and
 * lets ChangeVelocity approach that vector by a limited step. Speed tiles use the knockback
 * counter instead, and while it runs HandleInput leaves the velocity alone. A jump takes several
 * frames: SetLastCollidedWith notes its start, and later calls of CheckJump find the target and
 * land the player. The sprint and jump timers hold the frame at which something is due, with 0 for
 * none.
 */
#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/bot/VornBot.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

namespace {

// The order is the priority: GetMovementSpeed takes the buff of the first active entry, so several
// speed items do not add up. Any active entry also lets a sprint start without delay.
constexpr int SpeedGear[] = {VornLootType::Speed, VornLootType::BasicSpeed, VornLootType::TeamSpeed,
                             VornLootType::SpeedAbility1, VornLootType::SpeedAbility2};

void Move(VornPlayerState& state, Fixed physicsStep) {
  state.Position.Add(Vector2D::Mul(state.Velocity, physicsStep));
}

void ClearJumpStart(VornPlayerState& state) {
  state.JumpStartTimer = state.JumpStartX = state.JumpStartY = 0;
}

}  // namespace

Fixed VornPlayer::GetVelocityX(int strength, int direction) {
  // Strength is in tenths: 30 scales the direction's vector by 3.
  return FixedMath::Mul(VornInput::GetRotationVectorX(direction), strength * FixedMath::OneTenth);
}
Fixed VornPlayer::GetVelocityY(int strength, int direction) {
  return FixedMath::Mul(VornInput::GetRotationVectorY(direction), strength * FixedMath::OneTenth);
}

// Limits the change as a vector, so that turning is slowed as much as speeding up. From rest
// towards (3, 4) with a maxDelta of 1, the change has length 5 and this step adds (0.6, 0.8).
void VornPlayer::ChangeVelocity(VornPlayerState& state, Fixed targetX, Fixed targetY, Fixed maxDelta) {
  const Vector2D target(targetX, targetY);
  const Vector2D change = target - state.Velocity;
  const Fixed magnitude = change.Magnitude();
  if (magnitude > maxDelta && magnitude != 0) {
    state.Velocity.Add(Vector2D::Mul(Vector2D::Div(change, magnitude), maxDelta));
  } else {
    // Within reach the target is taken exactly, which avoids overshooting it and swinging around
    // it.
    state.Velocity = target;
  }
}

// Picks one base speed and adds the gear's buff. The tile comes first, then aiming or target lock,
// then sprinting, so a sprint brings nothing in a bush or in water. The result is in tenths, as
// GetVelocityX and GetVelocityY expect.
int VornPlayer::GetMovementSpeed(const VornPlayerState& state, VornTileType tile,
                                 const VornInput& input) const {
  const VornConfig& config = GetConfig();
  int buff = 0;
  for (int gear : SpeedGear) {
    if (!state.HasActiveGear(gear)) continue;
    buff = config.Stat(gear, ItemStateType::Buff);
    break;
  }
  if (tile == VornTileType::Bush) return buff + AnimalConfig::GetSpeedGrass(config.SpeedGrass, *this);
  if (tile == VornTileType::ShallowWater) return buff + AnimalConfig::GetSpeedWade(config.SpeedWade, *this);
  if (tile == VornTileType::DeepWater) return buff + AnimalConfig::GetSpeedSwim(config.SpeedSwim, *this);
  if (input.AttackJoystickStrength != 0 || IsTargetLocking(state, config)) {
    return buff + AnimalConfig::GetSpeedTargetLock(config.SpeedTargetLock, *this);
  }
  if (!IsSprinting(state)) return buff + AnimalConfig::GetSpeedRun(config.SpeedRun, *this);
  const int percentage =
      config.StatSafeDefaultZero(state.PrimaryWeapon, ItemStateType::SprintSpeedPercentage);
  return buff + AnimalConfig::GetSpeedSprint(config.SpeedSprint, percentage, *this);
}

void VornPlayer::SetVelocityBasedOnInput(VornPlayerState& state, const VornInput& input, int offset,
                                         bool inRewind) {
  const VornConfig& config = GetConfig();
  const int frame = GetSession().GetFrameCounter();
  // Of others, a client's newest input may be an old one.
  if (input.Frame != frame && (GetSession().IsServer() || LocalPlayer)) {
    Console::Line(
        "{0} mismatch input frame Setting player input at frame {1}, input frame {2}, joystick {3}, frame "
        "offset {4} player {5}",
        inRewind ? "REWIND" : "REGULAR", frame, input.Frame, input.JoystickRotation, offset, ToString());
  }

  // An attack's cooldown makes a player sluggish. It is always the weapon's, whichever slot cools down.
  Fixed inertia = _currentTile == VornTileType::Ice ? config.MassInertiaFactorIce : config.MassInertiaFactor;
  for (int slot : AttackSlot::All) {
    const int timer = GetCounter(state, slot);
    // The first slot found in cooldown sets the inertia, and it replaces the factor for ice as
    // well.
    if (timer == 0 || !InCooldownAttack(state, slot, frame, timer)) continue;
    inertia = config.GetAttackCooldownInertia(state.PrimaryWeapon, state.*Slots[slot].ComboIndex);
    break;
  }

  // With the stick at rest the player slows down by the same limited step and keeps the rotation.
  if (input.JoystickStrength == 0) return ChangeVelocity(state, 0, 0, inertia);
  const int direction = input.JoystickRotation;
  // While the primary attack is charging, the stick still moves the player but no longer turns the
  // body.
  if (!IsChargingAttack(state, AttackSlot::Primary, frame)) state.Rotation = direction;
  const int speed = GetMovementSpeed(state, _currentTile, input);
  ChangeVelocity(state, GetVelocityX(speed, direction), GetVelocityY(speed, direction), inertia);
}

// Stores the frame from which the player sprints. If the animal's delay comes to 30 frames, a call
// at frame 200 stores 230, and IsSprinting holds from frame 230 on. With speed gear active it
// holds at once.
void VornPlayer::ScheduleSprintTimer(VornPlayerState& state) const {
  state.SprintCounter = GetSession().GetFrameCounter();
  const bool atOnce = std::any_of(std::begin(SpeedGear), std::end(SpeedGear),
                                  [&](int gear) { return state.HasActiveGear(gear); });
  if (!atOnce) state.SprintCounter += AnimalConfig::GetFramesToSprint(GetConfig().FramesToSprint, *this);
}

bool VornPlayer::IsSprinting(const VornPlayerState& state) const {
  return state.SprintCounter != 0 && GetSession().GetFrameCounter() >= state.SprintCounter;
}

void VornPlayer::CheckForSpeedTiles(VornPlayerState& state) {
  // A push that is still running is not started again, be it from a tile or from a hit.
  if (state.KnockbackCounter != 0) return;
  const Fixed speed = GetConfig().SpeedTile * FixedMath::OneTenth;
  switch (_currentTile) {
    case VornTileType::SpeedNorth:
      // Rotation counts quarter turns in steps of 16, from 0 for east over 16 for north. It is set
      // along with the velocity so that the player faces the way of the push.
      state.Rotation = 16;
      state.Velocity = {Fixed{0}, speed};
      break;
    case VornTileType::SpeedSouth:
      state.Rotation = 48;
      state.Velocity = {Fixed{0}, -speed};
      break;
    case VornTileType::SpeedEast:
      state.Rotation = 0;
      state.Velocity = {speed, Fixed{0}};
      break;
    case VornTileType::SpeedWest:
      state.Rotation = 32;
      state.Velocity = {-speed, Fixed{0}};
      break;
    default:
      return;
  }
  // Sets the push up as a knockback, which keeps the stick from changing the velocity until the
  // counter is down. The flag for speed tiles tells it from a hit.
  state.KnockbackCounter = GetConfig().SpeedTileDurationFrames;
  state.KnockbackFromBlock = false;
  state.KnockbackFromSpeedTile = true;
  state.TargetLockCounter = 0;
}

// Works in two stages. With 10 frames to start and 20 to complete, a cliff hit at frame 100 gets
// its target at frame 110 and lands at frame 130. The landing is tested first, so the start is not
// looked at again while the player is in the air.
void VornPlayer::CheckJump(VornPlayerState& state) {
  const int frame = GetSession().GetFrameCounter();
  if (state.JumpTargetTimer != 0) {
    if (frame < state.JumpTargetTimer) return;
    state.Position = Vector2D::TileCenter(state.JumpTargetX, state.JumpTargetY);
    if (_botController) _botController->OnJumped();
    state.JumpTargetTimer = state.JumpTargetX = state.JumpTargetY = 0;
    // Beside a wall the collider would keep the start, and the player would jump once more.
    ClearJumpStart(state);
  } else if (state.JumpStartTimer != 0 && frame >= state.JumpStartTimer) {
    const auto target = GetLevelConfig().LevelTiles.GetJumpTarget(state.JumpStartX, state.JumpStartY);
    // Without a target the start stays set, and the next call looks again.
    if (!target) return;
    state.JumpTargetTimer = frame + GetConfig().FramesToCompleteJump;
    state.JumpTargetX = FixedMath::ToInt(target->X);
    state.JumpTargetY = FixedMath::ToInt(target->Y);
  }
}

void VornPlayer::SetLastCollidedWith(int tileX, int tileY, VornTileType tileType, int offset) {
  VornPlayerState& state = GetState(offset);
  const VornConfig& config = GetConfig();
  if (tileType == VornTileType::Dangerous || tileType == VornTileType::Dangerous2X) {
    // Leaves out the knockback too when the player can't be damaged.
    if (!CanDamage(state)) return;
    constexpr int item = VornLootType::Dangerous;
    const Vector2D corner = Vector2D::Tiles(tileX, tileY);
    Damage(state, config.GetPercentageDamage(config.Stat(item, ItemStateType::DamagePercentage), *this),
           GetId(), item, corner, nullptr, offset);
    KnockBack(state, corner, config.Stat(item, ItemStateType::KnockbackSpeed),
              config.Stat(item, ItemStateType::FrameCountKnockback));
    return;
  }
  if (tileType != VornTileType::Cliff) return;

  // Whoever runs at a cliff from its edge jumps, after a moment.
  const HuxTileContainer& tiles = GetLevelConfig().LevelTiles;
  // Hitting a cliff from anywhere but an edge tile starts no jump.
  if (tiles.GetTileTypeAtWorld(state.Position.X, state.Position.Y) != VornTileType::CliffEdge) return;
  Vector2D towards = Vector2D::TileCenter(tileX, tileY) - state.Position;
  towards.Normalize();
  Vector2D heading = state.Velocity;
  heading.Normalize();
  // Both vectors have length 1, so the dot product is the cosine of the angle between them. Half
  // means 60 degrees: running straight at the cliff gives 1 and passes, running along it gives 0
  // and drops a start already noted.
  if (towards.Dot(heading) < FixedMath::Half) return ClearLastCollidedWith(offset);
  const int x = FixedMath::ToInt(state.Position.X), y = FixedMath::ToInt(state.Position.Y);
  // Further collisions from the same tile leave the timer alone. Setting it again each time would
  // push the jump back for as long as the player keeps running.
  if (state.JumpStartTimer == 0 || (x != state.JumpStartX && y != state.JumpStartY)) {
    state.JumpStartTimer = GetSession().GetFrameCounter() + config.FramesToStartJump;
    state.JumpStartX = x;
    state.JumpStartY = y;
  }
}

void VornPlayer::ClearLastCollidedWith(int offset) {
  VornPlayerState& state = GetState(offset);
  // Nobody turns back in the air. Updates, too, tell of a jump only while its start is there.
  if (state.JumpTargetTimer == 0) ClearJumpStart(state);
}

VornTileType VornPlayer::StandingOnTile(const VornPlayerState& state) const {
  const HuxTileContainer& tiles = GetLevelConfig().LevelTiles;
  const int x = FixedMath::ToInt(state.Position.X), y = FixedMath::ToInt(state.Position.Y);
  const VornTileType special = tiles.GetSpecialTileTypeData(x, y);
  // The special layer decides, except where it says DeepWater: then the tile's own type is the
  // answer.
  return special == VornTileType::DeepWater ? tiles.GetTileTypeData(x, y) : special;
}

// Plays the pending inputs forward on a copy of the state, without collisions, pushes or jumps. A
// count below 1 leaves futureState untouched.
void VornPlayer::GetFuturePositionFromInput(const VornPlayerState& state, int framesInTheFuture,
                                            VornPlayerState& futureState) const {
  if (framesInTheFuture < 1) return;
  futureState = state;
  const VornConfig& config = GetConfig();
  const int frame = GetSession().GetFrameCounter();
  const bool coolingDown = state.AttackCounter != 0 &&
                           InCooldownAttack(futureState, AttackSlot::Primary, frame, state.AttackCounter);
  // Fixed once for all the steps, and without regard to ice or to a cooldown of the other slots.
  const Fixed inertia = coolingDown ? config.GetAttackCooldownInertia(state.PrimaryWeapon, state.ComboIndex)
                                    : config.MassInertiaFactor;
  for (int i = 1; i <= framesInTheFuture; ++i) {
    const VornInput* input = GetInputAtFrame(frame + i);
    // Stops at the first gap. With inputs for the next two frames but not the third, the result is
    // the position after two steps.
    if (!input) return;
    Vector2D target;
    if (input->JoystickStrength != 0) {
      futureState.Rotation = input->JoystickRotation;
      const VornTileType tile =
          GetLevelConfig().LevelTiles.GetTileTypeAtWorld(futureState.Position.X, futureState.Position.Y);
      // The tile is read anew at each step, but sprinting is still judged by the session's current
      // frame.
      const int speed = GetMovementSpeed(futureState, tile, *input);
      target = {GetVelocityX(speed, futureState.Rotation), GetVelocityY(speed, futureState.Rotation)};
    }
    ChangeVelocity(futureState, target.X, target.Y, inertia);
    Move(futureState, config.OneOverFrameLengthInMilliseconds);
  }
}

}  // namespace nimbrel::vexmoorcore
