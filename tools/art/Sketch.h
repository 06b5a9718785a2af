#pragma once
#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "platform/picture/Picture.h"

// Draws pictures from shapes that know how far a point lies from their edge: inside it is negative. Places
// are texels from the lower left corner.
namespace nimbrel::art {

using platform::Color;
using platform::Picture;
using platform::Vector2;

using Shape = std::function<float(Vector2)>;

Shape Circle(Vector2 middle, float radius);
Shape RoundBox(Vector2 min, Vector2 max, float radius);
// Corners in any order around; the edges are rounded by the radius.
Shape Polygon(std::vector<Vector2> corners, float radius = 0);
Shape Star(Vector2 middle, int points, float outer, float inner, float radius, float degrees = 0);
Shape Heart(Vector2 middle, float size);
// A line with round ends.
Shape Stroke(Vector2 from, Vector2 to, float width);

Shape Grow(Shape shape, float by);
Shape Move(Shape shape, Vector2 by);
Shape Both(Shape a, Shape b);
// Joined as if they had melted together. For solids too.
template <class Place>
std::function<float(Place)> Melt(std::function<float(Place)> a, std::function<float(Place)> b, float reach) {
  return [=](Place at) {
    const float first = a(at), second = b(at);
    const float share = std::max(reach - std::abs(first - second), 0.0f) / reach;
    return std::min(first, second) - share * share * reach / 4;
  };
}
Shape Overlap(Shape a, Shape b);
Shape Without(Shape shape, Shape hole);

// "#FF8000", also with an alpha.
Color Hex(const char* text);

class Sketch {
 public:
  Sketch(int width, int height) : _picture(width, height) {}

  // One colour, or from the lower edge of the picture's shape to the upper one.
  Sketch& Fill(const Shape& shape, const Color& color, float softness = 0);
  Sketch& Fill(const Shape& shape, const Color& low, const Color& high, float fromY, float toY);
  const Picture& Done() const { return _picture; }

 private:
  void Blend(int x, int y, const Color& color, float coverage);
  Picture _picture;
};

}  // namespace nimbrel::art
