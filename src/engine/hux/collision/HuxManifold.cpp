/*
 * Finds where a circle touches a circle or a polygon and turns that contact into changes of speed
 * and position. HandleCollision resets the manifold and leaves ContactCount at 0 unless it reaches
 * Touch; the later steps read the normal, contact point and penetration stored there. Initialize
 * has to run before ApplyImpulse, which takes the bounce from Restitution. The speeds themselves
 * live in the bodies behind A and B, so every step sees what the one before it did.
 */
#include "engine/hux/collision/HuxManifold.h"

#include <limits>

namespace nimbrel::hux {
namespace {

// The speed that gravity gives in a hundredth of a second.
constexpr Fixed Resting = FixedMath::Abs(FixedMath::Mul(HuxBody::GlobalGravity, FixedMath::Create(1, 100)));

Vector2D Normalized(Vector2D v) {
  v.Normalize();
  return v;
}

}  // namespace

// Resets everything first, so that an early return in HandleCollision leaves no contact of an
// earlier pair behind.
void HuxManifold::Start(const HuxCollider& a, const HuxCollider& b) {
  *this = HuxManifold();
  A = a.CachedBody;
  B = b.CachedBody;
  SensorCollision = a.Sensor || b.Sensor;
}

void HuxManifold::Touch(const Vector2D& normal, const Vector2D& contact) {
  ContactCount = 1;
  Normal = normal;
  Contact = contact;
}

void HuxManifold::HandleCollision(const HuxCircleCollider& a, const HuxCircleCollider& b) {
  Start(a, b);
  BitMaskQuery hit;
  if (!HuxCircleCircleCollider::FastCircleCircleCollisionCheck(A->Position, a.Radius, B->Position, b.Radius,
                                                               &hit)) {
    return;
  }
  // Radii of 2 and 3 at a distance of 4 give a penetration of 1. Circles with the same centre have
  // no direction to measure along and take the radius of A.
  const Fixed distance = A->Position.Distance(B->Position);
  Penetration = distance == 0 ? a.Radius : a.Radius + b.Radius - distance;
  Touch(hit.Normal, hit.CollisionPoint);
}

void HuxManifold::HandleCollision(const HuxCircleCollider& a, const HuxPolygonCollider& b) {
  Start(a, b);
  const HuxPolygon& polygon = b.Polygon;
  const Fixed radius = a.Radius;
  const auto [x, y] = A->Position;
  // A cheap test against the placed box, which must have been set for the polygon's present
  // position.
  if (!polygon.WithinBoundsCheck(x - radius, x + radius, y - radius, y + radius)) return;

  // The transpose undoes the rotation, so the centre can be compared with corners and normals as
  // they are stored.
  const Vector2D center = b.U.Transpose().Mul(A->Position - B->Position);
  Fixed separation = std::numeric_limits<Fixed>::min();
  int face = 0;
  for (int i = 0; i < polygon.VertexCount; ++i) {
    const Fixed distance = polygon.Normals[i].Dot(center - polygon.Vertices[i]);
    // One edge that lies farther away than the radius is enough to rule out a contact.
    if (distance > radius) return;
    if (distance > separation) {
      separation = distance;
      face = i;
    }
  }

  const Vector2D inwards = b.U.Mul(polygon.Normals[face]).Inverse();
  // The centre is inside the polygon or on its edge: the depth is then the whole radius, however
  // far in it lies.
  if (separation <= 0) {
    Penetration = radius;
    const Vector2D normal = Normalized(inwards);
    return Touch(normal, A->Position + Vector2D::Mul(normal, radius));
  }
  Penetration = radius - separation;
  const Vector2D& corner1 = polygon.Vertices[face];
  const Vector2D& corner2 = polygon.Vertices[(face + 1) % polygon.VertexCount];
  // Past either end of the edge the corner is nearest, not the line. With a box from (0, 0) to (4,
  // 4) and a centre at (-1, -1), the squared distance to the corner is 2: a radius of 2 reaches
  // it, a radius of 1 does not, though no edge ruled it out.
  const bool beforeCorner1 = (center - corner1).Dot(corner2 - corner1) <= 0;
  if (beforeCorner1 || (center - corner2).Dot(corner1 - corner2) <= 0) {
    const Vector2D& corner = beforeCorner1 ? corner1 : corner2;
    if (center.SqrDistance(corner) > FixedMath::Mul(radius, radius)) return;
    return Touch(Normalized(b.U.Mul(corner - center)), b.U.Mul(corner) + B->Position);
  }
  Touch(inwards, A->Position + Vector2D::Mul(inwards, radius));
}

void HuxManifold::Initialize() {
  Restitution = FixedMath::Min(A->Restitution, B->Restitution);
  if (ContactCount == 0) return;
  const Vector2D speed =
      B->GetVelocityAtPoint(Contact - B->Position) - A->GetVelocityAtPoint(Contact - A->Position);
  const Fixed inverseMass = A->GetInverseMass() + B->GetInverseMass();
  // Below about three times the speed that gravity gives in one such moment, the bounce is
  // dropped, or resting bodies would keep hopping.
  if (speed.Magnitude() < 3 * FixedMath::Mul(Resting, inverseMass) + FixedMath::CloseToZero) Restitution = 0;
}

void HuxManifold::ApplyImpulse() {
  // Comes before the check for contacts and sensors, so two immovable bodies are stopped in either
  // case.
  if (A->GetInverseMass() + B->GetInverseMass() == 0) {
    A->SetVelocity({});
    B->SetVelocity({});
    return;
  }
  if (ContactCount == 0 || SensorCollision) return;
  const Vector2D armA = Contact - A->Position, armB = Contact - B->Position;
  // Positive while the bodies close in along the axis, since Normal points from A to B. It reads
  // the current velocities, so its result changes after each push.
  const auto approach = [&](const Vector2D& axis) {
    return axis.Dot(A->GetVelocityAtPoint(armA)) - axis.Dot(B->GetVelocityAtPoint(armB));
  };
  // How much an impulse of 1.0 along the axis changes that.
  const auto response = [&](const Vector2D& axis, Fixed before) {
    // Tries the impulse out without applying it. These calls take the contact point itself, while
    // ApplyImpulse takes the arm from the body's position.
    return axis.Dot(A->GetVelAtPointIfAppliedImpulse(Contact, axis.Inverse())) -
           axis.Dot(B->GetVelAtPointIfAppliedImpulse(Contact, axis)) - before;
  };
  const auto push = [&](const Vector2D& axis, Fixed strength) {
    A->ApplyImpulse(Vector2D::Mul(axis, -strength), armA);
    B->ApplyImpulse(Vector2D::Mul(axis, strength), armB);
  };

  const Fixed closing = approach(Normal);
  // Bodies that already part must not be pushed again.
  if (closing <= 0) return;
  const Fixed change = response(Normal, closing);
  if (change == 0) return;
  // With a closing speed of 2, a restitution of 0.5 and a change of -2, the impulse is 1.5: the
  // closing speed falls by 3 to -1, half the old speed the other way.
  const Fixed impulse = FixedMath::Div(FixedMath::Mul(closing, -(FixedMath::One + Restitution)), change);
  push(Normal, impulse);

  const Vector2D tangent = Normal.Perpindicular();
  // Measured after the push along the normal, which may have changed the sliding through spin.
  const Fixed sliding = approach(tangent);
  const Fixed slowing = response(tangent, sliding);
  if (slowing == 0) return;
  const Fixed most = FixedMath::Mul(impulse, FixedMath::Max(A->Friction, B->Friction));
  Fixed friction = FixedMath::Div(-sliding, slowing);
  // Friction can't exceed its share of the normal impulse. Stopping a sliding speed of 3 at a
  // response of -2 takes 1.5, but an impulse of 2 with a friction of 0.5 allows only 1.
  if (FixedMath::Abs(friction) >= most) friction = friction < 0 ? -most : most;
  push(tangent, friction);
}

void HuxManifold::PositionalCorrection() {
  const Fixed inverseA = A->GetInverseMass(), inverseB = B->GetInverseMass();
  if (SensorCollision || inverseA + inverseB <= 0 || Penetration <= 0) return;
  // Inverse masses of 3 and 1 split a penetration of 0.4 into 0.3 for A and 0.1 for B. An
  // immovable body gets a share of 0 and stays put.
  const Fixed shareA = FixedMath::Div(inverseA, inverseA + inverseB);
  const Fixed shareB = FixedMath::Div(inverseB, inverseA + inverseB);
  A->Position.Add(Vector2D::Mul(Normal, FixedMath::Mul(-Penetration, shareA)));
  B->Position.Add(Vector2D::Mul(Normal, FixedMath::Mul(Penetration, shareB)));
}

}  // namespace nimbrel::hux
