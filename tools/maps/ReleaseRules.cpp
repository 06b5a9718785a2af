/*
 * Turns map files of the Tiled editor into levels and joins them with the game rules into one text
 * for release. Each file goes through a MapReader, which reads the painted tiles first, then
 * builds and checks one level for each group of layers. After that come the checks that need all
 * maps together: the homes of mobs and the Ids. All of them write to one list of mistakes, and if
 * it holds anything at the end, the whole list is thrown as a MapError and nothing is released.
 */
#include "tools/maps/ReleaseRules.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <limits>
#include <map>

#include "core/Base64.h"
#include "netplay/GameData.h"
#include "records/TiledMap.h"
#include "tools/maps/LevelChecks.h"

namespace nimbrel::maps {

using namespace vexmoorcore;
using namespace records;

namespace {

constexpr int SmallestMap = 4, LargestMap = 512;  // tiles to a side; a path search finds its way in 512

// Remembers the map a home came from, so that CheckMobs can tell the makers of other maps whose
// mobs need the room.
struct MobHome {
  MobSpawnPoint Spawn;
  std::string Map;
};

// A level together with what is needed to report on it after its reader is gone. Report knows the
// file and size of the map but writes to the common list, which must outlive it.
struct MapLevel {
  LevelConfig Level;
  std::string Map;
  std::string Group;  // of layers
  Mistakes Report;
};

// Reads one map file. A group of layers becomes a level; what lies outside of the groups belongs to all.
class MapReader {
 public:
  MapReader(const MapFile& file, const TileSet& tileSet, const VornConfig& rules,
            std::vector<std::string>& mistakes)
      : _name(file.Name), _rules(rules), _mistakes(file.Name + ".tmj", 0, 0, mistakes) {
    // All the work happens in the constructor. After a mistake in the form or size of the map it
    // returns early and leaves Levels and Mobs empty; other errors leave as exceptions, which
    // ReleaseRules turns into a line of the report.
    const Json map = describe::ParseJson(file.Text);
    // This comes before the record is read, so that the author hears which setting to change and
    // not merely that a value has the wrong type.
    if (!CheckForm(map)) return;
    describe::ReadJson(map, _map);
    // Coordinates run from minus half to half minus one, which covers all tiles only if both sides
    // are even.
    if (_map.Width % 2 != 0 || _map.Height % 2 != 0 || std::min(_map.Width, _map.Height) < SmallestMap ||
        std::max(_map.Width, _map.Height) > LargestMap || _map.TileSize < 1) {
      _mistakes.Add("map", fmt::format("is {} x {} tiles: both must be even, from {} to {}", _map.Width,
                                       _map.Height, SmallestMap, LargestMap));
      return;
    }
    // Until here the size was unknown and only messages without a place were possible. From now on
    // tiles can be given by column and row.
    _mistakes = Mistakes(file.Name + ".tmj", _map.Width, _map.Height, mistakes);
    _ground.resize(static_cast<std::size_t>(_map.Width) * _map.Height);
    // A copy of the still blank ground, so both have the same size. A layer missing from the file
    // simply stays blank.
    _standing = _ground;
    // Tiles are read in a round of their own, because ReadLevel needs both layers complete,
    // wherever they stand in the file.
    for (const TiledLayer& layer : _map.Layers) {
      if (layer.Type == "tilelayer") ReadTiles(layer, tileSet);
    }
    for (const TiledLayer& layer : _map.Layers) {
      if (layer.Type == "group") ReadLevel(layer, tileSet);
    }
    if (Levels.empty()) _mistakes.Add("map", "has no level: put its starts into a group of layers");
  }

  std::vector<MapLevel> Levels;
  std::vector<MobHome> Mobs;

