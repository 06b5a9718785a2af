/*
 * Finds out what an attack's shape touches and applies the damage, knock-back, stun and rune
 * effects that follow. CheckIfAttackHitAnything builds one Strike and tries it on each entity in
 * _entitiesNearby, which must be filled beforehand. Players and mobs that were hit are gathered in
 * a list held by the session, and a legendary weapon then sends lightning from each of them.
 * Victims are read and changed at the given offset, so that attacker and victim are compared at
 * the same moment.
 */
#include <limits>

#include "engine/hux/collision/HuxTileCollider.h"
#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

// The polygon depends on the weapon and the combo step; a weapon without one hits nothing here.
// The rotation is turned into a matrix once and shared by all the tests.
void VornPlayer::CheckIfAttackHitAnything(VornPlayerState& state, int offset) {
  if (_entitiesNearby.empty()) return;
  const VornConfig& config = GetConfig();
  const HuxPolygon* shape = config.GetWeaponPolygon(state.PrimaryWeapon, state.ComboIndex);
  if (!shape) return;
  const Strike strike{*shape, CurrentRotationToMatrix(state.Rotation, false)};

  // The list outlives the call, so leftovers of the last attack would be struck by lightning again
  // if it weren't cleared. Nothing called while it is being walked may start another such check,
  // since that would empty it.
  auto& hits = GetSession().EntitiesHitDuringAttack;
  hits.clear();
  // A broken crate adds its loot to the session, not to this list.
  for (VornEntity* entity : _entitiesNearby) {
    if (VornPlayer* victim = AsPlayer(entity)) {
      if (CheckIfAttackDamagePlayer(state, offset, strike, *victim)) hits.push_back(victim);
    } else if (IVornBreakable* breakable = AsBreakable(entity)) {
      // Breakables stay out of the hits, so smashing a crate alone sets off no lightning.
      CheckIfAttackHitBreakable(state, offset, strike, *breakable);
    } else if (VornMob* mob = AsMob(entity)) {
      if (CheckIfAttackHitMob(state, offset, strike, *mob)) hits.push_back(mob);
    }
  }
  // A weapon without a rarity counts as zero and so falls below legendary. Lightning waits until
  // all direct hits are settled, so a player killed by one of them no longer qualifies as the
  // target of a leap.
  if (hits.empty() ||
      config.StatSafeDefaultZero(state.PrimaryWeapon, ItemStateType::Rarity) < VornConfig::RarityLegendary) {
    return;
  }
  for (VornEntity* victim : hits) HitEntityWithRune(state, *victim, offset, VornLootType::LightningRune);
}

// Works on whole tiles, so fractions don't matter: (3.2, 4.1) and (3.4, 4.3) are the same tile. A
// single collision tile on the line blocks the view.
bool VornPlayer::HasLineOfSight(const Vector2D& from, const Vector2D& target) const {
  return HuxTileCollider::GetCollisionTilesAlongBresenhamLine(
             FixedMath::ToInt(from.X), FixedMath::ToInt(from.Y), FixedMath::ToInt(target.X),
             FixedMath::ToInt(target.Y), GetLevelConfig().LevelTiles) == 0;
}

// The shape is tested first because it spares the walk along the tiles for targets out of reach.
// The target counts as a circle, so touching its edge is enough.
bool VornPlayer::Reaches(const VornPlayerState& state, const Strike& strike, const Vector2D& target) const {
  return HuxCirclePolygonCollider::FastCollisionCheck(target, Radius, state.Position, strike.Shape,
                                                      strike.Rotation) &&
         HasLineOfSight(state.Position, target);
}

// An attack that has hit something is over sooner than one that missed.
void VornPlayer::ShortenCooldownOnFirstHit(VornPlayerState& state) const {
  // The flag keeps a swing through a crowd from taking the reduction several times. With a counter
  // of 30 and a reduction of 5, three victims leave 25, not 15.
  if (state.HitSomethingDuringAttack) return;
  state.HitSomethingDuringAttack = true;
  state.AttackCounter -= GetConfig().GetAttackCooldownReductionForHit(state.PrimaryWeapon, state.ComboIndex);
}

// Zero stands for no stun, also when the weapon has no entry in the config.
int VornPlayer::GetStunOfWeapon(const VornPlayerState& state) const {
  const LootConfig* weapon = GetConfig().GetLootConfig(state.PrimaryWeapon);
  return weapon ? weapon->GetComboStatSafeDefaultZero(state.ComboIndex, ItemStateType::StunDuration) : 0;
}

