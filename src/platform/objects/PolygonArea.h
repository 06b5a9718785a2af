#pragma once
#include <vector>

#include "describe/Fields.h"
#include "platform/objects/Node.h"

namespace nimbrel::platform {

// A part of the plane, given by its corners in the units of the object.
class PolygonArea : public Component {
 public:
  std::vector<Vector2> Points;

  bool Contains(Vector2 world) const {
    const Vector2 point(Owner().ToLocal(Vector3(world, Owner().Position().z)));
    // Inside, a ray to the right crosses an odd number of sides.
    bool isInside = false;
    for (std::size_t i = 0, last = Points.size() - 1; i < Points.size(); last = i++) {
      const Vector2 &a = Points[i], &b = Points[last];
      if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
        isInside = !isInside;
    }
    return isInside;
  }

  static constexpr auto Fields() { return describe::List(describe::Field("Points", &PolygonArea::Points)); }
};

}  // namespace nimbrel::platform
