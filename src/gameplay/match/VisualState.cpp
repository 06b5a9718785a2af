/*
 * Works out, from the simulation's state of a player at one frame, what its visual has to show.
 * From fills a fresh value and hands it back, leaving player and state as they are. Its steps
 * build on each other: place and health decide about aiming, the attack decides about the weapon,
 * and aiming may then change that weapon.
 */
#include "gameplay/match/VisualState.h"

#include <algorithm>

namespace nimbrel::vexmoor::gameplay {

using vexmoorcore::VornInput;
using vexmoorcore::VornLootType;
using vexmoorcore::VornPlayer;
using vexmoorcore::VornPlayerState;
namespace AttackSlot = vexmoorcore::AttackSlot;

bool IsHurt(const VornPlayer& player, const VornPlayerState& state) {
  // Hurt means a fifth of the full health or less, but not yet fallen: of 5000, 1000 is hurt and
  // 1001 isn't. Multiplying avoids the rounding of a division.
  return state.Health >= 1 && state.Health * 5 <= player.GetConfig().GetMaxHealth(player);
}

bool HasLightningRune(const VornPlayer& player, const VornPlayerState& state) {
  const int rarity =
      player.GetConfig().StatSafeDefaultZero(state.PrimaryWeapon, vexmoorcore::ItemStateType::Rarity);
  return rarity >= vexmoorcore::VornConfig::RarityLegendary;
}

bool IsStealthed(const VornPlayerState& state) {
  return state.HasActiveGear(VornLootType::Stealth) || state.HasActiveGear(VornLootType::TeamStealth) ||
         state.HasActiveGear(VornLootType::StealthAbility1);
}

bool HasSpeed(const VornPlayerState& state) {
  constexpr int Items[] = {VornLootType::Speed, VornLootType::BasicSpeed, VornLootType::TeamSpeed,
                           VornLootType::SpeedAbility1, VornLootType::SpeedAbility2};
  return std::ranges::any_of(Items, [&](int item) { return state.HasActiveGear(item); });
}

bool VisualState::CheckAttackCooldown(const VornPlayer& player, const VornPlayerState& state, int frame,
                                      int slot, int tolerance) {
  const int counter = VornPlayer::GetCounter(state, slot);
  // For such a slot the counter's whole span is cooldown, so the tolerance plays no part.
  if (state.*VornPlayer::Slots[slot].OnlyCooldown) return frame <= counter;
  if (counter == 0 || counter < frame) return false;
  // The counter is the attack's last frame and the cooldown its final stretch. With a counter of
  // 100, a cooldown of 30 and a tolerance of 5 this holds from frame 75 to 100.
  return frame >= counter - player.GetAttackTimes(state, slot).Cooldown + tolerance;
}

VisualState VisualState::From(const VornPlayer& player, const VornPlayerState& state, int frame,
                              const VornInput* lastInput, bool isGhost) {
  VisualState seen;
  const auto& tiles = player.GetLevelConfig().LevelTiles;
  seen.Position = state.Position;
  seen.OnTile = tiles.GetTileTypeAtWorld(state.Position.X, state.Position.Y);
  seen.House = tiles.GetHouseAtWorld(state.Position.X, state.Position.Y);
  seen.Brush = tiles.GetBushAtWorld(state.Position.X, state.Position.Y);

  seen.IsAlive = !state.Eliminated;
  seen.IsFallen = state.Health < 1;
  seen.IsStunned = state.HasActiveGear(VornLootType::Stun);
  seen.IsStealthed = gameplay::IsStealthed(state);
  seen.IsRespawning = state.RespawnTimer != 0;
  seen.HasDpadInput = player.HasCurrentDpadInput();
  const bool hasStick = lastInput && lastInput->AttackJoystickStrength != 0;
  // Either the stick is pushed or the target lock has lasted long enough; those who have fallen or
  // are in deep water don't aim.
  seen.IsAiming = (hasStick || state.TargetLockCounter >= player.GetConfig().TargetLockFramesRequired) &&
                  !seen.IsFallen && seen.OnTile != hux::VornTileType::DeepWater;

  for (int slot : AttackSlot::All) {
    if (!player.IsAttacking(state, slot, frame)) continue;
    // The first slot found attacking gives the id, unless the primary attack turns out to be the
    // most recent.
    if (!seen.IsAttacking) seen.AttackId = slot;
    seen.IsAttacking = true;
  }
  if (seen.IsAttacking) {
    if (player.IsPrimaryAttackMostRecent(state)) {
      seen.AttackId = AttackSlot::Primary;
    } else {
      for (int slot : {AttackSlot::Secondary, AttackSlot::Ability}) {
        const bool isOver = CheckAttackCooldown(player, state, frame, slot, VisibleAfterUseFrames);
        // The weapon goes out of sight some frames into its cooldown. If both slots qualify, the
        // ability wins, being checked last.
        if (player.IsAttacking(state, slot, frame) && !isOver) seen.WeaponIndexToShow = slot;
      }
    }
    // Read after the weapon is chosen, and before a held button may change it below, so the
    // counter stays with the attack.
    seen.AttackCounter = VornPlayer::GetCounter(state, seen.WeaponIndexToShow);
    seen.IsAttackInCharge = player.IsChargingAttack(state, seen.AttackId, frame);
    seen.IsAttackInStrike = player.IsMidAttack(state, seen.AttackId, frame);
    seen.IsAttackInCooldown =
        seen.AttackId == AttackSlot::Primary && player.InCooldownAttack(state, 0, frame);
  }
  if (lastInput && seen.IsAiming) {
    // While aiming, a held button shows its weapon ahead of the attack's; with both held the
    // secondary one wins.
    if (lastInput->SecondaryAttackButton) {
      seen.WeaponIndexToShow = AttackSlot::Secondary;
    } else if (lastInput->AbilityButton) {
      seen.WeaponIndexToShow = AttackSlot::Ability;
    }
  }

  // A push isn't walking, so knockback and a fall rule it out, though not for a ghost.
  const bool moves =
      state.Velocity != hux::Vector2D() && (isGhost || (state.KnockbackCounter < 1 && !seen.IsFallen));
  // Knockback from a speed tile is the exception: it shows as walking and running even where the
  // player doesn't move by itself.
  seen.IsWalking = moves || state.KnockbackFromSpeedTile;
  seen.IsRunning = moves ? player.IsSprinting(state) || isGhost || state.KnockbackFromSpeedTile
                         : state.KnockbackFromSpeedTile;
  return seen;
}

}  // namespace nimbrel::vexmoor::gameplay