// Returns true only for a fresh hit. AttackPlayerHits remembers the victims, as an attack can be
// checked on several frames and would otherwise hurt the same player on each.
bool VornPlayer::CheckIfAttackDamagePlayer(VornPlayerState& state, int offset, const Strike& strike,
                                           VornPlayer& victim) {
  VornPlayerState& victimState = victim.GetState(offset);
  if (!CanDamageOtherPlayer(state, victim, victimState, false, false)) return false;
  if (state.AttackPlayerHits.Contains(victim.GetId())) return false;
  if (!Reaches(state, strike, victimState.Position)) return false;

  ShortenCooldownOnFirstHit(state);
  const VornConfig& config = GetConfig();
  const int weapon = state.PrimaryWeapon, combo = state.ComboIndex;
  const int damage = AnimalConfig::GetDamage(config.Damage, config.GetAttackDamage(weapon, combo), *this);
  // Damage has to come before the knock-back. A deadly hit runs FinalDeath, which clears velocity
  // and knock-back, so a push given earlier would be lost.
  victim.Damage(victimState, damage, GetId(), weapon, state.Position, &state, offset);
  victim.KnockBack(victimState, state.Position, config.GetKnockbackSpeed(weapon, combo),
                   config.GetKnockbackDurationFrames(weapon, combo));
  // The offset is taken off to get the frame the hit belongs to: at frame 500 with an offset of 4,
  // that is 496.
  _lastDamageDealt = GetSession().GetFrameCounter() - offset;
  const int stun = GetStunOfWeapon(state);
  if (IsAlive(victimState) && stun >= 1) victim.Stun(victimState, GetId(), stun);
  // Entered only after a hit, so a player the attack misses now can still be caught by it on a
  // later frame.
  state.AttackPlayerHits.Add(victim.GetId());
  return true;
}

// Uses a fixed, unrotated box where players and mobs are circles. The cooldown is shortened before
// TryBreak, so hitting a crate that withstands the blow counts as a hit too.
void VornPlayer::CheckIfAttackHitBreakable(VornPlayerState& state, int offset, const Strike& strike,
                                           IVornBreakable& breakable) {
  if (breakable.IsBroken(offset)) return;
  const Vector2D& position = breakable.GetPosition();
  if (!strike.Shape.Overlaps(state.Position, strike.Rotation, GetConfig().Box, position, Matrix2D::Identity))
    return;
  if (!HasLineOfSight(state.Position, position)) return;
  ShortenCooldownOnFirstHit(state);
  breakable.TryBreak(*this, offset,
                     GetConfig().StatSafeDefaultZero(state.PrimaryWeapon, ItemStateType::BreakingPower));
}

bool VornPlayer::CheckIfAttackHitMob(VornPlayerState& state, int offset, const Strike& strike, VornMob& mob) {
  VornSmallMobState& mobState = mob.GetState(offset);
  if (!mob.CanBeDamaged(mobState) || !Reaches(state, strike, mobState.Position)) return false;
  ShortenCooldownOnFirstHit(state);
  const VornConfig& config = GetConfig();
  const int weapon = state.PrimaryWeapon, combo = state.ComboIndex;
  // Mobs take the weapon's own damage, whoever wields it.
  mob.Damage(mobState, config.GetAttackDamage(weapon, combo), GetId(), weapon, state.Position, &state,
             offset);
  mob.KnockBack(mobState, state.Position, config.GetKnockbackSpeed(weapon, combo),
                config.GetKnockbackDurationFrames(weapon, combo), offset);
  const int stun = GetStunOfWeapon(state);
  // Health is read after the damage, so a mob that has just died isn't stunned.
  if (mobState.Health > 0 && stun > 0) mob.Stun(mobState, stun, offset);
  return true;
}

// Hurting oneself takes both flags, since a player is also in its own team: with selfDamage alone
// the second test still refuses.
bool VornPlayer::CanDamageOtherPlayer(const VornPlayerState& state, const VornPlayer& victim,
                                      const VornPlayerState& victimState, bool teamDamage,
                                      bool selfDamage) const {
  if (&victim == this && !selfDamage) return false;
  if (victimState.Team == state.Team && !teamDamage) return false;
  return victim.CanDamage(victimState);
}

