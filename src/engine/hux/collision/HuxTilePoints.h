#pragma once
#include <cstddef>
#include <vector>

namespace nimbrel::hux {

// A value for every tile of a level, T{} where none was set. A match lays two of them over its map: the
// blocked points (bool), which stop path searches and lines of sight, and the penalty points (Fixed), which
// are the extra cost of a step.
//
// Cheap to copy as bool: that is how a search on another thread gets a state of its own.
template <class T>
class HuxTilePoints {
 public:
  HuxTilePoints() = default;  // a level of no size: holds nothing
  // The size of the level in tiles. Tile 0,0 lies in its middle.
  HuxTilePoints(int width, int height)
      : _left(-(width / 2) - Margin),
        _bottom(-(height / 2) - Margin),
        _width(width + 2 * Margin),
        _height(height + 2 * Margin),
        _values(static_cast<std::size_t>(_width) * _height) {}

  T Get(int x, int y) const { return Holds(x, y) ? T{_values[Index(x, y)]} : T{}; }
  // A tile far outside the level is not kept.
  void Set(int x, int y, T value) {
    if (Holds(x, y)) _values[Index(x, y)] = value;
  }

 private:
  // What stands at the edge of a level reaches a few tiles beyond it.
  static constexpr int Margin = 8;

  bool Holds(int x, int y) const {
    return static_cast<unsigned>(x - _left) < static_cast<unsigned>(_width) &&
           static_cast<unsigned>(y - _bottom) < static_cast<unsigned>(_height);
  }
  std::size_t Index(int x, int y) const {
    return static_cast<std::size_t>(y - _bottom) * _width + static_cast<std::size_t>(x - _left);
  }

  int _left = 0;
  int _bottom = 0;
  int _width = 0;
  int _height = 0;
  std::vector<T> _values;
};

}  // namespace nimbrel::hux