 private:
  // The editor can save a map in more ways than are read here.
  bool CheckForm(const Json& map) {
    const auto isTrue = [&](const char* name) { return map.contains(name) && map[name] == true; };
    if (!map.is_object()) return true;  // the record says so
    bool good = true;
    const auto refuse = [&](const std::string& where, const std::string& what) {
      _mistakes.Add(where, what);
      good = false;
    };
    if (isTrue("infinite")) refuse("map", "is infinite: switch that off in its properties");
    const auto tileSets = map.find("tilesets");
    if (tileSets != map.end() && tileSets->is_array()) {
      for (const Json& tileSet : *tileSets) {
        const std::string source = tileSet.is_object() ? tileSet.value("source", "embedded") : "unknown";
        // The numbers in the layers are looked up in the tile set as they are, which is right only
        // if its first tile has the number 1. A missing firstgid counts as 1.
        if (source == "tiles.tsj" && tileSet.value("firstgid", 1) == 1) continue;
        refuse("map",
               "takes tiles from the tile set " + source + ": only tiles.tsj is read, as the first one");
      }
    }
    const auto layers = map.find("layers");
    if (layers == map.end() || !layers->is_array()) return good;
    for (const Json& layer : *layers) {
      if (!layer.is_object() || layer.value("type", "") != "tilelayer") continue;
      const auto data = layer.find("data");
      // As CSV the tiles are a JSON array; the other formats store them as a string.
      if (data == layer.end() || !data->is_string()) continue;
      refuse(layer.value("name", "layer"), "is compressed: set the map's tile layer format to CSV");
    }
    return good;
  }

  // --- Tiles ---

  void ReadTiles(const TiledLayer& layer, const TileSet& tileSet) {
    if (layer.Name != "Ground" && layer.Name != "Standing") {
      return _mistakes.Add(layer.Name, "tiles belong to the layers Ground and Standing");
    }
    // The loops below index Data by the size of the map and rely on this.
    if (layer.Data.size() != _ground.size()) return _mistakes.Add(layer.Name, "is not as large as the map");
    auto& tiles = layer.Name == "Ground" ? _ground : _standing;
    for (int row = 0; row < _map.Height; ++row) {
      for (int column = 0; column < _map.Width; ++column) {
        const std::uint32_t number = layer.Data[static_cast<std::size_t>(row) * _map.Width + column];
        // The file counts rows from the top, the game counts y upwards from the middle. On a map
        // of 8 x 8 the upper left tile, row 0 and column 0, becomes x -4, y 3 and is stored at (3
        // + 4) * 8 + 0 = 56, at the start of the last row.
        const int x = column - _map.Width / 2, y = _map.Height / 2 - 1 - row;
        const PaintedTile* tile = tileSet.Find(number);
        // Tiled marks turned and mirrored tiles in the highest bits of the number, so they are not
        // found under it.
        if (!tile) {
          _mistakes.AtTile(layer.Name, x, y, "a turned or mirrored tile, or one of another tile set");
        } else if (IsLootCrateTile(tile->Type)) {
          _mistakes.AtTile(layer.Name, x, y, "a painted crate: insert it as an object into a Loot layer");
        } else {
          tiles[static_cast<std::size_t>(y + _map.Height / 2) * _map.Width + column] = *tile;
        }
      }
    }
  }

  // --- Objects ---

  Vector2D ToWorld(const TiledPoint& point) const {
    // Points come in pixels from the upper left, with Y downwards. With tiles of 32 pixels on a
    // map of 8 x 8, the point 48,16 becomes -4 + 1.5 = -2.5 and 4 - 0.5 = 3.5.
    const int left = -_map.Width / 2, top = _map.Height / 2;
    return Vector2D::FromDoubles(left + point.X / _map.TileSize, top - point.Y / _map.TileSize);
  }
  // The middle of the tile, so that nothing has to be placed exactly.
  Vector2D ToTile(const TiledPoint& point) const {
    const Vector2D world = ToWorld(point);
    return Vector2D::TileCenter(FixedMath::ToInt(world.X), FixedMath::ToInt(world.Y));
  }

  // Reads the properties into a record by the names of its fields.
  template <class Record>
  void ReadProperties(const Json& properties, Record& record, const std::string& layer) {
    describe::FindUnknownMembers<Record>(
        properties, "", [&](const std::string& name) { _mistakes.Add(layer, "unknown property " + name); });
    // A value of the wrong type becomes a line in the report, so that the rest of the map is still
    // read.
    try {
      describe::ReadJson(properties, record);
    } catch (const describe::JsonError& error) {
      _mistakes.Add(layer, error.what());
    }
  }

