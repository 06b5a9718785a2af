#pragma once
#include "engine/vexmoorcore/entity/VornBreakables.h"
#include "engine/vexmoorcore/entity/gear/VornGear.h"

namespace nimbrel::vexmoorcore {

class VornMob;

// What flies from a player until it hits or its time is up.
template <class State>
class VornProjectileGear : public GearEntityOf<State> {
 public:
  using GearEntityOf<State>::GearEntityOf;

  Vector2D GetSpatialPosition(int offset) const override { return this->GetState(offset).Position; }

 protected:
  // From the item's statistics, once; it is no part of the state.
  Fixed GetRadius();

 private:
  Fixed _radius = -1;
};

// What a hit does to a player or a mob: damage, and a push along the flight.
struct ProjectileHit {
  ProjectileHit(VornGear& gear, const VornProjectileState& state, int offset);
  // Whether the owner may be found; without one nothing is hit.
  explicit operator bool() const { return Owner != nullptr; }
  bool CanHit(const VornPlayer& target) const;
  void Strike(VornPlayer& target) const;
  void Strike(VornMob& target) const;
  // True when it broke.
  bool Strike(IVornBreakable& target) const;

  VornPlayer* Owner;
  const VornPlayerState* OwnerState = nullptr;

 private:
  struct Push;
  Push GetPush() const;

  VornGear& _gear;
  const VornProjectileState& _state;
  int _offset;
  int _damage = 0;
};

// An arrow stops at the first thing it hits.
class VornBow : public VornProjectileGear<VornProjectileState> {
 public:
  using VornProjectileGear::VornProjectileGear;
  std::string ToString() const override { return "Bow"; }
  void FixedUpdate(int offset, bool inRewind) override;

 protected:
  // True when that ends the flight.
  virtual bool CheckIfHitEntity(VornProjectileState& state, int offset);
};

// A net holds the first enemy in its reach and does no damage.
class VornNetBow final : public VornBow {
 public:
  using VornBow::VornBow;
  std::string ToString() const override { return "Net Bow"; }

 protected:
  bool CheckIfHitEntity(VornProjectileState& state, int offset) override;
};

// A saw blade bounces off walls and cuts everybody it touches, each once until it has left them.
class VornSawBow final : public VornProjectileGear<VornSawBowState> {
 public:
  using VornProjectileGear::VornProjectileGear;
  std::string ToString() const override { return "Saw Bow"; }
  bool IsSpatial() const override { return true; }
  void PreFixedUpdate(int offset, bool inRewind, Fixed physicsStep) override;
  void FixedUpdate(int offset, bool inRewind) override;

 private:
  void CheckIfHitEntity(VornSawBowState& state, int offset);
};

}  // namespace nimbrel::vexmoorcore
