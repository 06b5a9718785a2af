#pragma once
#include <functional>

#include "platform/values/Vectors.h"

namespace nimbrel::platform {

// The picture that the player sees, in pixels from its lower left corner. A window keeps it up to date.
struct Screen {
  static inline Vector2 Size{1920, 1080};
  // Pixels in an inch.
  static inline float Density = 160;
  // The part that no notch or rounded corner covers.
  static inline Vector2 SafeMin{0, 0}, SafeMax{1920, 1080};
  // How far these reach in: from the left and below, and from the right and above. A phone's own code knows
  // it; it is asked whenever the screen is resized or turned.
  struct Insets {
    Vector2 Min{0}, Max{0};
  };
  static inline std::function<Insets()> CoveredEdges;

  static void Resize(Vector2 size) {
    const Insets covered = CoveredEdges ? CoveredEdges() : Insets();
    Size = size;
    SafeMin = covered.Min;
    SafeMax = size - covered.Max;
  }

  // Wishes of the app, which a window follows.
  static inline int TargetFrameRate = 60;
  static inline bool NeverSleeps = false;
};

}  // namespace nimbrel::platform
