#pragma once
#include <cstdint>
#include <functional>

#include "utils/Common.h"

namespace nimbrel::vexmoor::gameplay {

// What a visual is bound to: an object of the match or another visual, a number, or nothing.
class VisualizerKey {
 public:
  constexpr VisualizerKey() = default;
  explicit VisualizerKey(const void* object) : _value(reinterpret_cast<std::uintptr_t>(object)) {}
  // Players and mobs are known by their ids: an object that a rewind made anew is still the same one.
  static constexpr VisualizerKey OfId(int id) {
    VisualizerKey key;
    key._value = (static_cast<std::uintptr_t>(static_cast<std::uint32_t>(id)) << 1) | 1;  // no address is odd
    return key;
  }
  explicit operator bool() const { return _value != 0; }
  bool operator==(const VisualizerKey&) const = default;

 private:
  std::uintptr_t _value = 0;
};

// Something of a match on the screen: a player, an arrow, a splash, a bar in the world. It reads the match
// and never changes it. Visuals come from a pool (VisualizerPool.h) and go back there; none is made in a
// running match. While it is bound, its pool calls PostSimulationUpdate after each frame that is shown.
class Visualizer : public Component {
 public:
  virtual void PostSimulationUpdate() {}
  // Asked before each PostSimulationUpdate: true sends it back to its pool.
  virtual bool ShouldRecycle() const { return false; }
  // Goes back to the pool. Tweens on the object end here, or they would move what it shows next.
  virtual void OnRecycle();
  // Leaves the pool again; a new one doesn't hear this.
  virtual void OnReuse() {}

  // Set by the pool while the visual is handed out.
  VisualizerKey Key;
  bool IsHandedOut = false;
};

}  // namespace nimbrel::vexmoor::gameplay
