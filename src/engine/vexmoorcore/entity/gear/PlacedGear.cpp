/*
 * Updates gear that has been thrown or set down: bombs and magnets go off when their time runs
 * out, a bear trap waits for a victim, and a totem heals at intervals. Each update first checks
 * the remaining time, then counts it down, and calls CancelDeletion only while the piece is to
 * stay. The effects take their numbers from the config by gear type and leave the search for those
 * hit to the shared radius functions.
 */
#include "engine/vexmoorcore/entity/gear/PlacedGear.h"

#include "engine/vexmoorcore/entity/AreaEffects.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

namespace {

// The damage that a piece of gear does all around, by its item. Its owner's animal scales it here and once
// more where it is dealt.
AreaDamage GetAreaDamage(const VornGear& gear, int ownerId) {
  const VornConfig& config = gear.GetConfig();
  const int item = gear.GetGearType();
  const VornPlayer* owner = gear.GetSession().GetPlayer(ownerId);
  AreaDamage area;
  area.RadiusOneTenth = config.Stat(item, ItemStateType::Radius);
  area.Mask = HuxLayer::PrimaryAttackHit;
  area.OwnerId = ownerId;
  area.WeaponType = item;
  // Once the owner can't be found the damage is 0, though the area is still applied with its other
  // values.
  area.Damage =
      owner ? AnimalConfig::GetDamage(config.Damage, config.Stat(item, ItemStateType::Damage), *owner) : 0;
  area.TeamDamage = config.StatSafeDefaultZero(item, ItemStateType::TargetTeam) == 1;
  area.SelfDamage = config.StatSafeDefaultZero(item, ItemStateType::TargetSelf) == 1;
  area.BreakingPower = config.StatSafeDefaultZero(item, ItemStateType::BreakingPower);
  return area;
}

}  // namespace

void VornThrownGear::FixedUpdate(int offset, bool /*inRewind*/) {
  VornThrownProjectileState& state = GetState(offset);
  state.FramesRemaining = GetTimeLeft(state.FramesRemaining);
  // Time that is already up deletes the piece without an explosion; only the step from 1 to 0
  // below sets it off. That way one throw explodes once.
  if (state.FramesRemaining < 1) return DeleteEntity();
  if (--state.FramesRemaining > 0) return CancelDeletion();
  // What falls into deep water is lost.
  if (GetLevelConfig().LevelTiles.GetTileTypeAtWorld(state.End.X, state.End.Y) != VornTileType::DeepWater) {
    Explode(state, offset);
  }
}

void VornBomb::Explode(const VornThrownProjectileState& state, int offset) {
  AreaDamage area = GetAreaDamage(*this, state.OwnerId);
  // The push belongs to the bomb alone, so it is added here and not in GetAreaDamage, which the
  // bear trap uses too.
  area.Force = GetConfig().Stat(GetGearType(), ItemStateType::KnockbackSpeed);
  area.MaxFrames = GetConfig().Stat(GetGearType(), ItemStateType::FrameCountKnockback);
  RadiusDamage(GetSession(), state.End, area, offset, this);
}

void VornMagnet::Explode(const VornThrownProjectileState& state, int offset) {
  const VornConfig& config = GetConfig();
  const int item = GetGearType();
  RadiusMagnet(GetSession(), config.Stat(item, ItemStateType::Radius), state.End, state.OwnerId, offset,
               config.Stat(item, ItemStateType::KnockbackSpeed),
               config.Stat(item, ItemStateType::FrameCountKnockback),
               config.StatSafeDefaultZero(item, ItemStateType::TargetTeam) == 1,
               config.StatSafeDefaultZero(item, ItemStateType::TargetSelf) == 1);
}

void VornBearTrap::FixedUpdate(int offset, bool /*inRewind*/) {
  VornBearTrapState& state = GetState(offset);
  state.FramesRemaining = GetTimeLeft(state.FramesRemaining);
  if (state.FramesRemaining < 1) return DeleteEntity();
  const VornConfig& config = GetConfig();
  // The trap is harmless while its fuse runs. With a lifetime of 600 and a fuse of 30 the limit is
  // 570, so it can first snap with 569 frames remaining. RadiusDamage stands last in the condition
  // because asking it already deals the damage.
  const int armedBelow = config.Stat(GetGearType(), ItemStateType::ProjectileLifetime) -
                         config.Stat(GetGearType(), ItemStateType::FuseLifetime);
  // Damage without a push holds its victim by the item's stun.
  if (!state.HitPlayer && state.FramesRemaining < armedBelow &&
      RadiusDamage(GetSession(), state.Position, GetAreaDamage(*this, state.OwnerId), offset, this) > 0) {
    // The countdown below takes this to -1, so the deletion isn't cancelled after a hit.
    state.FramesRemaining = 0;
    state.HitPlayer = true;
  }
  if (--state.FramesRemaining > 0) CancelDeletion();
}

void VornHealingTotem::FixedUpdate(int offset, bool /*inRewind*/) {
  if (SkipLocalClientUpdate(GetSession().GetFrameCounter())) return;
  VornHealingTotemState& state = GetState(offset);
  const int duration = GetConfig().Stat(GetGearType(), ItemStateType::Duration);
  // The time left covers all heals still to come: 10 frames, 3 repeats and a duration of 60 make
  // 10 + 2 * 60 = 130. If none of it is left, the totem goes without healing again.
  if (GetTimeLeft(state.FramesRemaining + (state.RepeatsLeft - 1) * duration) < 1) {
    state.FramesRemaining = state.RepeatsLeft = 0;
  }
  if (state.RepeatsLeft < 1) return DeleteEntity();
  if (--state.FramesRemaining < 1) {
    // The interval is refilled only if another heal follows. After the last one it stays below 1,
    // and the update returns without cancelling the deletion.
    if (--state.RepeatsLeft > 0) state.FramesRemaining = duration;
    Heal(state, offset);
    if (state.FramesRemaining < 1) return;
  }
  CancelDeletion();
}

void VornHealingTotem::Heal(const VornHealingTotemState& state, int offset) {
  const VornPlayer* owner = GetSession().GetPlayer(state.OwnerId);
  // Without its owner the totem heals nobody, but its repeats are used up all the same.
  if (!owner) return;
  const VornConfig& config = GetConfig();
  const int item = GetGearType();
  const int heal = AnimalConfig::GetHealing(config.Healing, config.Stat(item, ItemStateType::Heal), *owner);
  RadiusHeal(GetSession(), config.Stat(item, ItemStateType::Radius), state.Position, state.OwnerId, offset,
             heal * config.StatSafeDefaultZero(item, ItemStateType::TargetSelf),
             heal * config.StatSafeDefaultZero(item, ItemStateType::TargetTeam),
             heal * config.StatSafeDefaultZero(item, ItemStateType::TargetEnemies), item);
}

}  // namespace nimbrel::vexmoorcore
