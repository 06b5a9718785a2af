#pragma once
#include <cstdint>
#include <utility>

#include "describe/Enums.h"

// What one tile of a level map is. The values are those of the level file.
namespace nimbrel::hux {

// The solid part of a tile. A corner kind fills the half of the tile that lies in the named corner: LL is
// lower left, UR upper right. The diagonal runs through the middle of the tile.
enum class HuxTileCollision : std::uint8_t { None, Fill, CornerLL, CornerLR, CornerUL, CornerUR };

// The kind of ground. The overlay of a map uses the same values: there Bush marks a bush, HouseDoor a door
// of the house below it, and DeepWater that nothing lies on the ground.
enum class VornTileType : std::uint8_t {
  None,
  Ground,
  Bush,
  House,
  ShallowWater,
  Cliff,
  CrateRandom,
  CrateWeaponGuaranteed,
  CrateGearGuaranteed,
  CrateHeartGuaranteed,
  HouseDoor,
  CrateRuneGuaranteed,
  DeepWater,
  CliffRamp,
  CliffEdge,
  Breakable,
  BreakableTough,
  Dangerous,
  Dangerous2X,
  Ice,
  Caramel,
  SpeedNorth,
  SpeedSouth,
  SpeedEast,
  SpeedWest,
  CrateWeaponGuaranteedEpic,
  CrateGearGuaranteedEpic,
};

constexpr bool IsLootCrateTile(VornTileType type) {
  switch (type) {
    case VornTileType::CrateRandom:
    case VornTileType::CrateWeaponGuaranteed:
    case VornTileType::CrateGearGuaranteed:
    case VornTileType::CrateHeartGuaranteed:
    case VornTileType::CrateRuneGuaranteed:
    case VornTileType::CrateWeaponGuaranteedEpic:
    case VornTileType::CrateGearGuaranteedEpic:
      return true;
    default:
      return false;
  }
}

// The eight tiles round a tile, in the two orders in which a match looks at them. What is met first wins, so
// the order is part of the result.
struct TileOffset {
  int X, Y;
};
inline constexpr TileOffset NeighboursByRow[] = {{-1, -1}, {0, -1}, {1, -1}, {-1, 0},
                                                 {1, 0},   {-1, 1}, {0, 1},  {1, 1}};
inline constexpr TileOffset NeighboursClockwise[] = {{0, 1},  {1, 1},   {1, 0},  {1, -1},
                                                     {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}};

// One number for a pair of whole coordinates, different for each pair: the key of every map from tiles to
// something. Negative coordinates are welcome.
constexpr std::int64_t CoordinateToSingle(std::int32_t x, std::int32_t y) {
  const std::int64_t a = x >= 0 ? 2 * std::int64_t{x} : -2 * std::int64_t{x} - 1;
  const std::int64_t b = y >= 0 ? 2 * std::int64_t{y} : -2 * std::int64_t{y} - 1;
  const std::int64_t key = (a >= b ? a * a + a + b : b * b + a) >> 1;
  return (x < 0) == (y < 0) ? key : ~key;
}

}  // namespace nimbrel::hux

namespace nimbrel::describe {

template <>
struct EnumNames<hux::HuxTileCollision> {
  using enum hux::HuxTileCollision;
  static constexpr std::pair<std::string_view, hux::HuxTileCollision> Names[] = {
      {"None", None},         {"Fill", Fill},         {"CornerLL", CornerLL},
      {"CornerLR", CornerLR}, {"CornerUL", CornerUL}, {"CornerUR", CornerUR}};
};

template <>
struct EnumNames<hux::VornTileType> {
  using enum hux::VornTileType;
  static constexpr std::pair<std::string_view, hux::VornTileType> Names[] = {
      {"None", None},
      {"Ground", Ground},
      {"Bush", Bush},
      {"House", House},
      {"ShallowWater", ShallowWater},
      {"Cliff", Cliff},
      {"CrateRandom", CrateRandom},
      {"CrateWeaponGuaranteed", CrateWeaponGuaranteed},
      {"CrateGearGuaranteed", CrateGearGuaranteed},
      {"CrateHeartGuaranteed", CrateHeartGuaranteed},
      {"HouseDoor", HouseDoor},
      {"CrateRuneGuaranteed", CrateRuneGuaranteed},
      {"DeepWater", DeepWater},
      {"CliffRamp", CliffRamp},
      {"CliffEdge", CliffEdge},
      {"Breakable", Breakable},
      {"BreakableTough", BreakableTough},
      {"Dangerous", Dangerous},
      {"Dangerous2X", Dangerous2X},
      {"Ice", Ice},
      {"Caramel", Caramel},
      {"SpeedNorth", SpeedNorth},
      {"SpeedSouth", SpeedSouth},
      {"SpeedEast", SpeedEast},
      {"SpeedWest", SpeedWest},
      {"CrateWeaponGuaranteedEpic", CrateWeaponGuaranteedEpic},
      {"CrateGearGuaranteedEpic", CrateGearGuaranteedEpic}};
};

}  // namespace nimbrel::describe
