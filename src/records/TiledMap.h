#pragma once
#include "describe/Json.h"
#include "engine/hux/collision/PaintedTile.h"

// Maps and tile sets as the Tiled editor saves them in its JSON form, as far as levels need them. Lengths
// are pixels there, and y points down. Include this in .cpp files only, like the JSON library.
template <>
struct nimbrel::describe::JsonForm<nimbrel::describe::Json> {
  static void Read(const Json& json, Json& value, const std::string&) { value = json; }
  static Json Write(const Json& value) { return value; }
};

namespace nimbrel::records {

using describe::Json;

struct TiledProperty {
  std::string Name;
  Json Value;

  static constexpr auto Fields() {
    return describe::List(describe::Field("name", &TiledProperty::Name),
                          describe::Field("value", &TiledProperty::Value));
  }
};

// As one object, from which a record can be read.
inline Json ToJson(const std::vector<TiledProperty>& properties) {
  Json object = Json::object();
  for (const TiledProperty& property : properties) object[property.Name] = property.Value;
  return object;
}

struct TiledPoint {
  double X = 0, Y = 0;

  static constexpr auto Fields() {
    return describe::List(describe::Field("x", &TiledPoint::X), describe::Field("y", &TiledPoint::Y));
  }
};

struct TiledObject : TiledPoint {
  double Width = 0, Height = 0;
  std::string Name;
  std::string Class;
  std::uint32_t Tile = 0;            // an inserted tile; its x and y are its lower left corner
  std::vector<TiledPoint> Polyline;  // relative to x and y
  std::vector<TiledProperty> Properties;

  TiledPoint Center() const { return {X + Width / 2, Y + (Tile != 0 ? -Height : Height) / 2}; }

  static constexpr auto Fields() {
    using S = TiledObject;
    using describe::Field;
    return describe::Extend<TiledPoint>(Field("width", &S::Width), Field("height", &S::Height),
                                        Field("name", &S::Name), Field("type", &S::Class),
                                        Field("gid", &S::Tile), Field("polyline", &S::Polyline),
                                        Field("properties", &S::Properties));
  }
};

struct TiledLayer {
  std::string Name;
  std::string Type;                 // "tilelayer", "objectgroup", "group"
  std::vector<std::uint32_t> Data;  // tiles, the upper row first
  std::vector<TiledObject> Objects;
  std::vector<TiledLayer> Layers;  // of a group
  std::vector<TiledProperty> Properties;

  static constexpr auto Fields() {
    using S = TiledLayer;
    using describe::Field;
    return describe::List(Field("name", &S::Name), Field("type", &S::Type), Field("data", &S::Data),
                          Field("objects", &S::Objects), Field("layers", &S::Layers),
                          Field("properties", &S::Properties));
  }
};

struct TiledMap {
  int Width = 0, Height = 0;  // tiles
  int TileSize = 0;
  std::vector<TiledLayer> Layers;

  static constexpr auto Fields() {
    using S = TiledMap;
    using describe::Field;
    return describe::List(Field("width", &S::Width), Field("height", &S::Height),
                          Field("tilewidth", &S::TileSize), Field("layers", &S::Layers));
  }
};

// What the tiles of the tile set mean. A tile's class names its kind, a VornTileType, and its property
// "Collision" its solid part. A tile without a class is decoration.
class TileSet {
 public:
  // Throws JsonError.
  explicit TileSet(const std::string& text);

  // By the number that a map gives the tile; 0 where nothing was painted. Null for a tile that the set
  // doesn't have, or that was turned or mirrored: it would look one way and be solid in another.
  const hux::PaintedTile* Find(std::uint32_t number) const {
    return number < _tiles.size() ? &_tiles[number] : nullptr;
  }
  std::size_t Count() const { return _tiles.size(); }
  // As it is called in the editor.
  const std::string& NameOf(std::uint32_t number) const { return _names.at(number); }

 private:
  std::vector<hux::PaintedTile> _tiles;
  std::vector<std::string> _names;
};

}  // namespace nimbrel::records
