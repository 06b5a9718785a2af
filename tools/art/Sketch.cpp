/*
 * Builds shapes as functions that measure how far a point lies from an edge, and paints them into
 * a picture. The makers and combiners capture their arguments by value, so a finished shape stands
 * on its own and can be nested in another. Sketch::Fill asks a shape about the centre of a texel,
 * turns the distance into coverage and hands that to Blend, which lays the colour over what is
 * there. Fills therefore build up in the order of the calls.
 */
#include "tools/art/Sketch.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <string>

namespace nimbrel::art {

Shape Circle(Vector2 middle, float radius) {
  return [=](Vector2 at) { return glm::distance(at, middle) - radius; };
}

Shape RoundBox(Vector2 min, Vector2 max, float radius) {
  return [=](Vector2 at) {
    // Distances from a box that is smaller by the radius, which is then taken off again, so the
    // rounding stays within min and max. With a box of 10 by 10 and a radius of 2, the corner
    // itself gives 2.83 - 2 = 0.83 and lies outside.
    const Vector2 away = glm::abs(at - (min + max) * 0.5f) - (max - min) * 0.5f + radius;
    return glm::length(glm::max(away, Vector2(0))) + std::min(std::max(away.x, away.y), 0.0f) - radius;
  };
}

Shape Polygon(std::vector<Vector2> corners, float radius) {
  return [=](Vector2 at) {
    float nearest = 1e9f;
    bool isInside = false;
    for (std::size_t i = 0, before = corners.size() - 1; i < corners.size(); before = i++) {
      const Vector2 from = corners[before], along = corners[i] - from, to = at - from;
      // Neighbouring corners must differ, as the squared length of the edge is the divisor.
      const float share = glm::clamp(glm::dot(to, along) / glm::dot(along, along), 0.0f, 1.0f);
      nearest = std::min(nearest, glm::length(to - along * share));
      // Counts edges crossed to the right of the point; an odd number means inside. The first test
      // also keeps level edges away from the division by along.y.
      if ((corners[i].y > at.y) != (from.y > at.y) && at.x < from.x + along.x * (at.y - from.y) / along.y)
        isInside = !isInside;
    }
    return (isInside ? -nearest : nearest) - radius;
  };
}

Shape Star(Vector2 middle, int points, float outer, float inner, float radius, float degrees) {
  std::vector<Vector2> corners;
  for (int i = 0; i < 2 * points; ++i) {
    // The extra 90 degrees put the first tip on top. Five points make ten corners, 36 degrees
    // apart, outer and inner in turn.
    const float angle = glm::radians(degrees + 90 + 180.0f * float(i) / float(points));
    corners.push_back(middle + Vector2(std::cos(angle), std::sin(angle)) * (i % 2 ? inner : outer));
  }
  return Polygon(std::move(corners), radius);
}

Shape Heart(Vector2 middle, float size) {
  // On its tip, between the origin and about 1.1: two arcs above a square.
  const float unit = size / 1.2f;
  return [=](Vector2 at) {
    const Vector2 from = (at - middle) / unit + Vector2(0, 0.56f);
    const Vector2 place(std::abs(from.x), from.y);
    const auto square = [](Vector2 way) { return glm::dot(way, way); };
    // Beyond the line x + y = 1 the round lobe is nearest; below it, either the notch at (0, 1) or
    // the straight side along x = y.
    if (place.x + place.y > 1) return (std::sqrt(square(place - Vector2(0.25f, 0.75f))) - 0.35355339f) * unit;
    const float nearest = std::min(square(place - Vector2(0, 1)),
                                   square(place - Vector2(0.5f * std::max(place.x + place.y, 0.0f))));
    return std::sqrt(nearest) * (place.x > place.y ? unit : -unit);
  };
}

Shape Stroke(Vector2 from, Vector2 to, float width) {
  return [=](Vector2 at) {
    const Vector2 along = to - from;
    const float share =
        glm::clamp(glm::dot(at - from, along) / std::max(glm::dot(along, along), 1e-6f), 0.0f, 1.0f);
    return glm::distance(at, from + along * share) - width / 2;
  };
}

Shape Grow(Shape shape, float by) {
  return [=](Vector2 at) { return shape(at) - by; };
}
Shape Move(Shape shape, Vector2 by) {
  return [=](Vector2 at) { return shape(at - by); };
}
Shape Both(Shape a, Shape b) {
  return [=](Vector2 at) { return std::min(a(at), b(at)); };
}
Shape Overlap(Shape a, Shape b) {
  return [=](Vector2 at) { return std::max(a(at), b(at)); };
}
Shape Without(Shape shape, Shape hole) {
  return [=](Vector2 at) { return std::max(shape(at), -hole(at)); };
}

Color Hex(const char* text) {
  const std::string digits(text + 1);
  // Starts with ones, so six digits leave alpha at 1. The text needs its leading sign and at most
  // eight digits: "#FF8000" gives 1, 0.502, 0.
  Color color(1);
  for (std::size_t i = 0; 2 * i < digits.size(); ++i)
    color[static_cast<int>(i)] = static_cast<float>(std::stoi(digits.substr(2 * i, 2), nullptr, 16)) / 255.0f;
  return color;
}

void Sketch::Blend(int x, int y, const Color& color, float coverage) {
  const Color below = _picture.At(x, y).ToColor();
  const float alpha = color.a * glm::clamp(coverage, 0.0f, 1.0f);
  // Colours are stored without their alpha multiplied in, hence the division by the sum. Half over
  // half gives 0.75, of which the new colour makes two thirds.
  const float sum = alpha + below.a * (1 - alpha);
  if (sum <= 0) return;
  const platform::Vector3 mixed =
      (platform::Vector3(color) * alpha + platform::Vector3(below) * (below.a * (1 - alpha))) / sum;
  _picture.At(x, y) = platform::Texel::Of(Color(mixed, sum));
}

Sketch& Sketch::Fill(const Shape& shape, const Color& color, float softness) {
  for (int y = 0; y < _picture.Height; ++y) {
    for (int x = 0; x < _picture.Width; ++x) {
      const float distance = shape(Vector2(x, y) + 0.5f);
      // Without softness the edge is one texel wide: a distance of 0 covers half, -0.5 the whole
      // texel.
      const float coverage = softness > 0 ? glm::smoothstep(softness, -softness, distance) : 0.5f - distance;
      if (coverage > 0) Blend(x, y, color, coverage);
    }
  }
  return *this;
}

Sketch& Sketch::Fill(const Shape& shape, const Color& low, const Color& high, float fromY, float toY) {
  for (int y = 0; y < _picture.Height; ++y) {
    // One colour serves the whole row. fromY and toY must differ; from 0 to 10, row 4 takes 0.45
    // of `high`.
    const Color color =
        glm::mix(low, high, glm::clamp((float(y) + 0.5f - fromY) / (toY - fromY), 0.0f, 1.0f));
    for (int x = 0; x < _picture.Width; ++x) {
      const float coverage = 0.5f - shape(Vector2(x, y) + 0.5f);
      if (coverage > 0) Blend(x, y, color, coverage);
    }
  }
  return *this;
}

}  // namespace nimbrel::art
