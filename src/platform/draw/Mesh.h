#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/picture/GpuNames.h"
#include "platform/values/Vectors.h"

namespace nimbrel::platform {

struct Box {
  Vector3 Min{0}, Max{0};
  // The upright box around this one after it has been moved and turned.
  Box Turned(const Matrix& matrix) const;
};

// The bones that move a vertex, by their places in the renderer's list, and how strongly; the weights add
// up to 1.
struct BoneWeight {
  std::array<std::uint16_t, 4> Bones{};
  std::array<float, 4> Weights{1, 0, 0, 0};
};

// The surface of a model. Lists that are there have an entry for each vertex.
class Mesh {
 public:
  // A renderer can have so many bones.
  static constexpr std::size_t MaxBones = 256;

  std::string Name;
  std::vector<Vector3> Vertices;
  std::vector<Vector3> Normals;
  // From the lower left corner of the texture; the third number is for the shader.
  std::vector<Vector3> TextureCoordinates;
  std::vector<platform::BoneWeight> BoneWeights;
  // Three vertices for each, counter-clockwise as seen from outside.
  std::vector<std::uint32_t> Triangles;
  // For each bone: from the mesh to the bone, as both stood when the mesh was made.
  std::vector<Matrix> BindPoses;
  Box Bounds;

  void RecalculateBounds();
  // Call it after changing a mesh that has been drawn before.
  void Changed() { _content = UniqueNumber(); }

 private:
  friend class Gpu;
  std::uint64_t _content = UniqueNumber();
  mutable std::uint64_t _uploaded = 0;
  mutable GpuNames _names{GpuNames::Kind::Mesh};
};

}  // namespace nimbrel::platform
