/*
 * Runs the path search on levels built by hand and checks the tiles it returns, from simple
 * detours up to a hash over hundreds of random paths. Level makes open ground, Fill puts walls on
 * it, and Find searches it with a pathfinder made for that one call. Tile 0,0 lies in the middle
 * of a level. A path lists its tiles from start to target, both included, and an empty optional
 * means that there is none.
 */
#include "engine/hux/pathfinding/Pathfinder.h"

#include <gmock/gmock.h>

#include "engine/hux/math/HuxRandom.h"
#include "support/ConsoleLines.h"

namespace nimbrel::hux {
namespace {

using testing::ElementsAre;
using testing::Optional;

using Path = std::optional<std::vector<Vector2D>>;
using Blocked = HuxTilePoints<bool>;
using Penalties = HuxTilePoints<Fixed>;

HuxTileContainer Level(int width, int height) {
  const std::size_t size = width * height;
  return {width, height, std::vector<HuxTileCollision>(size), std::vector(size, VornTileType::Ground),
          std::vector<VornTileType>(size)};
}

std::size_t Index(const HuxTileContainer& level, int x, int y) {
  // Rows follow one another from the lowest y: in a 10 x 10 level tile 1,0 is number 1 + 5 + (0 +
  // 5) * 10 = 56.
  return x + level.HalfWidth + (y + level.HalfHeight) * level.Width;
}
void Fill(HuxTileContainer& level, int x, int y) {
  level.TileCollisionData[Index(level, x, y)] = HuxTileCollision::Fill;
}

Path Find(const HuxTileContainer& level, Vector2D from, Vector2D to, const Blocked& blocked = {},
          const Penalties& penalties = {}) {
  // The pathfinder is new for each call, so walls filled in since the last search count.
  return Pathfinder(level, FixedMath::One).FindPath(from, to, blocked, penalties, 0);
}
Vector2D T(int x, int y) {
  return Vector2D::Tiles(x, y);
}

struct PathfinderTest : testing::Test {
  // The fixture is made anew for each test, so no lines of an earlier test are in here.
  tests::ConsoleLines Lines;
};

TEST_F(PathfinderTest, WalksAroundWallsAndPastTheirCorners) {
  HuxTileContainer level = Level(10, 10);
  EXPECT_THAT(Find(level, Vector2D::TileCenter(0, 0), Vector2D::TileCenter(3, 1)),
              Optional(ElementsAre(T(0, 0), T(1, 1), T(2, 1), T(3, 1))));
  // The wall spans y from -2 to 2, and the way leads over its upper end through 1,3.
  for (int y = -2; y <= 2; y++) Fill(level, 1, y);
  EXPECT_THAT(Find(level, Vector2D::TileCenter(0, 0), Vector2D::TileCenter(3, 1)),
              Optional(ElementsAre(T(0, 0), T(0, 1), T(0, 2), T(1, 3), T(2, 2), T(3, 1))));
  // Start and target fall into the same tile, which gives no path rather than a path of one tile.
  EXPECT_EQ(Find(level, Vector2D::TileCenter(0, 0), T(0, 0)), std::nullopt);
}

TEST_F(PathfinderTest, SqueezesPastOneWallButNotBetweenTwo) {
  HuxTileContainer level = Level(10, 10);
  Fill(level, 0, 1);
  EXPECT_THAT(Find(level, T(0, 0), T(1, 1)), Optional(ElementsAre(T(0, 0), T(1, 1))));
  // With 0,1 and 1,0 both solid the diagonal step is shut, so the path needs more than its two end
  // tiles.
  Fill(level, 1, 0);
  EXPECT_THAT(Find(level, T(0, 0), T(1, 1)), Optional(testing::SizeIs(testing::Gt(2u))));
  // What the match has put there blocks its own tile only.
  Blocked crates(10, 10);
  crates.Set(0, 1, true);
  crates.Set(1, 0, true);
  EXPECT_THAT(Find(Level(10, 10), T(0, 0), T(1, 1), crates), Optional(ElementsAre(T(0, 0), T(1, 1))));
}

TEST_F(PathfinderTest, StartsAndEndsOnTheNearestFreeCorner) {
  HuxTileContainer level = Level(20, 20);
  // The target below is 3.5,0.5. Two thirds less on both axes is about 2.83,-0.17, and that lies
  // in tile 2,-1, where the path ends.
  Fill(level, 3, 0);
  // From the middle of the wall the first free tile lies two thirds of a tile down and left.
  EXPECT_THAT(Find(level, T(0, 0), Vector2D::TileCenter(3, 0)),
              Optional(ElementsAre(T(0, 0), T(1, -1), T(2, -1))));
  // A solid block of 9 x 9 tiles with the target in its middle leaves no free tile near enough to
  // end on.
  for (int x = -1; x <= 7; x++) {
    for (int y = -4; y <= 4; y++) Fill(level, x, y);
  }
  EXPECT_EQ(Find(level, T(-5, 0), Vector2D::TileCenter(3, 0)), std::nullopt);
}

TEST_F(PathfinderTest, AvoidsWhatIsNextToDanger) {
  HuxTileContainer level = Level(10, 10);
  level.TileTypeData[Index(level, 0, 0)] = VornTileType::Dangerous;
  level.TileTypeData[Index(level, 2, 0)] = VornTileType::Dangerous2X;
  const HuxTileContainer other = Level(10, 10);
  const Pathfinder first(level, FixedMath::One), second(other, FixedMath::One);
  const Penalties& penalties = first.GetStaticPenaltyTree();
  EXPECT_EQ(penalties.Get(0, 0), 0);
  EXPECT_EQ(penalties.Get(-1, -1), 5 * FixedMath::One);
  // Tile 1,1 touches both dangerous tiles and takes the higher penalty of 10, not the sum of 15.
  EXPECT_EQ(penalties.Get(1, 1), 10 * FixedMath::One);
  // A second pathfinder alive at the same time keeps the penalties of its own level, where nothing
  // is dangerous.
  EXPECT_EQ(second.GetStaticPenaltyTree().Get(1, 1), 0);
  const Path past = first.FindPath(T(-3, 1), T(4, 1), {}, penalties, 0);
  // Along y = 1 the tiles from x = -1 to 3 touch the danger, so the path swings up to y = 2, out
  // of its reach.
  EXPECT_THAT(past, Optional(testing::Contains(T(0, 2))));
}

TEST_F(PathfinderTest, GivesUpOnAClosedRoom) {
  // There is no wall around the level: the search could go on for ever.
  auto find = [](int room) {
    HuxTileContainer level = Level(100, 100);
    // The walls close a square around the target at 0,0, while the start at -40,0 lies outside it.
    for (int i = -room; i <= room; i++) {
      for (int wall : {-room, room}) Fill(level, i, wall), Fill(level, wall, i);
    }
    return Find(level, T(-40, 0), T(0, 0));
  };
  // The search stops when its heap of open tiles has reached about 3000. The last digit is left
  // open, as is the number of iterations.
  const auto givenUp =
      testing::MatchesRegex("Inifine loop\\? 300[0-9] open heap size, [0-9]+ iterations 0 id");
  EXPECT_EQ(find(2), std::nullopt);
  EXPECT_THAT(Lines.back(), testing::Not(givenUp));  // a small room is noticed early
  EXPECT_EQ(find(25), std::nullopt);
  EXPECT_THAT(Lines.back(), givenUp);
}

// A level strewn with everything that costs or blocks.
HuxTileContainer WildLevel(HuxRandom& random, int width, int height) {
  HuxTileContainer level = Level(width, height);
  for (int i = 0; i < width * height; i++) {
    // All three numbers are drawn for each tile, used or not, so a changed threshold does not
    // shift the draws of the tiles after it.
    const int wall = random.NextInt(100), ground = random.NextInt(100), overlay = random.NextInt(100);
    if (wall < 30) {
      level.TileCollisionData[i] = wall < 25 ? HuxTileCollision::Fill : HuxTileCollision::CornerLL;
    }
    level.TileTypeData[i] = ground < 10   ? VornTileType::DeepWater
                            : ground < 20 ? VornTileType::ShallowWater
                            : ground < 30 ? VornTileType::House
                            : ground < 33 ? VornTileType::Dangerous
                                          : VornTileType::Ground;
    if (overlay < 10) level.SpecialTypeData[i] = VornTileType::Bush;
  }
  return level;
}

// The number stands for every step of every path; it only changes when bots walk other ways.
TEST_F(PathfinderTest, FindsTheSamePathsForEver) {
  const struct {
    int Width, Height, Levels;
    std::uint64_t Hash;
  } cases[] = {
      {40, 40, 20, 6708692685390506780u},
      {41, 31, 20, 11221054210507108816u},  // odd sizes read the walls of the level elsewhere
      {700, 24, 2, 9600867562480539314u},
  };
  for (const auto& [width, height, levels, expected] : cases) {
    std::uint64_t hash = 0;
    for (int seed = 1; seed <= levels; seed++) {
      // One generator, seeded with the number of the level, supplies the tiles, the crates and the
      // end points in turn. An added or moved draw changes all that follow, and with them the
      // hash.
      HuxRandom random(seed);
      const HuxTileContainer level = WildLevel(random, width, height);
      const Pathfinder pathfinder(level, FixedMath::One);
      Blocked crates(width, height);
      for (int i = 0; i < width; i++) {
        const int x = random.NextInt(width) - width / 2;
        const int y = random.NextInt(height) - height / 2;
        crates.Set(x, y, true);
      }
      // Anywhere on the level, in eighths of a tile.
      auto draw = [&random](int size) { return (random.NextInt(size * 8) - size * 4) * Fixed{8192}; };
      for (int i = 0; i < 10; i++) {
        Vector2D from, to;
        // For a width of 40 this draws -160 to 159 eighths, so x runs from -20 to 19.875. The four
        // draws are separate statements because their order must be fixed, and C++ leaves the
        // order of function arguments open.
        from.X = draw(width);
        from.Y = draw(height);
        to.X = draw(width);
        to.Y = draw(height);
        // Odd searches weigh the danger on the level and even ones ignore it, so the hash covers
        // both.
        const Path path =
            pathfinder.FindPath(from, to, crates, i % 2 ? pathfinder.GetStaticPenaltyTree() : Penalties(), i);
        // A search without a result adds 7, so a path that is lost or newly found changes the hash
        // too.
        if (!path) hash = hash * 31 + 7;
        for (const Vector2D& tile : path.value_or(std::vector<Vector2D>())) {
          // Negative coordinates wrap around in the unsigned sum, which is well defined.
          // Multiplying by 31 before each addition makes the order of the tiles count.
          hash = hash * 31 + FixedMath::ToInt(tile.X);
          hash = hash * 31 + FixedMath::ToInt(tile.Y);
        }
      }
    }
    EXPECT_EQ(hash, expected) << width << " x " << height;
  }
}

}  // namespace
}  // namespace nimbrel::hux
