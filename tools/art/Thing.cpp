/*
 * Draws a thing as a small picture by walking a line of sight from every fine texel into the
 * solids of its pieces, and offers helpers that paint, join and place such pieces. The solid with
 * the smallest value wins, and its index then picks the paint and shows where two pieces meet.
 * Portrait settles the frame, fills hits and colors in parallel, draws the lines and averages down
 * to size; the lines must wait, as they read hits of neighbouring rows.
 */
#include "tools/art/Thing.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "tools/art/Work.h"

namespace nimbrel::art {
namespace {

struct Hit {
  int Bit = -1;
  Vector3 At{0}, Normal{0};
};

// Rays run parallel, so nothing shrinks with distance. The eye starts `reach` before the origin
// and gives up after twice that way; what lies outside isn't seen. A thing without pieces misses
// as well, since the first step ends the walk.
Hit Look(const Thing& thing, const Rotation& back, Vector2 at, float reach) {
  Vector3 eye(at, reach);
  const Vector3 way = back * Vector3(0, 0, -1);
  eye = back * eye;
  for (float gone = 0; gone < 2 * reach;) {
    float nearest = 1e9f;
    int bit = -1;
    for (std::size_t i = 0; i < thing.size(); ++i) {
      const float away = thing[i].Body(eye);
      if (away < nearest) {
        nearest = away;
        bit = static_cast<int>(i);
      }
    }
    if (nearest < 0.0012f) return {bit, eye, NormalOf(thing[bit].Body, eye, 0.003f)};
    // Walks only three quarters of the way, because a solid's value can exceed its true distance.
    // The least step keeps a grazing ray to about 4000 steps.
    const float step = std::max(nearest * 0.75f, 0.0015f);
    eye += way * step;
    gone += step;
  }
  return {};
}

// The squared distance to the nearest marked place, along rows and then along columns.
std::vector<float> DistancesTo(const std::vector<bool>& marked, int side, int reach) {
  // What is out of reach keeps this value. A mark 3 to the side and 4 down, with a reach of 5,
  // gives 9 along its row and then 9 + 16 = 25, the square of 5.
  const float far = float(reach + 1) * float(reach + 1);
  std::vector<float> rows(marked.size(), far), all(marked.size(), far);
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) {
      for (int k = -reach; k <= reach; ++k) {
        if (x + k >= 0 && x + k < side && marked[std::size_t(y) * side + x + k])
          rows[std::size_t(y) * side + x] = std::min(rows[std::size_t(y) * side + x], float(k * k));
      }
    }
  }
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) {
      for (int k = -reach; k <= reach; ++k) {
        if (y + k >= 0 && y + k < side)
          all[std::size_t(y) * side + x] =
              std::min(all[std::size_t(y) * side + x], rows[std::size_t(y + k) * side + x] + float(k * k));
      }
    }
  }
  return all;
}

}  // namespace

