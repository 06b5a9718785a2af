#pragma once
#include <cstdint>
#include <utility>
#include <vector>

#include "engine/hux/util/Console.h"

namespace nimbrel::hux {

// A grid of numbers for rigid bodies to collide with. A match has none.
class HuxBitmask {
 public:
  static constexpr std::int32_t BitmaskDefault = 0;

  // Row by row from the lowest, `width` cells each.
  void SetBitmask(std::vector<std::int32_t> bitmask, int width) {
    _bitmask = std::move(bitmask);
    _width = width;
  }

  std::int32_t GetBitAt(int x, int y) const {
    const std::int64_t index = x + std::int64_t{y} * _width;
    if (_bitmask.empty()) {
      Console::Line("[ERROR] Bitmask not set");
    } else if (index < 0 || index >= std::ssize(_bitmask)) {
      Console::Line("[ERROR] Coordinates out of bitmask range {0},{1}={2} vs 0,{3}", x, y, index,
                    _bitmask.size());
    } else {
      return _bitmask[index];
    }
    return BitmaskDefault;
  }

 private:
  std::vector<std::int32_t> _bitmask;
  int _width = 0;
};

}  // namespace nimbrel::hux
