#pragma once
#include <cstdint>

#include "tools/art/Sketch.h"

// Pictures that fit to themselves on all sides, for ground that goes on and on.
namespace nimbrel::art {

// The same numbers on every machine.
class Dice {
 public:
  explicit Dice(std::uint32_t seed) : _state(seed * 2654435761u + 12345u) {}
  float operator()(float from = 0, float to = 1) {
    _state ^= _state << 13, _state ^= _state >> 17, _state ^= _state << 5;
    return from + (to - from) * static_cast<float>(_state >> 8) / 16777216.0f;
  }
  Vector2 Place(float side) {
    const float x = (*this)(0, side);
    return {x, (*this)(0, side)};
  }

 private:
  std::uint32_t _state;
};

// Soft hills between 0 and 1 that repeat after so many steps.
float Hills(Vector2 at, int steps, std::uint32_t seed);

class Carpet {
 public:
  // Beginning with one colour.
  Carpet(int side, const Color& color);

  int Side() const { return _picture.Width; }
  // Fades to this colour where the hills are high; `share` is how much of the ground they cover.
  Carpet& Patches(const Color& color, int steps, float share, std::uint32_t seed, float edge = 0.12f);
  // A shape around the origin, at most `reach` large, laid at a place and over the edges.
  Carpet& Lay(const Shape& shape, Vector2 at, float reach, const Color& color);
  // The same, at so many places that keep a distance from each other.
  Carpet& Strew(const std::function<Shape(Dice&)>& shape, float reach, int count, const Color& color,
                std::uint32_t seed, float apart = 0);
  // Any colour, by place.
  Carpet& Paint(const std::function<Color(Vector2, const Color&)>& color);

  const Picture& Done() const { return _picture; }

 private:
  Picture _picture;
};

}  // namespace nimbrel::art
