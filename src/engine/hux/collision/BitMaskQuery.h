#pragma once
#include <cstdint>

#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {

// What a cast or an overlap test of a rigid body's shape has hit. The tests fill in the geometry; whose
// body it was is for the owner of the body to add.
struct BitMaskQuery {
  bool Hit = false;
  Vector2D CollisionPoint;
  Vector2D Normal;
  std::int32_t EntityHit = 0;  // entity type
  void* Entity = nullptr;
};

}  // namespace nimbrel::hux
