#pragma once
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

// A rotation, stored as rows (cos, -sin) and (sin, cos). Every product is shifted back by itself.
struct Matrix2D {
  // The rotation by angle 0. It shrinks what it turns by a hair, because the cosine of 0 is 65526.
  static const Matrix2D Identity;

  Fixed m00 = 0;
  Fixed m01 = 0;
  Fixed m10 = 0;
  Fixed m11 = 0;

  constexpr Matrix2D() = default;
  constexpr explicit Matrix2D(Fixed radians) { Set(radians); }
  constexpr Matrix2D(Fixed a, Fixed b, Fixed c, Fixed d) : m00(a), m01(b), m10(c), m11(d) {}

  constexpr void Set(Fixed radians) {
    const Fixed cos = FixedMathTrig::Cos(radians);
    const Fixed sin = FixedMathTrig::Sin(radians);
    *this = {cos, -sin, sin, cos};
  }

  constexpr Matrix2D Transpose() const { return {m00, m10, m01, m11}; }

  constexpr Vector2D Mul(const Vector2D& v) const { return {MulX(v.X, v.Y), MulY(v.X, v.Y)}; }
  constexpr Fixed MulX(Fixed x, Fixed y) const { return FixedMath::Mul(m00, x) + FixedMath::Mul(m01, y); }
  constexpr Fixed MulY(Fixed x, Fixed y) const { return FixedMath::Mul(m10, x) + FixedMath::Mul(m11, y); }
  constexpr Matrix2D Mul(const Matrix2D& other) const {
    return {MulX(other.m00, other.m10), MulX(other.m01, other.m11), MulY(other.m00, other.m10),
            MulY(other.m01, other.m11)};
  }

  // A point turned by the angle of that cosine and sine, without a matrix.
  static constexpr Fixed MulX(Fixed x, Fixed y, Fixed cos, Fixed sin) {
    return FixedMath::Mul(x, cos) + FixedMath::Mul(-y, sin);
  }
  static constexpr Fixed MulY(Fixed x, Fixed y, Fixed cos, Fixed sin) {
    return FixedMath::Mul(x, sin) + FixedMath::Mul(y, cos);
  }
};

inline constexpr Matrix2D Matrix2D::Identity{Fixed{0}};

}  // namespace nimbrel::hux
