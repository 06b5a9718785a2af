#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/draw/Mesh.h"
#include "tools/art/Solid.h"

// Solids made into triangles with a shared texture.
namespace nimbrel::art {

using Coat = std::function<Color(Vector3 at)>;
using Weights = std::function<platform::BoneWeight(Vector3 at)>;

struct Piece {
  Solid Body;
  Coat Paint;
  Weights Weight;
  // How finely it is looked at, and how far its triangles may lie from it.
  float Step = 0.035f;
  float Error = 0.004f;
  // Both sides are alike: they share their texels, so that the texture can be twice as fine.
  bool IsEven = true;
  // Texels to a unit, compared with the other pieces.
  float Detail = 1;
  // Nobody sees what lies in there.
  Solid Hidden = nullptr;
};

// A small picture that lies on a body as seen from the front, such as an eye.
struct Patch {
  Solid Over;
  Vector2 Min, Max;
  std::function<Color(Vector2 at)> Paint;
  Weights Weight;
  // Where it lies; each place has the whole picture. One with a negative x is mirrored if the picture is.
  std::vector<Vector2> Places = {Vector2(0)};
  bool IsMirrored = false;
  float Lift = 0.006f;
  float Detail = 2.5f;
};

// What a mesh is made of.
struct Surface {
  std::vector<Vector3> Places, Normals;
  std::vector<Vector2> Uvs;
  std::vector<platform::BoneWeight> Weights;
  std::vector<std::uint32_t> Triangles;

  void Add(const Surface& other);
};

class Sculpture {
 public:
  Sculpture(int width, int height) : _width(width), _height(height) {}

  // Returns its number.
  int Add(const Piece& piece);
  int Add(const Patch& patch);
  // Gives what was added since the last call a part of the texture, 0..1, and returns how many texels there
  // are to a unit.
  float Arrange(Vector2 min, Vector2 max);
  // Corners and creases are darker; `around` is everything that takes light away.
  // A texture that lies on another one may be clear in places; others are filled.
  platform::Picture Texture(const Solid& around, bool isLayer = false) const;
  Surface SurfaceOf(int number) const;

 private:
  struct Chart {
    int Part;
    // The axes of the model that run along the texture.
    int Across, Up;
    Vector2 Min, Size;
    float Detail;
    // In texels.
    Vector2 At{0};
    float Density = 0;
  };
  struct Part {
    Coat Paint;
    std::function<Color(Vector2)> Picture;
    Weights Weight;
    float Detail = 1;
    bool IsEven = false;
    std::vector<Vector3> Places, Normals;
    // Three corners each, and the chart that they lie in.
    std::vector<std::array<std::uint32_t, 3>> Triangles;
    std::vector<int> ChartOf;
    // For patches: more of the same, elsewhere.
    std::vector<Surface> Copies;
  };

  void Unwrap(int part, const std::vector<int>& facings);
  void MergeSmall(Part& part, std::size_t first);
  Vector2 TexelOf(const Chart& chart, Vector3 at) const;
  bool Pack(std::vector<int> charts, float density, Vector2 min, Vector2 max);

  int _width, _height;
  std::vector<Part> _parts;
  std::vector<Chart> _charts;
  std::size_t _arranged = 0;
};

// The corners and squares of a solid's surface.
struct Net {
  std::vector<Vector3> Places, Normals;
  std::vector<std::array<std::uint32_t, 4>> Squares;
};
// Of an even solid only the side with positive x, which ends exactly in the middle.
Net NetOf(const Solid& solid, float step, bool isHalf);

}  // namespace nimbrel::art
