/*
 * Merges two painted layers cell by cell into the three layers of a tile map.
 */
#include "engine/hux/collision/PaintedTile.h"

#include <utility>

namespace nimbrel::hux {

// Both spans need the same length, as the loop runs over the ground and reads the special cell at
// the same index.
HuxTileContainer GenerateCollisionMap(int width, int height, std::span<const PaintedTile> ground,
                                      std::span<const PaintedTile> special) {
  std::vector<HuxTileCollision> collision;
  std::vector<VornTileType> types, overlay;
  for (std::size_t i = 0; i < ground.size(); ++i) {
    const PaintedTile &below = ground[i], &above = special[i];
    const bool keepsGround = above.Type == VornTileType::DeepWater || above.Type == VornTileType::HouseDoor ||
                             IsLootCrateTile(above.Type);
    // A special tile without a solid part can't clear the one below.
    collision.push_back(above.Collision != HuxTileCollision::None ? above.Collision : below.Collision);
    types.push_back(keepsGround ? below.Type : above.Type);
    overlay.push_back(above.Type);
  }
  return {width, height, std::move(collision), std::move(types), std::move(overlay)};
}

}  // namespace nimbrel::hux
