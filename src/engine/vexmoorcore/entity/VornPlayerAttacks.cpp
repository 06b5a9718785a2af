/*
 * Runs the attacks of the three slots, weapon, gear and ability, on the session's frame counter.
 * Each slot stores just the frame on which its attack ends; charge, strike and cooldown are
 * reckoned back from it with GetAttackTimes. CheckAttackButtons calls StartAttack on release,
 * which sets the aim and then that end frame, and CheckAttack plays the frame's part of the
 * attack: turning, lunging, hitting or creating gear. The slots share one target lock counter and
 * one mark for having hit something. A knock-back leaves the weapon only a cooldown and makes
 * charging gear start over.
 */
#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

// An item of 0 means an empty slot, and a negative ability is raised to that. Asking for the
// ability slot needs PlayedAnimal to be set.
int VornPlayer::GetSlotItem(const VornPlayerState& state, int slot) const {
  return slot == AttackSlot::Primary     ? state.PrimaryWeapon
         : slot == AttackSlot::Secondary ? state.SecondaryWeapon
                                         : std::max(PlayedAnimal->Ability, 0);
}

// --- Windows ---

// The frames of a slot's attack. The weapon's timings follow its combo group and whether it has hit; gear and
// abilities last as long as if they had hit, but their windows are judged like the weapon's.
VornPlayer::AttackTimes VornPlayer::GetAttackTimes(const VornPlayerState& state, int slot) const {
  // For the weapon, Total contains the cooldown that fits the hit mark, so a change of the mark
  // moves the windows unless the counter changes with it.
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
    // Total need not be the sum of the three parts. With charge 5, attack 3 and a cooldown of 10
    // after a hit but 14 without, Total is 18 while Cooldown stays 14 until something is hit.
    times.Total = times.Charge + times.Attack + config.GetAttackCooldownFrames(item, true);
  }
  return times;
}

bool VornPlayer::IsAttacking(const VornPlayerState& state, int slot, int frame) const {
  return frame < GetCounter(state, slot);
}

// An attack begun on frame 100 with charge 5, attack 3 and cooldown 10 ends at 118. Reckoned back,
// the start is 100 and frames 100 to 104 are charging. A counter of 0 means no attack, and one
// that is only cooldown has no charge.
bool VornPlayer::IsChargingAttack(const VornPlayerState& state, int slot, int frame) const {
  const int timer = GetCounter(state, slot);
  if (state.*Slots[slot].OnlyCooldown || timer == 0 || frame > timer) return false;
  const AttackTimes times = GetAttackTimes(state, slot);
  const int start = timer - times.Total;
  return start <= frame && frame < start + times.Charge;
}

bool VornPlayer::IsMidAttack(const VornPlayerState& state, int slot, int frame) const {
  const int timer = GetCounter(state, slot);
  if (state.*Slots[slot].OnlyCooldown || timer == 0 || frame > timer) return false;
  const AttackTimes times = GetAttackTimes(state, slot);
  const int end = timer - times.Cooldown;
  // Both ends count: in the example above the strike runs from 105 to 108, and 108 is also the
  // first frame of the cooldown.
  return end - times.Attack <= frame && frame <= end;
}

// True on a single frame of the attack, 105 in that example, which is what makes CheckAttack
// create gear once and not on every frame of the strike.
bool VornPlayer::FirstMidAttackFrame(const VornPlayerState& state, int slot, int frame) const {
  if (!IsMidAttack(state, slot, frame)) return false;
  const AttackTimes times = GetAttackTimes(state, slot);
  return frame == GetCounter(state, slot) - times.Cooldown - times.Attack;
}

bool VornPlayer::InCooldownAttack(const VornPlayerState& state, int slot, int frame, int timer) const {
  if (state.*Slots[slot].OnlyCooldown) return frame <= timer;
  return timer != 0 && frame <= timer && frame >= timer - GetAttackTimes(state, slot).Cooldown;
}

bool VornPlayer::InCooldownAttack(const VornPlayerState& state, int slot, int frame) const {
  return std::any_of(std::begin(AttackSlot::All), std::end(AttackSlot::All), [&](int other) {
    const int timer = GetCounter(state, other);
    return timer != 0 && InCooldownAttack(state, slot, frame, timer);
  });
}

