#pragma once
#include <initializer_list>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/hux/collision/PaintedTile.h"

namespace nimbrel::tests {

// A small level, drawn as it looks from above. Tile 0,0 is the first one right of and above the middle:
//
//   const auto map = TileMap({"....",    // y = 1
//                             ".#..",    // y = 0
//                             "....",    // y = -1
//                             "~~~~"});  // y = -2
//
//   .  ground       #  wall          L J F 7  half a wall, solid in the corner of the letter's own angle
//   ~  deep water   -  shallow water
//   H  house        D  its door      B  bush
//   C  cliff        E  cliff edge    R  ramp
//   !  dangerous    ?  doubly so     *  ice          c  caramel     ^ v < >  speed
//   x  breakable    X  tough one     $  loot crate
inline hux::HuxTileContainer TileMap(std::initializer_list<std::string_view> rows) {
  using hux::HuxTileCollision;
  using hux::VornTileType;
  struct Cell {
    char Letter;
    hux::PaintedTile Ground, Special;
  };
  constexpr auto None = HuxTileCollision::None, Fill = HuxTileCollision::Fill;
  constexpr hux::PaintedTile Ground{None, VornTileType::Ground}, House{None, VornTileType::House};
  static constexpr Cell Cells[] = {
      {'.', Ground, {}},
      {'#', {Fill, VornTileType::Ground}, {}},
      {'L', {HuxTileCollision::CornerLL, VornTileType::Ground}, {}},
      {'J', {HuxTileCollision::CornerLR, VornTileType::Ground}, {}},
      {'F', {HuxTileCollision::CornerUL, VornTileType::Ground}, {}},
      {'7', {HuxTileCollision::CornerUR, VornTileType::Ground}, {}},
      {'~', {}, {}},
      {'-', {None, VornTileType::ShallowWater}, {}},
      {'H', House, {}},
      {'D', House, {None, VornTileType::HouseDoor}},
      {'B', Ground, {None, VornTileType::Bush}},
      {'C', {Fill, VornTileType::Cliff}, {}},
      {'E', {None, VornTileType::CliffEdge}, {}},
      {'R', {None, VornTileType::CliffRamp}, {}},
      {'!', {None, VornTileType::Dangerous}, {}},
      {'?', {None, VornTileType::Dangerous2X}, {}},
      {'*', {None, VornTileType::Ice}, {}},
      {'c', {None, VornTileType::Caramel}, {}},
      {'^', {None, VornTileType::SpeedNorth}, {}},
      {'v', {None, VornTileType::SpeedSouth}, {}},
      {'>', {None, VornTileType::SpeedEast}, {}},
      {'<', {None, VornTileType::SpeedWest}, {}},
      {'x', Ground, {None, VornTileType::Breakable}},
      {'X', Ground, {None, VornTileType::BreakableTough}},
      {'$', Ground, {None, VornTileType::CrateRandom}},
  };
  std::vector<hux::PaintedTile> ground, special;
  const int height = static_cast<int>(rows.size());
  const std::size_t width = height == 0 ? 0 : rows.begin()->size();
  for (const std::string_view* row = rows.end(); row-- != rows.begin();) {
    if (row->size() != width) throw std::invalid_argument("rows of different length");
    for (const char letter : *row) {
      const Cell* cell = std::begin(Cells);
      while (cell != std::end(Cells) && cell->Letter != letter) ++cell;
      if (cell == std::end(Cells)) throw std::invalid_argument(std::string("no tile looks like ") + letter);
      ground.push_back(cell->Ground);
      special.push_back(cell->Special);
    }
  }
  return GenerateCollisionMap(static_cast<int>(width), height, ground, special);
}

}  // namespace nimbrel::tests
