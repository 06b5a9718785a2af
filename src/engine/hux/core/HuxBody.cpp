/*
 * Moves a rigid body in two stages and keeps the list of what touches it. Forces and impulses
 * change the velocities, which IntegrateVelocities then turns into a new position and angle. Each
 * contact is stored as a pair with this body's collider first, and a change to the list is passed
 * on to the listeners after it is made. The casts at the end leave the body as it is and only test
 * its colliders.
 */
#include "engine/hux/core/HuxBody.h"

#include <algorithm>

#include "engine/hux/collision/HuxCollider.h"
#include "engine/hux/util/Console.h"

namespace nimbrel::hux {

void HuxBody::ApplyForce(const Vector2D& force) {
  WakeUp();
  _forceToAdd.Add(Vector2D::Mul(force, _inverseMass));
}

// TimeScale shortens the step for gravity and torque but not for the collected force: at one half,
// gravity adds half as much while the force still counts in full. The force stays collected until
// ClearForces, so without that call the next step would add it again.
void HuxBody::IntegrateForces(Fixed timestep) {
  const Fixed dt = FixedMath::Mul(timestep, TimeScale);
  Velocity.Add(_forceToAdd);
  if (!Sleeping) {
    const Fixed gravity = FixedMath::Mul(GravityScale, GlobalGravity);
    Velocity.Y += FixedMath::Mul(FixedMath::Mul(gravity, _inverseMass), dt);
  }
  AngularVelocity += FixedMath::Mul(FixedMath::Mul(_torque, _inverseInertia), dt);
}

// Uses the velocity that IntegrateForces and the impulses have just changed. A velocity of 2 at a
// TimeScale of one half moves the body by 1 per unit of timestep.
void HuxBody::IntegrateVelocities(Fixed timestep) {
  const Fixed dt = FixedMath::Mul(timestep, TimeScale);
  Position.Add(Vector2D::Mul(Velocity, dt));
  if (CanRotate) Angle += FixedMath::Mul(AngularVelocity, dt);
}

// Also wakes a body that moves, since the flag is set either way. Only the linear velocity counts,
// not the spin.
void HuxBody::FallAsleepIfStandingStill() {
  Sleeping = Velocity.SqrMagnitude() <= FixedMath::CloseToZero;
}

Vector2D HuxBody::GetVelocityAtPoint(const Vector2D& arm) const {
  return CanRotate ? Velocity + Vector2D::Cross(AngularVelocity, arm) : Velocity;
}

void HuxBody::ApplyImpulse(const Vector2D& impulse, const Vector2D& arm) {
  // Covers kinematic bodies as well as a mass of 0, and leaves their spin alone too.
  if (GetInverseMass() == 0) return;
  Velocity.Add(Vector2D::Mul(impulse, _inverseMass));
  if (CanRotate) AngularVelocity += FixedMath::Mul(_inverseInertia, arm.Cross(impulse));
}

Vector2D HuxBody::GetVelAtPointIfAppliedImpulse(const Vector2D& point, const Vector2D& impulse) const {
  const Vector2D toCenter = Position - point;
  if (Kinematic) return Velocity + Vector2D::Cross(AngularVelocity, toCenter);
  const Vector2D velocity = Velocity + Vector2D::Mul(impulse, _inverseMass);
  if (!CanRotate) return velocity;
  const Fixed turn = AngularVelocity + FixedMath::Mul(_inverseInertia, toCenter.Cross(impulse));
  return velocity + Vector2D::Cross(turn, toCenter);
}

// The order matters: the same two colliders swapped are not found.
std::vector<HuxCollision>::const_iterator HuxBody::Find(const HuxCollider& mine,
                                                        const HuxCollider& other) const {
  return std::find_if(_activeCollisions.begin(), _activeCollisions.end(),
                      [&](const HuxCollision& c) { return c.c1 == &mine && c.c2 == &other; });
}

bool HuxBody::IsCollidingWith(const HuxCollider& mine, const HuxCollider& other) const {
  return Find(mine, other) != _activeCollisions.end();
}

void HuxBody::AddCollision(const HuxCollision& collision) {
  // A pair is listed once at most; a second entry would outlive the single erase in
  // RemoveCollision.
  if (IsCollidingWith(*collision.c1, *collision.c2)) {
    return Console::Line("[AddCollision ERROR] already have that collision");
  }
  _activeCollisions.push_back(collision);
  for (ICollisionListener* listener : CollisionListeners) listener->OnCollisionEnter(collision);
}

void HuxBody::CollisionStay(const HuxCollision& collision) {
  const auto found = Find(*collision.c1, *collision.c2);
  if (found == _activeCollisions.end()) {
    return Console::Line("[CollisionStay ERROR] could not find collision");
  }
  // Find returns a const iterator, so the entry is replaced through its index, which refreshes
  // point and normal.
  _activeCollisions[found - _activeCollisions.begin()] = collision;
  for (ICollisionListener* listener : CollisionListeners) listener->OnCollisionStay(collision);
}

void HuxBody::RemoveCollision(const HuxCollider& mine, const HuxCollider& other) {
  const auto found = Find(mine, other);
  if (found == _activeCollisions.end()) {
    return Console::Line("[RemoveCollision ERROR] could not find collision");
  }
  // Copied before the erase, which invalidates the iterator; the listeners still get the last
  // known contact.
  const HuxCollision removed = *found;
  _activeCollisions.erase(found);
  for (ICollisionListener* listener : CollisionListeners) listener->OnCollisionExit(removed);
}

bool HuxBody::AnyActiveCollidersAreSleeping() const {
  return std::any_of(_activeCollisions.begin(), _activeCollisions.end(),
                     [](const HuxCollision& c) { return c.c2->CachedBody->Sleeping; });
}

// Looks only at this body's own list, so ignoring is one-sided unless both bodies list each other.
bool HuxBody::IgnoreCollisionsWith(const HuxBody& other) const {
  return std::find(BodiesToIgnore.begin(), BodiesToIgnore.end(), &other) != BodiesToIgnore.end();
}

// Reads the bodies of the touching colliders, so those must still exist.
void HuxBody::OnDestroyed() {
  for (const HuxCollision& collision : _activeCollisions) collision.c2->CachedBody->WakeUp();
}

void HuxBody::Forget(const HuxBody& other) {
  std::erase(BodiesToIgnore, &other);
  // Backwards, because each removal shifts only the entries behind it, which were already visited.
  // The other body's colliders must still be alive here.
  for (std::size_t i = _activeCollisions.size(); i-- > 0;) {
    const HuxCollision collision = _activeCollisions[i];
    if (collision.c2->CachedBody == &other) RemoveCollision(*collision.c1, *collision.c2);
  }
}

void HuxBody::RayCastAll(const Vector2D& start, const Vector2D& end, int layerMask, bool checkSensor,
                         std::vector<BitMaskQuery>& hits) const {
  for (const HuxCollider* collider : Colliders) {
    // Layers are bits: layer 4 passes a mask of 6 but not one of 3, and a collider on layer 0 is
    // never hit.
    if ((collider->Sensor && !checkSensor) || (collider->Layer & layerMask) == 0) continue;
    BitMaskQuery hit;
    collider->Raycast(start, end, hit);
    if (hit.Hit) collider->AddHit(hit, hits);
  }
}

void HuxBody::CircleCastAll(const Vector2D& circlePosition, Fixed circleRadius, int layerMask,
                            bool checkSensor, std::vector<BitMaskQuery>& hits) const {
  for (const HuxCollider* collider : Colliders) {
    if ((collider->Sensor && !checkSensor) || (collider->Layer & layerMask) == 0) continue;
    BitMaskQuery hit;
    if (collider->CircleCast(circlePosition, circleRadius, hit)) collider->AddHit(hit, hits);
  }
}

}  // namespace nimbrel::hux
