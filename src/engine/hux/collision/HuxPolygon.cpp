/*
 * Builds convex polygons and tests them against points, segments, circles and each other in
 * fixed-point numbers. Set and SetBox fill in corners, outward normals and local bounds, on which
 * the tests rely. Overlaps looks for a separating edge from both sides and then clips the facing
 * edge of one shape to the width of the other's. The box test and RayCast read placed bounds
 * instead, which SetBoundingBoxPosition has to refresh after the shape or its position changes.
 * Ties go to the first edge or corner found, so the order of corners can affect results.
 */
#include "engine/hux/collision/HuxPolygon.h"

#include <algorithm>
#include <limits>

namespace nimbrel::hux {
namespace {

constexpr Fixed Most = std::numeric_limits<Fixed>::max();

// Refers to the polygon and the rotation without copying them, so it must not outlive either.
struct Posed {
  const HuxPolygon& Polygon;
  Vector2D Position;
  const Matrix2D& Rotation;

  Vector2D Vertex(int index) const { return Rotation.Mul(Polygon.Vertices[index]) + Position; }
};

struct Axis {
  Fixed Separation = -Most;
  int Face = -1;
};

// The edge of `a` that keeps `b` farthest away; a separation of 0 or more means that they do not overlap.
Axis FindAxisLeastPenetration(const Posed& a, const Posed& b) {
  const Matrix2D intoB = b.Rotation.Transpose();
  Axis best;
  for (int i = 0; i < a.Polygon.VertexCount; i++) {
    // Goes through the world into the space of `b`, whose corners can then be used without turning
    // each one.
    const Vector2D normal = intoB.Mul(a.Rotation.Mul(a.Polygon.Normals[i]));
    const Vector2D vertex = intoB.Mul(a.Vertex(i) - b.Position);
    // GetSupport gives null only for a polygon without corners, and Overlaps has turned those
    // away.
    const Vector2D deepest = *b.Polygon.GetSupport(-normal.X, -normal.Y);
    // For two unturned boxes with half sizes of 1, the second 1.5 to the right, the right edge of
    // the first lies at -0.5 in the space of `b` and the deepest corner at -1: a separation of
    // -0.5.
    const Fixed separation = normal.Dot(deepest - vertex);
    if (separation > best.Separation) best = {separation, i};
  }
  return best;
}

struct Segment {
  Vector2D From, To;
};

// The edge of `incident` that faces the reference edge most.
Segment FindIncidentFace(const Posed& reference, int referenceFace, const Posed& incident) {
  // Only this one normal is turned into the space of `incident`; the smallest dot product then
  // marks the edge that points most nearly against it.
  const Vector2D normal =
      incident.Rotation.Transpose().Mul(reference.Rotation.Mul(reference.Polygon.Normals[referenceFace]));
  Fixed smallest = Most;
  int face = 0;
  for (int i = 0; i < incident.Polygon.VertexCount; i++) {
    const Fixed dot = normal.Dot(incident.Polygon.Normals[i]);
    if (dot < smallest) {
      smallest = dot;
      face = i;
    }
  }
  return {incident.Vertex(face), incident.Vertex((face + 1) % incident.Polygon.VertexCount)};
}

// Cuts off what lies beyond the line Dot(normal, p) = distance; false when no segment is left.
bool Clip(Vector2D normal, Fixed distance, Segment& face) {
  const Fixed from = normal.Dot(face.From) - distance;
  const Fixed to = normal.Dot(face.To) - distance;
  if (from <= 0 && to <= 0) return true;
  // Neither end lies strictly within the line here, so there is nothing to keep beyond a single
  // point.
  if (FixedMath::Mul(from, to) >= 0) return false;
  // The signed distances give the place of the cut: with -1 and 3 it is -1 / -4, a quarter of the
  // way from From to To.
  const Vector2D cut = face.From + Vector2D::Mul(face.To - face.From, FixedMath::Div(from, from - to));
  // The end that is kept comes first, so the segment may change its direction. Overlaps tests both
  // ends and doesn't mind.
  face = {from <= 0 ? face.From : face.To, cut};
  return true;
}

}  // namespace

bool HuxPolygon::Set(std::span<const Vector2D> points) {
  if (points.empty()) return false;
  std::size_t first = 0;
  // The lowest of the rightmost points is surely a corner of the hull, so the wrapping can start
  // and end there.
  for (std::size_t i = 1; i < points.size(); i++) {
    const Vector2D &point = points[i], &best = points[first];
    if (point.X > best.X || (point.X == best.X && point.Y < best.Y)) first = i;
  }
  // Gift wrapping: from each corner on to the point that has all others to its left.
  HuxPolygon hull;
  std::size_t current = first;
  do {
    // Also ends the loop when the wrapping never returns to its first point.
    if (hull.VertexCount == MaxPolyVertexCount) return false;
    hull.Vertices[hull.VertexCount++] = points[current];
    std::size_t next = 0;
    for (std::size_t i = 1; i < points.size(); i++) {
      // The current corner can't be its own successor: its zero vector gives no direction to
      // compare with.
      if (next == current) {
        next = i;
        continue;
      }
      const Vector2D toNext = points[next] - points[current], toPoint = points[i] - points[current];
      const Fixed side = toNext.Cross(toPoint);
      // A negative side means that the point lies to the right of the candidate. Of points in one
      // line the farthest wins: from (2, 0), (2, 2) replaces (2, 1), which so never becomes a
      // corner.
      if (side < 0 || (side == 0 && toPoint.SqrMagnitude() > toNext.SqrMagnitude())) next = i;
    }
    current = next;
  } while (current != first);
  if (hull.VertexCount < 3) return false;

  for (int i = 0; i < hull.VertexCount; i++) {
    // As the corners run counter-clockwise, the perpendicular of each edge points outwards.
    hull.Normals[i] = (hull.Vertices[hull.Next(i)] - hull.Vertices[i]).Perpindicular();
    hull.Normals[i].Normalize();
  }
  hull._minVertex = hull._maxVertex = points[0];
  for (const Vector2D& point : points) {
    hull._minVertex = {std::min(hull._minVertex.X, point.X), std::min(hull._minVertex.Y, point.Y)};
    hull._maxVertex = {std::max(hull._maxVertex.X, point.X), std::max(hull._maxVertex.Y, point.Y)};
  }
  *this = hull;
  return true;
}

// The corners start at the lower left, so the normals run down, right, up, left to match their
// edges. Both half sizes must be positive for that to hold.
void HuxPolygon::SetBox(Fixed halfWidth, Fixed halfHeight) {
  VertexCount = 4;
  _minVertex = {-halfWidth, -halfHeight};
  _maxVertex = {halfWidth, halfHeight};
  Vertices = {_minVertex, {halfWidth, -halfHeight}, _maxVertex, {-halfWidth, halfHeight}};
  Normals = {Vector2D::Tiles(0, -1), Vector2D::Tiles(1, 0), Vector2D::Tiles(0, 1), Vector2D::Tiles(-1, 0)};
}

const Vector2D* HuxPolygon::GetSupport(Fixed dirX, Fixed dirY) const {
  const Vector2D* best = nullptr;
  Fixed farthest = 0;
  for (int i = 0; i < VertexCount; i++) {
    const Fixed distance = Vertices[i].Dot(dirX, dirY);
    // The first corner is taken even at a negative distance; after that only a greater one
    // replaces it, so equal corners leave the first in place.
    if (best && distance <= farthest) continue;
    best = &Vertices[i];
    farthest = distance;
  }
  return best;
}

// Counts the edges that cross a ray from the point to the right: an odd number means inside.
bool HuxPolygon::ContainsPoint(Vector2D point) const {
  bool inside = false;
  for (int i = 0; i < VertexCount; i++) {
    const Vector2D &a = Vertices[i], &b = Vertices[Next(i)];
    // Counting equal heights on one side only makes a ray through a corner count it properly. It
    // also skips level edges, which would divide by zero below.
    if ((a.Y <= point.Y) == (b.Y <= point.Y)) continue;
    const Fixed along = FixedMath::Div(point.Y - a.Y, b.Y - a.Y);
    if (point.X < a.X + FixedMath::Mul(along, b.X - a.X)) inside = !inside;
  }
  return inside;
}

bool HuxPolygon::Overlaps(Vector2D myPos, const Matrix2D& myRot, const HuxPolygon& otherPolygon,
                          Vector2D otherPos, const Matrix2D& otherRot) const {
  if (VertexCount == 0 || otherPolygon.VertexCount == 0) return false;
  const Posed mine{*this, myPos, myRot}, other{otherPolygon, otherPos, otherRot};
  const Axis myAxis = FindAxisLeastPenetration(mine, other);
  // One separating edge settles it, so the second search runs only when the first finds none.
  if (myAxis.Separation >= 0) return false;
  const Axis otherAxis = FindAxisLeastPenetration(other, mine);
  if (otherAxis.Separation >= 0) return false;

  // The shallower edge is the reference, the other polygon's when they are equal. They overlap when the edge
  // opposite, cut to the width of the reference edge, reaches behind it.
  const bool mineIsReference = myAxis.Separation > otherAxis.Separation;
  const Posed &reference = mineIsReference ? mine : other, &incident = mineIsReference ? other : mine;
  const int face = mineIsReference ? myAxis.Face : otherAxis.Face;
  Segment opposite = FindIncidentFace(reference, face, incident);
  const Vector2D from = reference.Vertex(face), to = reference.Vertex(reference.Polygon.Next(face));
  Vector2D side = to - from;
  side.Normalize();
  // The first cut removes what lies before `from`, the second what lies beyond `to`; both work on
  // the same segment.
  if (!Clip(side.Inverse(), -side.Dot(from), opposite) || !Clip(side, side.Dot(to), opposite)) return false;
  const Vector2D normal = side.Perpindicular();
  const Fixed surface = normal.Dot(from);
  return normal.Dot(opposite.From) <= surface || normal.Dot(opposite.To) <= surface;
}

void HuxPolygon::ComputeMass() {
  constexpr Fixed Third = FixedMath::Create(1, 3);
  Fixed area = 0;
  Vector2D centroid;
  for (int i = 0; i < VertexCount; i++) {
    const Vector2D &a = Vertices[i], &b = Vertices[Next(i)];
    // The triangle between the origin and this edge. Its area is signed, so parts outside the
    // shape cancel out when the origin isn't inside.
    const Fixed triangle = FixedMath::Mul(FixedMath::Half, a.Cross(b));
    const Fixed weight = FixedMath::Mul(triangle, Third);
    area += triangle;
    // The centre of a triangle is a third of the sum of its corners, and the origin adds nothing.
    // A square from (0, 0) to (2, 2) sums to (4, 4) over an area of 4, which puts the centre at
    // (1, 1).
    centroid = centroid + Vector2D::Mul(a, weight) + Vector2D::Mul(b, weight);
  }
  if (area == 0) return;
  centroid = Vector2D::Mul(centroid, FixedMath::Div(FixedMath::One, area));
  // Moving all corners alike turns no edge, so the normals remain valid.
  for (int i = 0; i < VertexCount; i++) Vertices[i].Subtract(centroid);
}

void HuxPolygon::SetBoundingBoxPosition(Vector2D position) {
  _min = _minVertex + position;
  _max = _maxVertex + position;
}

bool HuxPolygon::WithinBoundsCheck(Fixed minX, Fixed maxX, Fixed minY, Fixed maxY) const {
  return _min.X < maxX && minX < _max.X && _min.Y < maxY && minY < _max.Y;
}

bool HuxPolygon::RayCast(Vector2D start, Vector2D end, Vector2D polygonPosition, BitMaskQuery* hit) const {
  if (!WithinBoundsCheck(std::min(start.X, end.X), std::max(start.X, end.X), std::min(start.Y, end.Y),
                         std::max(start.Y, end.Y))) {
    return false;
  }
  const Vector2D from = start - polygonPosition, way = end - start;
  // A segment without length has no direction to clip, so it is tested as a point.
  if (way.EqualsZero()) {
    if (!ContainsPoint(from)) return false;
    if (hit) *hit = {true, from, {}};
    return true;
  }
  // The part of the way, from `lower` to `upper`, that lies inside every edge so far.
  Fixed lower = 0, upper = FixedMath::One;
  for (int i = 0; i < VertexCount; i++) {
    const Vector2D edge = Vertices[Next(i)] - Vertices[i];
    const Fixed distance = Vector2D::Perpindicular(edge, from - Vertices[i]);
    const Fixed speed = Vector2D::Perpindicular(edge, way);
    // The way runs parallel to this edge: it is either wholly outside or not limited by it.
    if (speed == 0) {
      if (distance < 0) return false;
      continue;
    }
    // A negative speed leaves through the edge, a positive one enters. From (-3, 0) along (6, 0),
    // a box with half sizes of 1 is entered at 1/3 and left at 2/3, so the hit lies at (-1, 0).
    const Fixed at = FixedMath::Div(distance, -speed);
    if (speed < 0) {
      upper = std::min(upper, at);
    } else {
      lower = std::max(lower, at);
    }
    if (lower > upper) return false;
  }
  // A start inside the polygon keeps `lower` at 0 and is itself the point of the hit.
  if (hit) *hit = {true, start + Vector2D::Mul(way, lower), {}};
  return true;
}

bool HuxCirclePolygonCollider::FastCollisionCheck(Vector2D circlePosition, Fixed circleRadius,
                                                  Vector2D polygonPosition, const HuxPolygon& polygon,
                                                  const Matrix2D& polygonRotation, BitMaskQuery* hit) {
  // Turning the one centre into the polygon's space spares turning every corner and normal.
  const Vector2D local = polygonRotation.Transpose().Mul(circlePosition - polygonPosition);
  for (int i = 0; i < polygon.VertexCount; i++) {
    // With half sizes of 1 and a radius of 1, a centre at (1.9, 1.9) is 0.9 from both lines and
    // counts, though the corner is about 1.27 away.
    if (polygon.Normals[i].Dot(local - polygon.Vertices[i]) > circleRadius) return false;
  }
  if (hit) {
    Vector2D normal = polygonRotation.Mul(polygon.Normals[0]).Inverse();
    normal.Normalize();
    *hit = {true, circlePosition + Vector2D::Mul(normal, circleRadius), normal};
  }
  return true;
}

bool HuxCircleCircleCollider::FastCircleCircleCollisionCheck(Vector2D posA, Fixed radiusA, Vector2D posB,
                                                             Fixed radiusB, BitMaskQuery* hit) {
  const Vector2D way = posB - posA;
  const Fixed reach = radiusA + radiusB;
  // Comparing squares avoids the root, which is only taken when a hit is asked for.
  if (way.SqrMagnitude() >= FixedMath::Mul(reach, reach)) return false;
  if (hit) {
    const Fixed distance = way.Magnitude();
    // Circles with the same centre have no direction between them, and dividing by the distance
    // would fail, so the normal is set to +X.
    if (distance == 0) {
      *hit = {true, posA, Vector2D::Tiles(1, 0)};
    } else {
      // The point of the hit lies on the rim of A: with A at (0, 0), a radius of 2 and B at (3,
      // 0), it is (2, 0).
      const Vector2D normal = Vector2D::Div(way, distance);
      *hit = {true, posA + Vector2D::Mul(normal, radiusA), normal};
    }
  }
  return true;
}

}  // namespace nimbrel::hux
