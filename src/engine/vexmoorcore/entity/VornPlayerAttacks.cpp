#include <algorithm>
#include <limits>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

namespace {

constexpr int StealthGear[] = {VornLootType::Stealth, VornLootType::TeamStealth,
                               VornLootType::StealthAbility1};

bool IsHidden(const VornPlayerState& state) {
  return std::any_of(std::begin(StealthGear), std::end(StealthGear),
                     [&](int gear) { return state.HasActiveGear(gear); });
}

// Combo indexes as the timings read them: an aimed attack uses the item's second group.
constexpr int ComboAimed = 2;

}  // namespace

VornPlayer::SlotState VornPlayer::GetSlot(VornPlayerState& state, int slot) {
  switch (slot) {
    case AttackSlot::Primary:
      return {state.AttackCounter, state.AttackCounterIsOnlyCooldown, state.ComboIndex};
    case AttackSlot::Secondary:
      return {state.SecondaryAttackCounter, state.SecondaryAttackCounterIsOnlyCooldown,
              state.SecondaryComboIndex};
    default:
      return {state.AbilityAttackCounter, state.AbilityAttackCounterIsOnlyCooldown, state.AbilityComboIndex};
  }
}

int VornPlayer::GetCounter(const VornPlayerState& state, int slot) {
  return GetSlot(const_cast<VornPlayerState&>(state), slot).Counter;
}

int VornPlayer::GetSlotItem(const VornPlayerState& state, int slot) const {
  return slot == AttackSlot::Primary     ? state.PrimaryWeapon
         : slot == AttackSlot::Secondary ? state.SecondaryWeapon
                                         : std::max(PlayedAnimal->Ability, 0);
}

// --- Windows ---

// The frames of a slot's attack. The weapon's timings follow its combo group and whether it has hit; gear and
// abilities last as long as if they had hit, but their windows are judged like the weapon's.
VornPlayer::AttackTimes VornPlayer::GetAttackTimes(const VornPlayerState& state, int slot) const {
  const VornConfig& config = GetConfig();
  const int item = GetSlotItem(state, slot);
  const bool hit = state.HitSomethingDuringAttack;
  AttackTimes times;
  if (slot == AttackSlot::Primary) {
    times.Charge = config.GetAttackChargeFrames(item, state.ComboIndex);
    times.Attack = config.GetAttackFrames(item, state.ComboIndex);
    times.Cooldown = config.GetAttackCooldownFrames(item, hit, state.ComboIndex);
    times.Total = times.Charge + times.Attack + times.Cooldown;
  } else {
    times.Charge = config.GetAttackChargeFrames(item);
    times.Attack = config.GetAttackFrames(item);
    times.Cooldown = config.GetAttackCooldownFrames(item, hit);
    times.Total = times.Charge + times.Attack + config.GetAttackCooldownFrames(item, true);
  }
  return times;
}

bool VornPlayer::IsAttacking(const VornPlayerState& state, int slot, int frame) const {
  return frame < GetCounter(state, slot);
}

bool VornPlayer::IsChargingAttack(const VornPlayerState& state, int slot, int frame) const {
  const SlotState own = GetSlot(const_cast<VornPlayerState&>(state), slot);
  if (own.OnlyCooldown || own.Counter == 0 || frame > own.Counter) return false;
  const AttackTimes times = GetAttackTimes(state, slot);
  const int start = own.Counter - times.Total;
  return start <= frame && frame < start + times.Charge;
}

bool VornPlayer::IsMidAttack(const VornPlayerState& state, int slot, int frame) const {
  const SlotState own = GetSlot(const_cast<VornPlayerState&>(state), slot);
  if (own.OnlyCooldown || own.Counter == 0 || frame > own.Counter) return false;
  const AttackTimes times = GetAttackTimes(state, slot);
  const int end = own.Counter - times.Cooldown;
  return end - times.Attack <= frame && frame <= end;
}

bool VornPlayer::FirstMidAttackFrame(const VornPlayerState& state, int slot, int frame) const {
  if (!IsMidAttack(state, slot, frame)) return false;
  const AttackTimes times = GetAttackTimes(state, slot);
  return frame == GetCounter(state, slot) - times.Cooldown - times.Attack;
}

bool VornPlayer::InCooldownAttack(const VornPlayerState& state, int slot, int frame, int timer) const {
  if (GetSlot(const_cast<VornPlayerState&>(state), slot).OnlyCooldown) return frame <= timer;
  return timer != 0 && frame <= timer && frame >= timer - GetAttackTimes(state, slot).Cooldown;
}

bool VornPlayer::InCooldownAttack(const VornPlayerState& state, int slot, int frame) const {
  for (int other : {AttackSlot::Primary, AttackSlot::Secondary, AttackSlot::Ability}) {
    const int timer = GetCounter(state, other);
    if (timer != 0 && InCooldownAttack(state, slot, frame, timer)) return true;
  }
  return false;
}