  void ReadLevel(const TiledLayer& group, const TileSet& tileSet) {
    // The reference points into Levels and holds only while no other level is added, so nothing
    // called from here may do that. The copy of _mistakes already knows the size of the map.
    LevelConfig& level = Levels.emplace_back(MapLevel{{}, _name, group.Name, _mistakes}).Level;
    level.GameMode = -1;  // offered for none
    ReadProperties(ToJson(group.Properties), level, group.Name);
    if (level.GameMode < -1 || level.GameMode >= static_cast<int>(_rules.GameModeConfigs.size())) {
      _mistakes.Add(group.Name, fmt::format("there is no GameMode {}: 0 is solo, 1 team", level.GameMode));
      // The bad number is replaced, so that the checks further down treat the level as one without
      // a mode.
      level.GameMode = -1;
    }
    level.Name = _name + "_" + group.Name;
    const auto loot = {&level.LootNodes.High, &level.LootNodes.Medium, &level.LootNodes.Low};
    // Set before the layers are read, whose properties may override them. Max stays open for now,
    // because the number of groups is not known yet.
    for (LootNodes::Category* category : loot) {
      category->Chance = 100;
      category->Max = std::numeric_limits<int>::max();
    }
    // The group's own properties must have been read by now, since ReadStarts asks for Onboarding.
    // Layers outside the groups are read again for each level, so their mobs can turn up several
    // times in Mobs; ReleaseRules drops the repeats.
    for (const TiledLayer& layer : _map.Layers) ReadObjects(layer, level, tileSet);
    for (const TiledLayer& layer : group.Layers) ReadObjects(layer, level, tileSet);
    for (LootNodes::Category* category : loot) {
      // With 12 groups a missing Max becomes 12 and one of 20 does too, while a Max of 5 stays.
      category->Max = std::min(category->Max, static_cast<int>(category->Nodes.size()));
    }
    // The cameras look for key shrines, which may be in a layer after the starts, so this waits
    // for all objects.
    for (SpawnPoint& start : level.RegularGameSpawnPoints) SetCamera(start, level);
    for (SpawnPoint& start : level.FirstGameOnboardingSpawnPoints) SetCamera(start, level);

    // CheckLevel looks at these tiles, so they have to be made before it is called.
    level.LevelTiles = GenerateCollisionMap(_map.Width, _map.Height, _ground, _standing);
    level.LevelEncoded = core::EncodeBase64(level.LevelTiles.Serialize());
    CheckLevel(level, _rules, _mistakes);
  }

  void ReadObjects(const TiledLayer& layer, LevelConfig& level, const TileSet& tileSet) {
    if (layer.Type != "objectgroup") return;
    if (layer.Name == "Starts") return ReadStarts(layer, level);
    if (layer.Name == "Loot High") return ReadCrates(layer, level.LootNodes.High, tileSet);
    if (layer.Name == "Loot Medium") return ReadCrates(layer, level.LootNodes.Medium, tileSet);
    if (layer.Name == "Loot Low") return ReadCrates(layer, level.LootNodes.Low, tileSet);
    if (layer.Name == "Shrines") return ReadShrines(layer, level);
    if (layer.Name == "Mobs") return ReadMobs(layer);
    // A layer of an unknown name is reported at its first object and then left, which gives one
    // line however many objects it has.
    for (const TiledObject& object : layer.Objects) {
      if (layer.Name == "Places") {
        level.PointsOfInterests.push_back(ToTile(object.Center()));
      } else if (layer.Name == "Storm") {
        for (const TiledPoint& point : Corners(object)) level.CustomStorm.push_back(ToTile(point));
      } else {
        return _mistakes.Add(layer.Name, "no such layer of objects");
      }
    }
  }

