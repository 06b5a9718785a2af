#include "platform/values/Random.h"

#include <glm/geometric.hpp>

namespace nimbrel::platform {

Vector2 RandomSource::InUnitCircle() {
  for (;;) {
    const float x = Range(-1.0f, 1.0f);
    const float y = Range(-1.0f, 1.0f);
    if (x * x + y * y <= 1) return {x, y};
  }
}

Vector3 RandomSource::InUnitSphere() {
  for (;;) {
    const Vector2 flat = InUnitCircle();
    const Vector3 point(flat, Range(-1.0f, 1.0f));
    if (glm::dot(point, point) <= 1) return point;
  }
}

}  // namespace nimbrel::platform
