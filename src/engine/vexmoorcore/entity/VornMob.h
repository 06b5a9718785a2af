#pragma once
#include <vector>

#include "engine/vexmoorcore/entity/EntityOf.h"
#include "engine/vexmoorcore/state/MobStates.h"
#include "engine/vexmoorcore/state/VornPlayerState.h"

namespace nimbrel::vexmoorcore {

// A neutral monster: it moves, notices who is near, can be hurt, pushed and stunned, and hits back. What it
// does with that is up to the kind of mob.
class VornMob : public EntityOf<VornSmallMobState> {
 public:
  VornMob(int id, int frameCreated) : EntityOf(VornEntityType::EntityTypeMob, id, frameCreated) {}

  // Numbers the group that it was spawned with.
  int Group = 0;

  bool IsSpatial() const override { return true; }
  void PreFixedUpdate(int offset, bool inRewind, Fixed physicsStep) override;
  void FixedUpdate(int offset, bool inRewind) override;
  Vector2D GetSpatialPosition(int offset) const override { return GetState(offset).Position; }
  bool IncludeEntity(const VornPlayer&, int) override { return true; }

  virtual int GetMaxHealth() const = 0;
  virtual bool CanBeDamaged(const VornMobState& state) const;
  // False when nothing happened. Callers ask CanBeDamaged first where they must.
  virtual bool Damage(VornSmallMobState& state, int damage, int damagerId, int damagedBy,
                      const Vector2D& damagerPosition, const VornPlayerState* damagerState, int offset);
  // A positive strength pulls towards `from`, a negative one pushes away.
  void KnockBack(VornMobState& state, const Vector2D& from, int strength, int knockbackFrames, int offset);
  void KnockBack(VornMobState& state, Fixed velocityX, Fixed velocityY, int rotation, int knockbackFrames,
                 int offset);
  void Stun(VornMobState& state, int duration, int offset);
  bool IsOnTile(const Vector2D& position, VornTileType type) const;

 protected:
  virtual void Behave(VornSmallMobState& state, int offset) = 0;
  virtual void OnDeath(VornSmallMobState& state, int offset) = 0;
  // Refill the lists of who is near, unless that was done a short while ago.
  void UpdatePlayersIfNeeded(const VornMobState& state, int offset);
  void UpdateMobsIfNeeded(const VornMobState& state, int offset);
  void KnockbackCollidingEntities(const VornMobState& state, Fixed sqrRadius, int speed, int frames,
                                  int offset);
  void DamageCollidingEntities(const VornMobState& state, Fixed sqrRadius, int knockbackSpeed,
                               int knockbackFrames, int offset);
  // Every mob within that squared distance turns on the target.
  void AlertNearbyMobs(const VornMobState& state, Fixed sqrRange, int targetId, int offset);
  bool FocusTarget(VornMobState& state, int targetId) const;

  // Filled by the kind of mob from the rules.
  int _damage = 0;
  int _invulnerableFrames = 0;
  int _nearbyMobUpdateFrequency = 0;
  int _nearbyPlayerUpdateFrequency = 0;
  int _weaponType = 0;
  Fixed _viewDistance = 0;
  std::vector<VornEntity*> _nearbyMobs;
  std::vector<VornEntity*> _nearbyPlayers;

 private:
  int _lastNearbyMobUpdateFrame = 0;
  int _lastNearbyPlayerUpdateFrame = 0;
};

// Rests near its home and hops about, until somebody hits it or a neighbour: then it hops next to that
// player and strikes all around.
class VornSmallMob final : public VornMob {
 public:
  static constexpr int StateIdle = VornSmallMobState::StateIdle;
  static constexpr int StateWander = VornSmallMobState::StateWander;
  static constexpr int StateAttack = VornSmallMobState::StateAttack;

  using VornMob::VornMob;
  std::string ToString() const override;

  void SetSessionAndConfig(VornSession& session) override;
  // Has the mobs of a match start at different moments.
  void InitializeRandom(VornMobState& state, HuxRandom& random) const;
  int GetMaxHealth() const override;
  bool CanBeDamaged(const VornMobState& state) const override;
  bool Damage(VornSmallMobState& state, int damage, int damagerId, int damagedBy,
              const Vector2D& damagerPosition, const VornPlayerState* damagerState, int offset) override;

 protected:
  void Behave(VornSmallMobState& state, int offset) override;
  void OnDeath(VornSmallMobState& state, int offset) override;

 private:
  void CheckTransitions(VornSmallMobState& state) const;
  void ScheduleNewTargetPosition(VornSmallMobState& state, int offset);
  void ChooseWanderLocation(VornSmallMobState& state);
  bool TryGetTargetLocation(VornSmallMobState& state, int offset);
  bool IsTileValid(const Vector2D& position) const;
  void SpawnLoot(const VornMobState& state, int offset);

  int _collisionKnockbackFrames = 0;
  int _collisionKnockbackSpeed = 0;
  int _idleFrames = 0;
  int _idleFramesAggroed = 0;
  int _maxWanderRadius = 0;
  int _moveFrames = 0;
  int _knockbackFrames = 0;
  int _knockbackSpeed = 0;
  int _attackFrames = 0;
  int _chargeFrames = 0;
  int _attackRadius = 0;
  Fixed _maxTargetSqrRange = 0;
};

}  // namespace nimbrel::vexmoorcore