// An attack running in another slot does not block this one by itself; the slot's own counter
// decides. On the very frame where that counter ends, the slot is still blocked if another slot is
// running, else it is free.
bool VornPlayer::CanAttack(const VornPlayerState& state, int slot, int frame) const {
  if (!IsAlive(state)) return false;
  if (std::max({state.AttackCounter, state.SecondaryAttackCounter, state.AbilityAttackCounter}) > frame) {
    const int timer = GetCounter(state, slot);
    if (timer > frame || InCooldownAttack(state, slot, frame, timer)) return false;
  }
  return _currentTile != VornTileType::DeepWater;
}

// Rises evenly from 0 to one over the charge, with extraFrames stretching the rise to an earlier
// beginning. For a charge from 100 to 105, frame 102 gives 2/5; with 3 extra frames the rise
// begins at 97 and frame 101 gives 1/2.
Fixed VornPlayer::GetChargingAttackPercent(const VornPlayerState& state, int slot, int frame, int timer,
                                           int extraFrames) const {
  if (timer == 0) return 0;
  const AttackTimes times = GetAttackTimes(state, slot);
  const int start = timer - times.Total;
  const int end = start + times.Charge;
  if (frame < start - extraFrames) return 0;
  // What takes no time is charged at once.
  if (end < frame || extraFrames + times.Charge < 1) return FixedMath::One;
  return FixedMath::One - FixedMath::Create(end - frame, extraFrames + times.Charge);
}

Fixed VornPlayer::GetCooldownAttackPercent(const VornPlayerState& state, int slot, int frame) const {
  const int timer = GetCounter(state, slot);
  if (timer == 0) return 0;
  const int cooldown = GetAttackTimes(state, slot).Cooldown;
  if (frame < timer - cooldown) return 0;
  // A cooldown of 0 never reaches the division, since the frame is then either before the counter
  // or at its end. With the counter at 118 and a cooldown of 10, frame 111 gives 3/10.
  return frame >= timer ? FixedMath::One : FixedMath::One - FixedMath::Create(timer - frame, cooldown);
}

bool VornPlayer::IsPrimaryAttackMostRecent(const VornPlayerState& state) const {
  const bool hasGear = GetSlotItem(state, AttackSlot::Secondary) > 0;
  const bool hasAbility = GetSlotItem(state, AttackSlot::Ability) > 0;
  if (!hasGear && !hasAbility) return true;
  const bool othersIdle = state.SecondaryAttackCounter < 1 && state.AbilityAttackCounter < 1;
  // If no slot has been used the weapon counts as most recent; if only the others have, it does
  // not.
  if (state.AttackCounter < 1 || othersIdle) return othersIdle;
  // Compares starts, not ends, because a long attack can begin earlier and still end later. Gear
  // begun at 90 and ending at 150 is older than a swing begun at 100 and ending at 118. A tie goes
  // to the weapon.
  const auto start = [&](int slot) { return GetCounter(state, slot) - GetAttackTimes(state, slot).Total; };
  const int primary = start(AttackSlot::Primary);
  return (!hasGear || primary >= start(AttackSlot::Secondary)) &&
         (!hasAbility || primary >= start(AttackSlot::Ability));
}

// --- Starting attacks ---

// Holding a button builds up the target lock, releasing it attacks.
void VornPlayer::CheckAttackButtons(VornPlayerState& state, const VornInput& input, const VornInput& previous,
                                    int offset) {
  // A button released during a knock-back starts nothing, and one held through it builds its lock
  // from zero again.
  if (state.KnockbackCounter >= 1) {
    state.TargetLockCounter = 0;
    return;
  }
  const int frame = GetSession().GetFrameCounter();
  const auto check = [&](bool pressed, bool wasPressed, int slot) {
    // A release shows for one frame only, as not pressed now but pressed before. If the slot
    // cannot attack on that frame, the release is lost.
    if ((!pressed && !wasPressed) || !CanAttack(state, slot, frame)) return;
    if (pressed || state.TargetLockCounter < 1) {
      // Stops at the required frames. The counter is shared, so two buttons held together raise it
      // twice in a frame.
      if (!IsTargetLocking(state, GetConfig())) ++state.TargetLockCounter;
    } else if (input.CancelButton || !HasUseOf(state, slot)) {
      // Whoever goes on aiming goes on slowly.
      state.TargetLockCounter = 0;
    } else {
      // The lock counter is left alone here, because StartAttack still reads it to tell aimed gear
      // from unaimed; CheckAttack clears it once the strike begins.
      StartAttack(state, input, slot, offset);
    }
  };
  check(input.PrimaryAttackButton, previous.PrimaryAttackButton, AttackSlot::Primary);
  check(input.SecondaryAttackButton, previous.SecondaryAttackButton, AttackSlot::Secondary);
  check(input.AbilityButton, previous.AbilityButton, AttackSlot::Ability);
}