  static std::vector<TiledPoint> Corners(const TiledObject& object) {
    std::vector<TiledPoint> corners;
    // The corners of a line are given relative to the object's own position.
    for (const TiledPoint& point : object.Polyline)
      corners.push_back({object.X + point.X, object.Y + point.Y});
    // There is always at least one point. SetCamera and the checks of the starts take the first
    // one without asking.
    if (corners.empty()) corners.push_back(object.Center());
    return corners;
  }

  void ReadStarts(const TiledLayer& layer, LevelConfig& level) {
    for (const TiledObject& object : layer.Objects) {
      OnboardingSpawnPoint start;
      for (const TiledPoint& point : Corners(object)) start.Points.push_back(ToTile(point));
      // An ordinary start keeps only its points; the properties of the object are read for
      // onboarding alone.
      if (!level.Onboarding) {
        level.RegularGameSpawnPoints.push_back(start);
        continue;
      }
      Json properties = ToJson(object.Properties);
      if (const auto type = properties.find("BotType"); type != properties.end()) {
        // In the editor one bot type is given as a plain value, while the record wants a list: a
        // BotType of 3 becomes botTypeOverrides with [3]. The short name is then removed, or it
        // would be reported as unknown.
        properties["botTypeOverrides"] = Json::array({*type});
        properties.erase("BotType");
      }
      ReadProperties(properties, start, layer.Name);
      level.FirstGameOnboardingSpawnPoints.push_back(start);
    }
  }

  // The match opens with a look at what will be fought for.
  static void SetCamera(SpawnPoint& start, const LevelConfig& level) {
    // Without a key shrine the camera stays at the start itself. Otherwise the nearest shrine
    // wins, and the earlier one if two are equally far.
    start.CameraPanFrom = start.Points[0];
    Fixed nearest = std::numeric_limits<Fixed>::max();
    for (const ShrineConfig& shrine : level.KeyShrineConfigs) {
      const Fixed distance = start.Points[0].SqrDistance(shrine.ShrineCenter);
      if (distance >= nearest) continue;
      nearest = distance;
      start.CameraPanFrom = shrine.ShrineCenter;
    }
  }

  void ReadCrates(const TiledLayer& layer, LootNodes::Category& category, const TileSet& tileSet) {
    ReadProperties(ToJson(layer.Properties), category, layer.Name);
    // The names count within this layer only; the same name in another layer makes a group of its
    // own.
    std::map<std::string, std::size_t> groups;  // crates of one name stand together or not at all
    for (const TiledObject& object : layer.Objects) {
      LootNodes::Node crate;
      crate.Position = ToTile(object.Center());
      const PaintedTile* tile = tileSet.Find(object.Tile);
      if (!tile || !IsLootCrateTile(tile->Type)) {
        _mistakes.At(layer.Name, crate.Position, "not a crate of the tile set");
        continue;
      }
      crate.LootType = static_cast<int>(tile->Type);
      for (const TiledProperty& property : object.Properties) {
        // The name of a property is the name of an item, and its whole number is added to that
        // item's weight in this crate.
        const auto item = std::find_if(_rules.Loots.begin(), _rules.Loots.end(),
                                       [&](const LootConfig& loot) { return loot.Name == property.Name; });
        if (item == _rules.Loots.end() || !property.Value.is_number_integer()) {
          _mistakes.At(layer.Name, crate.Position,
                       "the property " + property.Name + " is no item with a whole number");
        } else {
          crate.ItemDropBias.push_back({item->Id, property.Value.get<int>()});
        }
      }
      // Two crates without a name make two groups, two with the same name make one. The map stores
      // an index and no pointer, because Nodes moves its groups when it grows.
      const auto group = object.Name.empty() ? groups.end() : groups.find(object.Name);
      if (group != groups.end()) {
        category.Nodes[group->second].push_back(crate);
        continue;
      }
      if (!object.Name.empty()) groups[object.Name] = category.Nodes.size();
      category.Nodes.push_back({crate});
    }
  }

