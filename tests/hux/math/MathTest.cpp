/*
 * Pins down fixed-point arithmetic, trigonometry, random numbers and vectors to the last raw unit,
 * of which 65536 make one. Many expected values therefore differ a little from exact mathematics
 * and must not be evened out. Such differences carry over from one type to the next: the cosine of
 * 0 is 65526, and the identity matrix shortens a vector to match. Where a function reports a
 * problem, the console lines are compared as well.
 */
#include <gtest/gtest.h>

#include <vector>

#include "engine/hux/math/HuxRandom.h"
#include "engine/hux/math/Matrix2D.h"
#include "support/ConsoleLines.h"

namespace nimbrel::hux {
namespace {

// Takes whole units, not raw ones: Raw(0.5) is 32768.
constexpr Fixed Raw(double value) {
  return FixedMath::Create(value);
}

// The bits that the server computes, too: each of these is a rounding rule that a plausible other formula
// would break.
TEST(FixedMath, RoundsLikeTheServer) {
  // Mul shifts and so rounds down, while Div cuts towards zero: a third is 21845 on both sides.
  // Create cuts as well, -6553.6 to -6553, but ToInt, Truncate and RoundToInt go down, RoundToInt
  // even from a half.
  EXPECT_EQ(FixedMath::Mul(Fixed{-1}, Fixed{1}), -1);
  EXPECT_EQ(FixedMath::Mul(Fixed{1}, Fixed{1}), 0);
  EXPECT_EQ(FixedMath::Mul(Raw(-0.5), Raw(0.5)), -16384);
  EXPECT_EQ(FixedMath::Div(-FixedMath::One, Raw(3)), -21845);
  EXPECT_EQ(FixedMath::Div(FixedMath::One, Raw(3)), 21845);
  EXPECT_EQ(FixedMath::Create(1000, 30), 2184533);
  EXPECT_EQ(FixedMath::Create(-0.1f), -6553);
  EXPECT_EQ(FixedMath::Mod(Raw(-5), Raw(3)), Raw(-2));
  EXPECT_EQ(FixedMath::ToInt(Raw(-0.5)), -1);
  EXPECT_EQ(FixedMath::RoundToInt(Raw(0.5)), 0);
  EXPECT_EQ(FixedMath::RoundToInt(Raw(1.5)), 1);
  EXPECT_EQ(FixedMath::RoundToInt(Raw(-0.5)), -1);
  EXPECT_EQ(FixedMath::CeilToInt(1), 1);
  EXPECT_EQ(FixedMath::Truncate(Raw(-1.5)), Raw(-2));
  // The limits are crossed here, and each value gets the one it breaks: 5 is above 1, and 0 is
  // below 3.
  EXPECT_EQ(FixedMath::Clamp(Raw(5), Raw(3), Raw(1)), Raw(1));
  EXPECT_EQ(FixedMath::Clamp(Raw(0), Raw(3), Raw(1)), Raw(3));
}

TEST(FixedMath, ConvertsAnyFloatingPointNumber) {
  EXPECT_EQ(FixedMath::Create(1e300), std::numeric_limits<Fixed>::max());
  EXPECT_EQ(FixedMath::Create(-1e300), std::numeric_limits<Fixed>::min());
  EXPECT_EQ(FixedMath::Create(std::numeric_limits<double>::quiet_NaN()), 0);
}

// Newton's steps as both sides have always made them.
Fixed SqrtByDefinition(Fixed f) {
  // Zero would start at 1, step to 0 and then divide by it.
  if (f == 0) return 0;
  // Starts at or above the root of a positive number and falls until a step no longer goes down.
  // The result is scaled by 256, the root of 65536: 131072 gives 362, and 362 * 256 = 92672.
  Fixed x = (f >> 1) + 1;
  Fixed y = (f / x + x) >> 1;
  while (y < x) {
    x = y;
    y = (f / x + x) >> 1;
  }
  return x << 8;
}

TEST(FixedMath, SqrtKeepsEightFractionBits) {
  static_assert(FixedMath::Sqrt(131072) == 92672);
  static_assert(FixedMath::Sqrt(FixedMath::One) == FixedMath::One);
  EXPECT_EQ(FixedMath::Sqrt(131072), 92672);
  // Ends at -3, because the definition starts from 0 for -2 and -1 and would divide by it.
  for (Fixed f = -100; f < -2; ++f) ASSERT_EQ(FixedMath::Sqrt(f), SqrtByDefinition(f)) << f;
  for (Fixed f = 0; f < 70000; ++f) ASSERT_EQ(FixedMath::Sqrt(f), SqrtByDefinition(f)) << f;
  // Around whole squares, up to the largest number there is.
  for (std::uint64_t root = 3; root <= 3037000499; root += root / 7 + 1) {
    for (int step = -1; step <= 1; ++step) {
      const Fixed f = static_cast<Fixed>(root * root) + step;
      ASSERT_EQ(FixedMath::Sqrt(f), SqrtByDefinition(f)) << f;
    }
  }
  EXPECT_EQ(FixedMath::Sqrt(std::numeric_limits<Fixed>::max()), Fixed{3037000499} << 8);
}

TEST(FixedMath, NormalizedWrapsIntoTheRange) {
  EXPECT_EQ(FixedMath::Normalized(-1, FixedMath::TwoPi), 411773);
  EXPECT_EQ(FixedMath::Normalized(FixedMath::TwoPi, FixedMath::TwoPi), 0);
  EXPECT_EQ(FixedMath::Normalized(-FixedMath::TwoPi, FixedMath::TwoPi), 0);
  EXPECT_EQ(FixedMath::Normalized(Raw(7), FixedMath::TwoPi), 46978);

  tests::ConsoleLines lines;
  // Ten thousand turns are still added up. The next number needs one more, and there the loop
  // gives up with a line on the console and returns 0.
  EXPECT_EQ(FixedMath::Normalized(-10000 * FixedMath::TwoPi + 1, FixedMath::TwoPi), 1);
  EXPECT_TRUE(lines.empty());
  EXPECT_EQ(FixedMath::Normalized(-10000 * FixedMath::TwoPi - 1, FixedMath::TwoPi), 0);
  EXPECT_EQ(lines, std::vector<std::string>{"Normalized while break: -4117740001 (float -62831.727)"});
  constexpr Fixed Largest = std::numeric_limits<Fixed>::max();
  EXPECT_EQ(FixedMath::Normalized(-1, Largest), Largest - 1);
  EXPECT_EQ(lines.size(), 1u);
}

TEST(FixedMathTrig, GivesTheServersBits) {
  constexpr Fixed Pi = FixedMath::Pi, Quarter = FixedMath::PiOverTwo, Turn = FixedMath::TwoPi;
  // A quarter turn gives 65526, not 65536, and its mirror image lies one unit further out; adding
  // a full turn must change nothing.
  const std::pair<Fixed, Fixed> sines[] = {
      {0, 0}, {Quarter, 65526}, {Pi, -1}, {-Quarter, -65527}, {Raw(0.5), 31420}, {Turn - 1, 1}};
  for (const auto& [angle, sine] : sines) {
    EXPECT_EQ(FixedMathTrig::Sin(angle), sine) << angle;
    EXPECT_EQ(FixedMathTrig::Sin(angle + Turn), sine) << angle;
  }
  EXPECT_EQ(FixedMathTrig::Cos(0), 65526);
  EXPECT_EQ(FixedMathTrig::Cos(Quarter), 0);

  struct Case {
    double Y, X;
    Fixed Angle;
  };
  for (const Case& c : {Case{1, 1, 51743},
                        {1, 2, 30624},
                        {2, 1, 72319},
                        {0, -1, Pi},
                        {1, -1, 154143},
                        {-1, -1, -154144},
                        {0, 0, 0},
                        {5, 0, Quarter},
                        {-5, 0, -Quarter},
                        {1, 1 / 65536.0, Quarter},
                        {-1, 1 / 65536.0, -Quarter}}) {
    EXPECT_EQ(FixedMathTrig::Atan2(Raw(c.Y), Raw(c.X)), c.Angle) << c.Y << " " << c.X;
  }
  // Fits a factor cut to 1143 raw units for a degree: 90 * 1143 = 102870.
  EXPECT_EQ(FixedMathTrig::Deg2Rad(Raw(90)), 102870);
  EXPECT_EQ(FixedMathTrig::Rad2Deg(Pi), 11796477);
}

TEST(HuxRandom, DrawsTheSameSequenceEverywhere) {
  HuxRandom random(7);
  // The state moves on to 32542, and the result is its remainder, 32542 % 100 = 42.
  EXPECT_EQ(random.NextInt(100), 42);
  EXPECT_EQ(random.GetCurrentValue(), 32542);

  HuxRandom shuffler(7);
  std::vector<int> numbers{0, 1, 2, 3, 4};
  shuffler.ShuffleIntArray(numbers);
  EXPECT_EQ(numbers, (std::vector<int>{4, 3, 0, 1, 2}));
  // The state after the shuffle also fixes how far the sequence has moved, on which later draws
  // depend.
  EXPECT_EQ(shuffler.GetCurrentValue(), 24283);
}

TEST(HuxRandom, RefusesBoundsWithoutADraw) {
  tests::ConsoleLines lines;
  HuxRandom random(7);
  // Only the bound that is too large is reported; zero and below return 0 in silence.
  for (const int max : {0, -5, 32750}) EXPECT_EQ(random.NextInt(max), 0);
  EXPECT_EQ(random.GetCurrentValue(), 7);
  EXPECT_EQ(random.NextInt(32749), 32542);
  EXPECT_EQ(lines,
            std::vector<std::string>{"[HuxRandom NextInt] Cannot have max random number larger than 32749"});
}

TEST(Vector2D, MeasuresAndTurns) {
  const Vector2D v = Vector2D::Tiles(3, 4);
  EXPECT_EQ(v.Magnitude(), Raw(5));
  EXPECT_EQ(v.SqrMagnitude(), Raw(25));
  // The sum of the raw squares without a shift back, hence 32 fraction bits.
  EXPECT_EQ(v.FastMagnitude(), std::int64_t{25} << 32);

  Vector2D turned = Vector2D::Tiles(1, 0);
  turned.Rotate(0, FixedMath::One);
  EXPECT_EQ(turned, Vector2D::Tiles(0, -1));
  turned = Vector2D::Tiles(1, 0);
  turned.RotateInverse(0, FixedMath::One);
  EXPECT_EQ(turned, Vector2D::Tiles(0, 1));

  // The last one is so short that its squares, 10000 raw, vanish in a shift by 16 bits.
  for (const Vector2D& unchanged : {Vector2D(), Vector2D::Tiles(1, 0), Vector2D(Fixed{100}, Fixed{-100})}) {
    Vector2D normalized = unchanged;
    normalized.Normalize();
    EXPECT_EQ(normalized, unchanged);
  }
  Vector2D longer = Vector2D::Tiles(2, 0);
  longer.Normalize();
  EXPECT_EQ(longer, Vector2D::Tiles(1, 0));

  Vector2D moved = v;
  // Amounts below zero are held at zero; otherwise -1 raw would move x by 6 raw units.
  moved.Lerp(Vector2D::Tiles(9, 9), -1);
  EXPECT_EQ(moved, v);
  moved.Lerp(Vector2D::Tiles(5, 8), FixedMath::Half);
  EXPECT_EQ(moved, Vector2D::Tiles(4, 6));

  EXPECT_EQ(Vector2D(Fixed{-1}, Fixed{0}).GetStateHash(), -31);
  EXPECT_EQ(Vector2D::FromDoubles(1.5, -2).ToString(), "(1.5,-2)");
}

// Where a product is shifted back decides its last bit.
TEST(Vector2D, ShiftsOnceOrForEachProduct) {
  const Vector2D a(Fixed{1}, Fixed{1}), b(Fixed{-1}, Fixed{1});
  // Both use the products 1 and -1: subtracted first they give 2 >> 16 = 0, shifted first 0 - (-1)
  // = 1.
  EXPECT_EQ(Vector2D::Cross(a, b), 0);
  EXPECT_EQ(Vector2D::Perpindicular(a, b), 1);
  EXPECT_EQ(Vector2D(Fixed{3}, Fixed{-3}) / 2, Vector2D(Fixed{1}, Fixed{-1}));
  EXPECT_EQ(Matrix2D::Identity.Mul(Vector2D::Tiles(1, 0)), Vector2D(Fixed{65526}, Fixed{0}));
}

TEST(Vector2D, FindsWhereSegmentsMeet) {
  struct Case {
    Vector2D Ends[4];
    std::optional<Vector2D> Meeting;
  };
  const auto at = Vector2D::Tiles;
  // The second pair meets at an end, which counts; the last two pairs are parallel.
  for (const Case& c : {Case{{at(0, 0), at(2, 2), at(0, 2), at(2, 0)}, at(1, 1)},
                        Case{{at(0, 0), at(2, 2), at(2, 2), at(4, 0)}, at(2, 2)},
                        Case{{at(0, 0), at(2, 0), at(0, 1), at(2, 1)}, std::nullopt},
                        Case{{at(0, 0), at(4, 4), at(3, 0), at(4, 1)}, std::nullopt}}) {
    const auto& [p1, p2, p3, p4] = c.Ends;
    EXPECT_EQ(Vector2D::LineSegmentIntersection(p1, p2, p3, p4), c.Meeting);
    EXPECT_EQ(Vector2D::LineSegmentIntersectionFast(p1, p2, p3, p4), c.Meeting.has_value());
  }
}

}  // namespace
}  // namespace nimbrel::hux
