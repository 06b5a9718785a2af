#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "describe/Fields.h"
#include "engine/hux/math/FixedMath.h"
#include "engine/hux/math/FixedMathTrig.h"

namespace nimbrel::hux {

// A point or direction, in tiles; the origin is the centre of the map, y points up. A plain value: copying
// is assignment. Operations named like Normalize or Rotate change the vector they are called on.
//
// Products are summed at full precision and shifted back once, unless a comment says otherwise: the server
// computes the same last bit.
struct Vector2D {
  Fixed X = 0;
  Fixed Y = 0;

  constexpr Vector2D() = default;
  // Raw fixed-point coordinates. Plain ints are refused, since they would be almost nothing.
  constexpr Vector2D(Fixed x, Fixed y) : X(x), Y(y) {}
  template <class A, class B>
  Vector2D(A, B) = delete;
  // Whole units: the lower left corner of a tile.
  static constexpr Vector2D Tiles(int x, int y) { return {FixedMath::Create(x), FixedMath::Create(y)}; }
  static constexpr Vector2D TileCenter(int x, int y) {
    return {FixedMath::Create(x) + FixedMath::Half, FixedMath::Create(y) + FixedMath::Half};
  }
  static constexpr Vector2D FromDoubles(double x, double y) {
    return {FixedMath::Create(x), FixedMath::Create(y)};
  }
  // The unit vector at that angle; its X is the cosine.
  static constexpr Vector2D CreateRotation(Fixed angle) {
    return {FixedMathTrig::Cos(angle), FixedMathTrig::Sin(angle)};
  }

  static constexpr auto Fields() {
    return describe::List(describe::Field("X", &Vector2D::X), describe::Field("Y", &Vector2D::Y));
  }

  constexpr bool operator==(const Vector2D&) const = default;
  constexpr Vector2D operator+(const Vector2D& other) const { return {X + other.X, Y + other.Y}; }
  constexpr Vector2D operator-(const Vector2D& other) const { return {X - other.X, Y - other.Y}; }
  // Whole-number factor and divisor. A fixed-point one goes through Mul and Div.
  constexpr Vector2D operator*(int factor) const { return {X * factor, Y * factor}; }
  constexpr Vector2D operator/(int divisor) const { return {X / divisor, Y / divisor}; }
  void operator*(Fixed) const = delete;
  void operator/(Fixed) const = delete;

  constexpr bool EqualsZero() const { return X == 0 && Y == 0; }
  constexpr bool NotZero() const { return !EqualsZero(); }

  // --- These change the vector ---

  constexpr void Add(const Vector2D& other) { *this = *this + other; }
  constexpr void Subtract(const Vector2D& other) { *this = *this - other; }
  constexpr void Subtract(Fixed x, Fixed y) { *this = *this - Vector2D(x, y); }

  // To a length of 1.0. Leaves a vector alone that is shorter than about 0.004.
  constexpr void Normalize() {
    Fixed magnitude;
    Normalize(magnitude);
  }
  // The same; gives the length that it had.
  constexpr void Normalize(Fixed& magnitude) {
    magnitude = Magnitude();
    if (magnitude != 0 && magnitude != FixedMath::One) *this = Div(*this, magnitude);
  }
  // Nearly a length of 1.0, without the root, for vectors with positive coordinates.
  constexpr void FastNormalize() {
    const Fixed length = Y < X ? X + (Y >> 1) : (X >> 1) + Y;
    *this = Mul(Div(*this, length), Fixed{58618});
  }

  constexpr void Lerp(const Vector2D& target, Fixed amount) {
    if (amount >= FixedMath::One) {
      *this = target;
    } else if (amount > 0) {
      const Fixed rest = FixedMath::One - amount;
      X = (X * rest + target.X * amount) >> 16;
      Y = (Y * rest + target.Y * amount) >> 16;
    }
  }
  constexpr void Lerp(Fixed targetX, Fixed targetY, Fixed amount) { Lerp({targetX, targetY}, amount); }

