#pragma once
#include "engine/hux/collision/HuxCollider.h"

namespace nimbrel::hux {

// How two rigid bodies touch, and what that does to them. Find the contact with HandleCollision; when there
// is one, Initialize, ApplyImpulse, and after the bodies have moved PositionalCorrection.
class HuxManifold {
 public:
  HuxBody* A = nullptr;
  HuxBody* B = nullptr;
  int ContactCount = 0;  // 0 or 1
  Vector2D Contact;
  Vector2D Normal;  // from A towards B
  Fixed Penetration = 0;
  Fixed Restitution = 0;
  // One of the two is a sensor: they touch without consequences.
  bool SensorCollision = false;

  // Fills the manifold in anew. Circles that only touch make no contact.
  void HandleCollision(const HuxCircleCollider& a, const HuxCircleCollider& b);
  void HandleCollision(const HuxCircleCollider& a, const HuxPolygonCollider& b);

  // Bodies that rest against each other don't bounce.
  void Initialize();
  // Pushes approaching bodies apart and lets them rub. Two immovable ones stop.
  void ApplyImpulse();
  // Moves the bodies out of each other, the lighter one further.
  void PositionalCorrection();

 private:
  void Start(const HuxCollider& a, const HuxCollider& b);
  void Touch(const Vector2D& normal, const Vector2D& contact);
};

}  // namespace nimbrel::hux
