/*
 * Checks how a convex hull is built from loose points and how polygons and circles are tested for
 * overlap. The expected values are exact fixed-point numbers, rounding included, because the
 * limits where a hit begins must not move by even one unit. The last test feeds many shapes from a
 * seeded generator through the same functions and sums up the answers in one number.
 */
#include "engine/hux/collision/HuxPolygon.h"

#include <gmock/gmock.h>

#include <vector>

#include "engine/hux/math/HuxRandom.h"

namespace nimbrel::hux {
namespace {

using testing::ElementsAre;

constexpr Fixed One = FixedMath::One;
constexpr Fixed Half = FixedMath::Half;
const Vector2D Origin;

// Takes raw fixed-point units, not tiles: At(One, 0) is one tile to the right.
Vector2D At(Fixed x, Fixed y) {
  return {x, y};
}

HuxPolygon Hull(std::vector<Vector2D> points) {
  HuxPolygon polygon;
  EXPECT_TRUE(polygon.Set(points));
  return polygon;
}
// The array may be larger than the shape, so just the first VertexCount entries are compared.
std::vector<Vector2D> Corners(const HuxPolygon& polygon) {
  return {polygon.Vertices.begin(), polygon.Vertices.begin() + polygon.VertexCount};
}

TEST(HuxPolygon, WrapsPointsFromTheLowestOfTheRightmost) {
  // A square with a point in the middle of an edge, one inside and one given twice.
  const HuxPolygon square =
      Hull({At(0, 0), At(One, 0), At(One, One), At(One, Half), At(Half, Half), At(0, One), At(0, 0)});
  EXPECT_THAT(Corners(square), ElementsAre(At(One, 0), At(One, One), At(0, One), Origin));
  // Normal i belongs to the edge from corner i to the next. The first edge goes up the right side
  // and points right; the fourth closes the shape along the bottom and points down.
  EXPECT_EQ(square.Normals[0], At(One, 0));
  EXPECT_EQ(square.Normals[3], At(0, -One));
}

TEST(HuxPolygon, RefusesPointsThatMakeNoShape) {
  std::vector<Vector2D> round;
  for (int i = 0; i < 80; i++) {
    // The points go round a circle with a radius of 100 tiles, a shape that is refused although it
    // is round.
    round.push_back(Vector2D::Mul(Vector2D::CreateRotation(i * FixedMath::TwoPi / 80), 100 * One));
  }
  const std::vector<Vector2D> refused[] = {
      {},
      {At(One, One)},
      {At(0, 0), At(One, One), At(2 * One, 2 * One)},
      {At(120, 133), At(-27, 7), At(-299, -6)},  // rounding hides the first point from the last
      round,
  };
  // Starts as a box, so that the loop can see that a refused Set leaves the old corners in place.
  HuxPolygon polygon(Half, Half);
  for (const std::vector<Vector2D>& points : refused) {
    EXPECT_FALSE(polygon.Set(points)) << points.size() << " points";
    EXPECT_THAT(Corners(polygon),
                ElementsAre(At(-Half, -Half), At(Half, -Half), At(Half, Half), At(-Half, Half)));
  }
}

TEST(HuxPolygon, OverlapsBeginBehindTheEdge) {
  const HuxPolygon box(Half, Half);
  auto overlap = [&](Vector2D at, const HuxPolygon& other) {
    return box.Overlaps(Origin, Matrix2D::Identity, other, at, Matrix2D::Identity);
  };
  // The turn by 0 shrinks both boxes by 10 of 65536.
  EXPECT_TRUE(overlap(Origin, box));
  EXPECT_TRUE(overlap(At(65526, 0), box));
  EXPECT_FALSE(overlap(At(65527, 0), box));
  EXPECT_FALSE(overlap(At(One, 0), box));
  // A polygon without corners overlaps nothing, even in the same spot.
  EXPECT_FALSE(overlap(Origin, HuxPolygon()));
}

TEST(HuxPolygon, CirclesTouchTheLinesOfTheEdges) {
  const HuxPolygon box(Half, Half);
  const Fixed quarter = FixedMath::PiOverTwo;
  // A circle is measured against the line of each edge, not against the corner. With the box
  // turned by an eighth, a circle at x lies x / 1.414 along both normals, and half a tile for the
  // box and half for the radius give a limit of 1.414 tiles, or 92681. The corner itself would end
  // the reach at about 1.207 tiles.
  const struct {
    Vector2D Position;
    Fixed Angle;
    bool Touches;
  } cases[] = {
      {At(65547, 0), 0, true},  // a cosine a little below 1 draws the circle nearer
      {At(65548, 0), 0, false},
      {At(65000, 65000), 0, true},  // beyond the corner, yet within reach of both edges
      {At(0, -65546), quarter, true},
      {At(0, -65547), quarter, false},
      {At(92681, 0), quarter / 2, true},
      {At(92682, 0), quarter / 2, false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(HuxCirclePolygonCollider::FastCollisionCheck(c.Position, Half, Origin, box, c.Angle), c.Touches)
        << c.Position.ToString() << " " << c.Angle;
  }
  // Two circles need less than the sum of their radii between them; exactly one tile is a miss.
  EXPECT_FALSE(HuxCircleCircleCollider::FastCircleCircleCollisionCheck(Origin, Half, At(One, 0), Half));
  EXPECT_TRUE(HuxCircleCircleCollider::FastCircleCircleCollisionCheck(Origin, Half, At(One - 1, 0), Half));
}

// Random weapons against crates and players. The number stands for every shape and every answer; it only
// changes when the outcome of matches changes.
TEST(HuxPolygon, GivesTheSameAnswersForEver) {
  // The seed and the order of the draws are part of the result: another draw, or Y before X, would
  // change all that comes after it.
  HuxRandom random(7);
  const HuxPolygon crate = Hull({{Half, Half}, {-Half, Half}, {-Half, -Half}, {Half, -Half}});
  std::int64_t hash = 0;
  int circles = 0, boxes = 0;
  for (int i = 0; i < 2000; i++) {
    std::vector<Vector2D> points(6);
    for (Vector2D& point : points) {
      // 655 is about a hundredth of a tile, so the points lie within about two tiles of the
      // origin.
      point.X = (random.NextInt(400) - 200) * Fixed{655};
      point.Y = (random.NextInt(400) - 200) * Fixed{655};
    }
    const HuxPolygon weapon = Hull(points);
    // 64 steps of 6433 make about one full turn, beginning a quarter turn below zero.
    const Fixed angle = random.NextInt(64) * Fixed{6433} - FixedMath::PiOverTwo;
    Vector2D target;
    target.X = (random.NextInt(600) - 300) * Fixed{655};
    target.Y = (random.NextInt(600) - 300) * Fixed{655};
    const bool circle = HuxCirclePolygonCollider::FastCollisionCheck(target, Half, Origin, weapon, angle);
    const bool box = weapon.Overlaps(Origin, Matrix2D(angle), crate, target, Matrix2D::Identity);
    circles += circle;
    boxes += box;
    // The normals go in beside the answers, so a hull that changes shows up even where the hits
    // stay the same.
    for (Fixed value : {Fixed{weapon.VertexCount}, weapon.Normals[0].X,
                        weapon.Normals[weapon.VertexCount - 1].Y, Fixed{circle}, Fixed{box}}) {
      hash = hash * 31 + value;
    }
  }
  // The two counts tell which of the checks has moved when the number below differs.
  EXPECT_EQ(circles, 582);
  EXPECT_EQ(boxes, 652);
  EXPECT_EQ(hash, 8688068333032202231);
}

}  // namespace
}  // namespace nimbrel::hux
