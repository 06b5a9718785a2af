#pragma once
#include "engine/vexmoorcore/entity/gear/PlacedGear.h"
#include "engine/vexmoorcore/entity/gear/ProjectileGear.h"
#include "gameplay/effects/EffectVisualizer.h"
#include "gameplay/match/MaskCameras.h"
#include "platform/motion/Animator.h"
#include "platform/values/Curve.h"

// What flies and lies about because somebody used gear.
namespace nimbrel::vexmoor::gameplay {

// Bound to one piece of gear by whoever took it from the pool, at once at the place where the gear is.
class GearVisualizer : public EffectVisualizer {
 public:
  void Bind(vexmoorcore::VornGear& gear);
  vexmoorcore::VornGear* Gear() const { return _gear; }

  // Over, or never there: a rewind took the gear back.
  bool ShouldRecycle() const override { return !_gear || _gear->RewindDestroyed || IsOver(); }
  void OnRecycle() override;

 protected:
  // How long some of it stays when it is over.
  static constexpr int FramesAfterTheEnd = 60;
  virtual void HardSetPosition() = 0;
  virtual bool IsOver() const = 0;
  // The gear is still there; what shows its end begins here.
  virtual void OnGone() {}

 private:
  vexmoorcore::VornGear* _gear = nullptr;
};

// Arrows and syrup. What flew stays a while, hidden, for its feathers and its sound.
class ArrowVisualizer : public GearVisualizer {
 public:
  Handle<SpriteRenderer> ArrowSprite, ShadowSprite;
  // Turns while it flies.
  Handle<Node> ToRotate;
  Handle<ParticleSystem> Feathers;

  void PostSimulationUpdate() override;
  void OnReuse() override;

  static constexpr auto Fields() {
    using A = ArrowVisualizer;
    using describe::Field;
    return describe::List(Field("ArrowSprite", &A::ArrowSprite), Field("ShadowSprite", &A::ShadowSprite),
                          Field("ToRotate", &A::ToRotate), Field("Feathers", &A::Feathers));
  }

 protected:
  void HardSetPosition() override;
  bool IsOver() const override { return _extraDelay < 1; }
  const vexmoorcore::VornProjectileState& State() const;

 private:
  void Place();
  int _extraDelay = FramesAfterTheEnd;
};

// Sounds whenever it bounces.
class SawBladeVisualizer : public ArrowVisualizer {
 public:
  void PostSimulationUpdate() override;
  void OnReuse() override;

 private:
  std::optional<hux::Vector2D> _prevVelocity;
};

class BearTrapVisualizer : public GearVisualizer {
 public:
  Handle<SpriteRenderer> Shadow;
  // Its jaws, closed in front of the feet of whoever stepped in.
  Handle<SpriteRenderer> Shut;

  void PostSimulationUpdate() override;
  void OnReuse() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Shadow", &BearTrapVisualizer::Shadow),
                          describe::Field("Shut", &BearTrapVisualizer::Shut));
  }

 protected:
  void HardSetPosition() override;
  bool IsOver() const override { return _extraFrames < 1; }
  void OnGone() override;

 private:
  static constexpr int FramesClosed = 75;
  int _extraFrames = FramesClosed;
};

class HealingTotemVisualizer : public GearVisualizer {
 public:
  Handle<SpriteRenderer> HealingTotemSprite;

  void PostSimulationUpdate() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("HealingTotemSprite", &HealingTotemVisualizer::HealingTotemSprite));
  }

 protected:
  void HardSetPosition() override;
  bool IsOver() const override;
  void OnGone() override;

 private:
  int _lastRepeat = 0;
};

// Flies in an arc from the thrower to its place, and lies there until its fuse has burnt down.
class ThrownProjectileVisualizer : public GearVisualizer {
 public:
  Handle<Node> ProjectileVisual;  // rises over the way
  Handle<Node> ToRotate;
  Handle<SpriteRenderer> ProjectileSprite, Shadow;
  Handle<SilhouetteObject> Silhouette;
  Curve Height;
  float YOffset = 0;
  bool Spin = false;

  void PostSimulationUpdate() override { Place(); }
  void OnReuse() override;

  static constexpr auto Fields() {
    using T = ThrownProjectileVisualizer;
    using describe::Field;
    return describe::List(Field("ProjectileVisual", &T::ProjectileVisual), Field("ToRotate", &T::ToRotate),
                          Field("ProjectileSprite", &T::ProjectileSprite), Field("Shadow", &T::Shadow),
                          Field("Silhouette", &T::Silhouette), Field("Curve", &T::Height),
                          Field("YOffset", &T::YOffset), Field("Spin", &T::Spin));
  }

 protected:
  void HardSetPosition() override;
  bool IsOver() const override { return State().FramesRemaining < 1; }
  const vexmoorcore::VornThrownProjectileState& State() const;
  // In the frame in which it comes down on land.
  bool LandsNow() const { return !_isUnderWater && State().FramesRemaining == _fuseTime; }

  int _fuseTime = 0;
  bool _isUnderWater = false;

 private:
  void Place();
  int _framesInAir = 0;
  float _airStrength = 0;
  bool _landsInWater = false;
};

// Swells and flashes, faster and faster.
class BombVisualizer : public ThrownProjectileVisualizer {
 public:
  Handle<AudioSource> FuseLoopSource;
  // Seconds of the first tick; each next one is so much shorter.
  float OneTickStartDuration = 0.5f, OneTickFallOff = 0.75f;
  float ExtraScale = 0.15f, FlashStrength = 0.75f;
  Color FlashColor{1, 0, 0, 1};

  void PostSimulationUpdate() override;
  void OnReuse() override;
  // How far a tick is, 0 to 1, in a fuse of so many frames of which so many are left.
  static float GetTick(int framesLeft, int fuse, float firstTick, float fallOff);

  static constexpr auto Fields() {
    return describe::Extend<ThrownProjectileVisualizer>(
        describe::Field("FuseLoopSource", &BombVisualizer::FuseLoopSource));
  }

 protected:
  void OnGone() override;

 private:
  void SetBombPercent(float percent);
};

// Stays a while after it has pulled.
class MagnetVisualizer : public ThrownProjectileVisualizer {
 public:
  void PostSimulationUpdate() override;
  void OnReuse() override;

  static constexpr auto Fields() { return ThrownProjectileVisualizer::Fields(); }

 protected:
  bool IsOver() const override;

 private:
  int _framesOver = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
