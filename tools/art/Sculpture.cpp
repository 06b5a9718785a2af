/*
 * Turns solids, given as functions that are negative inside, into triangles, and paints them into
 * one shared texture. Adding a piece nets its surface, simplifies it and splits it into flat
 * charts; adding a patch lays a grid with a picture over a body. Arrange then gives the charts
 * added since its last call their place and density in the texture. SurfaceOf and Texture both
 * read these, so they must come after Arrange. Parts and charts refer to each other by number, so
 * the numbers of earlier ones have to stay as they are.
 */
#include "tools/art/Sculpture.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <map>
#include <numeric>
#include <stdexcept>

#include "tools/art/Simplify.h"
#include "tools/art/Work.h"

namespace nimbrel::art {

// ---------------------------------------------------------------- triangles

// A corner for each cell that the surface passes through, and a square around each edge that it cuts.
Net NetOf(const Solid& solid, float step, bool isHalf) {
  // Blocks of cells near the surface; the rest of the world is never looked at closely.
  constexpr int block = 8;
  // The search reaches at least 3.2 units to each side of the origin, and a surface further out
  // gets no triangles. A step of 0.02 makes blocks of 0.16, 20 to each side.
  const float size = step * block;
  const auto blocks = static_cast<int>(std::ceil(3.2f / size));
  struct Cell {
    int X, Y, Z;
    auto operator<=>(const Cell&) const = default;
  };
  const auto placeOf = [&](int x, int y, int z) {
    // The middle plane lies within cells, so that their corners can lie on it.
    return Vector3((float(x) - 0.5f) * step, float(y) * step, float(z) * step);
  };
  std::map<Cell, std::uint32_t> corners;
  Net net;
  std::map<Cell, std::vector<float>> near;
  // More samples than cells to a side, because the far corners of the last cell lie in the next
  // block, which may have been skipped.
  constexpr int n = block + 2;
  for (int bz = -blocks; bz < blocks; ++bz) {
    for (int by = -blocks; by < blocks; ++by) {
      // One side is enough for an even solid, as SurfaceOf mirrors it.
      for (int bx = isHalf ? 0 : -blocks; bx < blocks; ++bx) {
        const Vector3 middle = placeOf(bx * block, by * block, bz * block) + size / 2;
        // Half a block's diagonal is 0.87 of its size, which would do as a limit for true
        // distances. With 1.4 the surface is still found where a solid's value grows up to about
        // 1.6 times as fast as the distance.
        if (std::abs(solid(middle)) > size * 1.4f) continue;
        std::vector<float>& values = near[{bx, by, bz}];
        values.resize(std::size_t(n) * n * n);
        for (int z = 0; z < n; ++z) {
          for (int y = 0; y < n; ++y) {
            for (int x = 0; x < n; ++x) {
              values[(std::size_t(z) * n + y) * n + x] =
                  solid(placeOf(bx * block + x, by * block + y, bz * block + z));
            }
          }
        }
      }
    }
  }
  for (const auto& [at, values] : near) {
    const auto value = [&values = values](int x, int y, int z) {
      return values[(std::size_t(z) * n + y) * n + x];
    };
    for (int z = 0; z < block; ++z) {
      for (int y = 0; y < block; ++y) {
        for (int x = 0; x < block; ++x) {
          Vector3 sum(0);
          int cuts = 0;
          for (int from = 0; from < 8; ++from) {
            // Takes each of the cell's 12 edges once, from the corner whose bit for the axis is 0
            // to the one where it is 1. The bits 1, 2 and 4 stand for x, y and z.
            for (int axis = 1; axis < 8; axis *= 2) {
              if (from & axis) continue;
              const int to = from | axis;
              const float a = value(x + (from & 1), y + (from >> 1 & 1), z + (from >> 2));
              const float b = value(x + (to & 1), y + (to >> 1 & 1), z + (to >> 2));
              // A value of exactly 0 counts as outside, here as in isIn below. The two must agree,
              // or squares would ask for corners that weren't made. As the signs differ, a - b
              // can't be 0.
              if ((a < 0) == (b < 0)) continue;
              const Vector3 start(from & 1, from >> 1 & 1, from >> 2), end(to & 1, to >> 1 & 1, to >> 2);
              // The share of the edge at which the value passes 0: between -1 and 3 it is -1 / -4
              // = 0.25.
              sum += glm::mix(start, end, a / (a - b));
              ++cuts;
            }
          }
          if (cuts == 0) continue;
          const Cell cell{at.X * block + x, at.Y * block + y, at.Z * block + z};
          Vector3 place = placeOf(cell.X, cell.Y, cell.Z) + sum / float(cuts) * step;
          const bool isMiddle = isHalf && cell.X == 0;
          // Exactly on the mirror plane, so that both halves meet without a gap. The steps below
          // may lead off it, so this is repeated after them.
          if (isMiddle) place.x = 0;
          // Onto the surface itself, but not out of the cell's surroundings.
          const Vector3 first = place;
          // Each step goes along the slope by the value over the slope's squared length, which
          // reaches a flat surface at once. The floor of 0.05 keeps a place with hardly any slope
          // from being thrown far away.
          for (int i = 0; i < 4; ++i) {
            const Vector3 slope = SlopeOf(solid, place);
            place -= slope * solid(place) / std::max(glm::dot(slope, slope), 0.05f);
          }
          if (isMiddle) place.x = 0;
          if (glm::distance(place, first) > step * 0.9f) place = first;
          corners[cell] = static_cast<std::uint32_t>(net.Places.size());
          net.Places.push_back(place);
          Vector3 normal = NormalOf(solid, place);
          // Without a part along x the normal equals its own mirror image, so no seam shows
          // between the halves. The tiny number guards against normalizing a zero vector.
          if (isMiddle) normal = glm::normalize(Vector3(0, normal.y, normal.z + 1e-9f));
          net.Normals.push_back(normal);
        }
      }
    }
  }
  const auto square = [&](std::array<Cell, 4> around, bool isFlipped) {
    std::array<std::uint32_t, 4> numbers{};
    for (int i = 0; i < 4; ++i) {
      const auto found = corners.find(around[i]);
      // A neighbour is missing at the border of the searched space and, for a half, beyond the
      // mirror plane, where the other half continues the surface.
      if (found == corners.end()) return;
      numbers[i] = found->second;
    }
    // Changing two opposite corners reverses the way round, so that the square faces outwards when
    // the inside lies at the edge's far end.
    if (isFlipped) std::swap(numbers[1], numbers[3]);
    net.Squares.push_back(numbers);
  };
  for (const auto& [at, values] : near) {
    const auto isIn = [&values = values](int x, int y, int z) {
      return values[(std::size_t(z) * n + y) * n + x] < 0;
    };
    for (int k = 0; k < block; ++k) {
      for (int j = 0; j < block; ++j) {
        for (int i = 0; i < block; ++i) {
          const int x = at.X * block + i, y = at.Y * block + j, z = at.Z * block + k;
          const bool isInside = isIn(i, j, k);
          // A cell looks after the three edges that start at its lowest corner, so an edge gets
          // one square even where blocks meet. The square joins the corners of the four cells
          // around the edge; for an edge along x these are the cells at y - 1 and y and at z - 1
          // and z.
          if (isInside != isIn(i + 1, j, k))
            square({{{x, y - 1, z - 1}, {x, y, z - 1}, {x, y, z}, {x, y - 1, z}}}, !isInside);
          if (isInside != isIn(i, j + 1, k))
            square({{{x - 1, y, z - 1}, {x - 1, y, z}, {x, y, z}, {x, y, z - 1}}}, !isInside);
          if (isInside != isIn(i, j, k + 1))
            square({{{x - 1, y - 1, z}, {x, y - 1, z}, {x, y, z}, {x - 1, y, z}}}, !isInside);
        }
      }
    }
  }
  return net;
}

void Surface::Add(const Surface& other) {
  // Taken before the places are added, as the other's triangles count from 0: with 100 places
  // here, its corner 5 becomes 105.
  const auto first = static_cast<std::uint32_t>(Places.size());
  Places.insert(Places.end(), other.Places.begin(), other.Places.end());
  Normals.insert(Normals.end(), other.Normals.begin(), other.Normals.end());
  Uvs.insert(Uvs.end(), other.Uvs.begin(), other.Uvs.end());
  Weights.insert(Weights.end(), other.Weights.begin(), other.Weights.end());
  for (const std::uint32_t corner : other.Triangles) Triangles.push_back(first + corner);
}

// ---------------------------------------------------------------- places in the texture

int Sculpture::Add(const Piece& piece) {
  const int number = static_cast<int>(_parts.size());
  Part& part = _parts.emplace_back();
  part.Paint = piece.Paint;
  part.Weight = piece.Weight;
  part.Detail = piece.Detail;
  part.IsEven = piece.IsEven;
  Net net = NetOf(piece.Body, piece.Step, piece.IsEven);
  if (net.Squares.empty()) throw std::runtime_error("a piece without a surface");
  part.Places = std::move(net.Places);
  part.Normals = std::move(net.Normals);
  for (const auto& square : net.Squares) {
    // Along the shorter way across.
    const bool isTurned = glm::distance(part.Places[square[0]], part.Places[square[2]]) >
                          glm::distance(part.Places[square[1]], part.Places[square[3]]);
    if (isTurned) {
      part.Triangles.push_back({square[0], square[1], square[3]});
      part.Triangles.push_back({square[1], square[2], square[3]});
    } else {
      part.Triangles.push_back({square[0], square[1], square[2]});
      part.Triangles.push_back({square[0], square[2], square[3]});
    }
  }
  if (piece.Hidden) {
    // Hidden is a solid too, and a corner must lie more than 0.012 inside it to count. A triangle
    // goes when its three corners are hidden, so what is left still reaches a little under the
    // other surface and no gap opens along the rim.
    std::vector<bool> isHidden;
    for (const Vector3& at : part.Places) {
      // What both sides share must be hidden on both.
      isHidden.push_back(piece.Hidden(at) < -0.012f &&
                         (!piece.IsEven || piece.Hidden({-at.x, at.y, at.z}) < -0.012f));
    }
    std::erase_if(part.Triangles, [&](const auto& corners) {
      return isHidden[corners[0]] && isHidden[corners[1]] && isHidden[corners[2]];
    });
    if (part.Triangles.empty()) throw std::runtime_error("a piece that is hidden");
  }
  // Must come before the facings are found, since those hold one entry per triangle in the final
  // order.
  Simplify(part.Triangles, part.Places, part.Normals, piece.Error);
  // Neighbours that look the same way are flattened together.
  std::vector<int> group;
  for (const auto& triangle : part.Triangles) {
    const Vector3 normal = glm::cross(part.Places[triangle[1]] - part.Places[triangle[0]],
                                      part.Places[triangle[2]] - part.Places[triangle[0]]);
    const Vector3 size = glm::abs(normal);
    // The normal's longest part decides, with z favoured by a quarter so that more lands in front
    // and back charts. For (0.7, 0.1, -0.6), 0.6 * 1.25 = 0.75 beats 0.7, so the axis is 2 and the
    // facing, being negative, 2 * 2 + 1 = 5.
    const int axis = size.z * 1.25f >= size.x && size.z * 1.25f >= size.y ? 2 : size.x > size.y ? 0 : 1;
    group.push_back(2 * axis + (normal[axis] < 0 ? 1 : 0));
  }
  Unwrap(number, group);
  return number;
}

// Splits a part into charts by spreading from triangle to triangle over shared corners, as long as
// the facing stays the same. The facings are 0 and 1 for +x and -x, 2 and 3 for +y and -y, 4 and 5
// for +z and -z.
void Sculpture::Unwrap(int number, const std::vector<int>& facings) {
  Part& part = _parts[number];
  const std::size_t count = part.Triangles.size();
  std::vector<std::vector<std::uint32_t>> around(part.Places.size());
  for (std::size_t i = 0; i < count; ++i) {
    for (const std::uint32_t corner : part.Triangles[i]) around[corner].push_back(std::uint32_t(i));
  }
  part.ChartOf.assign(count, -1);
  const std::size_t first = _charts.size();
  for (std::size_t start = 0; start < count; ++start) {
    if (part.ChartOf[start] >= 0) continue;
    const int facing = facings[start], axis = facing / 2;
    // The front is what is looked at most.
    constexpr float details[] = {0.75f, 0.75f, 0.6f, 0.6f, 1, 0.7f};
    // A chart drops the axis it faces along: x leaves z and y, y leaves x and z, z leaves x and y.
    // Its bounds stay empty until merging is over.
    Chart chart{number, axis == 0 ? 2 : 0, axis == 1 ? 2 : 1, {}, {}, part.Detail * details[facing]};
    const int index = static_cast<int>(_charts.size());
    // Two layers can't lie in one place: each spot remembers how deep it is taken.
    std::map<std::pair<int, int>, float> taken;
    constexpr float spot = 0.03f;
    // The first triangle whose middle falls into a spot sets the depth there, and later ones must
    // lie within 0.1 of it. With 0.5 noted, 0.55 fits and 0.7 doesn't. Asking also takes a free
    // spot, so this is more than a test.
    const auto fits = [&](std::size_t triangle) {
      Vector3 middle(0);
      for (const std::uint32_t corner : part.Triangles[triangle]) middle += part.Places[corner] / 3.0f;
      const auto [found, isNew] =
          taken.emplace(std::pair(static_cast<int>(std::floor(middle[chart.Across] / spot)),
                                  static_cast<int>(std::floor(middle[chart.Up] / spot))),
                        middle[axis]);
      return isNew || std::abs(found->second - middle[axis]) < 0.1f;
    };
    std::vector<std::size_t> waiting = {start};
    // Called for its entry alone, so that the first triangle takes its spot.
    fits(start);
    part.ChartOf[start] = index;
    while (!waiting.empty()) {
      const std::size_t triangle = waiting.back();
      waiting.pop_back();
      for (const std::uint32_t corner : part.Triangles[triangle]) {
        for (const std::uint32_t next : around[corner]) {
          // The fit is asked last because it takes the spot as it answers. A triangle that is
          // turned down stays without a chart, and a later one picks it up.
          if (part.ChartOf[next] >= 0 || facings[next] != facing || !fits(next)) continue;
          part.ChartOf[next] = index;
          waiting.push_back(next);
        }
      }
    }
    _charts.push_back(chart);
  }
  // Merging moves triangles between charts, so the bounds can be measured only after it.
  MergeSmall(part, first);
  // How much each covers; those that have become empty are dropped.
  std::vector<int> numbers(_charts.size(), -1);
  // Charts of earlier parts are copied unchanged, because the triangles of those parts hold their
  // numbers. The new ones are numbered anew in the order in which triangles refer to them.
  std::vector<Chart> kept(_charts.begin(), _charts.begin() + std::ptrdiff_t(first));
  for (std::size_t i = 0; i < count; ++i) {
    int& to = numbers[part.ChartOf[i]];
    if (to < 0) {
      to = static_cast<int>(kept.size());
      kept.push_back(_charts[part.ChartOf[i]]);
      // Size holds the highest corner for now; the last loop takes Min off to make it a size.
      kept.back().Min = Vector2(1e9f);
      kept.back().Size = Vector2(-1e9f);
    }
    part.ChartOf[i] = to;
    for (const std::uint32_t corner : part.Triangles[i]) {
      const Vector2 at(part.Places[corner][kept[to].Across], part.Places[corner][kept[to].Up]);
      kept[to].Min = glm::min(kept[to].Min, at);
      kept[to].Size = glm::max(kept[to].Size, at);
    }
  }
  for (std::size_t i = first; i < kept.size(); ++i) kept[i].Size -= kept[i].Min;
  _charts = std::move(kept);
}

// A few triangles on their own waste more room than they cost in the chart beside them.
void Sculpture::MergeSmall(Part& part, std::size_t first) {
  std::vector<int> sizes(_charts.size(), 0);
  for (const int chart : part.ChartOf) ++sizes[chart];
  const auto normalOf = [&](std::size_t triangle) {
    const auto& corners = part.Triangles[triangle];
    return glm::normalize(glm::cross(part.Places[corners[1]] - part.Places[corners[0]],
                                     part.Places[corners[2]] - part.Places[corners[0]]) +
                          Vector3(0, 0, 1e-12f));
  };
  std::map<std::pair<std::uint32_t, std::uint32_t>, std::vector<std::size_t>> edges;
  for (std::size_t i = 0; i < part.Triangles.size(); ++i) {
    for (int k = 0; k < 3; ++k) {
      const std::uint32_t a = part.Triangles[i][k], b = part.Triangles[i][(k + 1) % 3];
      // With the smaller number first, both triangles at an edge meet under one key, whichever way
      // round they use it.
      edges[{std::min(a, b), std::max(a, b)}].push_back(i);
    }
  }
  constexpr int small = 24;
  // Triangles change over one at a time where two charts touch, so a small chart is eaten up from
  // its border. Several rounds let that go on, but some small charts may remain.
  for (int round = 0; round < 6; ++round) {
    for (const auto& [edge, sides] : edges) {
      if (sides.size() != 2) continue;
      for (int k = 0; k < 2; ++k) {
        const std::size_t from = sides[k], to = sides[1 - k];
        const int old = part.ChartOf[from], next = part.ChartOf[to];
        // A chart gives triangles away while it has fewer than 24, and only to one that is at
        // least as large. After one move between equals the receiver is larger, so the triangles
        // keep flowing the same way.
        if (old == next || sizes[old] >= small || sizes[next] < sizes[old] || old < int(first)) continue;
        const Chart& chart = _charts[next];
        const Vector3 normal = normalOf(from), other = normalOf(to);
        // The axes add up to 3, so this is the one that the chart drops: across 0 and up 1 leave
        // 2. Along it both triangles must face the same way, and the joining one may lean by at
        // most about 78 degrees, as it would otherwise shrink to a sliver in the texture.
        const int axis = 3 - chart.Across - chart.Up;
        // It must not fold over the chart that it joins.
        if (normal[axis] * other[axis] <= 0 || std::abs(normal[axis]) < 0.2f) continue;
        part.ChartOf[from] = next;
        --sizes[old];
        ++sizes[next];
      }
    }
  }
}

int Sculpture::Add(const Patch& patch) {
  const int number = static_cast<int>(_parts.size());
  Part& part = _parts.emplace_back();
  part.Picture = patch.Paint;
  part.Weight = patch.Weight;
  part.Detail = patch.Detail;
  constexpr int n = 6;
  // The first copy becomes the part itself and the rest go to Copies. They share one chart, so the
  // picture takes room in the texture once. At least one place is needed, as SurfaceOf reads the
  // chart of the first triangle.
  for (std::size_t copy = 0; copy < patch.Places.size(); ++copy) {
    const bool isMirrored = patch.IsMirrored && patch.Places[copy].x < 0;
    std::vector<Vector3> places, normals;
    for (int row = 0; row <= n; ++row) {
      for (int column = 0; column <= n; ++column) {
        Vector2 at = glm::mix(patch.Min, patch.Max, Vector2(column, row) / float(n));
        // Mirroring the grid turns its triangles over, which the swaps below undo.
        if (isMirrored) at.x = -at.x;
        at += patch.Places[copy];
        Vector3 eye(at, 1.5f);
        // Goes from the front along -z by 0.7 of the distance at a time, so that a value that is
        // somewhat too large doesn't lead through the surface. A corner that meets no body ends up
        // behind z = -0.5, so the patch should lie fully over it.
        for (int i = 0; i < 200; ++i) {
          const float away = patch.Over(eye);
          if (away < 0.0005f || eye.z < -0.5f) break;
          eye.z -= away * 0.7f;
        }
        const Vector3 normal = NormalOf(patch.Over, eye, 0.02f);
        // Lifted off the body along the normal, so that the two don't lie in one surface.
        places.push_back(eye + normal * patch.Lift);
        normals.push_back(normal);
      }
    }
    std::vector<std::array<std::uint32_t, 3>> triangles;
    for (std::uint32_t row = 0; row < n; ++row) {
      for (std::uint32_t column = 0; column < n; ++column) {
        // A row has 7 corners, so a = 0 gives b = 1 beside it, d = 7 above it and c = 8 above b.
        const std::uint32_t a = row * (n + 1) + column, b = a + 1, c = a + n + 2, d = a + n + 1;
        triangles.push_back({a, b, c});
        triangles.push_back({a, c, d});
        if (isMirrored) {
          std::swap(triangles[triangles.size() - 2][1], triangles[triangles.size() - 2][2]);
          std::swap(triangles[triangles.size() - 1][1], triangles[triangles.size() - 1][2]);
        }
      }
    }
    if (copy == 0) {
      part.Places = places;
      part.Normals = normals;
      part.Triangles = triangles;
      part.ChartOf.assign(triangles.size(), static_cast<int>(_charts.size()));
    } else {
      Surface& more = part.Copies.emplace_back();
      more.Places = places;
      more.Normals = normals;
      for (const auto& triangle : triangles)
        more.Triangles.insert(more.Triangles.end(), triangle.begin(), triangle.end());
    }
  }
  // The picture is flat: the corners' places in it are those of the grid, not those on the body.
  _charts.push_back({number, 0, 1, patch.Min, patch.Max - patch.Min, patch.Detail});
  return number;
}

// The largest first, each as low as it can lie.
bool Sculpture::Pack(std::vector<int> charts, float density, Vector2 min, Vector2 max) {
  // Half of the gap lies on each side of a chart and leaves room for the margin that Texture
  // paints around it.
  constexpr int gap = 4;
  const auto sizeOf = [&](int chart) {
    return glm::ivec2(glm::ceil(_charts[chart].Size * density * _charts[chart].Detail)) + gap;
  };
  std::stable_sort(charts.begin(), charts.end(), [&](int a, int b) {
    return std::max(sizeOf(a).x, sizeOf(a).y) > std::max(sizeOf(b).x, sizeOf(b).y);
  });
  // How high each column is filled.
  std::vector<int> filled(static_cast<std::size_t>(max.x - min.x), static_cast<int>(min.y));
  const int width = static_cast<int>(filled.size());
  for (const int chart : charts) {
    const glm::ivec2 size = sizeOf(chart);
    // One more than the highest floor that still fits: a chart 100 high below 512 starts with 413,
    // so a floor of 412 passes and ends exactly at 512.
    int left = -1, low = static_cast<int>(max.y) - size.y + 1;
    for (int x = 0; x + size.x <= width; ++x) {
      const int floor = *std::max_element(filled.begin() + x, filled.begin() + x + size.x);
      if (floor < low) {
        low = floor;
        left = x;
      }
    }
    // Some charts have a new place by now, but the next try with a lower density sets them again.
    if (left < 0) return false;
    // The columns under the chart are filled to its top, so a dip that it bridges is given up.
    std::fill_n(filled.begin() + left, size.x, low + size.y);
    _charts[chart].At = Vector2(min.x + float(left), low) + float(gap) / 2;
    _charts[chart].Density = density * _charts[chart].Detail;
  }
  return true;
}

float Sculpture::Arrange(Vector2 min, Vector2 max) {
  // Takes the charts added since the last call, so that groups of parts can get areas of their
  // own. The corners of the area are shares of the texture from 0 to 1. Pack doesn't know what
  // earlier calls have placed, so the areas must not overlap.
  std::vector<int> charts(_charts.size() - _arranged);
  std::iota(charts.begin(), charts.end(), static_cast<int>(_arranged));
  _arranged = _charts.size();
  const Vector2 size(_width, _height);
  float density = 400;
  while (!Pack(charts, density, min * size, max * size)) {
    // Tries the finest density first and goes down by 1.5% at a time, which takes about 350 tries
    // before it gives up.
    density *= 0.985f;
    if (density < 2) throw std::runtime_error("the texture is too small");
  }
  return density;
}

Vector2 Sculpture::TexelOf(const Chart& chart, Vector3 at) const {
  // With At (10, 20), Min (-0.5, 0) and a density of 100, a corner at 0.1 across and 0.3 up lands
  // on (70, 50).
  return chart.At + (Vector2(at[chart.Across], at[chart.Up]) - chart.Min) * chart.Density;
}

Surface Sculpture::SurfaceOf(int number) const {
  const Part& part = _parts[number];
  const Vector2 size(_width, _height);
  Surface surface;
  // A corner on the border of two charts has two places in the texture, so it is added once per
  // chart instead of once per part.
  std::map<std::pair<std::uint32_t, int>, std::uint32_t> numbers;
  const auto add = [&](Vector3 place, Vector3 normal, Vector2 uv) {
    surface.Places.push_back(place);
    surface.Normals.push_back(normal);
    surface.Uvs.push_back(uv);
    surface.Weights.push_back(part.Weight(place));
    return static_cast<std::uint32_t>(surface.Places.size() - 1);
  };
  if (part.Picture) {
    const Chart& chart = _charts[part.ChartOf[0]];
    // The grid is square, so the root of the count is its side: 49 places give 7, and the shares
    // go from 0 to 1 in sixths.
    const auto grid = static_cast<std::size_t>(std::lround(std::sqrt(float(part.Places.size()))));
    const auto all = [&](const std::vector<Vector3>& places, const std::vector<Vector3>& normals) {
      const auto first = static_cast<std::uint32_t>(surface.Places.size());
      for (std::size_t i = 0; i < places.size(); ++i) {
        const Vector2 share = Vector2(i % grid, i / grid) / float(grid - 1);
        add(places[i], normals[i], (chart.At + share * chart.Size * chart.Density) / size);
      }
      return first;
    };
    all(part.Places, part.Normals);
    for (const auto& triangle : part.Triangles)
      surface.Triangles.insert(surface.Triangles.end(), triangle.begin(), triangle.end());
    for (const Surface& copy : part.Copies) {
      const std::uint32_t first = all(copy.Places, copy.Normals);
      for (const std::uint32_t corner : copy.Triangles) surface.Triangles.push_back(first + corner);
    }
    return surface;
  }
  for (const bool isOther : {false, true}) {
    if (isOther && !part.IsEven) break;
    // The mirrored side needs corners of its own, as their places and normals differ. TexelOf
    // still gets the unmirrored place, so both sides show the same texels, while Weight is asked
    // at the mirrored one.
    numbers.clear();
    for (std::size_t i = 0; i < part.Triangles.size(); ++i) {
      std::array<std::uint32_t, 3> corners = part.Triangles[i];
      // Mirroring would turn the triangle inside out, so its way round is reversed too.
      if (isOther) std::swap(corners[1], corners[2]);
      for (const std::uint32_t corner : corners) {
        const auto [found, isNew] = numbers.emplace(std::pair(corner, part.ChartOf[i]), 0);
        if (isNew) {
          const Vector3 flip(isOther ? -1 : 1, 1, 1);
          found->second = add(part.Places[corner] * flip, part.Normals[corner] * flip,
                              TexelOf(_charts[part.ChartOf[i]], part.Places[corner]) / size);
        }
        surface.Triangles.push_back(found->second);
      }
    }
  }
  return surface;
}

// ---------------------------------------------------------------- colours

platform::Picture Sculpture::Texture(const Solid& around, bool isLayer) const {
  constexpr int fine = 3;  // looks so often to each side of a texel
  constexpr float none = 1e9f;
  const std::size_t texels = std::size_t(_width) * _height;
  // What lies in a texel: the triangle, and how far outside of it.
  std::vector<std::pair<int, int>> owner(texels, {-1, 0});
  std::vector<float> outside(texels, none);
  const auto shareOf = [&](const Chart& chart, const std::array<std::uint32_t, 3>& triangle, const Part& part,
                           Vector2 at) {
    const Vector2 a = TexelOf(chart, part.Places[triangle[0]]), b = TexelOf(chart, part.Places[triangle[1]]);
    const Vector2 c = TexelOf(chart, part.Places[triangle[2]]);
    const Vector2 ab = b - a, ac = c - a, ap = at - a;
    const float area = ab.x * ac.y - ab.y * ac.x;
    // A triangle without area in the texture has no shares; the caller knows it by this value and
    // leaves it out.
    if (std::abs(area) < 1e-6f) return Vector3(none);
    const float v = (ap.x * ac.y - ap.y * ac.x) / area, w = (ab.x * ap.y - ab.y * ap.x) / area;
    return Vector3(1 - v - w, v, w);
  };
  const auto distanceTo = [&](const Chart& chart, const Part& part, std::size_t triangle, Vector2 at) {
    float nearest = none;
    for (int i = 0; i < 3; ++i) {
      const Vector2 from = TexelOf(chart, part.Places[part.Triangles[triangle][i]]);
      const Vector2 to = TexelOf(chart, part.Places[part.Triangles[triangle][(i + 1) % 3]]);
      nearest = std::min(nearest, Stroke(from, to, 0)(at));
    }
    return nearest;
  };
  for (std::size_t number = 0; number < _parts.size(); ++number) {
    const Part& part = _parts[number];
    if (part.Picture) continue;
    for (std::size_t i = 0; i < part.Triangles.size(); ++i) {
      const Chart& chart = _charts[part.ChartOf[i]];
      Vector2 min(none), max(-none);
      for (const std::uint32_t corner : part.Triangles[i]) {
        min = glm::min(min, TexelOf(chart, part.Places[corner]));
        max = glm::max(max, TexelOf(chart, part.Places[corner]));
      }
      for (int y = std::max(int(min.y) - 2, 0); y <= std::min(int(max.y) + 2, _height - 1); ++y) {
        for (int x = std::max(int(min.x) - 2, 0); x <= std::min(int(max.x) + 2, _width - 1); ++x) {
          const Vector2 at = Vector2(x, y) + 0.5f;
          const Vector3 share = shareOf(chart, part.Triangles[i], part, at);
          if (share.x == none) continue;
          const float away = std::min({share.x, share.y, share.z}) >= 0 ? 0 : distanceTo(chart, part, i, at);
          const std::size_t texel = std::size_t(y) * _width + x;
          // The nearest triangle wins, and the first one on a tie. Texels up to 2.5 outside are
          // taken as well, so that smoothing at a chart's edge finds the chart's own colours.
          if (away >= outside[texel] || away > 2.5f) continue;
          outside[texel] = away;
          owner[texel] = {int(number), int(i)};
        }
      }
    }
  }
  platform::Picture picture(_width, _height);
  Vector3 mean(0);
  int colored = 0;
  std::vector<Color> colors(texels, Color(0));
  // A row writes its own colours and nothing else, so rows don't depend on one another. The mean
  // is summed up afterwards for the same reason.
  Parallel(_height, [&](int y) {
    for (int x = 0; x < _width; ++x) {
      const std::size_t texel = std::size_t(y) * _width + x;
      if (owner[texel].first < 0) continue;
      const Part& part = _parts[owner[texel].first];
      const auto& triangle = part.Triangles[owner[texel].second];
      const Chart& chart = _charts[part.ChartOf[owner[texel].second]];
      const auto mixed = [&](const std::vector<Vector3>& values, Vector3 share) {
        return values[triangle[0]] * share.x + values[triangle[1]] * share.y + values[triangle[2]] * share.z;
      };
      Color sum(0);
      for (int look = 0; look < fine * fine; ++look) {
        // A look may lie outside the triangle. Its shares then leave the range from 0 to 1 and
        // carry the place on along the triangle's plane.
        const Vector2 at = Vector2(x, y) + (Vector2(look % fine, look / fine) + 0.5f) / float(fine);
        const Color paint = part.Paint(mixed(part.Places, shareOf(chart, triangle, part, at)));
        // Weighted by opacity, so that clear looks don't tint the result: 3 opaque red looks out
        // of 9 give pure red with an opacity of 3 / 9.
        sum += Color(Vector3(paint) * paint.a, paint.a);
      }
      if (sum.a <= 0) continue;
      // In the margin this pulls the place back onto the triangle, where the openness is measured.
      // The shares added up to 1 before, so their sum can't be 0 after clamping.
      Vector3 share = glm::clamp(shareOf(chart, triangle, part, Vector2(x, y) + 0.5f), 0.0f, 1.0f);
      share /= share.x + share.y + share.z;
      const float open = OpennessOf(around, mixed(part.Places, share), mixed(part.Normals, share), 0.22f);
      // Closed places fade to a purple shade, as green is lowered most, and fully open ones keep
      // their paint.
      colors[texel] = Color(Vector3(sum) / sum.a * glm::mix(Vector3(0.6f, 0.46f, 0.7f), Vector3(1), open),
                            sum.a / (fine * fine));
    }
  });
  for (const Color& color : colors) {
    if (color.a <= 0) continue;
    mean += Vector3(color);
    ++colored;
  }
  // Between the charts lies what smaller sizes of the texture may mix in.
  const Color rest(mean / float(std::max(colored, 1)), isLayer ? 0 : 1);
  // Texels without paint get the mean colour, clear for a layer and opaque otherwise.
  for (std::size_t i = 0; i < texels; ++i)
    picture.Texels[i] = platform::Texel::Of(colors[i].a > 0 ? colors[i] : rest);

  // Pictures come last because they are written straight over what the texture holds there. They
  // aren't darkened by openness.
  for (const Chart& chart : _charts) {
    const Part& part = _parts[chart.Part];
    if (!part.Picture) continue;
    const Vector2 end = chart.At + chart.Size * chart.Density;
    for (int y = std::max(int(chart.At.y) - 1, 0); y <= std::min(int(end.y) + 1, _height - 1); ++y) {
      for (int x = std::max(int(chart.At.x) - 1, 0); x <= std::min(int(end.x) + 1, _width - 1); ++x) {
        Color sum(0);
        for (int look = 0; look < fine * fine; ++look) {
          const Vector2 at = Vector2(x, y) + (Vector2(look % fine, look / fine) + 0.5f) / float(fine);
          // The way back from a texel to the picture's own units, the reverse of TexelOf.
          const Color color = part.Picture(chart.Min + (at - chart.At) / chart.Density);
          sum += Color(Vector3(color) * color.a, color.a);
        }
        // Clear texels keep a colour, so that edges don't turn dark.
        const Color clear = part.Picture(chart.Min + (Vector2(x, y) + 0.5f - chart.At) / chart.Density);
        picture.At(x, y) = platform::Texel::Of(sum.a > 0 ? Color(Vector3(sum) / sum.a, sum.a / (fine * fine))
                                                         : Color(Vector3(clear), 0));
      }
    }
  }
  return picture;
}

}  // namespace nimbrel::art