  // A turn by minus the angle whose cosine and sine are given, and by plus that angle.
  constexpr void Rotate(Fixed cos, Fixed sin) {
    *this = {(X * cos + Y * sin) >> 16, (Y * cos - X * sin) >> 16};
  }
  constexpr void RotateInverse(Fixed cos, Fixed sin) {
    *this = {(X * cos - Y * sin) >> 16, (Y * cos + X * sin) >> 16};
  }
  // A quarter turn clockwise.
  constexpr void RotateRight() { *this = {Y, -X}; }

  // Mirrors across the line along a unit axis; `projection` is the dot product with that axis.
  constexpr void Reflect(Fixed axisX, Fixed axisY) { Reflect(axisX, axisY, Dot(axisX, axisY)); }
  constexpr void Reflect(Fixed axisX, Fixed axisY, Fixed projection) {
    *this = {2 * FixedMath::Mul(axisX, projection) - X, 2 * FixedMath::Mul(axisY, projection) - Y};
  }

  // The same changes for use within an expression. They change the vector itself, too.
  constexpr Vector2D& Lerped(const Vector2D& target, Fixed amount) { return Lerp(target, amount), *this; }
  constexpr Vector2D& Rotated(Fixed cos, Fixed sin) { return Rotate(cos, sin), *this; }
  constexpr Vector2D& Rotated(const Vector2D& rotation) { return Rotated(rotation.X, rotation.Y); }
  constexpr Vector2D& Reflected(Fixed axisX, Fixed axisY) { return Reflect(axisX, axisY), *this; }

  // --- These only look ---

  constexpr Fixed SqrMagnitude() const { return FastMagnitude() >> 16; }
  constexpr Fixed Magnitude() const { return FixedMath::Sqrt(SqrMagnitude()); }
  constexpr Fixed Dot(Fixed x, Fixed y) const { return (X * x + Y * y) >> 16; }
  constexpr Fixed Dot(const Vector2D& other) const { return Dot(other.X, other.Y); }
  constexpr Fixed Cross(Fixed x, Fixed y) const { return (X * y - Y * x) >> 16; }
  constexpr Fixed Cross(const Vector2D& other) const { return Cross(other.X, other.Y); }
  constexpr Fixed Distance(const Vector2D& other) const { return FixedMath::Sqrt(SqrDistance(other)); }
  constexpr Fixed Distance(Fixed x, Fixed y) const { return Distance({x, y}); }
  constexpr Fixed SqrDistance(const Vector2D& other) const { return FastDistance(other) >> 16; }
  constexpr Fixed SqrDistance(Fixed x, Fixed y) const { return SqrDistance({x, y}); }
  // Squares with 32 fraction bits, to be compared with each other only.
  constexpr std::int64_t FastMagnitude() const { return X * X + Y * Y; }
  constexpr std::int64_t FastDistance(const Vector2D& other) const { return (*this - other).FastMagnitude(); }
  constexpr std::int64_t FastDistance(Fixed x, Fixed y) const { return FastDistance({x, y}); }

  constexpr Vector2D Inverse() const { return {-X, -Y}; }
  constexpr Vector2D Perpindicular() const { return {Y, -X}; }
  constexpr Vector2D ToDirection() const { return {Y, X}; }
  constexpr Vector2D ToRotation() const { return {Y, X}; }

  constexpr std::int64_t GetLongHashCode() const { return X * 31 + Y * 7; }
  constexpr int GetStateHash() const { return static_cast<int>(GetLongHashCode() % 2147483647); }
  // "(1.5,-2)", for log lines.
  std::string ToString() const;

  // --- The same on operands ---

  static constexpr Vector2D Add(const Vector2D& a, const Vector2D& b) { return a + b; }
  static constexpr Vector2D Sub(const Vector2D& a, const Vector2D& b) { return a - b; }
  static constexpr Vector2D Mul(const Vector2D& v, Fixed factor) {
    return {FixedMath::Mul(v.X, factor), FixedMath::Mul(v.Y, factor)};
  }
  static constexpr Vector2D Div(const Vector2D& v, Fixed divisor) {
    return {FixedMath::Div(v.X, divisor), FixedMath::Div(v.Y, divisor)};
  }
  static Vector2D Mul(const Vector2D&, int) = delete;
  static Vector2D Div(const Vector2D&, int) = delete;

