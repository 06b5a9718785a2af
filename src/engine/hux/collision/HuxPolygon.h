#pragma once
#include <array>
#include <span>

#include "engine/hux/collision/BitMaskQuery.h"
#include "engine/hux/math/Matrix2D.h"
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

// A convex shape around its own origin: the area that a weapon strikes, or the box of a crate. It is placed
// in the world by a position and a rotation, which the tests take beside it. A plain value.
//
// Client and server must agree on every hit, so the last bit of each test is a contract.
class HuxPolygon {
 public:
  static constexpr int MaxPolyVertexCount = 64;

  // The corners counter-clockwise. Normals[i] points out of the edge from corner i to the next one.
  int VertexCount = 0;
  std::array<Vector2D, MaxPolyVertexCount> Vertices;
  std::array<Vector2D, MaxPolyVertexCount> Normals;

  HuxPolygon() = default;
  HuxPolygon(Fixed halfWidth, Fixed halfHeight) { SetBox(halfWidth, halfHeight); }

  // The convex hull of the points, from the lowest of the rightmost ones on. Answers false and changes
  // nothing when they make no shape that can be struck: fewer than three corners, more than 64, or points so
  // close together that rounding never lets the hull close.
  [[nodiscard]] bool Set(std::span<const Vector2D> points);
  void SetBox(Fixed halfWidth, Fixed halfHeight);

  // The first corner that lies farthest in a direction; null without corners.
  const Vector2D* GetSupport(Fixed dirX, Fixed dirY) const;
  // `point` is relative to the polygon's origin.
  bool ContainsPoint(Vector2D point) const;

  // Whether two posed shapes overlap. Shapes that only share an edge do not.
  bool Overlaps(Vector2D myPos, const Matrix2D& myRot, const HuxPolygon& otherPolygon, Vector2D otherPos,
                const Matrix2D& otherRot) const;

  // --- For rigid bodies, which a match does not run ---

  // Moves the corners so that the centre of mass is the origin.
  void ComputeMass();
  // The box of the corners around a position, whatever the rotation. Boxes that only touch do not meet.
  void SetBoundingBoxPosition(Vector2D position);
  bool WithinBoundsCheck(Fixed minX, Fixed maxX, Fixed minY, Fixed maxY) const;
  // Whether a segment meets the unturned polygon, which SetBoundingBoxPosition must have placed.
  bool RayCast(Vector2D start, Vector2D end, Vector2D polygonPosition, BitMaskQuery* hit = nullptr) const;

 private:
  int Next(int index) const { return index + 1 < VertexCount ? index + 1 : 0; }

  Vector2D _minVertex, _maxVertex;  // local bounds
  Vector2D _min, _max;              // placed bounds
};

struct HuxCirclePolygonCollider {
  // Whether a circle touches a polygon. Corners are not rounded: a circle counts when it reaches the line
  // of every edge, so near a corner it may be a little too far away.
  static bool FastCollisionCheck(Vector2D circlePosition, Fixed circleRadius, Vector2D polygonPosition,
                                 const HuxPolygon& polygon, const Matrix2D& polygonRotation,
                                 BitMaskQuery* hit = nullptr);
  // The same, bit for bit, from an angle. Several circles against one polygon share one matrix instead.
  static bool FastCollisionCheck(Vector2D circlePosition, Fixed circleRadius, Vector2D polygonPosition,
                                 const HuxPolygon& polygon, Fixed polygonRotationRadian) {
    return FastCollisionCheck(circlePosition, circleRadius, polygonPosition, polygon,
                              Matrix2D(polygonRotationRadian));
  }
};

struct HuxCircleCircleCollider {
  // Circles that only touch do not overlap. The normal of the hit points from A to B.
  static bool FastCircleCircleCollisionCheck(Vector2D posA, Fixed radiusA, Vector2D posB, Fixed radiusB,
                                             BitMaskQuery* hit = nullptr);
};

}  // namespace nimbrel::hux
