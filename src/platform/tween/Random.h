#pragma once
#include <cstdint>

#include "platform/scene/Vectors.h"

namespace nimbrel::platform {

// The presentation's shared source of chance. A match never draws from it.
class Random {
 public:
  static void Seed(std::int32_t seed) { _state = static_cast<std::uint32_t>(seed); }
  // Uniform in [from, to], both ends included.
  static float Range(float from, float to) {
    return from + (to - from) * static_cast<float>(Next() / 4294967295.0);
  }
  // Uniform in [from, to); from itself when the range is empty.
  static int Range(int from, int to) {
    return to <= from ? from : from + static_cast<int>(Next() % (static_cast<std::int64_t>(to) - from));
  }
  static Vector2 InUnitCircle();
  static Vector3 InUnitSphere();

 private:
  // Any seed will do, since screens seed it often: one for each cell of a grid, for example.
  static std::uint32_t Next() {
    std::uint64_t mixed = _state += 0x9E3779B97F4A7C15ull;
    mixed = (mixed ^ (mixed >> 30)) * 0xBF58476D1CE4E5B9ull;
    mixed = (mixed ^ (mixed >> 27)) * 0x94D049BB133111EBull;
    return static_cast<std::uint32_t>(mixed >> 32);
  }
  static inline std::uint64_t _state = 1;
};

}  // namespace nimbrel::platform
