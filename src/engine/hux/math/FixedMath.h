#pragma once
#include <bit>
#include <concepts>
#include <cstdint>
#include <limits>

namespace nimbrel::hux {

// A fixed-point number: a plain 64-bit integer with 16 fraction bits, so 65536 is 1.0, that is one tile,
// one second or one radian. Everything that a match simulates is counted in it.
using Fixed = std::int64_t;

// Arithmetic on fixed-point numbers. Client and server must reach the same bits on every processor, so each
// rounding here is a contract: Mul rounds down, Div toward zero, halves round down. Sums and products wrap
// silently, and nobody tests divisors: callers never pass zero.
//
// A whole-number factor or divisor is plain `*` and `/`. Mul and Div take fixed-point numbers only, and
// refuse an int to compile, since Mul(x, 2) would be almost nothing.
struct FixedMath {
  static constexpr int ShiftAmount = 16;
  static constexpr Fixed One = 65536;
  static constexpr Fixed Half = 32768;
  static constexpr Fixed Pi = 205887;
  static constexpr Fixed PiOverTwo = 102943;
  static constexpr Fixed TwoPi = 411774;
  static constexpr Fixed MaxFixedNumber = 140737488355327;
  static constexpr Fixed TenDegrees = 11377;
  static constexpr Fixed Epsilon = 64;
  static constexpr Fixed OneTenth = 6553;
  static constexpr Fixed OneHundreth = 655;
  // One thousandth, whatever its name says.
  static constexpr Fixed OneThousand = 65;
  static constexpr Fixed CloseToZero = 6;
  static constexpr Fixed ZeroPointTwentyEight = 18350;

  // From whole units, from a fraction, and from floating point (toward zero; out of range gives the nearest
  // that fits, not-a-number gives 0). Floating point never takes part in the simulation itself.
  static constexpr Fixed Create(std::integral auto whole) { return static_cast<Fixed>(whole) << ShiftAmount; }
  static constexpr Fixed Create(std::int64_t numerator, std::int64_t denominator) {
    return (numerator << ShiftAmount) / denominator;
  }
  static constexpr Fixed Create(std::floating_point auto value) {
    const double scaled = static_cast<double>(value) * 65536.0;
    if (scaled >= 0x1p63) return std::numeric_limits<Fixed>::max();
    if (scaled < -0x1p63) return std::numeric_limits<Fixed>::min();
    return scaled == scaled ? static_cast<Fixed>(scaled) : 0;
  }

  static constexpr int ToInt(Fixed f) { return static_cast<int>(f >> ShiftAmount); }
  static constexpr int RoundToInt(Fixed f) { return static_cast<int>((f + 0x7FFF) >> ShiftAmount); }
  static constexpr int CeilToInt(Fixed f) { return static_cast<int>((f + 0xFFFF) >> ShiftAmount); }
  static constexpr double ToDouble(Fixed f) { return static_cast<double>(f) / 65536.0; }
  static constexpr float ToFloat(Fixed f) { return static_cast<float>(ToDouble(f)); }

  static constexpr Fixed Mul(Fixed a, Fixed b) { return (a * b) >> ShiftAmount; }
  static constexpr Fixed Div(Fixed a, Fixed b) { return (a << ShiftAmount) / b; }
  template <class A, class B>
  static Fixed Mul(A, B) = delete;
  template <class A, class B>
  static Fixed Div(A, B) = delete;
  // The sign is the dividend's: Mod(-5.0, 3.0) is -2.0.
  static constexpr Fixed Mod(Fixed a, Fixed b) { return a % b; }

  static constexpr Fixed Sqrt(Fixed f);
  // `f` wrapped into [0, range). Below -10000 ranges it gives up: a line and 0.
  static constexpr Fixed Normalized(Fixed f, Fixed range);

  static constexpr Fixed Lerp(Fixed from, Fixed to, Fixed t) { return from + Mul(to - from, t); }
  static constexpr Fixed MoveTowards(Fixed from, Fixed to, Fixed maxAmount) {
    if (from < to) return Min(from + maxAmount, to);
    return from > to ? Max(from - maxAmount, to) : from;
  }

  static constexpr Fixed Abs(Fixed f) { return f < 0 ? -f : f; }
  static constexpr bool AbsMoreThan(Fixed f, Fixed limit) { return Abs(f) > limit; }
  static constexpr bool AbsLessThan(Fixed f, Fixed limit) { return Abs(f) < limit; }
  static constexpr int Sign(Fixed f) { return (f > 0) - (f < 0); }
  static constexpr Fixed Min(Fixed a, Fixed b) { return b < a ? b : a; }
  static constexpr Fixed Max(Fixed a, Fixed b) { return a < b ? b : a; }
  static constexpr Fixed Min(Fixed a, Fixed b, Fixed c, Fixed d) { return Min(Min(a, b), Min(c, d)); }
  static constexpr Fixed Max(Fixed a, Fixed b, Fixed c, Fixed d) { return Max(Max(a, b), Max(c, d)); }
  // The lower bound wins when the bounds are crossed.
  static constexpr Fixed Clamp(Fixed f, Fixed min, Fixed max) { return f < min ? min : f > max ? max : f; }
  static constexpr Fixed ClampOne(Fixed f) { return Clamp(f, -One, One); }

  static constexpr Fixed Floor(Fixed f) { return f & ~Fixed{0xFFFF}; }
  // Downwards like Floor, also below zero: Truncate(-1.5) is -2.0.
  static constexpr Fixed Truncate(Fixed f) { return Floor(f); }
  static constexpr Fixed Round(Fixed f) { return Floor(f + 0x7FFF); }
  static constexpr Fixed Ceil(Fixed f) { return Floor(f + 0xFFFF); }

 private:
  static Fixed TooFarBelowZero(Fixed f);
};

// The whole root of the raw value with 8 fraction bits appended; finer digits are always zero.
constexpr Fixed FixedMath::Sqrt(Fixed f) {
  // Only a wrapped square is negative. This is what both sides have always made of one.
  if (f <= 0) return f == 0 ? 0 : ((f >> 1) + 1) << 8;
  // Newton's steps fall to the root from any start above it. This one is close.
  const auto square = static_cast<std::uint64_t>(f);
  std::uint64_t root = 0;
  std::uint64_t next = std::uint64_t{1} << ((std::bit_width(square) + 1) / 2);
  do {
    root = next;
    next = (square / root + root) >> 1;
  } while (next < root);
  return static_cast<Fixed>(root << 8);
}

constexpr Fixed FixedMath::Normalized(Fixed f, Fixed range) {
  if (f < 0) {
    // Divided, since 10000 ranges may be more than there are numbers for.
    const Fixed ranges = f / range;
    if (ranges < -10000 || (ranges == -10000 && f % range != 0)) return TooFarBelowZero(f);
    f = f % range + range;
  }
  return f < range ? f : f % range;
}

}  // namespace nimbrel::hux
