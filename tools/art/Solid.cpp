/*
 * Describes bodies as functions from a point to its distance from the surface, and measures slopes
 * and openness on them. The basic solids work out the distance directly; the combiners wrap other
 * solids by changing the point before the call, the distance after it, or both. Solids are
 * captured by value, so they can be nested freely, and one question runs down through the whole
 * nest. SlopeOf, NormalOf and OpennessOf work on any solid, as they do nothing but sample it.
 */
#include "tools/art/Solid.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

namespace nimbrel::art {

Solid Ball(Vector3 middle, Vector3 radii) {
  return [=](Vector3 at) {
    const Vector3 from = at - middle;
    // An estimate for uneven radii that is exact for a sphere: with a radius of 2 and a point 3
    // away, near is 1.5, slope 0.75 and the result 1. In the very middle the slope is zero, so the
    // smallest radius answers.
    const float near = glm::length(from / radii), slope = glm::length(from / (radii * radii));
    return slope > 0 ? near * (near - 1) / slope : -std::min({radii.x, radii.y, radii.z});
  };
}

Solid Box(Vector3 middle, Vector3 half, float radius) {
  return [=](Vector3 at) {
    const Vector3 away = glm::abs(at - middle) - half + radius;
    return glm::length(glm::max(away, Vector3(0))) + std::min(std::max({away.x, away.y, away.z}), 0.0f) -
           radius;
  };
}

Solid Limb(Vector3 from, Vector3 to, float fromRadius, float toRadius) {
  const Vector3 along = to - from;
  // The lower limit lets both ends be the same place; the limb is then a ball of fromRadius.
  const float whole = std::max(glm::dot(along, along), 1e-9f);
  return [=](Vector3 at) {
    const float share = glm::clamp(glm::dot(at - from, along) / whole, 0.0f, 1.0f);
    return glm::distance(at, from + along * share) - glm::mix(fromRadius, toRadius, share);
  };
}

Solid Rope(std::vector<Color> points, float reach) {
  // Stays an empty function for fewer than two points, and calling that throws.
  Solid rope;
  for (std::size_t i = 0; i + 1 < points.size(); ++i) {
    Solid piece = Limb(Vector3(points[i]), Vector3(points[i + 1]), points[i].w, points[i + 1].w);
    rope = rope ? Melt(rope, piece, reach) : piece;
  }
  return rope;
}

Solid Can(Vector3 from, Vector3 to, float fromRadius, float toRadius, float edge) {
  const float length = glm::distance(from, to);
  // The ends must differ, as their distance is the divisor here and below.
  const Vector3 axis = (to - from) / length;
  return [=](Vector3 at) {
    const float along = glm::dot(at - from, axis);
    const float radius = glm::mix(fromRadius, toRadius, glm::clamp(along / length, 0.0f, 1.0f));
    const Vector2 away(glm::length(at - from - axis * along) - radius + edge,
                       std::abs(along - length / 2) - length / 2 + edge);
    return glm::length(glm::max(away, Vector2(0))) + std::min(std::max(away.x, away.y), 0.0f) - edge;
  };
}

Solid Ring(Vector3 middle, float radius, float thickness) {
  return [=](Vector3 at) {
    const Vector3 from = at - middle;
    // Distance from a circle that lies flat in x and z; thickness is the radius of the tube, not
    // its width.
    return glm::length(Vector2(glm::length(Vector2(from.x, from.z)) - radius, from.y)) - thickness;
  };
}

Solid Plate(Shape shape, float z, float halfDepth, float edge) {
  return [=](Vector3 at) {
    // Treats the shape's distance and the depth as the two axes of a rounded box, so the shape
    // must use the solid's units.
    const Vector2 away(shape(Vector2(at)) + edge, std::abs(at.z - z) - halfDepth + edge);
    return glm::length(glm::max(away, Vector2(0))) + std::min(std::max(away.x, away.y), 0.0f) - edge;
  };
}

Solid Lathe(Shape shape, Vector3 middle) {
  return [=](Vector3 at) {
    const Vector3 from = at - middle;
    return shape({glm::length(Vector2(from.x, from.z)), from.y});
  };
}

Solid Mirror(Solid solid, float reach) {
  const Solid other = [=](Vector3 at) { return solid({-at.x, at.y, at.z}); };
  // In the plane x = 0 both halves are equal, so Melt adds a quarter of the reach there: 0.005 for
  // 0.02.
  return Melt(solid, other, reach);
}

Solid Flat(Solid solid, float depth) {
  // Dividing z stretches distances when the depth is below 1; the factor corrects that. At a depth
  // of 0.5, a gap of 0.2 along z is measured as 0.4 and returned as 0.2.
  return [=](Vector3 at) { return solid({at.x, at.y, at.z / depth}) * std::min(depth, 1.0f); };
}

Solid Put(Solid solid, Vector3 at, Vector3 degrees, float scale) {
  const Rotation back = glm::inverse(Rotation(glm::radians(degrees)));
  // Takes the point back into the solid's own space, undoing move, turn and scale in that order,
  // then brings the distance back to the outer scale.
  return [=](Vector3 place) { return solid(back * (place - at) / scale) * scale; };
}

Solid Grow(Solid solid, float by) {
  return [=](Vector3 at) { return solid(at) - by; };
}
Solid Both(Solid a, Solid b) {
  return [=](Vector3 at) { return std::min(a(at), b(at)); };
}
Solid Overlap(Solid a, Solid b) {
  return [=](Vector3 at) { return std::max(a(at), b(at)); };
}
Solid Without(Solid solid, Solid hole) {
  return [=](Vector3 at) { return std::max(solid(at), -hole(at)); };
}
Solid SoftOverlap(Solid a, Solid b, float reach) {
  // An overlap is the inverse of the joined outsides, which lets Melt round the edge. Where both
  // surfaces meet, the result is reach / 4, so the sharp corner is cut away.
  const Solid outside =
      Melt<Vector3>([=](Vector3 at) { return -a(at); }, [=](Vector3 at) { return -b(at); }, reach);
  return [=](Vector3 at) { return -outside(at); };
}

Vector3 SlopeOf(const Solid& solid, Vector3 at, float step) {
  return Vector3(solid(at + Vector3(step, 0, 0)) - solid(at - Vector3(step, 0, 0)),
                 solid(at + Vector3(0, step, 0)) - solid(at - Vector3(0, step, 0)),
                 solid(at + Vector3(0, 0, step)) - solid(at - Vector3(0, 0, step))) /
         (2 * step);
}
Vector3 NormalOf(const Solid& solid, Vector3 at, float step) {
  // The tiny z gives a flat spot the normal (0, 0, 1) instead of dividing zero by zero.
  return glm::normalize(SlopeOf(solid, at, step) + Vector3(0, 0, 1e-9f));
}

float OpennessOf(const Solid& solid, Vector3 at, Vector3 normal, float reach) {
  float closed = 0, weight = 1, sum = 0;
  for (int i = 1; i <= 4; ++i) {
    const float away = reach * float(i) / 4;
    // Over open, flat ground the distance equals `away` and nothing counts as closed. Nearer
    // samples weigh more: if the first alone is fully closed, openness is 1 - 1 / 2.533, about
    // 0.61. The normal must have length 1.
    closed += weight * glm::clamp(1 - solid(at + normal * away) / away, 0.0f, 1.0f);
    sum += weight;
    weight *= 0.7f;
  }
  return 1 - closed / sum;
}

}  // namespace nimbrel::art
