#pragma once
#include <cstdint>
#include <optional>

#include "engine/hux/collision/HuxTileContainer.h"
#include "engine/hux/collision/HuxTilePoints.h"
#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

// Hears which tiles a circle touches. Players do: cliffs that they run into, dangerous tiles.
class HuxTileContacts {
 public:
  virtual void SetLastCollidedWith(int tileX, int tileY, VornTileType tileType, int offset) = 0;
  // No solid tile was touched.
  virtual void ClearLastCollidedWith(int offset) = 0;

 protected:
  ~HuxTileContacts() = default;
};

// A circle that moves. Position and velocity are changed in place, tile by tile: hand over those of the
// state that the listener reads.
struct HuxMovingCircle {
  Vector2D& Position;
  Vector2D& Velocity;
  Fixed Radius;
  // Anything above 0 mirrors the velocity fully. 0 leaves it as it is.
  Fixed Restitution = 0;
};

// What circles, throws and looks meet in a tile map: pushes moving circles out of solid tiles, breakables and
// shrines, and answers where a blink or a throw ends and how many solid tiles lie on a line.
//
// The order in which tiles push, row by row from below, is part of the result, and so is each rounding.
class HuxTileCollider {
 public:
  // The map must outlive the collider.
  explicit HuxTileCollider(const HuxTileContainer& tiles) : _tileContainer(&tiles) {}
  const HuxTileContainer& GetData() const { return *_tileContainer; }

  static int WorldToGrid(Fixed value) { return FixedMath::ToInt(value); }
  static int WorldToGrid(Fixed value, Fixed tileWorldSize) {
    return FixedMath::ToInt(FixedMath::Div(value, tileWorldSize));
  }
  // The middle of a tile.
  static Fixed GetTileWorldX(int tile) { return FixedMath::Create(tile) + FixedMath::Half; }
  static Fixed GetTileWorldY(int tile) { return GetTileWorldX(tile); }

  // --- Moving circles. Each has already moved by its velocity over the physics step. A fast one is put back
  // and moved again in short steps, so that it passes through nothing. ---

  void NaiveCircleResolver(const HuxMovingCircle& circle, Fixed physicsStep,
                           HuxTileContacts* contacts = nullptr, int offset = 0) const;
  // Against a solid box of one tile, and against another circle that stands still. True if they met.
  static bool BoxResolveCircleContinouous(const HuxMovingCircle& circle, const Vector2D& boxCenter,
                                          Fixed physicsStep);
  static bool CircleResolveCircleContinouous(const HuxMovingCircle& circle, const Vector2D& otherCenter,
                                             Fixed otherRadius, Fixed physicsStep);

  // --- The same without the steps: where the circle stands now ---

  bool OnePass(const HuxMovingCircle& circle, HuxTileContacts* contacts = nullptr, int offset = 0) const;
  static bool BoxResolveCircle(const HuxMovingCircle& circle, const Vector2D& boxCenter);
  static bool CircleResolveCircle(const HuxMovingCircle& circle, const Vector2D& otherCenter,
                                  Fixed otherRadius);

  // --- Questions ---

  // Whether the circle overlaps a solid tile.
  bool NaiveCircleCollisionCheck(Fixed x, Fixed y, Fixed radius) const;

  // The furthest free place in that direction, tried in steps of half a tile from the full distance back.
  std::optional<Vector2D> GetBlinkTargetPosition(const Vector2D& start, const Vector2D& direction,
                                                 Fixed blinkDistance, Fixed radius) const;

  // Where a thrown object lands: at its target, or before it when that tile is solid or in a house.
  static Vector2D ClipThrownProjectilePosition(Fixed startX, Fixed startY, Fixed targetX, Fixed targetY,
                                               const HuxTileContainer& tiles);

  // How many tiles of the line from tile to tile, both ends included, are solid in the map, or are blocked in
  // the match. 0 is a free line of sight.
  static int GetCollisionTilesAlongBresenhamLine(int x1, int y1, int x2, int y2,
                                                 const HuxTileContainer& tiles);
  static int GetCollisionTilesAlongBresenhamLine(int x1, int y1, int x2, int y2,
                                                 const HuxTilePoints<bool>& blocked);

  // Whether tiles of that type lie under some of the circle's square, or under all of it.
  bool IsPlayerPartiallyOnTileType(const Vector2D& position, Fixed radius, VornTileType toMatch) const;
  bool IsPlayerFullyOnTileType(const Vector2D& position, Fixed radius, VornTileType toMatch) const;

 private:
  const HuxTileContainer* _tileContainer;
};

}  // namespace nimbrel::hux
