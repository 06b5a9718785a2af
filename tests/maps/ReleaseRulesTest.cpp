/*
 * Compiles maps with ReleaseRules and checks what it refuses and what it makes of them. Sketch
 * holds a small map as JSON. A test changes it through the helpers, and Release joins it with the
 * rules and the tile set into the text of a game configuration, or a MapError tells what is wrong
 * and where. Two tests load a configuration and look at its levels, the last one by sending bots
 * across them. Messages count columns and rows from the upper left, while a loaded level counts
 * from its middle with y upwards.
 */
#include "tools/maps/ReleaseRules.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "describe/Json.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "netplay/GameData.h"
#include "support/ConsoleLines.h"
#include "support/Paths.h"

namespace {

using namespace nimbrel;
using namespace nimbrel::vexmoorcore;
using describe::Json;

// The small map of the tests with some changes. Columns and rows are those of the editor.
class Sketch {
 public:
  Sketch() : _map(describe::ParseJson(tests::SourceText("data/maps/Test.tmj"))) {
    const Json tileSet = describe::ParseJson(tests::SourceText("data/maps/tiles.tsj"));
    for (const Json& tile : tileSet["tiles"]) {
      for (const Json& property : tile["properties"]) {
        // Layers store a tile as its id plus 1, because 0 stands for an empty place.
        if (property["name"] == "Name") _tiles[property["value"]] = tile["id"].get<int>() + 1;
      }
    }
  }

  Json& Map() { return _map; }
  Json& Level() { return *Find(_map["layers"], "small"); }
  // Looks at the top of the map first and then inside the level, so a test need not know where a
  // layer sits. The result refers into the map: changes made through it stay, but adding a layer
  // to the same list can leave it dangling.
  Json& Layer(const std::string& name) {
    Json* layer = Find(_map["layers"], name);
    return layer ? *layer : *Find(Level()["layers"], name);
  }
  Json& Object(const std::string& layer, int index) { return Layer(layer)["objects"][index]; }
  void Paint(const std::string& layer, int column, int row, const std::string& tile) {
    // The numbers run row by row, 40 to a row: column 3 in row 2 is number 2 * 40 + 3 = 83. An
    // empty name clears the place, and at() throws for a name that the tile set lacks.
    Layer(layer)["data"][row * 40 + column] = tile.empty() ? 0 : _tiles.at(tile);
  }
  void Clear(const std::string& tile) {
    for (Json& number : Layer("Standing")["data"]) {
      if (number == _tiles.at(tile)) number = 0;
    }
  }
  // Puts a point object into the middle of a tile of 32 pixels: column 31 becomes 1008. Crates
  // with a gid are placed by their lower left corner instead, which is why the one at 17,17 is
  // reported at 17,18 once its gid is gone.
  static void Move(Json& object, int column, int row) {
    object["x"] = column * 32 + 16;
    object["y"] = row * 32 + 16;
  }
  static void Set(Json& owner, const std::string& property, const Json& value) {
    // Appends without looking for an older entry of that name, and the later one counts: the level
    // has Id 100, yet with a second Id of 0 it is refused as having none. If the owner has no
    // properties so far, the list is made here.
    owner["properties"].push_back({{"name", property}, {"value", value}});
  }

  std::string Release() {
    // The map goes in under the name Test, so messages begin with Test.tmj and its level is called
    // Test_small.
    return maps::ReleaseRules(tests::SourceText("data/rules/vornGameConfig.json"),
                              tests::SourceText("data/maps/tiles.tsj"), {{"Test", _map.dump()}});
  }

 private:
  static Json* Find(Json& layers, const std::string& name) {
    for (Json& layer : layers) {
      if (layer["name"] == name) return &layer;
    }
    return nullptr;
  }

