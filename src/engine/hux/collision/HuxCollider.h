#pragma once
#include <vector>

#include "engine/hux/collision/BitMaskQuery.h"
#include "engine/hux/collision/HuxPolygon.h"
#include "engine/hux/core/HuxBody.h"

namespace nimbrel::hux {

// A shape of a rigid body, centred on the body. Whoever makes one adds it to the body's Colliders.
struct HuxCollider {
  HuxBody* CachedBody;
  // Reports contacts but takes no impulses.
  bool Sensor;
  int Layer;      // one bit
  int LayerMask;  // the layers that it collides with
  Matrix2D U = Matrix2D::Identity;

  // `layerIndex` names the bit of the layer.
  HuxCollider(HuxBody& body, bool sensor, int layerIndex, int layerMask)
      : CachedBody(&body), Sensor(sensor), Layer(1 << (layerIndex & 31)), LayerMask(layerMask) {}

  // Whether the line from `start` towards `end` meets the shape. `hit` is filled in when the segment reaches
  // it; a circle that the segment starts in is hit where the line leaves it, however far that is.
  virtual bool Raycast(const Vector2D& start, const Vector2D& end, BitMaskQuery& hit) const = 0;
  virtual bool CircleCast(const Vector2D& center, Fixed radius, BitMaskQuery& hit) const = 0;

  // Adds a hit of this shape, with whose it was.
  void AddHit(BitMaskQuery hit, std::vector<BitMaskQuery>& hits) const {
    hit.EntityHit = CachedBody->EntityType;
    hit.Entity = CachedBody->Entity;
    hits.push_back(hit);
  }

 protected:
  ~HuxCollider() = default;
};

struct HuxCircleCollider final : HuxCollider {
  Fixed Radius;

  HuxCircleCollider(HuxBody& body, Fixed radius, bool sensor, int layerIndex, int layerMask)
      : HuxCollider(body, sensor, layerIndex, layerMask), Radius(radius) {}

  bool Raycast(const Vector2D& start, const Vector2D& end, BitMaskQuery& hit) const override;
  bool CircleCast(const Vector2D& center, Fixed radius, BitMaskQuery& hit) const override;

  // Where the endless line through two points cuts the circle: 0, 1 or 2 places.
  int FindLineCircleIntersections(const Vector2D& point1, const Vector2D& point2,
                                  Vector2D (&places)[2]) const;
};

// The polygon's bounds stay where the body was when the collider was made; a body that moves has to move
// them with Polygon.SetBoundingBoxPosition before it is tested.
struct HuxPolygonCollider final : HuxCollider {
  HuxPolygon Polygon;

  HuxPolygonCollider(HuxBody& body, const HuxPolygon& polygon, bool sensor, int layerIndex, int layerMask)
      : HuxCollider(body, sensor, layerIndex, layerMask), Polygon(polygon) {
    Polygon.SetBoundingBoxPosition(body.Position);
  }

  bool Raycast(const Vector2D& start, const Vector2D& end, BitMaskQuery& hit) const override {
    return Polygon.RayCast(start, end, CachedBody->Position, &hit);
  }
  bool CircleCast(const Vector2D& center, Fixed radius, BitMaskQuery& hit) const override {
    return HuxCirclePolygonCollider::FastCollisionCheck(center, radius, CachedBody->Position, Polygon, U,
                                                        &hit);
  }
};

}  // namespace nimbrel::hux
