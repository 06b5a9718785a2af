#pragma once
#include <cstdint>

#include "platform/values/Vectors.h"

namespace nimbrel::platform {

// A source of chance for the presentation, with a row of its own: the same seed gives the same one, whatever
// others draw. For what must look the same each time, such as the clouds over one place. Any seed will do.
class RandomSource {
 public:
  explicit RandomSource(std::int32_t seed) : _state(static_cast<std::uint32_t>(seed)) {}

  // Uniform in [from, to], both ends included.
  float Range(float from, float to) { return from + (to - from) * static_cast<float>(Next() / 4294967295.0); }
  // Uniform in [from, to); from itself when the range is empty.
  int Range(int from, int to) {
    return to <= from ? from : from + static_cast<int>(Next() % (static_cast<std::int64_t>(to) - from));
  }
  Vector2 InUnitCircle();
  Vector3 InUnitSphere();

 private:
  std::uint32_t Next() {
    std::uint64_t mixed = _state += 0x9E3779B97F4A7C15ull;
    mixed = (mixed ^ (mixed >> 30)) * 0xBF58476D1CE4E5B9ull;
    mixed = (mixed ^ (mixed >> 27)) * 0x94D049BB133111EBull;
    return static_cast<std::uint32_t>(mixed >> 32);
  }
  std::uint64_t _state;
};

// The one that everything shares that only has to look different each time. A match never draws from it.
class Random {
 public:
  static void Seed(std::int32_t seed) { _shared = RandomSource(seed); }
  static float Range(float from, float to) { return _shared.Range(from, to); }
  static int Range(int from, int to) { return _shared.Range(from, to); }
  static Vector2 InUnitCircle() { return _shared.InUnitCircle(); }
  static Vector3 InUnitSphere() { return _shared.InUnitSphere(); }

 private:
  static inline RandomSource _shared{1};
};

}  // namespace nimbrel::platform
