#pragma once
#include "engine/vexmoorcore/entity/gear/VornGear.h"

namespace nimbrel::vexmoorcore {

// A bomb or a magnet: it flies to where it was thrown, lies there until its fuse has burnt down, and acts
// once. In the quad tree it stays where it was thrown from; the arc is drawn by who shows it.
class VornThrownGear : public GearEntityOf<VornThrownProjectileState> {
 public:
  using GearEntityOf::GearEntityOf;
  void FixedUpdate(int offset, bool inRewind) override;
  Vector2D GetSpatialPosition(int offset) const override { return GetState(offset).Start; }

 protected:
  virtual void Explode(const VornThrownProjectileState& state, int offset) = 0;
};

class VornBomb final : public VornThrownGear {
 public:
  using VornThrownGear::VornThrownGear;
  std::string ToString() const override { return "Bomb"; }

 protected:
  void Explode(const VornThrownProjectileState& state, int offset) override;
};

// Pulls everybody around towards itself.
class VornMagnet final : public VornThrownGear {
 public:
  using VornThrownGear::VornThrownGear;
  std::string ToString() const override { return "Magnet"; }

 protected:
  void Explode(const VornThrownProjectileState& state, int offset) override;
};

// Waits where its owner stood and closes on the first thing that comes near.
class VornBearTrap final : public GearEntityOf<VornBearTrapState> {
 public:
  using GearEntityOf::GearEntityOf;
  std::string ToString() const override { return "Bear Trap"; }
  void FixedUpdate(int offset, bool inRewind) override;
  Vector2D GetSpatialPosition(int offset) const override { return GetState(offset).Position; }
};

// Heals around itself, a few times.
class VornHealingTotem final : public GearEntityOf<VornHealingTotemState> {
 public:
  using GearEntityOf::GearEntityOf;
  std::string ToString() const override { return "Healing Totem"; }
  void FixedUpdate(int offset, bool inRewind) override;
  Vector2D GetSpatialPosition(int offset) const override { return GetState(offset).Position; }

 private:
  void Heal(const VornHealingTotemState& state, int offset);
};

}  // namespace nimbrel::vexmoorcore
