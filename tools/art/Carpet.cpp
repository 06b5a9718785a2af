/*
 * Makes ground pictures whose left and right, top and bottom edges meet without a seam. Hash
 * numbers on a grid that wraps are blended into Hills, which Patches turns into soft stains by way
 * of Paint. Lay blends one shape over the texels, going round the edges, and Strew picks places
 * with a seeded Dice and hands them to Lay. The painting methods change the same picture and
 * return the carpet, so calls can be chained, and later ones go over earlier ones.
 */
#include "tools/art/Carpet.h"

#include <glm/common.hpp>
#include <glm/geometric.hpp>

namespace nimbrel::art {
namespace {

float Corner(int x, int y, int steps, std::uint32_t seed) {
  // The second remainder brings negative places back into range: with 4 steps, -1 gives -1, then
  // 3, the same corner as 3.
  const auto wrap = [steps](int v) { return static_cast<std::uint32_t>((v % steps + steps) % steps); };
  std::uint32_t hash = wrap(x) * 374761393u + wrap(y) * 668265263u + seed * 2246822519u;
  hash = (hash ^ (hash >> 13)) * 1274126177u;
  return static_cast<float>((hash ^ (hash >> 16)) & 0xffff) / 65535.0f;
}

}  // namespace

float Hills(Vector2 at, int steps, std::uint32_t seed) {
  float sum = 0, weight = 0.62f;
  // Steps double with each octave, so a whole number of them still fits the picture and the seam
  // stays closed. The weights 0.62, 0.26 and 0.11 add up to about 0.99, which keeps the sum below
  // 1.
  for (int octave = 0; octave < 3; ++octave, steps *= 2, weight *= 0.42f) {
    const Vector2 place = at * static_cast<float>(steps);
    const Vector2 corner = glm::floor(place);
    const Vector2 share = glm::smoothstep(Vector2(0), Vector2(1), place - corner);
    const int x = static_cast<int>(corner.x), y = static_cast<int>(corner.y);
    const auto height = [&](int dx, int dy) { return Corner(x + dx, y + dy, steps, seed + octave); };
    sum += weight * glm::mix(glm::mix(height(0, 0), height(1, 0), share.x),
                             glm::mix(height(0, 1), height(1, 1), share.x), share.y);
  }
  return sum;
}

Carpet::Carpet(int side, const Color& color) : _picture(side, side, platform::Texel::Of(color)) {}

Carpet& Carpet::Paint(const std::function<Color(Vector2, const Color&)>& color) {
  for (int y = 0; y < Side(); ++y) {
    for (int x = 0; x < Side(); ++x) {
      platform::Texel& texel = _picture.At(x, y);
      // Adding 0.5 asks for the colour at the texel's middle, so places lie strictly between 0 and
      // 1.
      texel =
          platform::Texel::Of(color((Vector2(x, y) + 0.5f) / static_cast<float>(Side()), texel.ToColor()));
    }
  }
  return *this;
}

Carpet& Carpet::Patches(const Color& color, int steps, float share, std::uint32_t seed, float edge) {
  return Paint([&](Vector2 at, const Color& below) {
    // With a share of 0.3 and an edge of 0.12, the fade starts at hills of 0.58 and is full at
    // 0.82.
    const float high = 1 - share;
    return glm::mix(below, Color(platform::Vector3(color), 1),
                    color.a * glm::smoothstep(high - edge, high + edge, Hills(at, steps, seed)));
  });
}

Carpet& Carpet::Lay(const Shape& shape, Vector2 at, float reach, const Color& color) {
  // The 2 extra texels leave room for the rounding of the place and for the soft edge.
  const int span = static_cast<int>(reach) + 2, side = Side();
  for (int dy = -span; dy <= span; ++dy) {
    for (int dx = -span; dx <= span; ++dx) {
      const Vector2 texel = glm::floor(at) + Vector2(dx, dy);
      // Cover falls from 1 to 0 within half a texel on either side of the outline, and is 0.5
      // right on it.
      const float cover = glm::clamp(0.5f - shape(texel + 0.5f - at), 0.0f, 1.0f) * color.a;
      if (cover <= 0) continue;
      const auto wrap = [side](float v) { return (static_cast<int>(v) % side + side) % side; };
      platform::Texel& below = _picture.At(wrap(texel.x), wrap(texel.y));
      below = platform::Texel::Of(glm::mix(below.ToColor(), Color(platform::Vector3(color), 1), cover));
    }
  }
  return *this;
}

Carpet& Carpet::Strew(const std::function<Shape(Dice&)>& shape, float reach, int count, const Color& color,
                      std::uint32_t seed, float apart) {
  Dice dice(seed);
  std::vector<Vector2> places;
  const auto side = static_cast<float>(Side());
  // The limit on tries ends the loop when no more places fit, so there may be fewer than `count`.
  for (int tries = 0; static_cast<int>(places.size()) < count && tries < count * 20; ++tries) {
    const Vector2 place = dice.Place(side);
    const bool isClose = std::ranges::any_of(places, [&](Vector2 other) {
      // Measures the short way round the edges: on a side of 100, places at 5 and 95 are 10 apart,
      // not 90.
      const Vector2 away = glm::abs(place - other);
      return glm::length(glm::min(away, side - away)) < apart;
    });
    if (!isClose) places.push_back(place);
  }
  // The shapes draw from the same dice after all places are chosen, so another order of draws
  // would change the picture for a given seed.
  for (const Vector2 place : places) Lay(shape(dice), place, reach, color);
  return *this;
}

}  // namespace nimbrel::art