  static constexpr Fixed Magnitude(Fixed x, Fixed y) { return Vector2D(x, y).Magnitude(); }
  static constexpr Fixed DistanceSelf(Fixed x, Fixed y) { return Vector2D(x, y).Magnitude(); }
  static constexpr Fixed SqrDistance(Fixed x, Fixed y, Fixed otherX, Fixed otherY) {
    return Vector2D(x, y).SqrDistance(otherX, otherY);
  }
  static constexpr Fixed Dot(const Vector2D& a, const Vector2D& b) { return a.Dot(b); }
  static constexpr Fixed Dot(Fixed aX, Fixed aY, Fixed bX, Fixed bY) { return Vector2D(aX, aY).Dot(bX, bY); }
  static constexpr Fixed Cross(const Vector2D& a, const Vector2D& b) { return a.Cross(b); }
  static constexpr Fixed Cross(Fixed aX, Fixed aY, Fixed bX, Fixed bY) {
    return Vector2D(aX, aY).Cross(bX, bY);
  }
  static constexpr Vector2D Cross(Fixed a, const Vector2D& v) {
    return {FixedMath::Mul(-a, v.Y), FixedMath::Mul(a, v.X)};
  }
  // The cross product with a shift for each product: its last bit can differ from Cross.
  static constexpr Fixed Perpindicular(const Vector2D& a, const Vector2D& b) {
    return FixedMath::Mul(a.X, b.Y) - FixedMath::Mul(a.Y, b.X);
  }
  static constexpr Fixed Perpindicular(Fixed aX, Fixed aY, Fixed bX, Fixed bY) {
    return Perpindicular(Vector2D(aX, aY), Vector2D(bX, bY));
  }
  static constexpr Vector2D Orthogonalize(const Vector2D& v) { return v.Perpindicular(); }
  static constexpr Vector2D ReflectYo(const Vector2D& v, const Vector2D& normal) {
    return v - Mul(normal, normal.Dot(v)) * 2;
  }
  // Which way the path a, b, c turns: 1 left, -1 right, 0 straight on. A shift for each product.
  static constexpr int CrossProductSign(const Vector2D& a, const Vector2D& b, const Vector2D& c) {
    return FixedMath::Sign(FixedMath::Mul(c.Y - b.Y, b.X - a.X) - FixedMath::Mul(c.X - b.X, b.Y - a.Y));
  }

  // Whether the segments p1-p2 and p3-p4 meet, touching ends included; parallel ones never do.
  static constexpr bool LineSegmentIntersectionFast(const Vector2D& p1, const Vector2D& p2,
                                                    const Vector2D& p3, const Vector2D& p4) {
    const Vector2D a = p2 - p1, b = p3 - p4, c = p1 - p3;
    const Fixed f = b.Cross(a);
    return f != 0 && IsBetweenZeroAnd(f, c.Cross(b)) && IsBetweenZeroAnd(f, a.Cross(c));
  }
  // Where they meet. Its determinants have a shift for each product, so it may disagree in the last bit.
  static constexpr std::optional<Vector2D> LineSegmentIntersection(const Vector2D& p1, const Vector2D& p2,
                                                                   const Vector2D& p3, const Vector2D& p4) {
    if (!RangesMeet(p1.X, p2.X, p3.X, p4.X) || !RangesMeet(p1.Y, p2.Y, p3.Y, p4.Y)) return std::nullopt;
    const Vector2D a = p2 - p1, b = p3 - p4, c = p1 - p3;
    const Fixed f = Perpindicular(b, a);
    const Fixed d = Perpindicular(c, b);
    if (f == 0 || !IsBetweenZeroAnd(f, d) || !IsBetweenZeroAnd(f, Perpindicular(a, c))) return std::nullopt;
    return p1 + Div(Mul(a, d), f);
  }

 private:
  static constexpr bool IsBetweenZeroAnd(Fixed end, Fixed value) {
    return end > 0 ? value >= 0 && value <= end : value <= 0 && value >= end;
  }
  static constexpr bool RangesMeet(Fixed a1, Fixed a2, Fixed b1, Fixed b2) {
    return FixedMath::Max(a1, a2) >= FixedMath::Min(b1, b2) &&
           FixedMath::Max(b1, b2) >= FixedMath::Min(a1, a2);
  }
};

}  // namespace nimbrel::hux
