/*
 * Checks contacts between circles and boxes, the impulse that stops a body, rays against a body,
 * and what a destroyed body leaves behind. Positions are fixed-point numbers with 65536 to the
 * tile, so results carry small errors, which the tests either state exactly or allow for. A
 * manifold is used in order: find the contact, initialize, apply the impulse, correct the
 * position.
 */
#include "engine/hux/collision/HuxManifold.h"

#include <gtest/gtest.h>

#include "engine/hux/core/HuxInstance.h"

namespace nimbrel::hux {
namespace {

constexpr Fixed Half = FixedMath::Half;

TEST(HuxManifold, MeasuresHowCirclesOverlap) {
  HuxBody a, b;
  const HuxCircleCollider circleA(a, Half, false, 0, 1), circleB(b, Half, false, 0, 1);
  HuxManifold manifold;

  b.Position = Vector2D::Tiles(1, 0);
  manifold.HandleCollision(circleA, circleB);
  // At a distance of exactly both radii the circles do not touch yet.
  EXPECT_EQ(manifold.ContactCount, 0);

  b.Position.X = 58982;
  manifold.HandleCollision(circleA, circleB);
  EXPECT_EQ(manifold.ContactCount, 1);
  // 58982 is 0.9 of a tile, which would leave 6554. The distance comes out as 58880, hence 6656,
  // and dividing by that shorter distance makes the normal a little longer than 65536.
  EXPECT_EQ(manifold.Penetration, 6656);
  EXPECT_EQ(manifold.Normal.X, 65649);

  // With both centres in one spot there is no direction, so the normal falls back to the x axis
  // and the depth to one radius.
  b.Position = a.Position;
  manifold.HandleCollision(circleA, circleB);
  EXPECT_EQ(manifold.Penetration, Half);
  EXPECT_EQ(manifold.Normal, Vector2D::Tiles(1, 0));
}

TEST(HuxManifold, StopsACircleAtAWall) {
  HuxBody ball, wall;
  // A mass of 0 makes the wall immovable, so the ball takes the whole correction; the last line of
  // the test relies on it.
  wall.SetMass(0);
  wall.CanRotate = ball.CanRotate = false;
  // The ball reaches to -0.4 and the wall begins at -0.5, so they overlap by a tenth of a tile.
  ball.Position = Vector2D::FromDoubles(-0.9, 0);
  ball.Velocity = Vector2D::Tiles(2, 0);
  const HuxCircleCollider circle(ball, Half, false, 0, 1);
  const HuxPolygonCollider box(wall, HuxPolygon(Half, Half), false, 0, 1);

  HuxManifold manifold;
  manifold.HandleCollision(circle, box);
  ASSERT_EQ(manifold.ContactCount, 1);
  manifold.Initialize();
  manifold.ApplyImpulse();
  EXPECT_NEAR(static_cast<double>(ball.Velocity.X), 0, 50);
  manifold.PositionalCorrection();
  // The manifold keeps its old depth until the collision is handled again.
  manifold.HandleCollision(circle, box);
  EXPECT_LT(manifold.Penetration, 50);
  EXPECT_EQ(wall.Position, Vector2D());
}

TEST(HuxBody, CastsARayAgainstItsShapes) {
  HuxBody body;
  body.Position = Vector2D::Tiles(5, 0);
  body.EntityType = 1;
  // The circle is on layer 3, which the mask 8 contains and the mask 4 does not.
  HuxCircleCollider circle(body, FixedMath::One, false, 3, 0);
  body.Colliders = {&circle};
  std::vector<BitMaskQuery> hits;
  body.RayCastAll({}, Vector2D::Tiles(3, 0), 8, false, hits);  // ends before it
  body.RayCastAll({}, Vector2D::Tiles(9, 0), 4, false, hits);  // another layer
  EXPECT_TRUE(hits.empty());
  body.RayCastAll({}, Vector2D::Tiles(9, 0), 8, false, hits);
  ASSERT_EQ(hits.size(), 1u);
  // The circle around 5 with a radius of 1 is entered at 4; 300 is less than a hundredth of a
  // tile.
  EXPECT_NEAR(static_cast<double>(hits[0].CollisionPoint.X), 4 * 65536, 300);
  EXPECT_EQ(hits[0].EntityHit, 1);
}

TEST(HuxInstance, LeavesNoTraceOfADestroyedBodyInItsNeighbours) {
  HuxInstance world;
  HuxBody &table = world.AddPendingBody(), &cup = world.AddPendingBody();
  world.AddAllPendingBodies();
  const HuxCircleCollider top(table, Half, false, 0, 1), bottom(cup, Half, false, 0, 1);
  // Both bodies hold the contact, each with its own collider first, so destroying one has to clear
  // the list of the other and wake it.
  table.AddCollision({&top, &bottom, {}, {}});
  cup.AddCollision({&bottom, &top, {}, {}});
  cup.Sleeping = true;
  world.DestroyBody(table);
  EXPECT_FALSE(cup.Sleeping);
  EXPECT_FALSE(cup.AnyActiveCollidersAreSleeping());
  EXPECT_TRUE(cup.GetActiveCollisions().empty());
}

}  // namespace
}  // namespace nimbrel::hux