  Json _map;
  std::map<std::string, int> _tiles;
};

class Maps : public testing::Test {
 protected:
  // Catches what is printed during a test; no test here looks at it.
  tests::ConsoleLines _quiet;
};

TEST_F(Maps, MistakesAreRefusedWithTheirPlace) {
  // Each row has one change and a part of the message it must lead to. The same change may stand
  // in several rows: GameMode 1 alone brings both the missing starts and the starts that are too
  // close, at rows 19 and 34 of column 20, which is 15 tiles where 18 are asked for. The message
  // therefore has to list all these mistakes and not stop at the first.
  const std::pair<std::function<void(Sketch&)>, const char*> cases[] = {
      {[](Sketch& s) { s.Map()["width"] = 41; }, "Test.tmj, map: is 41 x 40 tiles"},
      {[](Sketch& s) { s.Map().erase("layers"); }, "Test.tmj, map: has no level"},
      {[](Sketch& s) { s.Map()["layers"][0]["data"] = "H4sI"; },
       "Test.tmj, Ground: is compressed: set the map's tile layer format to CSV"},
      {[](Sketch& s) { s.Map()["infinite"] = true; }, "Test.tmj, map: is infinite"},
      {[](Sketch& s) {
         // Numbers from 200 on would belong to this second tile set.
         s.Map()["tilesets"].push_back({{"firstgid", 200}, {"source", "mine.tsj"}});
       },
       "Test.tmj, map: takes tiles from the tile set mine.tsj: only tiles.tsj is read"},
      {[](Sketch& s) { s.Set(s.Level(), "Id", 0); }, "Test.tmj, small: has no property Id"},
      {[](Sketch& s) {
         // The copy takes the Id along. With a name of its own, the Id is what still clashes.
         s.Map()["layers"].push_back(s.Level());
         s.Map()["layers"].back()["name"] = "twin";
       },
       "Test.tmj, twin: its Id 100 is that of Test_small"},
      {[](Sketch& s) { s.Set(s.Level(), "GameMode", 7); },
       "small: there is no GameMode 7: 0 is solo, 1 team"},
      {[](Sketch& s) { s.Layer("Ground")["data"][83] = 0x80000001u; },
       "Ground at 3,2: a turned or mirrored tile"},
      {[](Sketch& s) { s.Paint("Standing", 3, 2, "Crate"); }, "Standing at 3,2: a painted crate"},
      {[](Sketch& s) { s.Layer("Places")["name"] = "Spots"; }, "Spots: no such layer"},
      {[](Sketch& s) { s.Set(s.Level(), "GamMode", 1); }, "small: unknown property GamMode"},
      {[](Sketch& s) { s.Set(s.Level(), "GameMode", "solo"); }, "small: GameMode: expected a whole number"},
      // Tiles
      {[](Sketch& s) { s.Paint("Standing", 20, 19, "Tree"); }, "Ground at 20,19: the middle of the map"},
      {[](Sketch& s) { s.Paint("Standing", 39, 7, ""); },
       "Ground at 39,7: the outermost tiles must be solid"},
      {[](Sketch& s) { s.Paint("Ground", 0, 7, "Timber wall"), s.Paint("Standing", 0, 7, ""); },
       "Ground at 0,7: the outermost tiles must be solid, and no house"},
      {[](Sketch& s) { s.Clear("Door"); }, "a house without a door"},
      {[](Sketch& s) { s.Paint("Standing", 20, 22, "Door"); },
       "Standing at 20,22: a door must stand on the floor"},
      {[](Sketch& s) {
         // Five tiles of cliff, rows 23 to 27, lie below the edge in row 22.
         for (int row = 23; row < 28; ++row) s.Paint("Ground", 30, row, "Cliff");
         s.Paint("Ground", 30, 22, "Cliff edge");
       },
       "Ground at 30,22: a jump from this edge"},
      {[](Sketch& s) {
         // Trees on the four sides are enough to shut in 3,18, though its diagonal neighbours are
         // free: nobody walks between two trees that touch at their corners. The first pair is
         // spelled out to give the list its type.
         for (const auto& [column, row] : {std::pair(3, 17), {2, 18}, {4, 18}, {3, 19}}) {
           s.Paint("Standing", column, row, "Tree");
         }
       },
       "Ground at 3,18: no way on foot from here to the middle of the map (1 tiles are shut in)"},
      // Objects
      {[](Sketch& s) { s.Move(s.Object("Starts", 0), 31, 33); },
       "Starts at 31,33: not on free land outdoors"},
      {[](Sketch& s) { s.Move(s.Object("Starts", 0), 5, 14); }, "Starts at 5,14: not on free land outdoors"},
      {[](Sketch& s) { s.Set(s.Level(), "GameMode", 1); }, "Starts: 2 starts for 4 teams"},
      {[](Sketch& s) { s.Set(s.Level(), "GameMode", 1); }, "Starts at 20,34: closer than 18 tiles"},
      {[](Sketch& s) { s.Set(s.Level(), "GameMode", 1), s.Object("Starts", 0).erase("polyline"); },
       "Starts at 20,19: a start for 1 of the 3 members"},
      {[](Sketch& s) { s.Set(s.Level(), "GameMode", 0); }, "a shrine with more pads than a team has members"},
      {[](Sketch& s) { s.Set(s.Level(), "Onboarding", true); }, "Storm: must be a line with 7 points"},
      {[](Sketch& s) { s.Layer("Shrines")["objects"].erase(2), s.Layer("Shrines")["objects"].erase(1); },
       "Shrines at 28,13: a shrine without pads"},
      {[](Sketch& s) { s.Object("Shrines", 2) = s.Object("Shrines", 1); },
       "Shrines at 24,15: two shrines or pads"},
      {[](Sketch& s) { s.Paint("Standing", 28, 19, "Tree"); }, "Shrines at 28,13: its loot needs free land"},
      {[](Sketch& s) { s.Move(s.Object("Places", 0), 31, 33); }, "Places at 31,33: not on free land"},
      {[](Sketch& s) { s.Object("Loot Low", 0).erase("gid"); },
       "Loot Low at 17,18: not a crate of the tile set"},
      {[](Sketch& s) {
         // Closes the four sides of the crate at 17,17, which cuts it off just as the trees above
         // cut off a piece of ground.
         for (const auto& [column, row] : {std::pair(17, 16), {16, 17}, {18, 17}, {17, 18}}) {
           s.Paint("Standing", column, row, "Tree");
         }
       },
       "Loot at 17,17: nobody gets to this crate"},
      {[](Sketch& s) {
         // The only point of this storm is at 5000 / 32, column 156, far to the right of the 40
         // columns, so the crate is out of its shelter from beginning to end.
         s.Map()["layers"].push_back(
             {{"name", "Storm"},
              {"type", "objectgroup"},
              {"objects", {{{"x", 5000}, {"y", 640}, {"polyline", {{{"x", 0}, {"y", 0}}}}}}}});
       },
       "Loot Low at 17,17: always in the storm"},
      {[](Sketch& s) { s.Object("Loot Low", 1) = s.Object("Loot Low", 0); },
       "Loot Low at 17,17: two crates on one tile"},
      {[](Sketch& s) { s.Set(s.Object("Loot Low", 0), "Maze", 5); },
       "Loot Low at 17,17: the property Maze is no item"},
      {[](Sketch& s) { s.Set(s.Object("Loot Low", 0), "Mace", 32700); },
       "Loot Low at 17,17: its items weigh more"},
      {[](Sketch& s) { s.Set(s.Layer("Loot Low"), "Min", 3); }, "Loot Low: Min is 3, of 2 groups"},
      {[](Sketch& s) {
         // 1000 / 32 is 31.25, so the mobs live at 31,31. The tile 31,33, refused above as not
         // free, is two rows away and so within the 3 tiles they need.
         s.Set(s.Level(), "GameMode", 1);
         s.Map()["layers"].push_back(
             {{"name", "Mobs"}, {"type", "objectgroup"}, {"objects", {{{"x", 1000}, {"y", 1000}}}}});
       },
       "Mobs at 31,31: needs free land 3 tiles around"},
      {[](Sketch& s) {
         s.Set(s.Level(), "Onboarding", true);
         // The first start, that of the newcomer, is at 20,19, so this bot begins one tile below
         // it.
         s.Move(s.Object("Starts", 1), 20, 20);
       },
       "Starts at 20,20: so near to the newcomer's start that this bot wakes at once"},
  };
  for (const auto& [change, message] : cases) {
    // A new map for each row keeps one mistake from showing up in the next.
    Sketch sketch;
    change(sketch);
    try {
      sketch.Release();
      // Reached when the map was accepted. The failure is noted and the remaining rows still run.
      ADD_FAILURE() << message;
    } catch (const maps::MapError& error) {
      EXPECT_THAT(error.what(), testing::HasSubstr(message));
    }
  }
}

TEST_F(Maps, BrokenFilesAreNamed) {
  const std::string rules = tests::SourceText("data/rules/vornGameConfig.json");
  const std::string tiles = tests::SourceText("data/maps/tiles.tsj");
  const auto expect = [](const std::string& rulesText, const std::string& tilesText, const char* message) {
    try {
      // No maps are passed, so the mistake must be found in the two texts themselves. The test
      // below gives one broken text at a time, and the whole message is compared, including the
      // name of the file.
      maps::ReleaseRules(rulesText, tilesText, {});
      ADD_FAILURE() << message;
    } catch (const maps::MapError& error) {
      EXPECT_STREQ(error.what(), message);
    }
  };
  // 1e999 is valid JSON but too large for a double.
  expect(R"({"GameConfig": 1e999})", tiles, "vornGameConfig.json: number overflow parsing '1e999'");
  expect(rules, R"({"tilecount": -1})", "tiles.tsj: tilecount: too many");
  std::string misspelled = rules;
  // The first MaxHealth in the text is the one right under GameConfig. A name that the rules do
  // not know is refused with its full path, not skipped.
  misspelled.replace(misspelled.find("MaxHealth"), 9, "MostHealth");
  expect(misspelled, tiles, "vornGameConfig.json: GameConfig.MostHealth: there is no such name");
}

// Who draws a new map learns where on that map something is wrong, not where on an old one.
TEST_F(Maps, HomesOfMobsAreMissingOnTheNewMap) {
  Sketch old, fresh;
  old.Set(old.Level(), "GameMode", 1);
  // 656 / 32 is 20.5, so the home lies at 20,20. The fresh map has no Mobs layer of its own, but
  // the same place must be free there too.
  old.Map()["layers"].push_back(
      {{"name", "Mobs"}, {"type", "objectgroup"}, {"objects", {{{"x", 656}, {"y", 656}}}}});
  fresh.Set(fresh.Level(), "GameMode", 1);
  // One tile to the right and one down from the home, inside the 3 tiles that must be free.
  fresh.Paint("Standing", 21, 21, "Tree");
  try {
    maps::ReleaseRules(tests::SourceText("data/rules/vornGameConfig.json"),
                       tests::SourceText("data/maps/tiles.tsj"),
                       {{"Old", old.Map().dump()}, {"New", fresh.Map().dump()}});
    ADD_FAILURE();
  } catch (const maps::MapError& error) {
    EXPECT_THAT(error.what(), testing::HasSubstr("New.tmj, Ground at 20,20: needs free land 3 tiles around: "
                                                 "mobs live in the same places on all maps, and Old.tmj"));
    // The old map may be named as the origin of the home, but its Mobs layer must not be blamed.
    EXPECT_THAT(error.what(), testing::Not(testing::HasSubstr("Old.tmj, Mobs")));
  }
}

TEST_F(Maps, LevelIsWhatWasPainted) {
  const auto rules = netplay::LoadVornConfig(Sketch().Release(), true);
  const LevelConfig& level = *rules->GetLevelConfig("Test_small");
  const HuxTileContainer& tiles = level.LevelTiles;
  EXPECT_EQ(tiles.Width, 40);
  // On 40 x 40 tiles a column c and a row r become x = c - 20 and y = 19 - r, so 5,-4 is column 25
  // in row 23 of the editor.
  EXPECT_EQ(tiles.GetTileTypeData(5, -4), VornTileType::Ice);
  EXPECT_EQ(tiles.GetTileTypeData(9, -14), VornTileType::DeepWater);
  EXPECT_EQ(tiles.GetTileCollisionData(-11, 15), HuxTileCollision::CornerLL);
  EXPECT_EQ(tiles.GetSpecialTileTypeData(14, 3), VornTileType::Breakable);
  EXPECT_EQ(tiles.GetTileTypeData(-2, -11), VornTileType::SpeedNorth);
  EXPECT_EQ(tiles.HouseTileGroup.GetGroupCount(), 2) << "one of them in two parts";
  // The jump goes two tiles to the left, from column 4 to column 2 in row 31.
  EXPECT_EQ(tiles.GetJumpTarget(-16, -12), Vector2D::Tiles(-18, -12));

  // The second start is at column 20, row 34: tile 0,-15 with its centre at 0.5,-14.5. The second
  // member stands one tile to the right of it.
  EXPECT_EQ(level.RegularGameSpawnPoints[1].Points[1], Vector2D::FromDoubles(1.5, -14.5));
  // This is the shrine that the messages place at 28,13: 28 - 20 = 8 and 19 - 13 = 6. Shrines and
  // pads are given by the corner of their tile, starts and crates by its centre.
  EXPECT_EQ(level.KeyShrineConfigs[0].ShrineCenter, Vector2D::Tiles(8, 6));
  EXPECT_EQ(level.KeyShrineConfigs[0].InteractionPoints[1], Vector2D::Tiles(12, 4));
  EXPECT_EQ(level.LootNodes.High.Nodes.size(), 2u);
  // One entry of Nodes is a group of crates, and each crate in it has its own position, type and
  // item weights.
  const std::vector<LootNodes::Node>& together = level.LootNodes.Medium.Nodes[0];
  EXPECT_EQ(together[0].Position, Vector2D::FromDoubles(6.5, 14.5));
  EXPECT_EQ(together[1].LootType, static_cast<int>(VornTileType::CrateGearGuaranteed));
  EXPECT_EQ(together[1].GetItemDropRateBiasSafeDefaultZero(VornLootType::Mace), 50);
}

// That the game's own maps compile, the build has shown. Here bots cross them from every start.
TEST_F(Maps, BotsFindTheirWay) {
  // Reads the finished configuration in data/config, not the rules in data/rules that the other
  // tests compile.
  const auto rules = netplay::LoadVornConfig(tests::SourceText("data/config/vornGameConfig.json"), true);
  int modes[2] = {};
  for (const LevelConfig& level : rules->Levels) {
    // A negative GameMode cannot be an index, and levels for onboarding do not count towards the
    // modes. Paths are searched on all of them nevertheless.
    if (level.GameMode >= 0 && !level.Onboarding) ++modes[level.GameMode];
    const HuxTilePoints<bool> nothing(level.LevelTiles.Width, level.LevelTiles.Height);
    for (const SpawnPoint& start : level.RegularGameSpawnPoints) {
      for (const Vector2D& place : level.PointsOfInterests) {
        // A search that starts on its target returns no path, which would look like a place that
        // cannot be reached.
        if (place == start.Points[0]) continue;
        EXPECT_TRUE(level.LevelPathfinder->FindPath(start.Points[0], place, nothing,
                                                    level.LevelPathfinder->GetStaticPenaltyTree(), 0))
            << level.Name << " " << start.Points[0].ToString() << " " << place.ToString();
      }
    }
  }
  // Solo and team each need two or more levels besides those for onboarding.
  EXPECT_THAT(modes, testing::Each(testing::Ge(2)));
}

}  // namespace
