#pragma once
#include <cstdint>
#include <limits>
#include <span>
#include <utility>

namespace nimbrel::hux {

// The simulation's only source of chance. Server and client draw in the same order from the same seed, so a
// draw more or less is a different match. Never draw inside an argument list: C++ leaves the order open.
class HuxRandom {
 public:
  static constexpr int LargestMax = 32749;
  // From a seed below 0 or above this one, draws come out below 0.
  static constexpr std::int64_t LargestSeed = (std::numeric_limits<std::int64_t>::max() - 3) / 32719;

  explicit HuxRandom(std::int64_t seed) : _seed(seed) {}

  // A draw from [0, max). A max below 1 or above LargestMax answers 0 without a draw.
  int NextInt(int max) { return static_cast<int>(Next(max, "NextInt")); }
  std::int64_t NextLong(int max) { return Next(max, "NextLong"); }

  // The state itself: draws nothing.
  std::int64_t GetCurrentValue() const { return _seed; }

  // Shuffles in place with one draw less than there are elements.
  template <class List>
  void ShuffleList(List& list) {
    for (int i = static_cast<int>(std::size(list)) - 1; i > 0; --i) {
      const int j = NextInt(i + 1);
      std::swap(list[j], list[i]);
    }
  }
  void ShuffleIntArray(std::span<int> numbers) { ShuffleList(numbers); }

 private:
  std::int64_t Next(int max, const char* operation) {
    if (max < 1) return 0;
    if (max > LargestMax) return Refuse(operation);
    _seed = (_seed * 32719 + 3) % 32749;
    return _seed % max;
  }
  static std::int64_t Refuse(const char* operation);

  std::int64_t _seed;
};

}  // namespace nimbrel::hux