  void ReadShrines(const TiledLayer& layer, LevelConfig& level) {
    const auto toHalfTile = [](Fixed value) {
      // Rounds to the nearest half tile by adding a quarter and clearing everything below a half:
      // 2.3 becomes 2.55 and then 2.5, while 2.2 becomes 2.45 and then 2. It works only while Half
      // is a power of two.
      return (value + FixedMath::Half / 2) & ~(FixedMath::Half - 1);
    };
    const auto place = [&](const TiledObject& object) {
      const Vector2D world = ToWorld(object.Center());
      return Vector2D(toHalfTile(world.X), toHalfTile(world.Y));
    };
    std::vector<ShrineConfig*> shrines;
    int id = 0;
    // Shrines are read before pads, because a pad may come first in the file and still needs its
    // shrine.
    for (const TiledObject& object : layer.Objects) {
      if (object.Class != "Shrine" && object.Class != "KeyShrine") continue;
      auto& list = object.Class == "Shrine" ? level.ShrineConfigs : level.KeyShrineConfigs;
      list.push_back({++id, place(object), {}});
    }
    // Pointers are taken only now that both lists are complete; an earlier push_back could have
    // moved the shrines.
    for (auto* list : {&level.ShrineConfigs, &level.KeyShrineConfigs}) {
      for (ShrineConfig& shrine : *list) shrines.push_back(&shrine);
    }
    for (const TiledObject& object : layer.Objects) {
      if (object.Class == "Shrine" || object.Class == "KeyShrine") continue;
      const Vector2D pad = place(object);
      // A pad goes to the nearest shrine of either kind, at whatever distance. The end is returned
      // only if there is no shrine at all.
      const auto nearest =
          std::min_element(shrines.begin(), shrines.end(), [&](const auto* a, const auto* b) {
            return pad.SqrDistance(a->ShrineCenter) < pad.SqrDistance(b->ShrineCenter);
          });
      if (object.Class != "Pad" || nearest == shrines.end()) {
        _mistakes.At(layer.Name, pad,
                     "must be of the class Shrine, KeyShrine, or Pad with a shrine beside it");
      } else {
        (*nearest)->InteractionPoints.push_back(pad);
      }
    }
  }

  void ReadMobs(const TiledLayer& layer) {
    for (const TiledObject& object : layer.Objects) {
      // These values hold for properties the object does not give. The point is set after reading
      // them, so it always comes from where the object stands.
      MobSpawnPoint home{3, 1, 5, {}};
      ReadProperties(ToJson(object.Properties), home, layer.Name);
      home.Point = ToTile(object.Center());
      Mobs.push_back({home, _name});
    }
  }

