#pragma once
#include <algorithm>

#include "platform/draw/Camera.h"

// What stands lower on the screen is nearer.
namespace nimbrel::vexmoor::gameplay {

// Sprites lower on the screen cover those above them.
inline int GetSortingOrderBasedOnY(float y) {
  return static_cast<int>(y * -2);
}

// How far down the screen something stands: 0 at the top, 1 at the bottom.
inline float StrengthOnScreen(const platform::Camera& camera, platform::Vector3 place) {
  return 1 - std::clamp(camera.ToScreen(place).y / camera.PixelSize().y, 0.0f, 1.0f);
}

}  // namespace nimbrel::vexmoor::gameplay
