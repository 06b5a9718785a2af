/*
 * Moves what bows shoot and settles what it hits. A step corrects the time left through
 * GetTimeLeft, looks up what is near and has a ProjectileHit judge and strike it; then it deletes
 * the gear or counts a frame down. Arrows and nets share one step and differ in their hit check,
 * while the saw blade moves in PreFixedUpdate and cuts in FixedUpdate. A ProjectileHit refers to
 * the gear's live state and must be tested for an owner before CanHit or Strike.
 */
#include "engine/vexmoorcore/entity/gear/ProjectileGear.h"

#include "engine/hux/collision/HuxTileCollider.h"
#include "engine/vexmoorcore/entity/AreaEffects.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"

namespace nimbrel::vexmoorcore {

namespace {

// An arrow hits a player or a mob this near, whatever its own size.
constexpr Fixed ArrowContactDistance = FixedMath::One;

// The last part of every frame of a flight: the time runs, and a rewind may have brought back the dead.
void CountDown(VornGear& gear, int& framesRemaining) {
  // With 2 frames left, this step leaves 1 and cancels a deletion, the next leaves 0 and doesn't,
  // and the one after that finds less than 1 and deletes the gear.
  if (--framesRemaining > 0) gear.CancelDeletion();
}

// Reaches twice the radius, like two circles of that size. For a radius of 0.5, a target 1.0 away
// is touched and one 1.2 away is not, as 1.0 is less than 1.44.
bool Touches(Fixed radius, const Vector2D& position, const Vector2D& target) {
  const Fixed distance = position.Distance(target);
  return FixedMath::Mul(2 * radius, 2 * radius) >= FixedMath::Mul(distance, distance);
}

}  // namespace

template <class State>
Fixed VornProjectileGear<State>::GetRadius() {
  // Negative means not read yet, so a configured 0 is kept as well. The statistic counts tenths: 5
  // becomes 0.5.
  if (_radius < 0) {
    _radius = this->GetConfig().Stat(this->GetGearType(), ItemStateType::Radius) * FixedMath::OneTenth;
  }
  return _radius;
}

ProjectileHit::ProjectileHit(VornGear& gear, const VornProjectileState& state, int offset)
    : Owner(gear.GetSession().GetPlayer(state.OwnerId)), _gear(gear), _state(state), _offset(offset) {
  // OwnerState then stays null and the damage 0. CanHit and the strike on a breakable use the
  // owner unchecked.
  if (!Owner) return;
  OwnerState = &Owner->GetState(offset);
  const VornConfig& config = gear.GetConfig();
  _damage = AnimalConfig::GetDamage(
      config.Damage, config.StatSafeDefaultZero(gear.GetGearType(), ItemStateType::Damage), *Owner);
}

bool ProjectileHit::CanHit(const VornPlayer& target) const {
  const bool teamDamage =
      _gear.GetConfig().StatSafeDefaultZero(_gear.GetGearType(), ItemStateType::TargetTeam) == 1;
  return Owner->CanDamageOtherPlayer(*OwnerState, target, target.GetState(_offset), teamDamage, false);
}

struct ProjectileHit::Push {
  Vector2D Velocity;
  int Rotation;
  int Frames;
};

// The victim turns against the flight. Its speed is negative in the rules, so that it is thrown along it.
ProjectileHit::Push ProjectileHit::GetPush() const {
  // For a flight along (3, 0) this becomes (-1, 0). A knockback speed of -20 is a factor of -2.0,
  // so the push is (2, 0), while the rotation still faces (-1, 0).
  Vector2D against = _state.Velocity.Inverse();
  against.Normalize();
  const VornConfig& config = _gear.GetConfig();
  const int speed = config.Stat(_gear.GetGearType(), ItemStateType::KnockbackSpeed);
  return {Vector2D::Mul(against, speed * FixedMath::OneTenth), VornInput::GetRotation(against),
          config.Stat(_gear.GetGearType(), ItemStateType::FrameCountKnockback)};
}

void ProjectileHit::Strike(VornPlayer& target) const {
  VornPlayerState& state = target.GetState(_offset);
  const Push push = GetPush();
  target.Damage(state, _damage, _state.OwnerId, _gear.GetGearType(), _state.Position, OwnerState, _offset);
  target.KnockBack(state, push.Velocity.X, push.Velocity.Y, push.Rotation, push.Frames);
}

void ProjectileHit::Strike(VornMob& target) const {
  VornSmallMobState& state = target.GetState(_offset);
  const Push push = GetPush();
  target.Damage(state, _damage, _state.OwnerId, _gear.GetGearType(), _state.Position, OwnerState, _offset);
  target.KnockBack(state, push.Velocity.X, push.Velocity.Y, push.Rotation, push.Frames, _offset);
}

bool ProjectileHit::Strike(IVornBreakable& target) const {
  target.TryBreak(*Owner, _offset,
                  _gear.GetConfig().StatSafeDefaultZero(_gear.GetGearType(), ItemStateType::BreakingPower));
  return target.IsBroken(_offset);
}

// --- Arrows and nets ---

void VornBow::FixedUpdate(int offset, bool /*inRewind*/) {
  VornProjectileState& state = GetState(offset);
  state.FramesRemaining = GetTimeLeft(state.FramesRemaining);
  state.Position.Add(Vector2D::Mul(state.Velocity, GetConfig().OneOverFrameLengthInMilliseconds));
  if (state.FramesRemaining >= 1) {
    // Must come before the wall test: a strike takes the direction of its push from the velocity,
    // which a wall clears.
    const bool hit = CheckIfHitEntity(state, offset);
    const bool wall = GetLevelConfig().LevelCollider->NaiveCircleCollisionCheck(
        state.Position.X, state.Position.Y, GetRadius());
    if (wall) {
      state.FramesRemaining = 0;
      state.Velocity = {};
    }
    // After a hit the shrines aren't asked. After a wall they are, with the velocity already
    // cleared.
    if (hit || CheckActiveShrineCollisions(GetSession(), {state.Position, state.Velocity, VornPlayer::Radius},
                                           offset)) {
      state.FramesRemaining = 0;
      state.Velocity = {};
    }
    // Whatever has set the time to 0, a net's catch included, falls through to the deletion
    // instead.
    if (state.FramesRemaining > 0) return CountDown(*this, state.FramesRemaining);
  }
  DeleteEntity();
}

// Takes entities in the order they are found, so the one struck needn't be the nearest. Players
// and mobs must be within ArrowContactDistance, but a breakable is measured with the item's
// radius.
bool VornBow::CheckIfHitEntity(VornProjectileState& state, int offset) {
  const auto& found = GetSession().GetEntitiesNearby(state.Position.X, state.Position.Y, GetRadius(),
                                                     GetRadius(), offset, HuxLayer::PrimaryAttackHit);
  const ProjectileHit hit(*this, state, offset);
  if (!hit) return false;
  const auto reaches = [&](const VornEntity& target) {
    return state.Position.Distance(target.GetSpatialPosition(offset)) <= ArrowContactDistance;
  };
  for (VornEntity* entity : found) {
    if (entity == hit.Owner) continue;
    if (VornPlayer* player = AsPlayer(entity)) {
      if (!hit.CanHit(*player) || !reaches(*player)) continue;
      hit.Strike(*player);
      return true;
    }
    if (IVornBreakable* breakable = AsBreakable(entity)) {
      // A breakable that withstands the strike doesn't stop the arrow, and a later step may strike
      // it again.
      if (!breakable->IsBroken(offset) && Touches(GetRadius(), state.Position, breakable->GetPosition()) &&
          hit.Strike(*breakable)) {
        return true;
      }
    } else if (VornMob* mob = AsMob(entity)) {
      if (!mob->CanBeDamaged(mob->GetState(offset)) || !reaches(*mob)) continue;
      hit.Strike(*mob);
      return true;
    }
  }
  return false;
}

bool VornNetBow::CheckIfHitEntity(VornProjectileState& state, int offset) {
  const auto& found = GetSession().GetEntitiesNearby(state.Position.X, state.Position.Y, GetRadius(),
                                                     GetRadius(), offset, HuxLayer::PlayerMask);
  const ProjectileHit hit(*this, state, offset);
  if (!hit) return false;
  for (VornEntity* entity : found) {
    VornPlayer& player = *AsPlayer(entity);
    VornPlayerState& target = player.GetState(offset);
    if (target.Team == state.TeamId || !hit.CanHit(player)) continue;
    target.AddActiveGear(state.OwnerId, GetGearType(),
                         GetConfig().Stat(GetGearType(), ItemStateType::Debuff));
    // This ends the flight although the result is false; because it is false, the shared step
    // still tests the shrines.
    state.FramesRemaining = 0;
    GetSession().GetQuestTracker().OnHit(state.OwnerId, hit.Owner->Info.Team, player.GetId(),
                                         player.Info.Team, GetGearType());
    break;
  }
  return false;
}

// --- Saw blades ---

namespace {
HuxMovingCircle GetCircle(VornSawBowState& state) {
  return {state.Position, state.Velocity, VornPlayer::Radius, FixedMath::One};
}
}  // namespace

void VornSawBow::PreFixedUpdate(int offset, bool /*inRewind*/, Fixed physicsStep) {
  VornSawBowState& state = GetState(offset);
  DefaultPhysicsPass(GetLevelConfig(), GetCircle(state), physicsStep);
}

void VornSawBow::FixedUpdate(int offset, bool /*inRewind*/) {
  VornSawBowState& state = GetState(offset);
  state.FramesRemaining = GetTimeLeft(state.FramesRemaining);
  if (state.FramesRemaining < 1) return DeleteEntity();
  CheckIfHitEntity(state, offset);
  // The result is left aside: unlike an arrow, the blade isn't stopped by a shrine here.
  CheckActiveShrineCollisions(GetSession(), GetCircle(state), offset);
  CountDown(*this, state.FramesRemaining);
}

// AttackPlayerHits remembers in the state which players the blade is in contact with. With 4
// stored and 4 and 7 touched, only 7 is struck and both are stored; once a step touches 7 alone, 4
// is dropped and can be cut again. Mobs and breakables aren't remembered.
void VornSawBow::CheckIfHitEntity(VornSawBowState& state, int offset) {
  auto& found = GetSession().GetEntitiesNearby(state.Position.X, state.Position.Y, GetRadius(), GetRadius(),
                                               offset, HuxLayer::PrimaryAttackHit);
  const ProjectileHit hit(*this, state, offset);
  if (!hit) return;
  // Edits the session's list in place. The owner has to go before the test for emptiness, or he
  // would count as somebody else.
  std::erase(found, hit.Owner);
  // With nobody else around, the blade doesn't notice whom it has left.
  if (found.empty()) return;

  HitList touched;
  for (VornEntity* entity : found) {
    if (!Touches(GetRadius(), state.Position, entity->GetSpatialPosition(offset))) continue;
    if (VornPlayer* player = AsPlayer(entity)) {
      if (!hit.CanHit(*player)) continue;
      if (!state.AttackPlayerHits.Contains(player->GetId())) hit.Strike(*player);
      touched.Add(player->GetId());
    } else if (IVornBreakable* breakable = AsBreakable(entity)) {
      if (!breakable->IsBroken(offset)) hit.Strike(*breakable);
    } else if (VornMob* mob = AsMob(entity)) {
      if (mob->CanBeDamaged(mob->GetState(offset))) hit.Strike(*mob);
    }
  }
  // From the back, so that a removal doesn't shift entries still to be looked at.
  for (int i = state.AttackPlayerHits.size() - 1; i >= 0; --i) {
    const int id = state.AttackPlayerHits[i];
    if (!touched.Contains(id)) state.AttackPlayerHits.Remove(id);
  }
  for (int id : touched) state.AttackPlayerHits.Add(id);
}

}  // namespace nimbrel::vexmoorcore