// The weapon slot always passes. Gear needs ammo above zero even when the config makes ammo
// infinite, as that setting only stops it from being used up.
bool VornPlayer::HasUseOf(const VornPlayerState& state, int slot) const {
  const int item = GetSlotItem(state, slot);
  if (slot == AttackSlot::Secondary && (item == 0 || state.SecondaryWeaponAmmo <= 0)) {
    if (GetSession().IsServer()) {
      Console::Line("Error, trying to use non existing gear player: {0} gear {1} ammo {2}", GetId(), item,
                    state.SecondaryWeaponAmmo);
    }
    return false;
  }
  if (slot == AttackSlot::Ability && item == 0) {
    if (GetSession().IsServer())
      Console::Line("Error, trying to use non existing ability player: {0}", GetId());
    return false;
  }
  return true;
}

void VornPlayer::StartAttack(VornPlayerState& state, const VornInput& input, int slot, int offset) {
  const int item = GetSlotItem(state, slot);
  // Aim and hit mark come before the timer: the aim sets the combo index and the mark picks the
  // cooldown, and GetAttackTimes uses both for the length.
  SetRotationBasedOnAttackType(state, input, slot, offset);
  state.*Slots[slot].OnlyCooldown = false;
  state.HitSomethingDuringAttack = false;
  if (slot == AttackSlot::Primary) {
    state.KnockbackCancelledAttack = false;
    state.AttackPlayerHits.clear();
  }
  // Attacking ends one's own stealth, unless the attack is what brings it.
  if (std::find(std::begin(StealthGear), std::end(StealthGear), item) == std::end(StealthGear)) {
    EndStealth(state);
  }
  ScheduleAttackTimer(state, slot);
  // HasUseOf has already required at least one, so on the way through CheckAttackButtons this does
  // not go below zero.
  if (slot == AttackSlot::Secondary && !GetConfig().InfiniteSecondaryAmmo) --state.SecondaryWeaponAmmo;
}

void VornPlayer::ScheduleAttackTimer(VornPlayerState& state, int slot) const {
  state.*Slots[slot].Counter = GetSession().GetFrameCounter() + GetAttackTimes(state, slot).Total;
}

bool VornPlayer::IsStealthy(const VornPlayerState& state) {
  return std::any_of(std::begin(StealthGear), std::end(StealthGear),
                     [&](int gear) { return state.HasActiveGear(gear); });
}

void VornPlayer::EndStealth(VornPlayerState& state) {
  for (int gear : StealthGear) state.RemoveActiveGearOfType(gear);
}

// --- Running attacks ---

void VornPlayer::CheckAttack(VornPlayerState& state, const VornInput& input, int offset, int slot) {
  // Handles one slot for one frame. Gear appears on one exact frame, so a slot that is not checked
  // on that frame creates none.
  const int frame = GetSession().GetFrameCounter();
  const int item = GetSlotItem(state, slot);
  if (IsChargingAttack(state, slot, frame)) {
    // Unaimed gear follows its target until it is let go; blinks and dashes go where the player looks.
    const bool turns = slot != AttackSlot::Primary && state.*Slots[slot].ComboIndex == 0 &&
                       item != VornLootType::Blink && item != VornLootType::BlinkAbility1 &&
                       item != VornLootType::DashAbility1;
    if (turns) TurnToTarget(state, offset);
    return;
  }
  if (!IsMidAttack(state, slot, frame)) return;

  const std::optional<int> lunge = GetLungeSpeed(state, slot);
  // While a knock-back lasts, its velocity must stand, so the lunge is left out but the strike
  // still runs.
  if (lunge && state.KnockbackCounter < 1) {
    state.Velocity = {GetVelocityX(*lunge, state.Rotation), GetVelocityY(*lunge, state.Rotation)};
  }
  if (slot == AttackSlot::Primary) {
    CheckIfAttackHitAnything(state, offset);
  } else if (FirstMidAttackFrame(state, slot, frame)) {
    CreateGear(state, input, item, offset);
  }
  // Every frame of a strike clears the shared lock, so a button held meanwhile starts building it
  // only afterwards.
  state.TargetLockCounter = 0;
}

