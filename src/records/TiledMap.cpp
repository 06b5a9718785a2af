/*
 * Turns the JSON text of a Tiled tile set into two parallel tables, painted tiles and their names,
 * indexed by the number a map uses for a tile. The text is first read into the private structs,
 * then each listed tile is checked and copied into its entry. Tiles that the text doesn't list
 * keep a default entry.
 */
#include "records/TiledMap.h"

namespace nimbrel::records {
namespace {

struct TiledTile {
  int Id = 0;
  std::string Class;
  std::vector<TiledProperty> Properties;

  static constexpr auto Fields() {
    return describe::List(describe::Field("id", &TiledTile::Id), describe::Field("type", &TiledTile::Class),
                          describe::Field("properties", &TiledTile::Properties));
  }
};

struct TiledTileSet {
  int TileCount = 0;
  std::vector<TiledTile> Tiles;

  static constexpr auto Fields() {
    return describe::List(describe::Field("tilecount", &TiledTileSet::TileCount),
                          describe::Field("tiles", &TiledTileSet::Tiles));
  }
};

}  // namespace

TileSet::TileSet(const std::string& text) {
  TiledTileSet set;
  describe::ReadJson(describe::ParseJson(text), set);
  constexpr int MostTiles = 65536;
  if (set.TileCount < 0 || set.TileCount > MostTiles) throw describe::JsonError("tilecount", "too many");
  // One more than the count, because a map uses 0 for an empty cell: the tile with id 3 goes to
  // entry 4, and entry 0 stays blank.
  _tiles.resize(static_cast<std::size_t>(set.TileCount) + 1);
  _names.resize(_tiles.size());
  for (const TiledTile& tile : set.Tiles) {
    const std::string place = "tile " + std::to_string(tile.Id);
    if (tile.Id < 0 || tile.Id >= set.TileCount) throw describe::JsonError(place, "no such tile");
    hux::PaintedTile& painted = _tiles[static_cast<std::size_t>(tile.Id) + 1];
    // The class is wrapped as a JSON string, so that the type is read by its name and errors
    // mention the tile.
    if (!tile.Class.empty()) describe::ReadJson(Json(tile.Class), painted.Type, place);
    const Json properties = ToJson(tile.Properties);
    _names[static_cast<std::size_t>(tile.Id) + 1] = properties.value("Name", "");
    if (const auto collision = properties.find("Collision"); collision != properties.end()) {
      describe::ReadJson(*collision, painted.Collision, place + ".Collision");
    }
  }
}

}  // namespace nimbrel::records
