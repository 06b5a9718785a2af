/*
 * Tests lines and circles against a circle around the body's current position. Raycast gets the
 * crossings of the endless line from FindLineCircleIntersections, drops those not ahead of the
 * start and takes the nearer of the rest. The entity fields of a hit are left for AddHit.
 */
#include "engine/hux/collision/HuxCollider.h"

namespace nimbrel::hux {

int HuxCircleCollider::FindLineCircleIntersections(const Vector2D& point1, const Vector2D& point2,
                                                   Vector2D (&places)[2]) const {
  const Vector2D way = point2 - point1, from = point1 - CachedBody->Position;
  const auto dot = [](const Vector2D& a, const Vector2D& b) {
    return FixedMath::Mul(a.X, b.X) + FixedMath::Mul(a.Y, b.Y);
  };
  const Fixed a = dot(way, way), b = 2 * dot(way, from);
  const Fixed c = dot(from, from) - FixedMath::Mul(Radius, Radius);
  const Fixed discriminant = FixedMath::Mul(b, b) - 4 * FixedMath::Mul(a, c);
  // Two equal points make a zero, which must not reach the divisions below; a negative
  // discriminant means that the line misses.
  if (a <= 0 || discriminant < 0) return 0;
  const Fixed root = FixedMath::Sqrt(discriminant);
  // The crossing further along comes first. From (-3,0) through (-1,0), with radius 1 around the
  // origin, a is 4, b -12, c 8 and the root 4: the factors 2 and 1 give (1,0), then (-1,0).
  places[0] = point1 + Vector2D::Mul(way, FixedMath::Div(root - b, 2 * a));
  places[1] = point1 + Vector2D::Mul(way, FixedMath::Div(-b - root, 2 * a));
  return discriminant == 0 ? 1 : 2;
}

bool HuxCircleCollider::Raycast(const Vector2D& start, const Vector2D& end, BitMaskQuery& hit) const {
  Vector2D places[2];
  const int count = FindLineCircleIntersections(start, end, places);
  if (count == 0) return false;
  const Vector2D way = end - start;
  const bool firstAhead = way.Dot(places[0] - start) > 0;
  const bool secondAhead = count == 2 && way.Dot(places[1] - start) > 0;
  if (!firstAhead && !secondAhead) return false;
  const bool takeFirst =
      firstAhead && (!secondAhead || places[0].SqrDistance(start) < places[1].SqrDistance(start));
  const Vector2D& place = takeFirst ? places[0] : places[1];
  // One crossing ahead and the other not: the line can only leave the circle.
  const bool startsInside = count == 2 && firstAhead != secondAhead;
  // Beyond the segment's end `hit` stays untouched though the answer is true, so callers have to
  // look at hit.Hit too: from (-3,0) to (-2,0), that circle is 2 away but the segment only 1 long.
  if (startsInside || way.SqrMagnitude() >= place.SqrDistance(start)) hit = {true, place, {}};
  return true;
}

bool HuxCircleCollider::CircleCast(const Vector2D& center, Fixed radius, BitMaskQuery& hit) const {
  return HuxCircleCircleCollider::FastCircleCircleCollisionCheck(CachedBody->Position, Radius, center, radius,
                                                                 &hit);
}

}  // namespace nimbrel::hux