platform::Picture Portrait(const Thing& thing, const PortraitView& view) {
  // Looks so often to each side of a texel.
  const int fine = view.Size > 160 ? 2 : 3;
  constexpr float reach = 3;
  // The rightmost turn acts first: about y, then x, then z. `back` turns the rays instead of the
  // solids, so hits are in the thing's own space.
  const Rotation turn = Rotation(glm::radians(Vector3(0, 0, view.Turn.z))) *
                        Rotation(glm::radians(Vector3(view.Turn.x, 0, 0))) *
                        Rotation(glm::radians(Vector3(0, view.Turn.y, 0)));
  const Rotation back = glm::inverse(turn);
  Vector2 middle = view.Middle;
  float unit = view.Side;
  if (unit == 0) {
    // A first, coarse look tells how large it is.
    constexpr int coarse = 120;
    constexpr float width = 5;
    std::vector<Vector2> mins(coarse, Vector2(1e9f)), maxs(coarse, Vector2(-1e9f));
    Parallel(coarse, [&](int row) {
      for (int column = 0; column < coarse; ++column) {
        const Vector2 at = (Vector2(column, row) + 0.5f) / float(coarse) * width - width / 2;
        if (Look(thing, back, at, reach).Bit < 0) continue;
        mins[row] = glm::min(mins[row], at);
        maxs[row] = glm::max(maxs[row], at);
      }
    });
    Vector2 min(1e9f), max(-1e9f);
    for (int i = 0; i < coarse; ++i) {
      min = glm::min(min, mins[i]);
      max = glm::max(max, maxs[i]);
    }
    middle = (min + max) / 2.0f;
    // One coarse cell is added because the hits are cell middles. With the default margins an
    // extent of 1 gives (1 + 0.042) / 0.904, about 1.15 units from edge to edge.
    unit = (std::max(max.x - min.x, max.y - min.y) + width / coarse) / (1 - 2 * (view.Margin + view.Line));
  }
  const int side = view.Size * fine;
  std::vector<Hit> hits(std::size_t(side) * side);
  std::vector<Color> colors(hits.size(), Color(0));
  Parallel(side, [&](int row) {
    for (int column = 0; column < side; ++column) {
      const Vector2 at = middle + ((Vector2(column, row) + 0.5f) / float(side) - 0.5f) * unit;
      const Hit hit = Look(thing, back, at, reach);
      const std::size_t place = std::size_t(row) * side + column;
      hits[place] = hit;
      if (hit.Bit < 0) continue;
      const Bit& bit = thing[hit.Bit];
      const Color paint = bit.Paint(hit.At);
      const Vector3 normal = turn * hit.Normal;
      const Vector3 sun = glm::normalize(Vector3(-0.5f, 0.8f, 0.55f));
      const float light = glm::smoothstep(-0.65f, 0.55f, glm::dot(normal, sun));
      const float open = OpennessOf(
          [&](Vector3 from) {
            float nearest = 1e9f;
            for (const Bit& one : thing) nearest = std::min(nearest, one.Body(from));
            return nearest;
          },
          hit.At, hit.Normal, unit * 0.12f);
      const Vector3 half = glm::normalize(sun + Vector3(0, 0, 1));
      const float shine = std::pow(std::max(glm::dot(normal, half), 0.0f), glm::mix(10.0f, 60.0f, bit.Gloss));
      const float rim = std::pow(1 - std::max(normal.z, 0.0f), 3.0f) *
                        glm::smoothstep(-0.2f, 0.8f, normal.y + 0.4f * normal.x);
      Vector3 color = Vector3(paint) *
                      glm::mix(Vector3(0.56f, 0.42f, 0.7f), Vector3(1.06f, 1.04f, 1), light) *
                      glm::mix(Vector3(0.68f, 0.54f, 0.78f), Vector3(1), open);
      color += Vector3(1, 0.98f, 0.92f) * (shine * bit.Gloss * 0.9f + rim * 0.3f);
      colors[place] = Color(glm::min(color, Vector3(1)), paint.a);
    }
  });
  // A thin line where one piece lies on another.
  std::vector<Color> lined = colors;
  for (int y = 1; y + 1 < side; ++y) {
    for (int x = 1; x + 1 < side; ++x) {
      const std::size_t place = std::size_t(y) * side + x;
      if (hits[place].Bit < 0) continue;
      // Larger z is nearer to the eye. The line falls on the piece farther back, or on both where
      // they are about level, and mixes from `colors` so that two such neighbours don't darken it
      // twice.
      const float depth = (turn * hits[place].At).z;
      for (const std::size_t next :
           {place - 1, place + 1, place - std::size_t(side), place + std::size_t(side)}) {
        const bool isBehind = hits[next].Bit >= 0 && hits[next].Bit != hits[place].Bit &&
                              (turn * hits[next].At).z > depth - unit * 0.004f;
        if (isBehind) lined[place] = Color(glm::mix(Vector3(colors[place]), Vector3(view.Edge), 0.55f), 1);
      }
    }
  }
  std::vector<bool> isThing(hits.size());
  for (std::size_t i = 0; i < hits.size(); ++i) isThing[i] = hits[i].Bit >= 0;
  const float width = view.Line * float(side);
  // A Size of 128 has a fine side of 384 and a width of 10.75, so the reach is 11 and anything
  // farther counts as 12. That is enough, as `around` is 0 from 11.25 on.
  const std::vector<float> away = DistancesTo(isThing, side, static_cast<int>(width) + 1);
  platform::Picture picture(view.Size, view.Size);
  for (int y = 0; y < view.Size; ++y) {
    for (int x = 0; x < view.Size; ++x) {
      Color sum(0);
      for (int k = 0; k < fine * fine; ++k) {
        const std::size_t place = std::size_t(y * fine + k / fine) * side + x * fine + k % fine;
        const float around = glm::clamp(width + 0.5f - std::sqrt(away[place]), 0.0f, 1.0f);
        const Color color = isThing[place] ? lined[place] : Color(Vector3(view.Edge), around);
        // Weighted by alpha, so empty samples don't tint the rim. Three solid samples of nine give
        // their own mean colour at an alpha of a third.
        sum += Color(Vector3(color) * color.a, color.a);
      }
      picture.At(x, y) =
          platform::Texel::Of(sum.a > 0 ? Color(Vector3(sum) / sum.a, sum.a / (fine * fine)) : Color(0));
    }
  }
  return picture;
}

Coat Plain(const char* color) {
  return [paint = Hex(color)](Vector3) { return paint; };
}
Coat Fade(const char* low, const char* high, float fromY, float toY) {
  return [=, a = Hex(low), b = Hex(high)](Vector3 at) {
    return glm::mix(a, b, glm::smoothstep(fromY, toY, at.y));
  };
}
// With `x` at 0.07 the first colour runs from -0.0084 to 0.0504, and the light one covers the
// rest. Left and right differ, so a piece that wears it isn't even.
Coat Steel(const char* color, const char* light, float x) {
  return [=, a = Hex(color), b = Hex(light)](Vector3 at) {
    const float side = std::abs(at.x) / x;
    // A groove down the middle, and a ground edge.
    return side > 0.72f || at.x < -0.12f * x ? b : a;
  };
}

Solid Others(const Thing& thing, const Bit& but, const Solid& more) {
  std::vector<Solid> others;
  for (const Bit& bit : thing) {
    // Told apart by address, so `but` must be the element inside `thing`; a copy of it would stay
    // among the others.
    if (&bit != &but) others.push_back(bit.Body);
  }
  if (more) others.push_back(more);
  return [=](Vector3 at) {
    float nearest = 1e9f;
    for (const Solid& other : others) nearest = std::min(nearest, other(at));
    return nearest;
  };
}

Thing operator+(Thing a, const Thing& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

Thing Put(const Thing& thing, Vector3 at, Vector3 degrees, float scale) {
  const Rotation back = glm::inverse(Rotation(glm::radians(degrees)));
  Thing put;
  for (Bit bit : thing) {
    bit.Body = Put(bit.Body, at, degrees, scale);
    bit.Paint = [=, paint = bit.Paint](Vector3 place) { return paint(back * (place - at) / scale); };
    bit.Step *= scale;
    // Even means alike on both sides of x = 0. Moving along y or z and turning about x keep that;
    // a shift along x or another turn breaks it.
    if (at.x != 0 || degrees.y != 0 || degrees.z != 0) bit.IsEven = false;
    put.push_back(std::move(bit));
  }
  return put;
}

}  // namespace nimbrel::art
