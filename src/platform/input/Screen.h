#pragma once
#include <functional>

#include "platform/scene/Vectors.h"

namespace nimbrel::platform {

// The picture that the player sees, in pixels from its lower left corner. A window keeps it up to date.
struct Screen {
  static inline Vector2 Size{1920, 1080};
  // The part that no notch or rounded corner covers.
  static inline Vector2 SafeMin{0, 0}, SafeMax{1920, 1080};
  static void Resize(Vector2 size) {
    Size = SafeMax = size;
    SafeMin = Vector2(0);
  }

  // Wishes of the app, which a window follows.
  static inline int TargetFrameRate = 60;
  static inline bool NeverSleeps = false;
};

}  // namespace nimbrel::platform
