#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/hux/collision/HouseTileGroup.h"
#include "engine/hux/collision/HuxTile.h"
#include "engine/hux/collision/HuxTileGroupContainer.h"
#include "engine/hux/math/HuxRandom.h"
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

// The tile map of a level: a rectangle of tiles of 1.0, each with its solid part, its kind of ground and
// what lies on it. Client and server load the same map. It is whole once it is constructed and nothing in a
// match changes it, so any thread may read it. Pointers to its groups stay valid when the map is moved.
//
// Tile coordinates are whole numbers with the origin at the map's centre: tile x,y covers the square from
// x,y up to x+1,y+1, and the tile under a point has both coordinates rounded down. The layers are rows of
// tiles, the lowest row first, each from left to right; a place in them is given in array coordinates,
// which count from the lower left tile.
class HuxTileContainer {
 public:
  // A map of no size. Everything lies outside of it.
  HuxTileContainer() = default;
  // Each layer holds width x height tiles. Throws StreamError for a map that no level would need and no phone
  // could hold: of more than a million tiles, or with tens of thousands of door tiles in its houses.
  HuxTileContainer(int width, int height, std::vector<HuxTileCollision> collision,
                   std::vector<VornTileType> types, std::vector<VornTileType> special);

  // The level file. Bytes that are none throw StreamError.
  static HuxTileContainer Deserialize(std::span<const std::uint8_t> bytes);
  std::vector<std::uint8_t> Serialize() const;

  int Width = 0;
  int HalfWidth = 0;
  Fixed HalfWidthFP = 0;
  int Height = 0;
  int HalfHeight = 0;
  Fixed HalfHeightFP = 0;
  std::vector<HuxTileCollision> TileCollisionData;
  std::vector<VornTileType> TileTypeData;
  std::vector<VornTileType> SpecialTypeData;

  HuxTileGroupContainer<hux::HouseTileGroup> HouseTileGroup;
  HuxTileGroupContainer<HuxTileGroup> BushTileGroup;
  HuxTileGroupContainer<HuxTileGroup> CliffRampGroup;

  int ShiftToUnsignedX(int x) const { return x + HalfWidth; }
  int ShiftToUnsignedY(int y) const { return y + HalfHeight; }

  // Where a tile stands in the layers, or -1 outside the map. On a map of even width, the column right of
  // the last one is not outside yet: it reads as the first column of the row above.
  int IndexOf(int x, int y) const {
    if (x < -HalfWidth || x > HalfWidth || y < -HalfHeight || y > HalfHeight) return -1;
    const int index = ShiftToUnsignedX(x) + ShiftToUnsignedY(y) * Width;
    return index < static_cast<int>(TileTypeData.size()) ? index : -1;
  }
  // Outside the map there is deep water with nothing on it, and nothing solid.
  HuxTileCollision GetTileCollisionData(int x, int y) const {
    return Look(TileCollisionData, x, y, HuxTileCollision::None);
  }
  VornTileType GetTileTypeData(int x, int y) const {
    return Look(TileTypeData, x, y, VornTileType::DeepWater);
  }
  VornTileType GetSpecialTileTypeData(int x, int y) const {
    return Look(SpecialTypeData, x, y, VornTileType::None);
  }
  VornTileType GetTileTypeAtWorld(Fixed x, Fixed y) const {
    return GetTileTypeData(FixedMath::ToInt(x), FixedMath::ToInt(y));
  }
  // The house or bush that holds the tile under a point, or null.
  const hux::HouseTileGroup* GetHouseAtWorld(Fixed x, Fixed y) const {
    return HouseTileGroup.GetGroupAtWorld(x, y);
  }
  const HuxTileGroup* GetBushAtWorld(Fixed x, Fixed y) const { return BushTileGroup.GetGroupAtWorld(x, y); }

  // The factor on the cost of a step onto this tile, for path searches.
  Fixed GetPathfinderHeuristicScale(int x, int y) const;
  // Where somebody lands who jumps from this tile over the cliff beside it: the corner of the first free
  // tile beyond. Nothing when five tiles on there is none.
  std::optional<Vector2D> GetJumpTarget(int x, int y) const;

  // --- Places to start from. Radii and distances are whole tiles; the circle is the first storm's. ---

  bool CanSpawnHere(const Vector2D& pos, const Vector2D& stormStartCenter, int stormStartRadius) const;
  // Moves the position to a valid one nearby, if a few draws find one.
  void FixSpawnCoordinate(HuxRandom& random, Vector2D& pos, const Vector2D& stormStartCenter,
                          int stormStartRadius) const;
  static Vector2D CreatePointInCircle(HuxRandom& random, const Vector2D& center, int minRadius,
                                      int maxRadius);
  std::vector<Vector2D> CreateLocalTeamSpawnPoints(int toCreate, HuxRandom& random,
                                                   const Vector2D& stormStartCenter,
                                                   int stormStartRadius) const;
  Vector2D CreateRandomBaseSpawnPoint(HuxRandom& random, const Vector2D& stormStartCenter,
                                      int stormStartRadius) const;
  Vector2D CreatePlayerSpawnPointFromBase(HuxRandom& random, const Vector2D& basePoint,
                                          const Vector2D& stormStartCenter, int stormStartRadius) const;

 private:
  template <class Tile>
  Tile Look(const std::vector<Tile>& layer, int x, int y, Tile outside) const {
    const int index = IndexOf(x, y);
    return index < 0 ? outside : layer[static_cast<std::size_t>(index)];
  }
  template <class Group>
  HuxTileGroupContainer<Group> FindGroups(VornTileType type) const;
};

}  // namespace nimbrel::hux