  std::string _name;
  const VornConfig& _rules;
  Mistakes _mistakes;
  TiledMap _map;
  std::vector<PaintedTile> _ground, _standing;
};

// The rules have one list of mobs' homes for all levels, so each map must have room for those of the others.
void CheckMobs(const std::vector<MobHome>& mobs, std::vector<MapLevel>& levels, int wanderRadius) {
  // Half the radius, rounded down: a radius of 5 gives 2, so a square of 5 x 5 tiles around the
  // home must be free.
  const int scatter = wanderRadius / 2;  // how far from its home a new mob may appear
  for (MapLevel& level : levels) {
    // Onboarding levels and those without a mode are left out and need no room for mobs.
    if (level.Level.Onboarding || level.Level.GameMode < 0) continue;
    for (const MobHome& home : mobs) {
      const int x = FixedMath::ToInt(home.Spawn.Point.X), y = FixedMath::ToInt(home.Spawn.Point.Y);
      bool free = true;
      for (int dy = -scatter; dy <= scatter; ++dy) {
        for (int dx = -scatter; dx <= scatter; ++dx) {
          free = free && IsLand(level.Level.LevelTiles, x + dx, y + dy);
        }
      }
      if (free) continue;
      // On the mob's own map its author can move the home. On others the ground has to give way,
      // so the message names the map the home is from.
      if (home.Map == level.Map) {
        level.Report.AtTile("Mobs", x, y, fmt::format("needs free land {} tiles around", scatter));
      } else {
        level.Report.AtTile(
            "Ground", x, y,
            fmt::format("needs free land {} tiles around: mobs live in the same places on all "
                        "maps, and {}.tmj has a home there",
                        scatter, home.Map));
      }
    }
  }
}

void CheckIds(std::vector<MapLevel>& levels) {
  std::map<int, std::string> names;
  for (MapLevel& level : levels) {
    const int id = level.Level.Id;
    // 0 means that the property was not set. Such levels stay out of names, or they would also be
    // reported as sharing an Id.
    if (id == 0) {
      level.Report.Add(level.Group, "has no property Id: a whole number of its own, other than 0");
      continue;
    }
    // emplace keeps the entry that is already there, so each later level with the same Id is told
    // the name of the first.
    const auto [first, isNew] = names.emplace(id, level.Level.Name);
    if (!isNew) level.Report.Add(level.Group, fmt::format("its Id {} is that of {}", id, first->second));
  }
}

// Has what goes wrong with a file begin with its name.
auto ReadNamed(const char* file, const auto& read) try {
  return read();
} catch (const std::exception& error) {
  // Errors of any standard kind become a MapError, so the caller has one type to catch and sees
  // which file was meant.
  throw MapError(fmt::format("{}: {}", file, error.what()));
}

}  // namespace

std::string ReleaseRules(const std::string& rulesText, const std::string& tileSetText,
                         const std::vector<MapFile>& maps) {
  // Loaded without levels, since these rules serve only to read and check the maps. The text for
  // release is put together at the end.
  const auto rules = ReadNamed("vornGameConfig.json",
                               [&] { return netplay::LoadVornConfig(netplay::JoinLevels(rulesText, {})); });
  const TileSet tileSet = ReadNamed("tiles.tsj", [&] { return TileSet(tileSetText); });
  std::vector<std::string> mistakes;
  describe::FindUnknownMembers<VornConfig>(
      describe::ParseJson(rulesText).at("GameConfig"), "GameConfig", [&](const std::string& place) {
        mistakes.push_back(fmt::format("vornGameConfig.json: {}: there is no such name", place));
      });
  std::vector<MapLevel> levels;
  std::vector<MobHome> mobs;
  for (const MapFile& file : maps) {
    // A map that cannot be read costs one line in the report, and the others are still read and
    // checked.
    try {
      MapReader map(file, tileSet, *rules, mistakes);
      std::move(map.Levels.begin(), map.Levels.end(), std::back_inserter(levels));
      for (const MobHome& home : map.Mobs) {
        // Homes are the same if their points are. The first one read keeps its settings, and later
        // ones at that point are dropped.
        const auto isThere = [&](const MobHome& other) { return other.Spawn.Point == home.Spawn.Point; };
        if (std::none_of(mobs.begin(), mobs.end(), isThere)) mobs.push_back(home);
      }
    } catch (const std::exception& error) {
      mistakes.push_back(file.Name + ".tmj: " + error.what());
    }
  }
  // Both checks compare maps with each other and so have to wait until the last one is read.
  CheckMobs(mobs, levels, rules->Mobs.SmallMob.WanderRadius);
  CheckIds(levels);
  if (!mistakes.empty()) throw MapError(fmt::format("{}", fmt::join(mistakes, "\n")));

  std::vector<std::string> levelTexts;
  for (const MapLevel& level : levels) levelTexts.push_back(describe::WriteJson(level.Level).dump());
  std::vector<MobSpawnPoint> homes;
  for (const MobHome& home : mobs) homes.push_back(home.Spawn);
  // Starts again from the given text and not from the loaded rules, so that apart from the mobs
  // its values pass through as they were written.
  Json joined = describe::ParseJson(rulesText);
  // Both waves get the same homes, and whatever the rules' text had in these two lists is
  // replaced.
  joined["GameConfig"]["MobSpawnPoints"] = describe::WriteJson(homes);
  joined["GameConfig"]["MobSecondWaveSpawnPoints"] = describe::WriteJson(homes);
  return netplay::JoinLevels(joined.dump(), levelTexts);
}

}  // namespace nimbrel::maps
