#pragma once
#include <vector>

#include "engine/hux/collision/BitMaskQuery.h"
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

struct HuxCollider;

// Two colliders that touch, as the body of the first one remembers it.
struct HuxCollision {
  const HuxCollider* c1;
  const HuxCollider* c2;
  Vector2D Point;
  Vector2D Normal;
};

class ICollisionListener {
 public:
  virtual void OnCollisionEnter(const HuxCollision& collision) = 0;
  virtual void OnCollisionStay(const HuxCollision& collision) = 0;
  virtual void OnCollisionExit(const HuxCollision& collision) = 0;

 protected:
  ~ICollisionListener() = default;
};

// A rigid body: collects forces, moves, takes impulses and falls asleep when it stands still. A match has
// none, its entities collide by their own rules; whoever uses bodies steps them:
//
//   IntegrateForces, then HuxManifold for what touches, then IntegrateVelocities, ClearForces.
//
// The public fields may be set freely. The setters also wake the body.
class HuxBody {
 public:
  static constexpr Fixed GlobalGravity = FixedMath::Create(-981, 10);

  Vector2D Position;
  Vector2D Velocity;
  Fixed Angle = 0;
  Fixed AngularVelocity = 0;
  Fixed GravityScale = FixedMath::One;
  Fixed TimeScale = FixedMath::One;
  Fixed Friction = FixedMath::Create(3, 10);
  Fixed DynamicFriction = FixedMath::Create(1, 10);
  Fixed Restitution = 0;
  bool CanRotate = true;
  // Moves as it is told and takes no impulses, as if it had endless mass.
  bool Kinematic = false;
  bool Sleeping = false;  // gets no gravity
  // The object of the simulation that it stands for.
  int EntityType = 0;
  void* Entity = nullptr;

  std::vector<HuxCollider*> Colliders;
  std::vector<const HuxBody*> BodiesToIgnore;
  std::vector<ICollisionListener*> CollisionListeners;

  void WakeUp() { Sleeping = false; }
  void SetPosition(const Vector2D& position) { Position = position, WakeUp(); }
  void SetVelocity(const Vector2D& velocity) { Velocity = velocity, WakeUp(); }
  void SetAngle(Fixed angle) { Angle = angle, WakeUp(); }
  void SetAngularVelocity(Fixed velocity) { AngularVelocity = velocity, WakeUp(); }
  void SetGravityScale(Fixed scale) { GravityScale = scale, WakeUp(); }

  // 0 makes the body immovable, or impossible to turn.
  void SetMass(Fixed mass) { _inverseMass = mass == 0 ? 0 : FixedMath::Div(FixedMath::One, mass); }
  void SetInertia(Fixed inertia) {
    _inverseInertia = inertia == 0 ? 0 : FixedMath::Div(FixedMath::One, inertia);
  }
  void ComputeCircularMass(Fixed density, Fixed radius) {
    SetInertia(FixedMath::Mul(density, FixedMath::Mul(radius, radius)));
  }
  Fixed GetInverseMass() const { return Kinematic ? 0 : _inverseMass; }
  Fixed GetInverseInertia() const { return Kinematic ? 0 : _inverseInertia; }

  // Disable calls nest: each needs its Enable, or one that is forced.
  void Disable() { ++_disableCounter; }
  void Enable(bool force) { _disableCounter = force || _disableCounter < 1 ? 0 : _disableCounter - 1; }
  bool IsEnabled() const { return _disableCounter < 1; }

  // --- Motion. A force acts in full on the next step, however long that is. ---

  void ApplyForce(const Vector2D& force);
  void ApplyTorque(Fixed torque) { _torque += torque; }
  void IntegrateForces(Fixed timestep);
  void IntegrateVelocities(Fixed timestep);
  void ClearForces() { _forceToAdd = {}; }
  void FallAsleepIfStandingStill();

  // --- Impulses. `arm` leads from the centre of the body to the point. ---

  Vector2D GetVelocityAtPoint(const Vector2D& arm) const;
  void ApplyImpulse(const Vector2D& impulse, const Vector2D& arm);
  // What the velocity at a point of the world would be after the impulse.
  Vector2D GetVelAtPointIfAppliedImpulse(const Vector2D& point, const Vector2D& impulse) const;

  // --- What touches the body ---

  void AddCollision(const HuxCollision& collision);
  void CollisionStay(const HuxCollision& collision);
  void RemoveCollision(const HuxCollider& mine, const HuxCollider& other);
  bool IsCollidingWith(const HuxCollider& mine, const HuxCollider& other) const;
  const std::vector<HuxCollision>& GetActiveCollisions() const { return _activeCollisions; }
  bool AnyActiveCollidersAreSleeping() const;
  bool IgnoreCollisionsWith(const HuxBody& other) const;
  // Wakes what leaned on the body.
  void OnDestroyed();
  // Ends all that this body has with another one, which is about to go.
  void Forget(const HuxBody& other);

  // --- Casts against the body's shapes; hits are added to the list ---

  void RayCastAll(const Vector2D& start, const Vector2D& end, int layerMask, bool checkSensor,
                  std::vector<BitMaskQuery>& hits) const;
  void CircleCastAll(const Vector2D& circlePosition, Fixed circleRadius, int layerMask, bool checkSensor,
                     std::vector<BitMaskQuery>& hits) const;

 private:
  std::vector<HuxCollision>::const_iterator Find(const HuxCollider& mine, const HuxCollider& other) const;

  Fixed _inverseMass = FixedMath::One;
  Fixed _inverseInertia = FixedMath::One;
  Fixed _torque = 0;
  Vector2D _forceToAdd;
  int _disableCounter = 0;
  std::vector<HuxCollision> _activeCollisions;
};

}  // namespace nimbrel::hux
