/*
 * Finds for each tile of a level what its ground and what stands on it look like. The painted map
 * is read first and turned into types and collisions, which are then compared with the level that
 * is played; where they differ, a plain look with the same meaning takes over. The results are
 * pointers into the scenery's tiles, so the scenery must outlive the LevelLook and its tiles must
 * not move.
 */
#include "gameplay/level/Scenery.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "platform/device/Resources.h"
#include "records/TiledMap.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

using hux::HuxTileCollision;
using hux::PaintedTile;
using hux::VornTileType;

// The layers of a level: those of its map, then those of its group.
void ForEachLayer(const records::TiledMap& map, const std::string& group, const auto& call) {
  // Goes through the layers as the file has them, and only one group deep. Order matters, as a
  // later layer replaces what an earlier one painted on the same tile.
  for (const records::TiledLayer& layer : map.Layers) {
    if (layer.Type == "tilelayer") call(layer);
    if (layer.Type != "group" || layer.Name != group) continue;
    for (const records::TiledLayer& inner : layer.Layers) {
      if (inner.Type == "tilelayer") call(inner);
    }
  }
}

}  // namespace

LevelLook::LevelLook(const vexmoorcore::LevelConfig& level, const Scenery& scenery)
    : Width(level.LevelTiles.Width), Height(level.LevelTiles.Height) {
  const hux::HuxTileContainer& tiles = level.LevelTiles;
  _ground.resize(tiles.TileTypeData.size());
  _standing.resize(_ground.size());

  const auto setText = platform::Resources::ReadText("maps/tiles.tsj");
  const records::TileSet set(setText.value_or("{}"));
  std::vector<const TileLook*> looks(set.Count());
  // Index 0 is the empty cell of a map, so tiles start at 1. A name without a look in the scenery
  // leaves null here.
  for (std::uint32_t i = 1; i < set.Count(); ++i) {
    const auto found = std::ranges::find(scenery.Tiles, set.NameOf(i), &TileLook::Name);
    if (found == scenery.Tiles.end()) continue;
    looks[i] = &*found;
    _byType.emplace_back(set.Find(i)->Type, looks[i]);
  }

  // What is painted.
  const std::size_t cut = level.Name.rfind('_');
  const auto mapText = platform::Resources::ReadText("maps/" + level.Name.substr(0, cut) + ".tmj");
  std::vector<PaintedTile> ground(_ground.size()), standing(_ground.size());
  if (mapText) {
    records::TiledMap map;
    describe::ReadJson(describe::ParseJson(*mapText), map);
    // A map of another size is passed over. Nothing counts as painted then, and the comparison
    // below fills in the looks.
    if (map.Width == Width && map.Height == Height) {
      ForEachLayer(map, cut == std::string::npos ? "" : level.Name.substr(cut + 1), [&](const auto& layer) {
        if (layer.Data.size() != _ground.size()) return;
        const bool isGround = layer.Name == "Ground";
        for (std::size_t i = 0; i < layer.Data.size(); ++i) {
          const PaintedTile* tile = set.Find(layer.Data[i]);
          if (!tile || layer.Data[i] == 0) continue;
          // The map counts its rows from the top, the level from the bottom. At 10 by 8, entry 23
          // is in row 2 from the top, so row 5 and column 3 here, place 53.
          const std::size_t row = static_cast<std::size_t>(Height) - 1 - i / static_cast<std::size_t>(Width);
          const std::size_t place =
              row * static_cast<std::size_t>(Width) + i % static_cast<std::size_t>(Width);
          (isGround ? _ground : _standing)[place] = looks[layer.Data[i]];
          (isGround ? ground : standing)[place] = *tile;
        }
      });
    }
  }

  // Where the level is another one: the plainest look that means the same.
  const hux::HuxTileContainer painted = hux::GenerateCollisionMap(Width, Height, ground, standing);
  // The first tile of the set that has a look and matches both values; null if there is none.
  const auto plain = [&](VornTileType type, HuxTileCollision collision) -> const TileLook* {
    for (std::uint32_t i = 1; i < set.Count(); ++i) {
      if (looks[i] && set.Find(i)->Type == type && set.Find(i)->Collision == collision) return looks[i];
    }
    return nullptr;
  };
  const TileLook* water = plain(VornTileType::DeepWater, HuxTileCollision::None);
  const TileLook* grass = plain(VornTileType::Ground, HuxTileCollision::None);
  int differences = 0;
  for (std::size_t i = 0; i < _ground.size(); ++i) {
    const auto type = tiles.TileTypeData[i], special = tiles.SpecialTypeData[i];
    const auto collision = tiles.TileCollisionData[i];
    // All three must match, since one difference would let a tile look passable when it isn't, or
    // the other way round.
    const bool agrees = painted.TileTypeData[i] == type && painted.TileCollisionData[i] == collision &&
                        painted.SpecialTypeData[i] == special;
    if (!agrees) {
      ++differences;
      _ground[i] = plain(type, HuxTileCollision::None);
      // DeepWater as special type is taken as nothing special. Then only a collision calls for
      // something to stand there, found by the tile's own type.
      _standing[i] = special != VornTileType::DeepWater    ? plain(special, HuxTileCollision::None)
                     : collision != HuxTileCollision::None ? plain(type, collision)
                                                           : nullptr;
    }
    // Also for tiles that agree: a ground without a field of its own is replaced. GroundAt is used
    // without a check for null, so the scenery needs a look for plain water and plain ground.
    if (!_ground[i] || _ground[i]->Ground < 0) _ground[i] = type == VornTileType::DeepWater ? water : grass;
  }
  if (differences > 0) {
    core::Loggers::Game.Info("{0} tiles of {1} aren't as they are painted", differences, level.Name);
  }
}

const TileLook* LevelLook::Find(VornTileType type) const {
  // Takes the first match, so the order of the tile set decides between looks of one type.
  const auto found = std::ranges::find(_byType, type, [](const auto& one) { return one.first; });
  return found == _byType.end() ? nullptr : found->second;
}

}  // namespace nimbrel::vexmoor::gameplay
