/*
 * Checks how circles are pushed out of solid tiles and bounce, and where throws, blinks and lines
 * end, mostly to the exact raw unit. Maps are drawn as text, with 0,0 in the middle and the
 * highest row on top. A circle is moved first and resolved afterwards, and the collider changes
 * its position and velocity in place, so repeated moves carry on from the last result. The final
 * test puts the results of many such calls into one hash.
 */
#include "engine/hux/collision/HuxTileCollider.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "describe/Hash.h"
#include "support/TileMap.h"

namespace nimbrel::hux {
namespace {

using testing::ElementsAre;
using tests::TileMap;

constexpr Fixed One = FixedMath::One;
constexpr Fixed Half = FixedMath::Half;
constexpr Fixed Step = 1966;  // what a match moves things by: a little less than a thirtieth

constexpr Vector2D Raw(Fixed x, Fixed y) {
  return {x, y};
}

// A circle of half a tile.
struct Circle {
  Vector2D Position, Velocity;
  // The result refers to this circle's Position and Velocity, through which the collider's changes
  // come back, so the circle has to outlive it. Restitution is not scaled by One: 1 already turns
  // a speed of One into -One.
  HuxMovingCircle Moving(Fixed restitution = 0) { return {Position, Velocity, Half, restitution}; }
  void Move(const HuxTileContainer& map, Fixed step = Step, Fixed restitution = 0) {
    Position.Add(Vector2D::Mul(Velocity, step));
    HuxTileCollider(map).NaiveCircleResolver(Moving(restitution), step);
  }
};

TEST(HuxTileCollider, PushesACircleOutOfATile) {
  const auto wall = TileMap({"...#", "...."});    // at 1,0
  const auto corner = TileMap({"..L.", "...."});  // at 0,0
  struct Case {
    const char* What;
    const HuxTileContainer& Map;
    Vector2D Position, Velocity;
    bool Hit;
    Vector2D PositionAfter, VelocityAfter;
  };
  // Touching counts as a hit at a side but not at a diagonal. In the corner case the circle ends
  // 65536 - 42234 = 23302 raw units from the tile's corner on both axes, where exact arithmetic
  // would give 23170. A circle in the middle of a tile is reported but left alone. The bounce off
  // the diagonal turns a speed of 65536 into 65548, a slight gain.
  const Case cases[] = {
      {"at a side", wall, Raw(49152, Half), Raw(One, 0), true, Raw(Half, Half), Raw(-One, 0)},
      {"touching it", wall, Raw(Half, Half), Raw(One, 0), true, Raw(Half, Half), Raw(-One, 0)},
      {"at a corner", wall, Raw(49152, -16384), {}, true, Raw(42234, -23302), {}},
      {"within, with no way out", wall, Raw(98304, Half), Raw(One, 0), true, Raw(98304, Half), Raw(One, 0)},
      {"at a diagonal", corner, Raw(49152, 49152), Raw(-One, 0), true, Raw(55939, 55939), Raw(12, 65548)},
      {"touching it, which is free", corner, Raw(55939, 55939), Raw(-One, 0), false, Raw(55939, 55939),
       Raw(-One, 0)},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.What);
    Circle circle{c.Position, c.Velocity};
    EXPECT_EQ(HuxTileCollider(c.Map).OnePass(circle.Moving(1)), c.Hit);
    EXPECT_EQ(circle.Position, c.PositionAfter);
    EXPECT_EQ(circle.Velocity, c.VelocityAfter);
  }
}

TEST(HuxTileCollider, FastCirclesGoInStepsAndStopAtWalls) {
  const auto map = TileMap({"......#.", "........"});
  const auto move = [&](Fixed y, Fixed velocity, Fixed step) {
    Circle circle{Raw(-3 * One, y), Raw(velocity, 0)};
    circle.Move(map, step);
    return circle.Position.X;
  };
  EXPECT_EQ(move(-Half, 16 * One, Step), -3 * One + 16 * Step);  // one pass
  // 1966 / 41 is cut to 47, so each step covers 20 * 47 = 940 and all of them 38540, where one
  // pass would give 39320.
  EXPECT_EQ(move(-Half, 20 * One, Step), -3 * One + 38540);      // 41 steps, each rounded
  // A circle of half a tile can get to 1.5, or 98304, at most; unhindered, this move would end at
  // 6.
  EXPECT_EQ(move(Half, 100 * One, 3 * Step), 98227);             // not through the wall at 2.0
}

TEST(HuxTileCollider, CirclesAndBoxesThatStandStill) {
  // The calls share this circle, so the later ones start from what went before: the circle call
  // leaves it at -0.5, and the box pushes it on to -0.75.
  Circle circle{Raw(0, 0), Raw(One, 0)};
  EXPECT_FALSE(HuxTileCollider::CircleResolveCircle(circle.Moving(), Raw(One, 0), Half));  // touching
  EXPECT_FALSE(HuxTileCollider::CircleResolveCircle(circle.Moving(), {}, Half));           // no direction
  EXPECT_TRUE(HuxTileCollider::CircleResolveCircleContinouous(circle.Moving(1), Raw(One, 0), One, Step));
  EXPECT_EQ(circle.Position, Raw(-Half, 0));
  EXPECT_EQ(circle.Velocity, Raw(-One, 0));
  EXPECT_TRUE(HuxTileCollider::BoxResolveCircleContinouous(circle.Moving(), Raw(One / 4, 0), Step));
  EXPECT_EQ(circle.Position, Raw(-49152, 0));
}

// Each bounce adds a little speed, and here there are many.
TEST(HuxTileCollider, BladesInNarrowPassagesStaySlowEnoughToCompute) {
  const auto map = TileMap({"######",    //
                            "#....#",    //
                            "######",    //
                            "......"});  //
  // The passage is one tile high and so is the blade, which touches both walls from the start.
  Circle blade{Raw(0, Half), Raw(10 * One, 5 * One)};
  for (int frame = 0; frame < 300; ++frame) blade.Move(map, Step, 1);
  EXPECT_LT(blade.Velocity.Magnitude(), FixedMath::Create(200));
  // ToInt rounds down, so 0 means that the blade's centre is still in its own row.
  EXPECT_EQ(FixedMath::ToInt(blade.Position.Y), 0);
}

TEST(HuxTileCollider, TellsPlayersWhatTheyTouch) {
  struct Contacts final : HuxTileContacts {
    // Both calls go into one list, so that their order counts, and the first touch also shows that
    // no clear follows it.
    std::vector<std::string> Heard;
    void SetLastCollidedWith(int x, int y, VornTileType type, int offset) override {
      Heard.push_back(fmt::format("{},{} {} {}", x, y, describe::EnumName(type), offset));
    }
    void ClearLastCollidedWith(int offset) override { Heard.push_back(fmt::format("clear {}", offset)); }
  };
  const auto map = TileMap({"!C..",    //
                            "..?.",    //
                            "....",    //
                            "...."});  //
  const auto touch = [&](Fixed x, Fixed y) {
    Contacts contacts;
    Circle circle{Raw(x, y), {}};
    HuxTileCollider(map).OnePass(circle.Moving(), &contacts, 3);
    return contacts.Heard;
  };
  EXPECT_THAT(touch(-One, One - 1), ElementsAre("-2,1 Dangerous 3", "-1,1 Cliff 3"));
  EXPECT_THAT(touch(Half, 0), ElementsAre("0,0 Dangerous2X 3", "clear 3"));
}

TEST(HuxTileCollider, ThrowsLandBeforeWhatIsBlocked) {
  const auto map = TileMap({"........",    //
                            "......#.",    //
                            ".....H..",    //
                            "........"});  //
  struct Case {
    Vector2D Start, Target, End;
  };
  // The first throw is 5 tiles long, 3 across and 4 up, and lands 3 and 4 raw units short. The
  // second has no length and stays put, although its tile is the house at 1,-1. The third stops
  // half a tile before the wall at 2,0.
  const Case cases[] = {
      {Raw(-3 * One, -One), Raw(0, -One + 4 * One),
       Raw(-3 * One + 196605, -One + 262140)},  // free, but rounded
      {Raw(One, -Half), Raw(One, -Half), Raw(One, -Half)},
      {Raw(-2 * One, Half), Raw(2 * One + Half, Half), Raw(One + Half, Half)},
      {Raw(124518, Half), Raw(144179, Half), Raw(137970, Half)},  // 0.3 away, comes down after 0.2
  };
  for (const Case& c : cases) {
    EXPECT_EQ(
        HuxTileCollider::ClipThrownProjectilePosition(c.Start.X, c.Start.Y, c.Target.X, c.Target.Y, map),
        c.End);
  }
}

TEST(HuxTileCollider, BlinksAsFarAsThereIsRoom) {
  const auto map = TileMap({"........", "....##.."});
  const HuxTileCollider collider(map);
  const Vector2D start(-One - Half, -Half), right = Raw(One, 0);
  const auto blink = [&](Fixed distance) {
    return collider.GetBlinkTargetPosition(start, right, distance, Half);
  };
  // From -1.5, 4 tiles end at 2.5, just past the wall that reaches from 0 to 2. 3 tiles would end
  // at 1.5, within it, so the target falls back to -1.
  EXPECT_EQ(blink(4 * One), start + Raw(4 * One, 0));
  EXPECT_EQ(blink(3 * One), start + Raw(Half, 0));
  EXPECT_EQ(blink(0), std::nullopt);
}

TEST(HuxTileCollider, CountsWhatBlocksALine) {
  HuxTilePoints<bool> blocked(8, 8);
  blocked.Set(0, 1, true);
  blocked.Set(1, 0, true);
  blocked.Set(2, 2, true);
  const auto count = [&](int x, int y) {
    return HuxTileCollider::GetCollisionTilesAlongBresenhamLine(0, 0, x, y, blocked);
  };
  EXPECT_EQ(count(1, 2), 1);  // over 0,1
  EXPECT_EQ(count(2, 1), 1);  // over 1,0
  // The end tile counts too: the way leads over 1,1, which is free, to 2,2.
  EXPECT_EQ(count(2, 2), 1);
  EXPECT_EQ(count(-3, -1), 0);
  EXPECT_EQ(HuxTileCollider::GetCollisionTilesAlongBresenhamLine(-1, 0, -1, 0, TileMap({"#.", ".."})), 1);
}

// Everything at once, in a street of all kinds of tiles. The number holds on every device and compiler; it
// was checked against an independent program.
TEST(HuxTileCollider, ComesOutTheSameToTheLastBit) {
  const auto map = TileMap({"~..............~",    //
                            "..F77..#....HH..",    //
                            "..#..#...J......",    //
                            "...L.J..##..L7..",    //
                            ".7..........#..F",    //
                            "..##..F7..HH#...",    //
                            "..#J.....LJ.....",    //
                            "....#.#......F#.",    //
                            "#....7...L#....J",    //
                            "...J....#..7...."});  //
  const HuxTileCollider collider(map);
  // The order of the draws, like that of the hashed results, is part of the expected number: a
  // call added, dropped or moved in the loop changes it.
  HuxRandom random(1);
  describe::Hasher hasher;
  const auto add = [&](const Vector2D& point) { describe::AddToHash(hasher, point); };
  for (int round = 0; round < 4000; ++round) {
    // Places are in 64ths of a tile, 1 << 10 raw units, counted from the map's lower left; solid
    // tiles are not left out.
    const Fixed x = random.NextInt(16 * 64), y = random.NextInt(10 * 64);
    const Fixed velocityX = random.NextInt(4000), velocityY = random.NextInt(4000);
    const int restitution = random.NextInt(2);
    Circle circle{Raw((x << 10) - 8 * One, (y << 10) - 5 * One),
                  Raw((velocityX - 2000) * 1000, (velocityY - 2000) * 1000)};
    Vector2D direction = circle.Velocity;
    direction.Normalize();
    const Fixed blink = 4 * One + random.NextInt(1000);
    const auto blinkTarget = collider.GetBlinkTargetPosition(circle.Position, direction, blink, Half);
    hasher.Add(blinkTarget.has_value());
    if (blinkTarget) add(*blinkTarget);
    const Vector2D target = circle.Position + circle.Velocity;
    add(HuxTileCollider::ClipThrownProjectilePosition(circle.Position.X, circle.Position.Y, target.X,
                                                      target.Y, map));
    hasher.Add(static_cast<std::uint64_t>(HuxTileCollider::GetCollisionTilesAlongBresenhamLine(
        FixedMath::ToInt(circle.Position.X), FixedMath::ToInt(circle.Position.Y), FixedMath::ToInt(target.X),
        FixedMath::ToInt(target.Y), map)));
    for (int step = 0; step < 5; ++step) circle.Move(map, Step, restitution);
    add(circle.Position);
    add(circle.Velocity);
  }
  EXPECT_EQ(hasher.Value(), 0x91b83567930560ab);
}

}  // namespace
}  // namespace nimbrel::hux
