/*
 * Drives the small mob, which idles, hops to a spot and, if it has a target, attacks where it
 * lands. Behave runs once per update: knockback and stun come first, then CheckTransitions moves
 * the state on when ChangeStateFrame is reached, then the current state acts. The next spot is
 * drawn near the end of an idle stay, around home or around a player of the target's team. A mob
 * without a target carries its own id in Target. Hops are drawn from the session's random numbers,
 * so the number and order of draws matter to whoever simulates the same mob.
 */
#include <fmt/format.h>

#include <algorithm>

#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/Nearest.h"
#include "engine/vexmoorcore/entity/VornMob.h"

namespace nimbrel::vexmoorcore {

namespace {

// The next spot is chosen this long before the mob sets off.
constexpr int QueueWindowFrames = 10;
// The size given to DrawPlaceAround is the full side of the square, so a place lies at most half
// of it away on each axis. An x of 2500 with size 4 is a quarter of 4, one tile to the side.
constexpr int RandomPrecision = 10000;
constexpr int WanderTries = 5;

// A place in a square around a centre, in steps of a ten-thousandth. X is drawn first.
Vector2D DrawPlaceAround(HuxRandom& random, const Vector2D& center, int size) {
  // The two draws are statements of their own because C++ leaves the order open in which arguments
  // are evaluated.
  const int x = random.NextInt(RandomPrecision + 1) - RandomPrecision / 2;
  const int y = random.NextInt(RandomPrecision + 1) - RandomPrecision / 2;
  return center +
         Vector2D(FixedMath::Create(x, RandomPrecision) * size, FixedMath::Create(y, RandomPrecision) * size);
}

}  // namespace

std::string VornSmallMob::ToString() const {
  return fmt::format("Small mob[{0}]", GetId());
}

void VornSmallMob::SetSessionAndConfig(VornSession& session) {
  // The rules are copied into fields once, so a later change to the config doesn't reach a mob
  // that is already set up.
  VornMob::SetSessionAndConfig(session);
  constexpr std::size_t MostInView = 32;
  _nearbyMobs.reserve(MostInView);
  _nearbyPlayers.reserve(MostInView);

  const MobConfig::SmallMobConfig& rules = session.GetConfig().Mobs.SmallMob;
  _invulnerableFrames = rules.InvulnerableFrames;
  _nearbyMobUpdateFrequency = rules.NearbyMobUpdateFrequencyInFrames;
  _nearbyPlayerUpdateFrequency = rules.NearbyPlayerUpdateFrequencyInFrames;
  _collisionKnockbackFrames = rules.CollisionKnockbackFrames;
  _collisionKnockbackSpeed = rules.CollisionKnockbackSpeed;
  _idleFrames = rules.IdleFrames;
  _idleFramesAggroed = rules.IdleFramesWhenAggroed;
  _maxWanderRadius = rules.WanderRadius;
  _moveFrames = rules.MoveFrames;
  // Squared while still a whole number and converted afterwards, to be compared with squared
  // distances without a root.
  _maxTargetSqrRange = FixedMath::Create(rules.MaxTargetRange * rules.MaxTargetRange);
  _viewDistance = FixedMath::Create(rules.ViewDistance);

  _weaponType = VornLootType::Slime;
  const LootConfig* slime = session.GetConfig().GetLootConfig(_weaponType);
  // Keeps the mob working when the config has no slime item or the item lacks a stat: it then does
  // 1 damage within a radius of 2 and pushes nobody.
  const auto stat = [&](ItemStateType key, int missing) {
    return slime ? slime->Stats.Get(key, missing) : missing;
  };
  _damage = stat(ItemStateType::Damage, 1);
  _knockbackFrames = stat(ItemStateType::FrameCountKnockback, 0);
  _knockbackSpeed = stat(ItemStateType::KnockbackSpeed, 0);
  _attackFrames = stat(ItemStateType::FrameCountAttack, 1);
  _chargeFrames = stat(ItemStateType::FrameCountCharge, 0);
  _attackRadius = stat(ItemStateType::Radius, 2);
}

void VornSmallMob::InitializeRandom(VornMobState& state, HuxRandom& random) const {
  // Spreads the first change, so that mobs created together don't move in step. With 60 idle
  // frames the bound is 60 - 10 - 1 = 49; _idleFrames has to be above 11 to leave a positive one.
  state.ChangeStateFrame = GetFrameCreated() + random.NextInt(_idleFrames - QueueWindowFrames - 1);
}

int VornSmallMob::GetMaxHealth() const {
  return GetConfig().Mobs.SmallMob.Health;
}

bool VornSmallMob::CanBeDamaged(const VornMobState& state) const {
  // A mob can't be hurt in the middle of a hop.
  return VornMob::CanBeDamaged(state) && state.ActiveState != StateWander;
}

bool VornSmallMob::Damage(VornSmallMobState& state, int damage, int damagerId, int damagedBy,
                          const Vector2D& damagerPosition, const VornPlayerState* damagerState, int offset) {
  if (!VornMob::Damage(state, damage, damagerId, damagedBy, damagerPosition, damagerState, offset))
    return false;
  // A hit that counts breaks off an attack and turns the mob on whoever dealt it, along with the
  // mobs near it. A hit that the base class refuses changes none of this.
  state.ActiveState = StateIdle;
  FocusTarget(state, damagerId);
  AlertNearbyMobs(state, _maxTargetSqrRange, damagerId, offset);
  return true;
}

void VornSmallMob::Behave(VornSmallMobState& state, int offset) {
  const int frame = GetSession().GetFrameCounter();
  const auto pushPlayersAway = [&] {
    KnockbackCollidingEntities(state, FixedMath::One, _collisionKnockbackSpeed, _collisionKnockbackFrames,
                               offset);
  };

  // While pushed or stunned the mob makes no transitions, and its clock isn't moved. Afterwards
  // CheckTransitions catches up by at most one change per update.
  if (state.IsKnockback(frame) || state.IsStunned(frame)) {
    // Only a mob that is pushed or stunned drowns; the tile isn't looked at during an ordinary
    // hop.
    if (IsOnTile(state.Position, VornTileType::DeepWater)) {
      OnDeath(state, offset);
    } else {
      pushPlayersAway();
    }
    return;
  }

  CheckTransitions(state);
  if (state.ActiveState == StateIdle) {
    state.Velocity = {};
    pushPlayersAway();
    // Equality makes the choice happen once per stay, 10 frames before its end. If a stun covers
    // that very frame, no new spot is drawn for this stay.
    if (state.ChangeStateFrame == frame + QueueWindowFrames) ScheduleNewTargetPosition(state, offset);
  } else if (state.ActiveState == StateAttack && frame > state.ChangeStateFrame - _attackFrames) {
    // Damage comes only after the charge. With 20 charge frames and 5 attack frames, an attack due
    // from frame 100 ends at 125 and hurts from 121 to 124; at 125 the mob is idle again before
    // this is reached.
    DamageCollidingEntities(state, FixedMath::Create(_attackRadius * _attackRadius), _knockbackSpeed,
                            _knockbackFrames, offset);
    const VornPlayer* target = GetSession().GetPlayer(state.Target);
    if (target && !VornPlayer::IsAlive(target->GetState(offset))) state.Target = GetId();
  }
}

// The frame of the next change grows from its last value, never from the current frame.
void VornSmallMob::CheckTransitions(VornSmallMobState& state) const {
  if (GetSession().GetFrameCounter() < state.ChangeStateFrame) return;
  const bool hasTarget = state.HasTarget(GetId());
  switch (state.ActiveState) {
    case StateAttack:
      state.ActiveState = StateIdle;
      state.ChangeStateFrame += _idleFramesAggroed;
      break;
    case StateWander:
      // The hop ends exactly on the chosen spot, wherever the movement has brought the mob by
      // then.
      state.Position = state.TargetPosition;
      state.ActiveState = hasTarget ? StateAttack : StateIdle;
      state.ChangeStateFrame += hasTarget ? _attackFrames + _chargeFrames : _idleFrames;
      break;
    case StateIdle:
      // X is compared with Y here, so a mob now and then stays where it is. Servers and clients must agree.
      if (state.TargetPosition.X != state.Position.X || state.TargetPosition.X != state.Position.Y) {
        state.ActiveState = StateWander;
        state.ChangeStateFrame += _moveFrames;
      } else {
        // No hop this time, just another idle stay, shorter for a mob that has a target.
        state.ChangeStateFrame += hasTarget ? _idleFramesAggroed : _idleFrames;
      }
      break;
    default:
      break;
  }
}

void VornSmallMob::ScheduleNewTargetPosition(VornSmallMobState& state, int offset) {
  if (!state.HasTarget(GetId())) {
    ChooseWanderLocation(state);
  } else if (!TryGetTargetLocation(state, offset)) {
    // The target is given up and the mob settles here: later wandering is drawn around this place,
    // not the old home. No new spot is chosen in this call.
    state.Target = GetId();
    state.HomePosition = state.Position;
  }
}

void VornSmallMob::ChooseWanderLocation(VornSmallMobState& state) {
  // After the last try the mob hops there whatever it is.
  for (int i = 0; i < WanderTries; ++i) {
    state.TargetPosition = DrawPlaceAround(GetSession().GetRandom(), state.HomePosition, _maxWanderRadius);
    if (IsTileValid(state.TargetPosition)) return;
  }
}

bool VornSmallMob::TryGetTargetLocation(VornSmallMobState& state, int offset) {
  const VornPlayer* target = GetSession().GetPlayer(state.Target);
  if (!target) return false;
  // Whoever of its team is nearest will do.
  Nearest<const Vector2D> nearest;
  for (const VornPlayer* player : GetSession().GetPlayersInTeam(target->Info.Team)) {
    // A teammate counts only if the mob has him in its list of nearby players, and that goes for
    // the target himself too.
    if (std::find(_nearbyPlayers.begin(), _nearbyPlayers.end(), player) == _nearbyPlayers.end()) continue;
    const Vector2D& position = player->GetState(offset).Position;
    if (IsTileValid(position)) nearest.Offer(&position, state.Position.SqrDistance(position));
  }
  if (!nearest.Found) return false;
  // With a radius of 2 the mob lands at most 1 tile from the player on each axis, about 1.4 in
  // all. Only the player's own tile was tested, not the spot drawn.
  state.TargetPosition = DrawPlaceAround(GetSession().GetRandom(), *nearest.Found, _attackRadius);
  return true;
}

bool VornSmallMob::IsTileValid(const Vector2D& position) const {
  const HuxTileContainer& tiles = GetLevelConfig().LevelTiles;
  // Both tests are needed: the type has to be one that a mob may stand on, and the tile must have
  // no collision.
  switch (tiles.GetTileTypeAtWorld(position.X, position.Y)) {
    case VornTileType::None:
    case VornTileType::Ground:
    case VornTileType::Bush:
    case VornTileType::ShallowWater:
    case VornTileType::CliffRamp:
    case VornTileType::Ice:
      return tiles.GetTileCollisionData(FixedMath::ToInt(position.X), FixedMath::ToInt(position.Y)) ==
             HuxTileCollision::None;
    default:
      return false;
  }
}

void VornSmallMob::OnDeath(VornSmallMobState& state, int offset) {
  state.Health = 0;
  state.Dead = true;
  state.Velocity = {};
  // A mob that dies in deep water leaves nothing behind.
  if (!IsOnTile(state.Position, VornTileType::DeepWater)) SpawnLoot(state, offset);
}

void VornSmallMob::SpawnLoot(const VornMobState& state, int offset) {
  VornSession& session = GetSession();
  // Loot is drawn from GetMobRandom, not from the generator used for hops. Clients create it as
  // well, but only the server passes true.
  for (LootState loot :
       VornConfig::CreateSmallMobLoot(state.Position, session.GetMobRandom(), GetGameModeConfig())) {
    session.CreateLoot(loot, offset, 0, session.IsServer());
  }
}

}  // namespace nimbrel::vexmoorcore
