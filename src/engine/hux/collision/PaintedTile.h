#pragma once
#include <span>

#include "engine/hux/collision/HuxTileContainer.h"

namespace nimbrel::hux {

// A cell of a layer as a map editor paints it. Nothing was painted where it is deep water.
struct PaintedTile {
  HuxTileCollision Collision = HuxTileCollision::None;
  VornTileType Type = VornTileType::DeepWater;
};

// A tile map from the ground and the special tiles painted over it, each width x height cells in the order
// of the map's layers: the lowest row first. A special tile replaces the ground below it, solid part and kind
// on their own, except that doors and loot crates leave its kind alone. The special layer is the overlay.
HuxTileContainer GenerateCollisionMap(int width, int height, std::span<const PaintedTile> ground,
                                      std::span<const PaintedTile> special);

}  // namespace nimbrel::hux
