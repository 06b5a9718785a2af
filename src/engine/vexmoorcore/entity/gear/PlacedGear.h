#pragma once
#include "engine/vexmoorcore/entity/gear/VornGear.h"

namespace nimbrel::vexmoorcore {

// A bomb or a magnet: it flies to where it was thrown, lies there until its fuse has burnt down, and acts
// once. In the quad tree it stays where it was thrown from; the arc is drawn by who shows it.
class VornThrownGear : public EntityOf<VornThrownProjectileState, VornGear> {
 public:
  using EntityOf::EntityOf;
  void FixedUpdate(int offset, bool inRewind) override;
  Vector2D GetSpatialPosition(int offset) const override { return GetState(offset).Start; }
  bool IncludeEntity(const VornPlayer&, int lastConfirmedFrame) override {
    return lastConfirmedFrame < 0 && GetCurrentState().FramesRemaining > 0;
  }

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
class VornBearTrap final : public EntityOf<VornBearTrapState, VornGear> {
 public:
  using EntityOf::EntityOf;
  std::string ToString() const override { return "Bear Trap"; }
  void FixedUpdate(int offset, bool inRewind) override;
  Vector2D GetSpatialPosition(int offset) const override { return GetState(offset).Position; }
  bool IncludeEntity(const VornPlayer&, int lastConfirmedFrame) override {
    return lastConfirmedFrame < 0 && GetCurrentState().FramesRemaining > 0;
  }
};

// Heals around itself, a few times.
class VornHealingTotem final : public EntityOf<VornHealingTotemState, VornGear> {
 public:
  using EntityOf::EntityOf;
  std::string ToString() const override { return "Healing Totem"; }
  void FixedUpdate(int offset, bool inRewind) override;
  Vector2D GetSpatialPosition(int offset) const override { return GetState(offset).Position; }
  bool IncludeEntity(const VornPlayer&, int lastConfirmedFrame) override {
    return lastConfirmedFrame < 0 && GetCurrentState().FramesRemaining > 0;
  }

 private:
  void Heal(const VornHealingTotemState& state, int offset);
};

}  // namespace nimbrel::vexmoorcore
