/*
 * Takes a player through being hurt, dying, waiting, coming back and healing, and also handles
 * drowning, stuns and knock-backs. Damage spends shield and health and, once the health is gone,
 * passes on to FinalDeath, which sets RespawnTimer. CheckRespawnTimer measures the current frame
 * against that timer until Revive gives health back. Most of this works on a state handed in by
 * reference, while the last-damage fields and the score belong to the player itself. Timers such
 * as RespawnTimer hold absolute frame numbers, whereas counters such as KnockbackCounter hold a
 * number of frames.
 */
#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"

namespace nimbrel::vexmoorcore {

namespace {

// Caps the count that GetRespawnFramesRequired is asked about, so from the tenth death on the wait
// is looked up for 10.
constexpr int MostRespawnsCounted = 10;
// Who was hurt this long before the window that the rules give still counts as killed by that player.
constexpr int KillCreditExtraFrames = 150;
// An unsafe place to come back to is looked at again this much later.
constexpr int RespawnDelayFrames = 15;
// No enemy may stand this close to it.
constexpr Fixed SafeRespawnDistance = 18 * FixedMath::One;
constexpr Fixed AnyDistance = 1000 * FixedMath::One;
// What a team loses of its keys when one of its players dies.
constexpr Fixed TicketDropFraction = FixedMath::Create(1, 3);

}  // namespace

// The timer names the first frame without protection: with 130 in it, frame 129 is still covered
// and frame 130 is not.
bool VornPlayer::IsInvulnerable(const VornPlayerState& state) const {
  return GetSession().GetFrameCounter() < state.InvulnerableTimer;
}

// Overwrites the old end instead of adding to it, so a short span given late can cut a longer one
// off. At frame 100, 30 frames give 130.
void VornPlayer::ScheduleInvulnerableTimer(VornPlayerState& state, int framesToBeInvulnerable) const {
  state.InvulnerableTimer = GetSession().GetFrameCounter() + framesToBeInvulnerable;
}

// Spends the shield first and the health second. With Shield 30 and Health 50, 45 damage costs 30
// shield and 15 health, leaving 35 health. Damage of zero or less, or to a dead player, changes
// nothing, so one death can't run twice. Invulnerability isn't looked at here; a caller that has
// to respect it must ask CanDamage first.
void VornPlayer::Damage(VornPlayerState& state, int damage, int damagerId, int damagedBy,
                        const Vector2D& damagerPosition, const VornPlayerState* damagerState, int offset) {
  if (damage <= 0 || !IsAlive(state)) return;
  VornSession& session = GetSession();
  const int frame = session.GetFrameCounter();
  EndStealth(state);
  state.RemoveActiveGearOfType(VornLootType::SyrupGun);

  // No damagerState means that no player attacked. Drowning passes the victim's own id, and
  // looking that up regardless would credit victims with hurting themselves.
  VornPlayer* damager = damagerState ? session.GetPlayer(damagerId) : nullptr;
  if (session.IsServer()) {
    // The score takes the full damage, including what the shield absorbs. The three fields below
    // are kept so that FinalDeath can find a killer when the last blow came from no player.
    if (damager) {
      damager->_score.HeartsDamaged += damage;
      _lastDamageByPlayerId = damagerId;
      _lastDamageByWeapon = damagedBy;
      _lastDamageTakenFrame = frame;
    }
    _lastDamagerPosition = damagerPosition;
  }
  if (damagerState) {
    session.GetQuestTracker().OnDamage(damagerId, damagerState->Team, GetId(), Info.Team, damagedBy, damage);
  }

  // A shield takes what it can, but not the storm.
  const int armorDamage = damagedBy == VornLootType::Storm ? 0 : std::clamp(state.Shield, 0, damage);
  // The clamp never takes more than the damage and never less than zero. Against the storm, 20
  // damage with Shield 50 leaves the shield at 50 and costs 20 health.
  const int hpDamage = damage - armorDamage;
  state.Shield -= armorDamage;
  state.Health -= hpDamage;
  if (session.IsClient() || session.IsLocalServer()) {
    session.AddVornEvent(WeaponHitEvent{.UserId = damagerId,
                                        .WeaponId = damagedBy,
                                        .ComboIndex = damagerState ? damagerState->ComboIndex : 0,
                                        .HpDamage = hpDamage,
                                        .ArmorDamage = armorDamage,
                                        .TargetId = GetId(),
                                        .Frame = frame});
  }
  // Each hit survived starts the wait for regeneration afresh, so health comes back only after a
  // quiet spell.
  if (IsAlive(state)) {
    state.RegenerateTimer = frame + GetConfig().RegenerateFramesToActivate;
    return;
  }

  // Health may be below zero by now, as with 10 health and 25 damage, so it is set to exactly zero
  // before the death is handled.
  state.RegenerateTimer = state.Health = state.Shield = 0;
  state.ActiveGear.clear();
  if (damager) session.GetQuestTracker().OnKnockdown(damagerId, damagedBy, GetId());
  FinalDeath(state, damager, offset, damagedBy);
}

// Stops the body, sets the time of return and, on the server, drops loot, settles who gets the
// kill and reports it. A null killer is allowed and leads to the search for the last damager.
void VornPlayer::FinalDeath(VornPlayerState& state, VornPlayer* killer, int offset, int killedBy) {
  VornSession& session = GetSession();
  const VornConfig& config = GetConfig();
  const int frame = session.GetFrameCounter();
  state.AttackCounter = state.SecondaryAttackCounter = state.SprintCounter = 0;
  state.Health = state.RegenerateTimer = 0;
  state.Velocity = {};
  EndKnockback(state);
  // The count goes up before the wait is looked up, so the first death asks for the frames of 1,
  // not 0.
  state.RespawnedNumberOfTimes = std::min(state.RespawnedNumberOfTimes + 1, MostRespawnsCounted);
  state.RespawnTimer = frame + config.GetRespawnFramesRequired(state.RespawnedNumberOfTimes);

  if (session.IsServer()) {
    const HuxTileContainer& tiles = GetLevelConfig().LevelTiles;
    // GetLoot is also what takes the keys from the team, so a death in deep water costs the team
    // none.
    if (tiles.GetTileTypeAtWorld(state.Position.X, state.Position.Y) != VornTileType::DeepWater) {
      session.QueueLoot(GetLoot(state, offset), config.DeathAnimationFrames, offset);
    }

    // Without a killer, whoever hurt the player last gets the credit, if that wasn't too long ago.
    int killerId = killer ? killer->GetId() : -1;
    // If FinalDeathFramesRequired were 60, a death at frame 1000 would still be credited for
    // damage taken at frame 790 or later, since 1000 - 60 - 150 = 790.
    if (!killer && _lastDamageByPlayerId != -1 &&
        _lastDamageTakenFrame >= frame - config.FinalDeathFramesRequired - KillCreditExtraFrames) {
      killerId = _lastDamageByPlayerId;
      if (_lastDamageByWeapon != -1) killedBy = _lastDamageByWeapon;
      killer = session.GetPlayer(killerId);
    }
    // A player's own bomb, or a mate's, earns nothing.
    if (killer && killer->GetCurrentState().Team != state.Team) {
      ++killer->_score.Kills;
      // The score goes to the killer alone, but every member of its team gets the elimination for
      // its quests.
      for (const VornPlayer* member : session.GetPlayersInTeam(killer->GetCurrentState().Team)) {
        session.GetQuestTracker().OnElimination(member->GetId(), GetId(), state.Position);
      }
    }
    // KillerId is filled in even when the kill earned nothing, and is -1 when nobody was found.
    session.AddVornEvent(VornPlayerKilledEvent{.VictimId = GetId(),
                                               .KillerId = killerId,
                                               .PlayersLeft = session.GetPlayersAlive(),
                                               .TeamsLeft = session.GetTeamsActiveCount(),
                                               .DeathPosition = state.Position,
                                               .KillerPosition = _lastDamagerPosition,
                                               .KilledBy = killedBy});
    ++_score.Deaths;
    session.OnPlayerFinalDeath();
  }
  // This has to stay after GetLoot, which reads the weapons and the ammo from the same state. Done
  // earlier, the player would drop the starting equipment instead of its own.
  state.PrimaryWeapon = config.StartPrimaryWeapon;
  state.SecondaryWeapon = config.StartSecondaryWeapon;
  state.SecondaryWeaponAmmo = config.StartSecondaryAmmo;
}

// Besides building the list, this deducts the team's keys, so it may run only once for each death.
DeathLoot VornPlayer::GetLoot(const VornPlayerState& state, int offset) {
  DeathLoot loot;
  const auto drop = [&](int item, int count) {
    HuxRandom& random = GetSession().GetRandom();
    // The two draws are separate statements because C++ doesn't fix the order in which arguments
    // are evaluated; drawn inside the call, x and y could swap values between compilers.
    const int x = random.NextInt(3) - 1;
    const int y = random.NextInt(3) - 1;
    LootState dropped;
    dropped.Position = state.Position + Vector2D::Tiles(x, y);
    dropped.LootContainer = GetId();
    dropped.LootType = item;
    dropped.Count = count;
    loot.push_back(dropped);
  };
  // A secondary weapon falls with its remaining ammo as the count. Without ammo it is left out.
  if (state.PrimaryWeapon != VornLootType::Fists) drop(state.PrimaryWeapon, 1);
  if (state.SecondaryWeapon != 0 && state.SecondaryWeaponAmmo > 0)
    drop(state.SecondaryWeapon, state.SecondaryWeaponAmmo);
  // Each death leaves one key more than it takes from the team.
  int keys = GetTeamKeys(offset);
  // A team with 10 keys loses 3, and 4 fall. With 1 key a third would come to nothing, so the
  // lower bound takes that key and 2 fall. With none, nothing is deducted and 1 falls.
  if (keys >= 1) {
    keys = std::max(FixedMath::ToInt(keys * TicketDropFraction), 1);
    DeductTeamKeys(keys, offset);
  }
  drop(VornLootType::EventKey, keys + 1);
  // This can't go by the shield left, because Damage has already set it to zero when it calls
  // FinalDeath.
  if (_hasEverHadArmor) drop(VornLootType::ShieldPotion, 1);
  return loot;
}

// Walks a dead player through its wait in stages counted from RespawnTimer. Take a death at frame
// 1000, a wait of 300, 90 frames before spectating and 60 before placing: it spectates from 1090,
// its place is tested at 1239 and set at 1240, and it revives at 1300. The stages in between
// compare frames for equality, so a skipped frame would lose its stage.
void VornPlayer::CheckRespawnTimer(VornPlayerState& state, int offset) {
  if (!IsRespawning(state)) return;
  VornSession& session = GetSession();
  const VornConfig& config = GetConfig();
  const int frame = session.GetFrameCounter();
  if (!state.Velocity.EqualsZero()) ChangeVelocity(state, 0, 0, config.MassInertiaFactor);
  if (frame >= state.RespawnTimer) {
    // Updates tell whom a player watches only while it waits, so afterwards it must not differ.
    state.RespawnTimer = state.SpectatingPlayerId = 0;
    Revive(state);
    return;
  }

  const int placeFrame = state.RespawnTimer - config.RespawnFramesBeforeSetRespawnPosition;
  // Tested one frame before placing. A delay shifts that frame too, so the test comes round again:
  // failing at 1239 moves it to 1254, and so on until the place will do.
  if (frame == placeFrame - 1 && !CanPlaceRespawnMarker(state, offset))
    state.RespawnTimer += RespawnDelayFrames;

  const auto closestMate = [&] {
    return GetClosestAlivePlayer(offset, state.Position, state.Team, true, AnyDistance, false);
  };
  // Worked out anew instead of using placeFrame, since the delay above may just have moved the
  // timer.
  if (frame == state.RespawnTimer - config.RespawnFramesBeforeSetRespawnPosition) {
    if (const VornPlayer* mate = closestMate()) {
      state.Position = mate->GetState(offset).Position;
      if (session.IsServer()) {
        session.AddVornEvent(VornPlayerRespawnEvent{.PlayerId = GetId(),
                                                    .PlayersLeft = session.GetPlayersAlive(),
                                                    .TeamsLeft = session.GetTeamsActiveCount(),
                                                    .RespawnedAtFrame = state.RespawnTimer,
                                                    .Position = state.Position});
      }
    }
  }
  // RespawnTimer minus the wait gives the frame of death, as long as no delay was added.
  // Spectating thus starts a set time after dying. Without a living mate the player watches
  // itself.
  const int waiting = config.GetRespawnFramesRequired(state.RespawnedNumberOfTimes);
  if (frame == state.RespawnTimer + config.RespawnFramesBeforeSpectating - waiting) {
    const VornPlayer* mate = closestMate();
    state.SpectatingPlayerId = mate ? mate->GetId() : GetId();
  }
}

// Refuses storm, deep water and living enemies nearby. Distances are compared squared, 18 * 18 =
// 324, which saves the root, and an enemy at exactly 18 is still too close.
bool VornPlayer::CanPlaceRespawnMarker(const VornPlayerState& state, int offset) const {
  const VornSession& session = GetSession();
  if (VornEyeOfTheStorm::InStorm(state.Position, session.GetStorm()->GetState(offset))) return false;
  const HuxTileContainer& tiles = GetLevelConfig().LevelTiles;
  if (tiles.GetTileTypeAtWorld(state.Position.X, state.Position.Y) == VornTileType::DeepWater) return false;
  const auto& players = session.GetAllPlayers();
  return std::none_of(players.begin(), players.end(), [&](const VornPlayer* player) {
    const VornPlayerState& other = player->GetState(offset);
    // A client leaves out enemies it has had no recent update for, because their last known
    // position may be long out of date.
    return player->Info.Team != Info.Team && IsAlive(other) &&
           (session.IsServer() || player->HasRecentUpdate(session.GetFrameCounter(), CountsWithoutUpdate)) &&
           state.Position.SqrDistance(other.Position) <=
               FixedMath::Mul(SafeRespawnDistance, SafeRespawnDistance);
  });
}

// Gives back health and a spell of protection. Shield stays at zero, and RespawnedNumberOfTimes is
// kept because the next death counts on from it.
void VornPlayer::Revive(VornPlayerState& state) {
  const VornConfig& config = GetConfig();
  const int frame = GetSession().GetFrameCounter();
  state.AttackCounter = state.SecondaryAttackCounter = state.TargetLockCounter = state.StormTimer = 0;
  EndKnockback(state);
  state.Health = config.ReviveStartHealth;
  state.RegenerateTimer = frame + config.RegenerateFramesToActivate;
  state.InvulnerableTimer = frame + config.RespawnInvulnerableFrames;
}

// Heals one portion whenever the timer comes due. Zero means that nothing is pending. With an
// interval of 30, a portion at frame 500 is followed by one at 530, until full health sets the
// timer to zero; the next damage starts it again.
void VornPlayer::CheckRegenerate(VornPlayerState& state, int frame) {
  if (state.RegenerateTimer == 0 || frame < state.RegenerateTimer) return;
  const VornConfig& config = GetConfig();
  Heal(state, config.GetPercentageHeal(config.RegenerateHealthPercentagePerInterval, *this), -1, 0);
  if (GetSession().IsServer()) GetSession().AddVornEvent(RegenHealthEvent{.UserId = GetId()});
  // Whoever had time to recover was not killed by the last fight.
  _lastDamageTakenFrame = _lastDamageByPlayerId = -1;
  state.RegenerateTimer =
      state.Health < config.GetMaxHealth(*this) ? frame + config.RegenerateIntervalFrames : 0;
}

// Health stops at the maximum, but the healer is credited with the full amount: 25 given at 90 of
// 100 leaves 100 and scores 25. The dead are refused, so a return to life has to go through
// Revive.
void VornPlayer::Heal(VornPlayerState& state, int toHeal, int healSource, int gearType) {
  if (toHeal < 1 || !IsAlive(state)) return;
  if (VornPlayer* healer = GetSession().IsServer() ? GetSession().GetPlayer(healSource) : nullptr) {
    healer->_score.HealingDone += toHeal;
    GetSession().GetQuestTracker().OnHealing(healSource, GetId(), gearType, toHeal);
  }
  state.Health = std::min(state.Health + toHeal, GetConfig().GetMaxHealth(*this));
}

bool VornPlayer::CanBeHealed(const VornPlayerState& state) const {
  return IsAlive(state) && state.Health < GetConfig().GetMaxHealth(*this);
}

// Deep water fills the timer by one a frame, and elsewhere it drains by one every second frame, so
// short swims in quick succession add up. _currentTile must already be right for this frame.
void VornPlayer::CheckDrownDamage(VornPlayerState& state, int offset, int frame) {
  if (!IsAlive(state)) return;
  // The oldest frames of a correction go without it, on every client alike.
  if (offset >= RingBufferSize - 2) {
    Console::Line("Cannot go this far back in time! Skipping check water transition state");
    return;
  }
  if (_currentTile != VornTileType::DeepWater) {
    if (frame % 2 == 0 && state.WaterDamageTimer > 0) --state.WaterDamageTimer;
    return;
  }
  constexpr int item = VornLootType::DeepWater;
  const VornConfig& config = GetConfig();
  const int duration = config.Stat(item, ItemStateType::Duration);
  if (++state.WaterDamageTimer < duration) return;
  // Only half is taken off, so later hits come faster. With a duration of 60 the first comes after
  // 60 frames, the timer drops to 30, and the next follows 30 frames later.
  state.WaterDamageTimer -= duration >> 1;
  // The null state keeps the player from being credited as its own attacker. Only storm damage
  // passes the shield by, so water wears the shield down first.
  Damage(state, config.GetPercentageDamage(config.Stat(item, ItemStateType::DamagePercentage), *this),
         GetId(), item, state.Position, nullptr, offset);
}

void VornPlayer::Stun(VornPlayerState& state, int sourceId, int duration) {
  state.AddActiveGear(sourceId, VornLootType::Stun, duration);
  state.AttackCounter = state.TargetLockCounter = 0;
  // An ability that wasn't used yet is kept. One that was has to rest as long as ever.
  if (IsChargingAttack(state, AttackSlot::Ability, GetSession().GetFrameCounter())) {
    state.AbilityAttackCounter = 0;
  } else {
    state.AbilityAttackCounterIsOnlyCooldown = true;
  }
}

// The rotation has to be set first, because the velocity is derived from it. With no frames the
// victim keeps its direction and speed, but the attack may still be broken off below.
void VornPlayer::KnockBack(VornPlayerState& state, const Vector2D& from, int strength, int knockbackFrames,
                           bool clearSprintTimer) {
  if (knockbackFrames > 0) {
    state.Rotation = VornInput::GetRotation(from - state.Position);
    state.Velocity = {GetVelocityX(strength, state.Rotation), GetVelocityY(strength, state.Rotation)};
    state.KnockbackCancelledAttack = true;
  }
  SetKnockbackState(state, knockbackFrames, clearSprintTimer);
}

// For callers that have already worked out the movement. Rotation and velocity are taken over even
// when the frames are zero.
void VornPlayer::KnockBack(VornPlayerState& state, Fixed velocityX, Fixed velocityY, int rotation,
                           int knockbackFrames) {
  state.Rotation = rotation;
  state.Velocity = {velocityX, velocityY};
  SetKnockbackState(state, knockbackFrames, true);
}

// A new knock-back replaces the running one: 5 frames given while 12 remain leave 5. Both origin
// flags are cleared, so a caller that needs one set has to do it afterwards.
void VornPlayer::SetKnockbackState(VornPlayerState& state, int knockbackFrames, bool clearSprintTimer) {
  if (knockbackFrames > 0) {
    state.KnockbackFromBlock = false;
    state.KnockbackFromSpeedTile = false;
    state.KnockbackCounter = knockbackFrames;
  }
  if (clearSprintTimer) state.SprintCounter = 0;
  // Even a knock-back of no frames breaks an attack off.
  if (GetConfig().KnockbackCancelsAttacks) SetAttackCounterToFixedCooldownIfActive(state, knockbackFrames);
}

// Updates tell the rest of a knock-back only while it lasts, so afterwards it must not differ.
void VornPlayer::EndKnockback(VornPlayerState& state) {
  // Velocity isn't touched here; FinalDeath clears it on its own.
  state.KnockbackCounter = 0;
  state.KnockbackFromBlock = state.KnockbackFromSpeedTile = state.KnockbackCancelledAttack = false;
}

// Pulls the player towards a point and stops it on arrival. Strength 50 is a speed of about 5 a
// second, so a distance of 2.1 takes 0.42 seconds; at 50 milliseconds a frame that makes 8 frames,
// unless knockbackFrames is lower.
void VornPlayer::KnockBackFromMagnet(VornPlayerState& state, const Vector2D& from, int strength,
                                     int knockbackFrames) {
  const Fixed frameLength = GetConfig().FrameLengthInMilliseconds;
  const Fixed speed = strength * FixedMath::OneTenth;
  // Both values are divisors further down, so zero must not get past here.
  if (speed < 1 || frameLength < 1) return;
  // As long as it takes to get there, and no longer.
  const Vector2D way = from - state.Position;
  const Fixed seconds = FixedMath::Div(way.Magnitude(), speed);
  const int frames = std::min(FixedMath::ToInt(FixedMath::Div(seconds * 1000, frameLength)), knockbackFrames);
  // Whoever is already at the point, or less than a frame away, keeps its movement and its attack.
  if (frames < 1) return;
  state.Rotation = VornInput::GetRotation(way);
  state.Velocity = {GetVelocityX(strength, state.Rotation), GetVelocityY(strength, state.Rotation)};
  state.KnockbackFromBlock = false;
  state.SprintCounter = 0;
  state.KnockbackCounter = frames;
  SetAttackCounterToFixedCooldownIfActive(state, frames);
}

}  // namespace nimbrel::vexmoorcore
