/*
 * Checks loading and saving of tile maps, lookups by tile and by world position, jumps, starting
 * places, the groups of connected bushes and houses, and the painting of special tiles over
 * ground. Tiles are asked for round the centre, while groups count columns and rows from the lower
 * left, and several tests rest on turning one into the other: on a map of 8 by 8, tile 1,2 of a
 * group lies at -3,-2.
 */
#include "engine/hux/collision/HuxTileContainer.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "engine/hux/util/HuxBitStream.h"
#include "support/TileMap.h"

namespace nimbrel::hux {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using tests::TileMap;
using Bytes = std::vector<std::uint8_t>;

constexpr Fixed One = FixedMath::One;
constexpr Fixed Half = FixedMath::Half;

TEST(HuxTileContainer, KeepsItsFormInTheLevelFile) {
  const Bytes twoTiles{0x02, 0x00, 0x01, 0x00, 0x10, 0x0C, 0x04};
  const auto map = HuxTileContainer::Deserialize(twoTiles);
  EXPECT_THAT(map.TileTypeData, ElementsAre(VornTileType::Ground, VornTileType::Ground));
  EXPECT_THAT(map.SpecialTypeData, ElementsAre(VornTileType::None, VornTileType::None));
  EXPECT_EQ(map.Serialize(), twoTiles);

  const auto all = TileMap({"#LJF7.", "~-HDBC", "ER!?*c", "^v<>xX", "$....."});
  const auto again = HuxTileContainer::Deserialize(all.Serialize());
  EXPECT_EQ(again.TileCollisionData, all.TileCollisionData);
  EXPECT_EQ(again.TileTypeData, all.TileTypeData);
  EXPECT_EQ(again.SpecialTypeData, all.SpecialTypeData);
  EXPECT_EQ(again.HouseTileGroup.GetGroupCount(), 1);
}

TEST(HuxTileContainer, RefusesBrokenLevelFiles) {
  // The 24 zero bits give the reader more to go on with, so a file of one tile is not refused
  // merely for being short.
  const auto file = [](int width, int height, int firstBits, int count) {
    HuxBitStream stream;
    stream.WriteUInt16(width);
    stream.WriteUInt16(height);
    stream.WriteIntFixedBits(firstBits, count, false);
    stream.WriteIntFixedBits(0, 24, false);
    return stream.ToByteArray();
  };
  const std::pair<const char*, Bytes> cases[] = {
      {"nothing", {}},
      {"cut", {0x02, 0x00, 0x01, 0x00, 0x10, 0x0C}},
      {"gigabytes", file(65535, 65535, 0, 4)},
      {"first tile like the one before", file(1, 1, 1, 1)},
      {"unknown solid part", file(1, 1, 0b0110, 4)},
      {"unknown kind", file(1, 1, 0b0001'011011, 10)},
  };
  // One less than the kind refused above, so the refusal hangs on the kind and not on the form of
  // the file.
  EXPECT_NO_THROW(HuxTileContainer::Deserialize(file(1, 1, 0b0001'011010, 10)));
  for (const auto& [what, bytes] : cases)
    EXPECT_THROW(HuxTileContainer::Deserialize(bytes), StreamError) << what;

  // A map of 2048 by 2048 has 4194304 tiles, and 262144 bytes hold at most half a bit for each.
  Bytes large(1 << 18, 0xFF);
  large[0] = large[2] = 0;
  large[1] = large[3] = 0x08;
  EXPECT_THROW(HuxTileContainer::Deserialize(large), StreamError);
}

TEST(HuxTileContainer, LooksUpTilesRoundItsCentre) {
  const auto even = TileMap({"B~H.", "-HHH"});  // x -2 to 1, y -1 to 0
  // Tiles lie in one array, lowest row first: 2,-1 gives (2 + 2) + 0 * 4 = 4, the Bush. The left
  // side is not treated so: -3,0 would give -1 + 4 = 3, a House, yet the answer is DeepWater.
  const auto type = [&](int x, int y) { return even.GetTileTypeData(x, y); };
  EXPECT_EQ(type(-2, -1), VornTileType::ShallowWater);
  EXPECT_EQ(type(2, -1), VornTileType::Bush);  // the row above begins there
  EXPECT_EQ(type(2, 0), VornTileType::DeepWater);
  EXPECT_EQ(type(-3, 0), VornTileType::DeepWater);
  EXPECT_EQ(type(0, 1), VornTileType::DeepWater);
  EXPECT_EQ(even.GetTileTypeAtWorld(-1, -1), VornTileType::House);
  EXPECT_EQ(even.GetSpecialTileTypeData(-3, 0), VornTileType::None);
  EXPECT_EQ(even.GetTileCollisionData(-3, 0), HuxTileCollision::None);
  const auto odd = TileMap({"~~~", "~~.", "~~~"});
  EXPECT_EQ(odd.GetTileTypeData(1, 0), VornTileType::Ground);

  // Left of the map a step costs One, like ground, although the type there is DeepWater, which
  // costs 3 within the map.
  const std::pair<int, Fixed> costs[] = {{-2, 2 * One}, {-1, 3 * One}, {0, 3 * Half}, {1, One}, {-3, One}};
  for (const auto& [x, cost] : costs) EXPECT_EQ(even.GetPathfinderHeuristicScale(x, 0), cost) << x;
}

TEST(HuxTileContainer, JumpsLandBeyondTheCliff) {
  const auto map = TileMap({"........",                         //  3
                            "..CC....",                         //  2
                            "..CEC...",                         //  1
                            "...CEC##",                         //  0
                            "...E.C##",                         // -1
                            "....##..",                         // -2
                            "#.......",                         // -3
                            "........"});                       // -4
  EXPECT_EQ(map.GetJumpTarget(-1, 1), Vector2D::Tiles(-1, 3));  // up before left
  // The cliff at -1,0 is one tile thick, and the landing is the tile right behind it.
  EXPECT_EQ(map.GetJumpTarget(-1, -1), Vector2D::Tiles(-1, 1));
  EXPECT_EQ(map.GetJumpTarget(0, -1), Vector2D::Tiles(3, -2));  // sideways, two tiles on, it sinks
  EXPECT_EQ(map.GetJumpTarget(-4, 3), Vector2D::Tiles(-4, 3));  // no cliff
}

TEST(HuxTileContainer, FindsPlacesToStartFrom) {
  const auto map = TileMap({"~~~~~~",    //
                            "~.B#H~",    //
                            "~.$-.~",    //
                            "~~~~~~"});  //
  // The 2 is a radius in tiles round the centre: -2,0 is exactly 2 away and allowed, while -2,-1
  // is ground as well but lies further out, at the root of 5.
  const auto can = [&](int x, int y) { return map.CanSpawnHere(Vector2D::Tiles(x, y), {}, 2); };
  EXPECT_TRUE(can(-2, 0));  // on the circle
  EXPECT_FALSE(can(-2, -1));
  // Within the radius a bush will do; a wall, a house and shallow water will not.
  EXPECT_TRUE(can(-1, 0));
  EXPECT_FALSE(can(0, 0));
  EXPECT_FALSE(can(1, 0));
  EXPECT_FALSE(can(0, -1));
  EXPECT_FALSE(can(0, 1)) << "deep water";

  HuxRandom random(7);
  Vector2D free = Vector2D::Tiles(-1, 0);
  map.FixSpawnCoordinate(random, free, {}, 2);
  // A good place costs no draw and leaves the sequence where it was; a blocked one takes at least
  // one.
  EXPECT_EQ(random.GetCurrentValue(), 7);
  Vector2D wall = Vector2D::Tiles(0, 0);
  map.FixSpawnCoordinate(random, wall, {}, 2);
  EXPECT_NE(random.GetCurrentValue(), 7);
}

// "1,1 2,1 | 4,4" for two groups, in array coordinates.
template <class Groups>
std::string Text(const Groups& groups) {
  std::string text;
  for (const auto& group : groups) {
    if (!text.empty()) text += "| ";
    for (const Vector2D& tile : group.GetAllCoordinates()) {
      text += fmt::format("{},{} ", FixedMath::ToInt(tile.X), FixedMath::ToInt(tile.Y));
    }
  }
  return text;
}

TEST(HuxTileGroups, AreAreasOfConnectedTiles) {
  // In the third map 5,1 is the bush drawn at 0,2: both come to index 10 in rows of 5, and the
  // group keeps the coordinates by which the flood got there.
  const auto bushes = [](std::initializer_list<std::string_view> rows) {
    return Text(TileMap(rows).BushTileGroup.GetAllGroups());
  };
  // Numbered from below and the left; corners connect; tiles in the order of a flood.
  EXPECT_EQ(bushes({"......", "..B.B.", ".B....", ".BB.B.", "......"}), "1,1 2,1 1,2 2,3 | 4,1 | 4,3 ");
  // The outer ring joins an area, but starts none.
  EXPECT_EQ(bushes({"....B", "...B.", "B...."}), "3,1 4,2 ");
  // Right of the last column lies the first one, a row further up.
  EXPECT_EQ(bushes({".....", "B....", "...BB", "....."}), "3,1 4,1 5,1 ");
  // Right round the map, which ends all the same.
  EXPECT_EQ(bushes({"....", "BBBB", "...."}), "1,1 0,1 2,1 3,1 ");
}

TEST(HuxTileGroups, AreFoundByPlace) {
  const auto map = TileMap({"..........", "..........", "..........", "..........", "..........",
                            "..........", "..........", "..........", ".HH...H...", ".........."});
  // One raw unit below -3 is in tile -4, here for x and in the next lookup for y, so both ask for
  // the tile -4,-4.
  const HouseTileGroup* house = map.GetHouseAtWorld(-3 * One - 1, -4 * One);
  ASSERT_NE(house, nullptr);
  EXPECT_EQ(house, map.GetHouseAtWorld(-4 * One, -3 * One - 1));
  EXPECT_NE(house, map.GetHouseAtWorld(One, -4 * One));
  EXPECT_EQ(map.GetHouseAtWorld(0, -4 * One), nullptr);
  EXPECT_EQ(map.GetBushAtWorld(One, -4 * One), nullptr);
  // The mean of the tiles 1,1 and 2,1 in array coordinates; with true it is shifted by half the
  // map, 1.5 - 5 = -3.5.
  EXPECT_EQ(house->GetAverageCoordinate(false), Vector2D(One + Half, One));
  EXPECT_EQ(house->GetAverageCoordinate(true), Vector2D(-3 * One - Half, -4 * One));
}

TEST(HuxTileGroups, HousesKnowTheirDoors) {
  const auto map = TileMap({"........",    //
                            ".HHHDH..",    //
                            ".HHHHD..",    //
                            ".HDHHH..",    //
                            ".HHHHH..",    //
                            ".DHDHH..",    //
                            "........",    //
                            "........"});  //
  const HouseTileGroup& house = map.HouseTileGroup.GetAllGroups().at(0);
  // The doors at 5,5 and 4,6 touch only at a corner and still form one group.
  EXPECT_EQ(Text(house.GetDoorGroups()), "1,2 | 3,2 | 2,4 | 5,5 4,6 ");
  EXPECT_EQ(house.GetDoorIndex(4, 6), 3);
  EXPECT_EQ(house.GetDoorTileGroupAtTilePos(4, 6), &house.GetDoorGroups()[3]);
  EXPECT_EQ(house.GetDoorIndex(4, 5), -1);
  EXPECT_EQ(house.GetDoorTileGroupAtTilePos(4, 5), nullptr);
  // Only the doors at 1,2 and 3,2 open downwards to the outside. Halfway between them the first one counts.
  EXPECT_EQ(house.GetClosestVisibleDoorCoordinates(Vector2D::Tiles(-2, 3)), Vector2D::Tiles(-3, -2));
  // The door at 5,5, which is 1,1 in the world, is nearer but does not open downwards, so it is
  // passed over.
  EXPECT_EQ(house.GetClosestVisibleDoorCoordinates(Vector2D::Tiles(3, 3)), Vector2D::Tiles(-1, -2));
  EXPECT_EQ(
      TileMap({"...", ".H.", "..."}).HouseTileGroup.GetAllGroups()[0].GetClosestVisibleDoorCoordinates({}),
      std::nullopt);
}

TEST(CoordinateToSingle, TellsTilesApart) {
  // The keys fit this rule: a coordinate v becomes 2v, or -2v - 1 below zero. Of the two results a
  // and b, take b * b + a if b is larger, otherwise a * a + a + b, and halve it to c; if just one
  // coordinate is negative, the key is -c - 1. So 3,5 gives 6 and 10, then 106, then 53, and -3,5
  // gives 5 and 10, then 105, 52 and -53.
  const std::tuple<int, int, std::int64_t> cases[] = {{0, 0, 0},   {1, 0, 3},   {0, 1, 2},  {-1, 0, -2},
                                                      {0, -1, -1}, {-1, -1, 1}, {3, 5, 53}, {-3, 5, -53}};
  for (const auto& [x, y, key] : cases) EXPECT_EQ(CoordinateToSingle(x, y), key) << x << "," << y;
}

TEST(PaintedTiles, SpecialOnesLieOnTheGround) {
  using enum VornTileType;
  const PaintedTile ground{HuxTileCollision::Fill, Ground};
  // A special tile whose collision is None keeps that of the ground. HouseDoor and
  // CrateRuneGuaranteed keep the ground's type as well and show up in SpecialTypeData alone, while
  // Bush and Ice replace it.
  const std::tuple<PaintedTile, HuxTileCollision, VornTileType> cases[] = {
      {{}, HuxTileCollision::Fill, Ground},
      {{HuxTileCollision::None, HouseDoor}, HuxTileCollision::Fill, Ground},
      {{HuxTileCollision::None, CrateRuneGuaranteed}, HuxTileCollision::Fill, Ground},
      {{HuxTileCollision::None, Bush}, HuxTileCollision::Fill, Bush},
      {{HuxTileCollision::CornerLL, Ice}, HuxTileCollision::CornerLL, Ice},
  };
  for (const auto& [special, collision, type] : cases) {
    const auto map = GenerateCollisionMap(1, 1, {&ground, 1}, {&special, 1});
    EXPECT_THAT(map.TileCollisionData, ElementsAre(collision));
    EXPECT_THAT(map.TileTypeData, ElementsAre(type));
    EXPECT_THAT(map.SpecialTypeData, ElementsAre(special.Type));
  }
}

}  // namespace
}  // namespace nimbrel::hux
