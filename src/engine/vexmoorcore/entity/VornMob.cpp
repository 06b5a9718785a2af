/*
 * Moves a mob, runs its timers and offers the tools from which a kind of mob builds its behaviour.
 * PreFixedUpdate does the physics, then FixedUpdate settles a running push and hands over to
 * Behave. The lists of nearby players and mobs are shared by the helpers, refilled at intervals
 * and measured again by distance at each use. Pushes, stuns and invulnerability are stored as the
 * absolute frame at which they end, not as counters.
 */
#include "engine/vexmoorcore/entity/VornMob.h"

#include "engine/vexmoorcore/entity/AreaEffects.h"
#include "engine/vexmoorcore/entity/Kinds.h"

namespace nimbrel::vexmoorcore {

void VornMob::PreFixedUpdate(int offset, bool /*inRewind*/, Fixed physicsStep) {
  // The smallest restitution there is: enough to bounce off walls.
  constexpr Fixed restitution = 1;
  VornMobState& state = GetState(offset);
  if (!state.Dead) {
    DefaultPhysicsPass(GetLevelConfig(), {state.Position, state.Velocity, VornPlayer::Radius, restitution},
                       physicsStep);
  }
}

void VornMob::FixedUpdate(int offset, bool /*inRewind*/) {
  VornSmallMobState& state = GetState(offset);
  if (state.Dead) return;
  const int frame = GetSession().GetFrameCounter();
  // Who is pushed about does not get on with anything.
  if (state.IsKnockback(frame)) ++state.ChangeStateFrame;
  // The push ends on this one frame, before Behave, which may then set a velocity of its own. A
  // mob pushed for 10 frames at frame 100 stores 110 and stops there.
  if (state.KnockbackToFrame == frame) state.Velocity = {};
  Behave(state, offset);
}

void VornMob::UpdatePlayersIfNeeded(const VornMobState& state, int offset) {
  const int frame = GetSession().GetFrameCounter() - offset;
  // With a frequency of 5 and a search at frame 100, frames 101 to 104 use the old list and 105
  // searches again. A frame simulated again from before the last search also keeps the list.
  if (frame < _lastNearbyPlayerUpdateFrame + _nearbyPlayerUpdateFrequency) return;
  _lastNearbyPlayerUpdateFrame = frame;
  GetSession().GetEntitiesNearby(state.Position.X, state.Position.Y, _viewDistance, _viewDistance, offset,
                                 HuxLayer::PlayerMask, _nearbyPlayers);
}

void VornMob::UpdateMobsIfNeeded(const VornMobState& state, int offset) {
  const int frame = GetSession().GetFrameCounter() - offset;
  // Has its own timer, so the two lists can differ in age.
  if (frame < _lastNearbyMobUpdateFrame + _nearbyMobUpdateFrequency) return;
  _lastNearbyMobUpdateFrame = frame;
  GetSession().GetEntitiesNearby(state.Position.X, state.Position.Y, _viewDistance, _viewDistance, offset,
                                 HuxLayer::MobsMask, _nearbyMobs);
}

void VornMob::KnockbackCollidingEntities(const VornMobState& state, Fixed sqrRadius, int speed, int frames,
                                         int offset) {
  // Refreshed even when the push below turns out to be nothing.
  UpdatePlayersIfNeeded(state, offset);
  if (speed == 0 || frames < 1) return;
  for (VornEntity* entity : _nearbyPlayers) {
    VornPlayer& player = *AsPlayer(entity);
    VornPlayerState& target = player.GetState(offset);
    // The list covers a wider area and may be some frames old, so the distance is taken anew.
    // Exactly on the radius still counts as touching.
    if (target.Health < 1 || state.Position.SqrDistance(target.Position) > sqrRadius) continue;
    // A player in the middle of a weapon strike is not pushed out of it.
    if (player.IsMidAttack(target, AttackSlot::Primary, GetSession().GetFrameCounter())) continue;
    player.KnockBack(target, state.Position, speed, frames, false);
  }
}

void VornMob::DamageCollidingEntities(const VornMobState& state, Fixed sqrRadius, int knockbackSpeed,
                                      int knockbackFrames, int offset) {
  UpdatePlayersIfNeeded(state, offset);
  for (VornEntity* entity : _nearbyPlayers) {
    VornPlayer& player = *AsPlayer(entity);
    VornPlayerState& target = player.GetState(offset);
    // Who can't be damaged is spared the push as well.
    if (!player.CanDamage(target) || state.Position.SqrDistance(target.Position) > sqrRadius) continue;
    // A mob has no player state to pass as the damager's, hence the null.
    player.Damage(target, _damage, GetId(), _weaponType, state.Position, nullptr, offset);
    if (knockbackSpeed != 0 && knockbackFrames >= 1) {
      player.KnockBack(target, state.Position, knockbackSpeed, knockbackFrames);
    }
  }
}

void VornMob::AlertNearbyMobs(const VornMobState& state, Fixed sqrRange, int targetId, int offset) {
  UpdateMobsIfNeeded(state, offset);
  for (VornEntity* entity : _nearbyMobs) {
    // The search around this mob can find the mob itself.
    if (entity == this) continue;
    VornMobState& other = AsMob(entity)->GetState(offset);
    // Replaces a target that the neighbour already had, where FocusTarget would leave it alone.
    if (state.Position.SqrDistance(other.Position) <= sqrRange) other.Target = targetId;
  }
}

bool VornMob::FocusTarget(VornMobState& state, int targetId) const {
  if (state.HasTarget(GetId())) return false;
  state.Target = targetId;
  return true;
}

bool VornMob::CanBeDamaged(const VornMobState& state) const {
  // The stored frame itself is still protected: with 110 stored, the next hit counts from frame
  // 111.
  return !state.Dead && state.InvulnerableToFrame < GetSession().GetFrameCounter();
}

// Does not ask CanBeDamaged, so a caller that skips that check also hits through invulnerability.
// A damage of 0 changes nothing, not even the invulnerability.
bool VornMob::Damage(VornSmallMobState& state, int damage, int damagerId, int damagedBy,
                     const Vector2D& /*damagerPosition*/, const VornPlayerState* damagerState, int offset) {
  if (damage == 0 || state.Health == 0) return false;
  VornSession& session = GetSession();
  state.Health -= damage;
  // Counted from the frame being simulated, which lies offset frames behind the counter.
  state.InvulnerableToFrame = session.GetFrameCounter() + _invulnerableFrames - offset;
  if (state.Health < 1) OnDeath(state, offset);
  // Raised where somebody may be watching: on a client or a local server, not on other servers.
  if (damage > 0 && (session.IsClient() || session.IsLocalServer())) {
    session.AddVornEvent(WeaponHitEvent{.UserId = damagerId,
                                        .WeaponId = damagedBy,
                                        .ComboIndex = damagerState ? damagerState->ComboIndex : 0,
                                        .HpDamage = damage,
                                        .TargetId = GetId(),
                                        .Frame = session.GetFrameCounter()});
  }
  return true;
}

void VornMob::KnockBack(VornMobState& state, const Vector2D& from, int strength, int knockbackFrames,
                        int offset) {
  // The direction runs from the mob to `from`, so a strength of 20 moves it two tiles a second
  // that way and -20 two tiles a second back. The mob is turned towards `from` in both cases.
  const int rotation = VornInput::GetRotation(from - state.Position);
  KnockBack(state, VornPlayer::GetVelocityX(strength, rotation), VornPlayer::GetVelocityY(strength, rotation),
            rotation, knockbackFrames, offset);
}

void VornMob::KnockBack(VornMobState& state, Fixed velocityX, Fixed velocityY, int rotation,
                        int knockbackFrames, int offset) {
  state.Rotation = rotation;
  state.Velocity = {velocityX, velocityY};
  // A new push replaces a running one, in speed and in end. With the counter at 200, an offset of
  // 3 and 12 frames, it ends at 209, which is 12 after the simulated frame 197.
  state.KnockbackToFrame = knockbackFrames + GetSession().GetFrameCounter() - offset;
}

void VornMob::Stun(VornMobState& state, int duration, int offset) {
  // The latest stun wins, even when it ends sooner than the one before.
  state.StunnedToFrame = duration + GetSession().GetFrameCounter() - offset;
}

bool VornMob::IsOnTile(const Vector2D& position, VornTileType type) const {
  // Looks at the one tile under the point, not at all that the mob's circle touches.
  return GetLevelConfig().LevelTiles.GetTileTypeAtWorld(position.X, position.Y) == type;
}

}  // namespace nimbrel::vexmoorcore
