/*
 * Fits upright boxes around vertices, and around another box once a matrix has moved it.
 */
#include "platform/draw/Mesh.h"

#include <glm/common.hpp>

namespace nimbrel::platform {

Box Box::Turned(const Matrix& matrix) const {
  const Vector3 middle(matrix * Color((Min + Max) * 0.5f, 1)), half = (Max - Min) * 0.5f;
  // Absolute values let each half side add its full reach, whichever way it points, so the eight
  // corners needn't be turned.
  const Vector3 reach = glm::abs(Vector3(matrix[0])) * half.x + glm::abs(Vector3(matrix[1])) * half.y +
                        glm::abs(Vector3(matrix[2])) * half.z;
  return {middle - reach, middle + reach};
}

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
