#pragma once
#include <algorithm>
#include <optional>
#include <vector>

namespace nimbrel::platform {

// Finds places for rectangles in a larger one: in rows, each as high as its first.
class Shelves {
 public:
  Shelves(int width, int height) : _width(width), _height(height) {}

  struct Place {
    int X, Y;
  };
  // Nothing when there is no room.
  std::optional<Place> Add(int width, int height) {
    Shelf* best = nullptr;
    for (Shelf& shelf : _shelves) {
      const bool fits = shelf.Height >= height && shelf.Used + width <= _width;
      // A low one in a high row would waste the rest.
      if (fits && shelf.Height <= height + height / 4 + 4 && (!best || shelf.Height < best->Height))
        best = &shelf;
    }
    if (!best) {
      const int top = _shelves.empty() ? 0 : _shelves.back().Y + _shelves.back().Height;
      if (top + height > _height || width > _width) return std::nullopt;
      best = &_shelves.emplace_back(Shelf{top, height, 0});
    }
    const Place place{best->Used, best->Y};
    best->Used += width;
    return place;
  }

 private:
  struct Shelf {
    int Y, Height, Used;
  };
  int _width, _height;
  std::vector<Shelf> _shelves;
};

}  // namespace nimbrel::platform