// An attack carries its player forward, or leaves the movement alone. One that a knock-back has broken off
// stands still.
std::optional<int> VornPlayer::GetLungeSpeed(const VornPlayerState& state, int slot) const {
  constexpr ItemStateType speed = ItemStateType::AttackSpeed;
  const bool primary = slot == AttackSlot::Primary;
  // Comes before the item lookup, so that even a weapon without an attack speed is stopped. An
  // empty result leaves the velocity alone, while 0 sets it to nothing.
  if (primary && state.KnockbackCancelledAttack) return 0;
  const LootConfig* item = GetConfig().GetLootConfig(GetSlotItem(state, slot));
  if (!item || !(primary ? item->HasComboStat(state.ComboIndex, speed) : item->HasGlobalStat(speed))) {
    return std::nullopt;
  }
  return primary ? item->GetComboStat(state.ComboIndex, speed) : item->GetGlobalStat(speed);
}

// Never shortens the wait. On frame 100 with 10 knock-back frames and a fixed cooldown of 20, an
// end at 118 becomes 130 but one at 140 stays. The cooldown mark then keeps the strike from
// happening; a weapon whose attack is over is left as it is.
void VornPlayer::SetAttackCounterToFixedCooldownIfActive(VornPlayerState& state, int knockbackFrames) {
  const int frame = GetSession().GetFrameCounter();
  if (frame < state.AttackCounter) {
    state.AttackCounter =
        std::max(state.AttackCounter, frame + knockbackFrames + GetConfig().FixedCooldownAttackInterrupted);
    state.AttackCounterIsOnlyCooldown = true;
  }
  ChargeAgain(state, AttackSlot::Secondary);
  ChargeAgain(state, AttackSlot::Ability);
}

// Starts the whole attack over from the current frame, so calling it on every frame keeps the
// charge from ending. Gear due at 118 and hit on frame 103 now ends at 121. Strikes and cooldowns
// are not touched.
void VornPlayer::ChargeAgain(VornPlayerState& state, int slot) const {
  if (GetSlotItem(state, slot) == 0) return;
  if (IsChargingAttack(state, slot, GetSession().GetFrameCounter())) ScheduleAttackTimer(state, slot);
}

void VornPlayer::CheckAttackReschedule(VornPlayerState& state) const {
  // Includes the weapon, which here charges again instead of falling into a cooldown.
  for (int slot : AttackSlot::All) ChargeAgain(state, slot);
}

// --- Blocking ---

bool VornPlayer::HasWeaponThatCanBlock(const VornPlayerState& state) const {
  return GetConfig().CanBlock(state.PrimaryWeapon);
}

// Only gear and abilities can parry, and their whole strike counts.
bool VornPlayer::InParryState(const VornPlayerState& state, int slot, int frame) const {
  const int timer = GetCounter(state, slot);
  if (slot == AttackSlot::Primary || timer == 0 || timer < frame) return false;
  if (IsMidAttack(state, slot, frame)) return true;
  // The last part of the charge counts, too, by the time that the weapon takes for it.
  const LootConfig* weapon = GetConfig().GetLootConfig(state.PrimaryWeapon);
  if (!weapon) return false;
  const int parry =
      weapon->GetComboStatSafeDefaultZero(state.ComboIndex, ItemStateType::ParryFrameCountInCharge);
  // Takes the start of the slot's attack but the weapon's charge length. With a start at 100, a
  // weapon charge of 5 and a parry of 2, frames 103 and 104 count.
  const int charged = timer - GetAttackTimes(state, slot).Total +
                      weapon->GetComboStat(state.ComboIndex, ItemStateType::FrameCountCharge);
  return parry > 0 && charged - parry <= frame && frame < charged;
}

bool VornPlayer::IsFacing(const VornPlayerState& defender, const VornPlayerState& attacker) {
  constexpr Fixed TooCloseToTell = FixedMath::One / 8;  // squared
  // Also keeps a zero vector from being normalized when both stand on the same spot.
  if (defender.Position.SqrDistance(attacker.Position) <= TooCloseToTell) return true;
  Vector2D towardsAttacker = attacker.Position - defender.Position;
  towardsAttacker.Normalize();
  const Vector2D attack = VornInput::GetRotationVector(attacker.Rotation);
  // The attack must point towards the defender, and the defender must not look along with it.
  // Against an attack going left, a defender looking right or straight up counts as facing, one
  // looking left does not.
  return attack.Dot(towardsAttacker) < 0 && attack.Dot(VornInput::GetRotationVector(defender.Rotation)) <= 0;
}

}  // namespace nimbrel::vexmoorcore
