#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "platform/values/Vectors.h"

namespace nimbrel::art {

using Triangles = std::vector<std::array<std::uint32_t, 3>>;

// Leaves out corners where the surface is nearly flat: it moves by no more than about `error`. Corners that
// stay keep their places; those no longer used are removed from all the lists. Open edges keep their shape.
void Simplify(Triangles& triangles, std::vector<platform::Vector3>& places,
              std::vector<platform::Vector3>& normals, float error);

}  // namespace nimbrel::art
