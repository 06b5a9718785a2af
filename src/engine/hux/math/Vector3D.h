/*
 * Adds a height to Vector2D, in the same fixed-point units. The changing methods rebuild the whole
 * value in place, while lengths, distances and hashes only read it. Distance and Normalize both
 * rest on Magnitude, so they share its rounding.
 */
#pragma once
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

// A point with a height. The simulation itself is flat.
struct Vector3D {
  Fixed X = 0;
  Fixed Y = 0;
  Fixed Z = 0;

  constexpr Vector3D() = default;
  constexpr Vector3D(Fixed x, Fixed y, Fixed z) : X(x), Y(y), Z(z) {}
  constexpr Vector3D(const Vector2D& v, Fixed z) : X(v.X), Y(v.Y), Z(z) {}

  constexpr Vector2D ToVector2D() const { return {X, Y}; }
  constexpr void SetVector2D(const Vector2D& v) { *this = {v, Z}; }
  constexpr void AddVector2D(const Vector2D& v) { *this = {X + v.X, Y + v.Y, Z}; }
  constexpr void AddVector3D(const Vector3D& v) { *this = {X + v.X, Y + v.Y, Z + v.Z}; }
  constexpr void Mul(Fixed factor) {
    *this = {FixedMath::Mul(X, factor), FixedMath::Mul(Y, factor), FixedMath::Mul(Z, factor)};
  }
  // Shifts each square by itself, unlike Vector2D: raw (200, 200, 0) has length 0 here, but 256 as
  // a Vector2D.
  constexpr Fixed Magnitude() const {
    return FixedMath::Sqrt(FixedMath::Mul(X, X) + FixedMath::Mul(Y, Y) + FixedMath::Mul(Z, Z));
  }
  // To a length of 1.0; a zero vector has none.
  constexpr void Normalize() {
    const Fixed m = Magnitude();
    *this = {FixedMath::Div(X, m), FixedMath::Div(Y, m), FixedMath::Div(Z, m)};
  }
  constexpr Fixed Distance(const Vector3D& other) const {
    return Vector3D(other.X - X, other.Y - Y, other.Z - Z).Magnitude();
  }
  constexpr std::int64_t LongStateHash() const { return X * 31 + Y * 7 + Z * 11; }
  // The remainder lies within 2147483646 of zero on either side, so the cast keeps its value and
  // sign.
  constexpr int StateHash() const { return static_cast<int>(LongStateHash() % 2147483647); }
};

}  // namespace nimbrel::hux
