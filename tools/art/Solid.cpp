#include "tools/art/Solid.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <map>

namespace nimbrel::art {

Solid Ball(Vector3 middle, Vector3 radii) {
  return [=](Vector3 at) {
    const Vector3 from = at - middle;
    const float near = glm::length(from / radii), slope = glm::length(from / (radii * radii));
    return slope > 0 ? near * (near - 1) / slope : -std::min({radii.x, radii.y, radii.z});
  };
}

Solid Limb(Vector3 from, Vector3 to, float fromRadius, float toRadius) {
  return [=](Vector3 at) {
    const Vector3 along = to - from;
    const float share = glm::clamp(glm::dot(at - from, along) / glm::dot(along, along), 0.0f, 1.0f);
    return glm::distance(at, from + along * share) - glm::mix(fromRadius, toRadius, share);
  };
}

Solid Mirror(Solid solid, float reach) {
  const Solid other = [=](Vector3 at) { return solid({-at.x, at.y, at.z}); };
  return Melt(solid, other, reach);
}

Solid Flat(Solid solid, float depth) {
  return [=](Vector3 at) { return solid({at.x, at.y, at.z / depth}) * std::min(depth, 1.0f); };
}

static Vector3 NormalOf(const Solid& solid, Vector3 at) {
  constexpr float e = 0.004f;
  const Vector3 slope(solid(at + Vector3(e, 0, 0)) - solid(at - Vector3(e, 0, 0)),
                      solid(at + Vector3(0, e, 0)) - solid(at - Vector3(0, e, 0)),
                      solid(at + Vector3(0, 0, e)) - solid(at - Vector3(0, 0, e)));
  return glm::normalize(slope + Vector3(0, 0, 1e-9f));
}

Vector2 Sculpture::UvOf(std::size_t part, Vector3 min, Vector3 at, bool isBack) const {
  const Vector2 place = glm::clamp(Vector2(at - min) / Side, 0.0f, 1.0f);
  return Vector2((float(part) + place.x) / float(_parts.size()), (place.y + (isBack ? 0 : 1)) / 2);
}

// A corner for each cell that the surface passes through, and a square around each edge that it cuts.
std::unique_ptr<platform::Mesh> Sculpture::MeshOf(std::size_t part, Vector3 min, float step) const {
  const Solid& solid = _parts[part].Surface;
  const int n = static_cast<int>(Side / step) + 1;
  std::vector<float> values(std::size_t(n) * n * n);
  const auto index = [&](int x, int y, int z) { return (std::size_t(z) * n + y) * n + x; };
  const auto placeOf = [&](int x, int y, int z) { return min + Vector3(x, y, z) * step; };
  for (int z = 0; z < n; ++z) {
    for (int y = 0; y < n; ++y) {
      for (int x = 0; x < n; ++x) values[index(x, y, z)] = solid(placeOf(x, y, z));
    }
  }
  std::map<std::size_t, Vector3> corners;
  for (int z = 0; z + 1 < n; ++z) {
    for (int y = 0; y + 1 < n; ++y) {
      for (int x = 0; x + 1 < n; ++x) {
        Vector3 sum(0);
        int cuts = 0;
        for (int from = 0; from < 8; ++from) {
          for (int axis = 1; axis < 8; axis *= 2) {
            if (from & axis) continue;
            const int to = from | axis;
            const float a = values[index(x + (from & 1), y + (from >> 1 & 1), z + (from >> 2))];
            const float b = values[index(x + (to & 1), y + (to >> 1 & 1), z + (to >> 2))];
            if ((a < 0) == (b < 0)) continue;
            const Vector3 start(from & 1, from >> 1 & 1, from >> 2), end(to & 1, to >> 1 & 1, to >> 2);
            sum += glm::mix(start, end, a / (a - b));
            ++cuts;
          }
        }
        if (cuts == 0) continue;
        Vector3 at = placeOf(x, y, z) + sum / float(cuts) * step;
        // Onto the surface itself.
        for (int i = 0; i < 2; ++i) at -= NormalOf(solid, at) * solid(at);
        corners[index(x, y, z)] = at;
      }
    }
  }

  auto mesh = std::make_unique<platform::Mesh>();
  mesh->Name = _parts[part].Name;
  // On the seam between front and back a corner has two places in the texture.
  std::map<std::pair<std::size_t, bool>, std::uint32_t> numbers;
  const auto numberOf = [&](std::size_t corner, bool isBack) {
    const auto [place, isNew] =
        numbers.emplace(std::pair(corner, isBack), static_cast<std::uint32_t>(mesh->Vertices.size()));
    if (isNew) {
      const Vector3 at = corners.at(corner);
      mesh->Vertices.push_back(at);
      mesh->Normals.push_back(NormalOf(solid, at));
      mesh->TextureCoordinates.emplace_back(UvOf(part, min, at, isBack), 0);
    }
    return place->second;
  };
  const auto square = [&](std::array<std::size_t, 4> around, bool isFlipped) {
    if (isFlipped) std::swap(around[1], around[3]);
    Vector3 normal(0);
    for (const std::size_t corner : around) normal += NormalOf(solid, corners.at(corner));
    const bool isBack = normal.z < 0;
    for (const int corner : {0, 1, 2, 0, 2, 3}) mesh->Triangles.push_back(numberOf(around[corner], isBack));
  };
  for (int z = 1; z + 1 < n; ++z) {
    for (int y = 1; y + 1 < n; ++y) {
      for (int x = 1; x + 1 < n; ++x) {
        const bool isInside = values[index(x, y, z)] < 0;
        if (isInside != (values[index(x + 1, y, z)] < 0))
          square({index(x, y - 1, z - 1), index(x, y, z - 1), index(x, y, z), index(x, y - 1, z)}, !isInside);
        if (isInside != (values[index(x, y + 1, z)] < 0))
          square({index(x - 1, y, z - 1), index(x - 1, y, z), index(x, y, z), index(x, y, z - 1)}, !isInside);
        if (isInside != (values[index(x, y, z + 1)] < 0))
          square({index(x - 1, y - 1, z), index(x, y - 1, z), index(x, y, z), index(x - 1, y, z)}, !isInside);
      }
    }
  }
  return mesh;
}

// Follows the line of sight to the surface, or to where it passes closest; returns how close.
static float Trace(const Solid& solid, Vector3& eye, float direction, float length) {
  float nearest = 1e9f;
  Vector3 hit = eye;
  for (float gone = 0; gone < length;) {
    const float distance = solid(eye);
    if (distance < nearest) {
      nearest = distance;
      hit = eye;
    }
    if (distance < 0.002f) break;
    const float step = std::max(distance * 0.8f, 0.002f);
    eye.z += direction * step;
    gone += step;
  }
  eye = hit;
  return nearest;
}

// Where to look within a texel, when it is looked at `fine` times to each side.
static Vector2 WithinTexel(int look, int fine) {
  const int row = look / fine, column = look % fine;
  return (Vector2(column, row) + 0.5f) / float(fine);
}

platform::Picture Sculpture::Texture(const std::vector<Vector3>& mins, int size) const {
  const int count = static_cast<int>(_parts.size());
  platform::Picture picture(size * count, size * 2);
  constexpr int fine = 3;  // looks so often to each side of a texel
  for (int part = 0; part < count; ++part) {
    const Solid& solid = _parts[part].Surface;
    for (int row = 0; row < 2 * size; ++row) {
      const bool isBack = row < size;
      for (int column = 0; column < size; ++column) {
        Color sum(0);
        for (int look = 0; look < fine * fine; ++look) {
          const Vector2 at = (Vector2(column, row % size) + WithinTexel(look, fine)) / float(size) * Side;
          Vector3 eye = mins[part] + Vector3(at, isBack ? 0 : Side);
          const float distance = Trace(solid, eye, isBack ? 1 : -1, Side);
          // Beside the part, the closest point gives the colour of its rim.
          if (distance > 0.01f) eye -= NormalOf(solid, eye) * distance;
          sum += _parts[part].ColorAt(eye);
        }
        picture.At(part * size + column, row) = platform::Texel::Of(sum / float(fine * fine));
      }
    }
  }
  return picture;
}

platform::Picture Sculpture::Portrait(const std::vector<std::size_t>& parts, Vector3 min, float side,
                                      int size, const Color& edge) const {
  platform::Picture picture(size, size);
  constexpr int fine = 4;
  const float line = side * 0.03f;
  for (int row = 0; row < size; ++row) {
    for (int column = 0; column < size; ++column) {
      Color sum(0);
      for (int look = 0; look < fine * fine; ++look) {
        const Vector2 at = (Vector2(column, row) + WithinTexel(look, fine)) / float(size) * side;
        float front = -1e9f, closest = 1e9f;
        Color color(0);
        for (const std::size_t part : parts) {
          Vector3 eye = min + Vector3(at, Side);
          const float distance = Trace(_parts[part].Surface, eye, -1, Side);
          closest = std::min(closest, distance);
          if (distance > 0.004f || eye.z < front) continue;
          front = eye.z;
          const float light = glm::smoothstep(
              -1.0f, 0.1f, glm::dot(NormalOf(_parts[part].Surface, eye), Vector3(0.35f, 0.94f, 0)));
          color =
              _parts[part].ColorAt(eye) * Color(glm::mix(Vector3(0.74f, 0.62f, 0.86f), Vector3(1), light), 1);
        }
        if (front > -1e9f) {
          sum += color;
        } else if (closest < line) {
          sum += edge;
        }
      }
      const float alpha = sum.a / float(fine * fine);
      picture.At(column, row) =
          platform::Texel::Of(alpha > 0 ? Color(Vector3(sum) / sum.a, alpha) : Color(0));
    }
  }
  return picture;
}

}  // namespace nimbrel::art