// A jump in progress, shown by a JumpTargetTimer other than zero, keeps the player from being hit
// just as invulnerability does.
bool VornPlayer::CanDamage(const VornPlayerState& state) const {
  return !IsInvulnerable(state) && IsAlive(state) && state.JumpTargetTimer == 0;
}

// Tells whether the rune had an effect. Fire needs a victim with health left, and an entity that
// is neither player nor mob counts as having none.
bool VornPlayer::HitEntityWithRune(VornPlayerState& state, VornEntity& victim, int offset, int runeType) {
  const VornConfig& config = GetConfig();
  switch (runeType) {
    case VornLootType::LightningRune:
      if (_entitiesNearby.empty()) return false;
      StrikeWithLightning(state, victim, offset);
      return true;
    case VornLootType::FireRune: {
      const VornPlayer* player = AsPlayer(&victim);
      const VornMob* mob = AsMob(&victim);
      const int health = player ? player->GetState(offset).Health : mob ? mob->GetState(offset).Health : 0;
      if (health < 1) return false;
      HurtWithRune(state, victim, offset, runeType);
      return true;
    }
    case VornLootType::LifeStealRune: {
      // The amount goes through the same calculation as damage, so it depends on the attacker. The
      // victim plays no part, and at full health nothing is stolen.
      const int stolen =
          AnimalConfig::GetDamage(config.Damage, config.Stat(runeType, ItemStateType::Heal), *this);
      if (stolen < 1 || state.Health >= config.GetMaxHealth(*this)) return false;
      Heal(state, stolen, GetId(), runeType);
      return true;
    }
    default:
      Console::Line("Unhandled Rune Type {0}", runeType);
      return false;
  }
}

// The rune's type is passed on in place of a weapon, so hit events and kill credit name the rune.
// Entities that are neither player nor mob are left alone.
void VornPlayer::HurtWithRune(const VornPlayerState& state, VornEntity& victim, int offset,
                              int runeType) const {
  const VornConfig& config = GetConfig();
  const int damage =
      AnimalConfig::GetDamage(config.Damage, config.Stat(runeType, ItemStateType::Damage), *this);
  if (VornPlayer* player = AsPlayer(&victim)) {
    player->Damage(player->GetState(offset), damage, GetId(), runeType, state.Position, &state, offset);
  } else if (VornMob* mob = AsMob(&victim)) {
    mob->Damage(mob->GetState(offset), damage, GetId(), runeType, state.Position, &state, offset);
  }
}

// Lightning leaps from the victim to the first entity near enough in the attacker's list, which may be the
// victim itself. With nobody there, the victim takes it all the same.
void VornPlayer::StrikeWithLightning(const VornPlayerState& state, VornEntity& victim, int offset) {
  constexpr int rune = VornLootType::LightningRune;
  const VornConfig& config = GetConfig();
  // The stat is given in tenths: 35 means a radius of 3.5, and squared distances are compared with
  // about 12.25.
  const Fixed radius = config.Stat(rune, ItemStateType::Radius) * FixedMath::OneTenth;
  const Fixed sqrRadius = FixedMath::Mul(radius, radius);
  const Vector2D from = victim.GetSpatialPosition(offset);

  VornEntity* target = &victim;
  for (VornEntity* entity : _entitiesNearby) {
    const VornPlayer* player = AsPlayer(entity);
    const VornMob* mob = AsMob(entity);
    // With both flags false, the attacker and its mates, who may be in the list as well, are
    // passed over.
    const bool qualifies = player
                               ? CanDamageOtherPlayer(state, *player, player->GetState(offset), false, false)
                               : mob && mob->CanBeDamaged(mob->GetState(offset));
    // Measured from the victim, not from the attacker, so lightning can reach beyond the weapon.
    if (!qualifies || entity->GetSpatialPosition(offset).SqrDistance(from) > sqrRadius) continue;
    target = entity;
    break;
  }

  HurtWithRune(state, *target, offset, rune);
  if (GetSession().IsServer()) {
    // Both ids are the same when the lightning didn't leap.
    GetSession().AddVornEvent(ChainLightningEvent{.SourceId = victim.GetId(), .TargetId = target->GetId()});
  }
}

}  // namespace nimbrel::vexmoorcore
