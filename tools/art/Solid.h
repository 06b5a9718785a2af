#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "platform/draw/Mesh.h"
#include "platform/draw/Picture.h"
#include "tools/art/Sketch.h"

// Bodies that know how far a point lies from their surface, and the meshes and textures made from them.
namespace nimbrel::art {

using platform::Vector3;

using Solid = std::function<float(Vector3)>;

Solid Ball(Vector3 middle, Vector3 radii);
// A limb that is thicker at one end.
Solid Limb(Vector3 from, Vector3 to, float fromRadius, float toRadius);
// The same on the other side, joined softly.
Solid Mirror(Solid solid, float reach = 0.02f);
// As seen from the front it is a slice of this depth.
Solid Flat(Solid solid, float depth);

// What a part is made of, and how it is coloured there.
struct Part {
  const char* Name;
  Solid Surface;
  std::function<Color(Vector3 at)> ColorAt;
};

// All parts share a texture: each is seen in it from the front, and below that from the back.
class Sculpture {
 public:
  // How much of the world a part may cover, from its lower left corner on.
  static constexpr float Side = 1.6f;

  explicit Sculpture(std::vector<Part> parts) : _parts(std::move(parts)) {}
  // Places, normals, texture coordinates and triangles.
  std::unique_ptr<platform::Mesh> MeshOf(std::size_t part, Vector3 min, float step) const;
  platform::Picture Texture(const std::vector<Vector3>& mins, int size) const;
  // The given parts from the front, lit from above, with a line around them.
  platform::Picture Portrait(const std::vector<std::size_t>& parts, Vector3 min, float side, int size,
                             const Color& edge) const;

 private:
  Vector2 UvOf(std::size_t part, Vector3 min, Vector3 at, bool isBack) const;
  std::vector<Part> _parts;
};

}  // namespace nimbrel::art