bool VornPlayer::CanAttack(const VornPlayerState& state, int slot, int frame) const {
  if (!IsAlive(state)) return false;
  if (std::max({state.AttackCounter, state.SecondaryAttackCounter, state.AbilityAttackCounter}) > frame) {
    const int timer = GetCounter(state, slot);
    if (timer > frame || InCooldownAttack(state, slot, frame, timer)) return false;
  }
  return _currentTile != VornTileType::DeepWater;
}

Fixed VornPlayer::GetChargingAttackPercent(const VornPlayerState& state, int slot, int frame,
                                           int extraFrames) const {
  const int timer = GetCounter(state, slot);
  if (timer == 0) return 0;
  const AttackTimes times = GetAttackTimes(state, slot);
  const int start = timer - times.Total;
  const int end = start + times.Charge;
  if (timer < frame || end < frame || extraFrames + times.Charge < 1) return FixedMath::One;
  if (frame < start - extraFrames) return 0;
  return FixedMath::One - FixedMath::Create(end - frame, extraFrames + times.Charge);
}

Fixed VornPlayer::GetCooldownAttackPercent(const VornPlayerState& state, int slot, int frame) const {
  const int timer = GetCounter(state, slot);
  if (timer == 0) return 0;
  const int cooldown = GetAttackTimes(state, slot).Cooldown;
  if (frame < timer - cooldown) return 0;
  return frame >= timer ? FixedMath::One : FixedMath::One - FixedMath::Create(timer - frame, cooldown);
}

bool VornPlayer::IsPrimaryAttackMostRecent(const VornPlayerState& state) const {
  const bool hasGear = GetSlotItem(state, AttackSlot::Secondary) > 0;
  const bool hasAbility = GetSlotItem(state, AttackSlot::Ability) > 0;
  if (!hasGear && !hasAbility) return true;
  const bool othersIdle = state.SecondaryAttackCounter < 1 && state.AbilityAttackCounter < 1;
  if (state.AttackCounter < 1 || othersIdle) return othersIdle;
  const auto start = [&](int slot) { return GetCounter(state, slot) - GetAttackTimes(state, slot).Total; };
  const int primary = start(AttackSlot::Primary);
  return (!hasGear || primary >= start(AttackSlot::Secondary)) &&
         (!hasAbility || primary >= start(AttackSlot::Ability));
}

Fixed VornPlayer::CurrentRotationToRadian(int rotation, bool inverse) {
  const Fixed angle = FixedMath::Mul(FixedMath::Create(rotation, 64), FixedMath::TwoPi);
  return inverse ? FixedMath::PiOverTwo - angle : angle - FixedMath::PiOverTwo;
}

Matrix2D VornPlayer::CurrentRotationToMatrix(int rotation, bool inverse) {
  return Matrix2D(CurrentRotationToRadian(rotation, inverse));
}

// --- Starting attacks ---

// Holding a button builds up the target lock, releasing it attacks.
void VornPlayer::CheckAttackButtons(VornPlayerState& state, const VornInput& input, const VornInput& previous,
                                    int offset) {
  if (state.KnockbackCounter >= 1) {
    state.TargetLockCounter = 0;
    return;
  }
  const int frame = GetSession().GetFrameCounter();
  const auto check = [&](bool pressed, bool wasPressed, int slot) {
    if ((!pressed && !wasPressed) || !CanAttack(state, slot, frame)) return;
    if (pressed || state.TargetLockCounter < 1) {
      state.TargetLockCounter =
          std::min(state.TargetLockCounter + 1,
                   std::max(state.TargetLockCounter, GetConfig().TargetLockFramesRequired));
    } else if (input.CancelButton) {
      state.TargetLockCounter = 0;
    } else {
      StartAttack(state, input, slot, offset);
    }
  };
  check(input.PrimaryAttackButton, previous.PrimaryAttackButton, AttackSlot::Primary);
  check(input.SecondaryAttackButton, previous.SecondaryAttackButton, AttackSlot::Secondary);
  check(input.AbilityButton, previous.AbilityButton, AttackSlot::Ability);
}

void VornPlayer::StartAttack(VornPlayerState& state, const VornInput& input, int slot, int offset) {
  const int item = GetSlotItem(state, slot);
  if (slot == AttackSlot::Secondary && (item == 0 || state.SecondaryWeaponAmmo <= 0)) {
    if (GetSession().IsServer()) {
      Console::Line("Error, trying to use non existing gear player: {0} gear {1} ammo {2}", GetId(), item,
                    state.SecondaryWeaponAmmo);
    }
    return;
  }
  if (slot == AttackSlot::Ability && item == 0) {
    if (GetSession().IsServer())
      Console::Line("Error, trying to use non existing ability player: {0}", GetId());
    return;
  }
  SetRotationBasedOnAttackType(state, input, slot, offset);
  GetSlot(state, slot).OnlyCooldown = false;
  state.HitSomethingDuringAttack = false;
  if (slot == AttackSlot::Primary) {
    state.KnockbackCancelledAttack = false;
    state.AttackPlayerHits.clear();
  }
  // Attacking ends one's own stealth, unless the attack is what brings it.
  if (std::find(std::begin(StealthGear), std::end(StealthGear), item) == std::end(StealthGear)) {
    for (int gear : StealthGear) state.RemoveActiveGearOfType(gear);
  }
  ScheduleAttackTimer(state, slot);
  if (slot == AttackSlot::Secondary && !GetConfig().InfiniteSecondaryAmmo) --state.SecondaryWeaponAmmo;
}

