#pragma once
#include <array>
#include <functional>
#include <set>
#include <span>

#include "gameplay/level/Scenery.h"
#include "gameplay/level/SceneryRenderer.h"

namespace nimbrel::vexmoor::gameplay {

// Roofs rise from all sides of a house towards its middle.
class RoofShape {
 public:
  explicit RoofShape(const hux::HouseTileGroup& house);
  // Of the lower left corner of a tile, in steps of as many tiles from the edge.
  int HeightAt(int x, int y) const;

 private:
  bool IsCovered(int x, int y, int reach) const;
  std::set<std::pair<int, int>> _tiles;
};

// Draws what stands on the tiles of a level: walls and hedges, rock, roofs, trees and fences, each with the
// side that can be seen. Tiles count from the lower left one, as in the map's layers.
class TileShapes {
 public:
  // Both have to outlive it.
  TileShapes(const hux::HuxTileContainer& tiles, const LevelLook& look) : _tiles(tiles), _look(look) {}

  // The lower left corner of a tile.
  Vector2 ToWorld(int x, int y) const;
  const hux::HouseTileGroup* HouseAt(int x, int y) const;
  // The wall, rock or hedge that fills a tile.
  const TileLook* BlockAt(int x, int y) const;
  // Rock that reaches into a free tile.
  const TileLook* RockBeside(int x, int y) const;
  // Of one rock or wall, whichever part of the tile it fills.
  bool IsLike(const TileLook& block, int x, int y) const;
  static float HeightOf(const TileLook& block);
  // The same for a tile in every match, from 0 to 1.
  static float Chance(int x, int y, int which);

  // Whether a tile continues the block that is drawn: there is no edge towards it.
  using Belongs = std::function<bool(int x, int y)>;
  // The top, raised by the height, and the side that can be seen, if the block below isn't of the same kind.
  void AddBlock(SceneryRenderer& row, int x, int y, const TileLook& block, float height,
                const Belongs& belongs) const;
  // Natural rock: the corners of its steps are cut off from the middle of one side to the middle of the next,
  // and what lies between two sides is filled in the same way (AddRockCorners, for the free tile there), so
  // that steps become slopes. What is solid stays whole tiles; nobody comes closer to a corner than that
  // anyway.
  void AddRock(SceneryRenderer& row, int x, int y, const TileLook& block, const Belongs& belongs) const;
  void AddRockCorners(SceneryRenderer& row, int x, int y, const TileLook& block,
                      const Belongs& belongs) const;
  // One of the tile's trees, stones or pieces of a fence.
  void AddThing(SceneryRenderer& row, int x, int y, const TileLook& look) const;
  void AddRoof(SceneryRenderer& row, int x, int y, const TileLook& walls, const RoofShape& shape,
               const hux::HouseTileGroup& house) const;

 private:
  std::array<Color, 4> Shades(int x, int y, const Belongs& belongs, float dark) const;
  void AddTop(SceneryRenderer& row, int x, int y, const TileLook& block, float height,
              std::span<const Vector2> points, const Belongs& belongs) const;
  void AddRockSide(SceneryRenderer& row, int x, int y, const TileLook& block, Vector2 from, Vector2 to) const;
  int RunOf(const TileLook& look, int x, int y, int stepX, int stepY) const;

  const hux::HuxTileContainer& _tiles;
  const LevelLook& _look;
};

}  // namespace nimbrel::vexmoor::gameplay
