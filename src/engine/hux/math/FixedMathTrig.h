#pragma once
#include "engine/hux/math/FixedMath.h"

namespace nimbrel::hux {

// Angle functions on fixed-point radians. They are approximations whose exact bits are a contract: the
// cosine of 0 is 65526, a little less than 1.0.
struct FixedMathTrig {
  static constexpr Fixed HalfCircle = 11796480;  // 180.0 degrees
  static constexpr Fixed PiDivFour = 51471;
  static constexpr Fixed PiOverHalfCircle = FixedMath::Div(FixedMath::Pi, HalfCircle);
  static constexpr Fixed HalfCircleOverPi = FixedMath::Div(HalfCircle, FixedMath::Pi);

  // The sine's series up to the seventh power, on the angle folded into one quarter turn.
  static constexpr Fixed Sin(Fixed theta) {
    const Fixed angle = FixedMath::Normalized(theta, FixedMath::TwoPi);
    // The last two raw angles below a full turn fall into a fifth quarter, which counts as the first.
    const int quarter = FixedMath::ToInt(FixedMath::Div(angle, FixedMath::PiOverTwo));
    Fixed x = angle % FixedMath::PiOverTwo;
    if (quarter == 1 || quarter == 3) x = FixedMath::PiOverTwo - x;
    const Fixed square = FixedMath::Mul(x, x);
    // The powers keep 32 fraction bits; the divisors take 16 of them away again.
    const Fixed third = (x * x * x) >> 16;
    const Fixed fifth = (third * square) >> 16;
    const Fixed seventh = (fifth * square) >> 16;
    const Fixed sine = x + third / (-6 * 65536) + fifth / (120 * 65536) + seventh / (-5040 * 65536);
    return quarter == 2 || quarter == 3 ? -sine : sine;
  }
  static constexpr Fixed Cos(Fixed theta) { return Sin(theta + FixedMath::PiOverTwo); }
  static constexpr Fixed Tan(Fixed theta) { return FixedMath::Div(Sin(theta), Cos(theta)); }

  // The angle of the point (x, y), in [-Pi, Pi]; 0 for the origin.
  static constexpr Fixed Atan2(Fixed y, Fixed x) {
    const Fixed upright = y == 0 ? 0 : y > 0 ? FixedMath::PiOverTwo : -FixedMath::PiOverTwo;
    if (x == 0) return upright;
    const Fixed slope = FixedMath::Div(y, x);
    constexpr Fixed Steepest = 3'037'000'499;  // whose square still fits
    if (FixedMath::Abs(slope) > Steepest) return upright;
    const Fixed square = FixedMath::Mul(slope, slope);
    if (FixedMath::Abs(slope) < FixedMath::One) {
      const Fixed angle =
          FixedMath::Div(slope, FixedMath::One + FixedMath::Mul(FixedMath::ZeroPointTwentyEight, square));
      if (x > 0) return angle;
      return y >= 0 ? angle + FixedMath::Pi : angle - FixedMath::Pi;
    }
    const Fixed angle =
        FixedMath::PiOverTwo - FixedMath::Div(slope, square + FixedMath::ZeroPointTwentyEight);
    return y < 0 ? angle - FixedMath::Pi : angle;
  }
  static constexpr Fixed Atan(Fixed slope) { return Atan2(slope, FixedMath::One); }

  static constexpr Fixed Deg2Rad(Fixed degrees) { return FixedMath::Mul(degrees, PiOverHalfCircle); }
  static constexpr Fixed Rad2Deg(Fixed radians) { return FixedMath::Mul(radians, HalfCircleOverPi); }
};

}  // namespace nimbrel::hux