void VornPlayer::ScheduleAttackTimer(VornPlayerState& state, int slot) const {
  GetSlot(state, slot).Counter = GetSession().GetFrameCounter() + GetAttackTimes(state, slot).Total;
}

void VornPlayer::SetRotationBasedOnAttackType(VornPlayerState& state, const VornInput& input, int slot,
                                              int offset) {
  const bool stick = input.AttackJoystickStrength != 0;
  if (slot == AttackSlot::Primary) {
    state.ComboIndex = ComboAimed;
    state.AttackAutoAim =
        !stick && GetConfig().StatSafeDefaultZero(state.PrimaryWeapon, ItemStateType::AutoAim) == 1;
  } else {
    GetSlot(state, slot).ComboIndex = stick || IsTargetLocking(state, GetConfig()) ? ComboAimed : 0;
  }
  if (stick) {
    state.Rotation = input.AttackJoystickRotation;
  } else if (slot == AttackSlot::Primary) {
    TurnToTarget(state, offset);
  }
}

void VornPlayer::TurnToTarget(VornPlayerState& state, int offset) const {
  state.Rotation = GetTargetLockRotation(
      state.Position, GetTargetLockPosition(GetTargetId(state, offset), offset), state.Rotation);
}

// --- Running attacks ---

void VornPlayer::CheckAttack(VornPlayerState& state, const VornInput& input, int offset, int slot) {
  const int frame = GetSession().GetFrameCounter();
  const VornConfig& config = GetConfig();
  const int item = GetSlotItem(state, slot);
  if (IsChargingAttack(state, slot, frame)) {
    // Unaimed gear follows its target until it is let go; blinks and dashes go where the player looks.
    const bool turns = slot != AttackSlot::Primary && GetSlot(state, slot).ComboIndex == 0 &&
                       item != VornLootType::Blink && item != VornLootType::BlinkAbility1 &&
                       item != VornLootType::DashAbility1;
    if (turns) TurnToTarget(state, offset);
    return;
  }
  if (!IsMidAttack(state, slot, frame)) return;

  // The attack lunges forward, or stands still when a knock-back broke it off.
  const LootConfig* loot = config.GetLootConfig(item);
  const bool primary = slot == AttackSlot::Primary;
  const bool hasSpeed =
      loot && (primary ? state.KnockbackCancelledAttack ||
                             loot->HasComboStat(state.ComboIndex, ItemStateType::AttackSpeed)
                       : loot->HasGlobalStat(ItemStateType::AttackSpeed));
  if (hasSpeed && state.KnockbackCounter < 1) {
    const int speed = !primary ? loot->GetGlobalStat(ItemStateType::AttackSpeed)
                      : state.KnockbackCancelledAttack
                          ? 0
                          : loot->GetComboStat(state.ComboIndex, ItemStateType::AttackSpeed);
    state.Velocity = {GetVelocityX(speed, state.Rotation), GetVelocityY(speed, state.Rotation)};
  }

  if (primary) {
    CheckIfAttackHitAnything(state, offset);
  } else if (FirstMidAttackFrame(state, slot, frame)) {
    CreateGear(state, input, item, offset);
  }
  state.TargetLockCounter = 0;
}

void VornPlayer::SetAttackCounterToFixedCooldownIfActive(VornPlayerState& state, int knockbackFrames) {
  const int frame = GetSession().GetFrameCounter();
  if (frame < state.AttackCounter) {
    state.AttackCounter =
        std::max(state.AttackCounter, frame + knockbackFrames + GetConfig().FixedCooldownAttackInterrupted);
    state.AttackCounterIsOnlyCooldown = true;
  }
  for (int slot : {AttackSlot::Secondary, AttackSlot::Ability}) {
    if (GetSlotItem(state, slot) != 0 && IsChargingAttack(state, slot, frame))
      ScheduleAttackTimer(state, slot);
  }
}

// --- Target lock ---

bool VornPlayer::IsTargetLocking(const VornPlayerState& state, const VornConfig& config) {
  return state.TargetLockCounter >= config.TargetLockFramesRequired;
}

int VornPlayer::GetTargetId(const VornPlayerState& state, int offset) const {
  const Fixed range = FixedMath::Mul(GetConfig().TargetLockRange, GetConfig().TargetLockRange);
  const VornEntity* best = nullptr;
  Fixed bestDistance = std::numeric_limits<Fixed>::max();
  bool bestIsPlayer = false;

  for (VornEntity* entity : _entitiesNearby) {
    const VornPlayer* player = AsPlayer(entity);
    if (player) {
      const VornPlayerState& other = player->GetState(offset);
      if (other.Team == state.Team || !IsAlive(other) || IsHidden(other)) continue;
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

}  // namespace nimbrel::vexmoorcore
