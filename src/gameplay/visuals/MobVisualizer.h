#pragma once
#include "engine/vexmoorcore/entity/VornMob.h"
#include "gameplay/effects/VisualizerPool.h"
#include "platform/draw/Renderer.h"
#include "platform/motion/Animator.h"
#include "platform/values/Curve.h"

namespace nimbrel::vexmoor::gameplay {

// A slime: it rests, charges, leaps in an arc, strikes as it lands, and melts when it dies.
class MobVisualizer : public Visualizer {
 public:
  Handle<Animator> Anim;  // turns to where the mob looks
  Handle<Node> Graphic;   // rises in a leap
  Handle<SpriteRenderer> circleIndicator, shadow;
  Handle<Node> HealthBarAnchor;
  Curve jumpCurve;
  float aggroedIdleAnimationSpeed = 1.5f;
  // The strike is swung so many frames before the leap ends.
  int attackAnimationOffset = 10;

  void Initialize(vexmoorcore::VornMob& mob);
  vexmoorcore::VornMob* Mob() const { return _mob; }
  Color GetTargettingColor() const;
  static bool ShouldShowHealthBar(const vexmoorcore::VornMob& mob);

  void PostSimulationUpdate() override;
  bool ShouldRecycle() const override { return _mob && _mob->GetCurrentState().Health < 0; }

  // How far a leap of so many frames is that ends at a frame, 0 to 1.
  static float GetLeapShare(int frame, int moveFrames, int changeStateFrame);

  static constexpr auto Fields() {
    using M = MobVisualizer;
    using describe::Field;
    return describe::List(Field("Anim", &M::Anim), Field("Graphic", &M::Graphic),
                          Field("circleIndicator", &M::circleIndicator), Field("shadow", &M::shadow),
                          Field("HealthBarAnchor", &M::HealthBarAnchor), Field("jumpCurve", &M::jumpCurve),
                          Field("aggroedIdleAnimationSpeed", &M::aggroedIdleAnimationSpeed),
                          Field("attackAnimationOffset", &M::attackAnimationOffset));
  }

 private:
  using State = vexmoorcore::VornSmallMobState;
  void CompareWithBefore(const State& state, int frame);
  void OnDamage(const State& state);
  // Melts and bursts, or sinks at once.
  void Die(const State& state, int frame);
  void Leap(const State& state, int frame);
  void SetVisible(bool visible);
  void LookAlong(Vector2 direction);
  void Play(std::string_view state);

  vexmoorcore::VornMob* _mob = nullptr;
  int _moveFrames = 1, _deathFrame = 0;
  int _prevHealth = 0, _prevStun = 0;
  bool _prevDead = false;
};

class MobVisualizerPool : public VisualizerPool<MobVisualizer, vexmoorcore::VornMob> {
 protected:
  VisualizerKey KeyOf(vexmoorcore::VornMob* mob) const override { return VisualizerKey::OfId(mob->GetId()); }
};

}  // namespace nimbrel::vexmoor::gameplay
