#pragma once
#include <fmt/core.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "engine/hux/math/Vector2D.h"

namespace nimbrel::maps {

// Collects what is wrong with a map, so that one run shows everything. Places are given as the Tiled editor
// shows them: column and row of the tile, from the upper left.
class Mistakes {
 public:
  Mistakes(std::string file, int width, int height, std::vector<std::string>& lines)
      : _file(std::move(file)), _halfWidth(width / 2), _halfHeight(height / 2), _lines(&lines) {}

  void Add(const std::string& layer, const std::string& what) {
    // The levels of a map share most of their mistakes.
    std::string line = fmt::format("{}, {}: {}", _file, layer, what);
    if (std::find(_lines->begin(), _lines->end(), line) == _lines->end()) _lines->push_back(std::move(line));
  }
  void AtTile(const std::string& layer, int x, int y, const std::string& what) {
    Add(fmt::format("{} at {},{}", layer, x + _halfWidth, _halfHeight - 1 - y), what);
  }
  void At(const std::string& layer, const hux::Vector2D& position, const std::string& what) {
    AtTile(layer, hux::FixedMath::ToInt(position.X), hux::FixedMath::ToInt(position.Y), what);
  }

 private:
  std::string _file;
  int _halfWidth, _halfHeight;
  std::vector<std::string>* _lines;
};

}  // namespace nimbrel::maps
