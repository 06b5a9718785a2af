#include "platform/draw/Mesh.h"

#include <glm/common.hpp>

namespace nimbrel::platform {

void Mesh::RecalculateBounds() {
  if (Vertices.empty()) {
    Bounds = {};
    return;
  }
  Bounds = {Vertices[0], Vertices[0]};
  for (const Vector3& vertex : Vertices) {
    Bounds.Min = glm::min(Bounds.Min, vertex);
    Bounds.Max = glm::max(Bounds.Max, vertex);
  }
}

}  // namespace nimbrel::platform
