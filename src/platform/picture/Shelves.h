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
    Shelf *best = nullptr, *wasteful = nullptr;
    for (Shelf& shelf : _shelves) {
      if (shelf.Height < height || shelf.Used + width > _width) continue;
      // A low one in a high row wastes the rest, which is better only than finding no room.
      Shelf*& place = shelf.Height <= height + height / 4 + 4 ? best : wasteful;
      if (!place || shelf.Height < place->Height) place = &shelf;
    }
    if (!best) {
      const int top = _shelves.empty() ? 0 : _shelves.back().Y + _shelves.back().Height;
      const bool isRoomBelow = top + height <= _height && width <= _width;
      if (!isRoomBelow && !wasteful) return std::nullopt;
      best = isRoomBelow ? &_shelves.emplace_back(Shelf{top, height, 0}) : wasteful;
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
