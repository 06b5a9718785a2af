/*
 * Turns places in the world into pixels and back, finds the main camera and ranks the sorting
 * layers. Both conversions take their scale from PixelSize and OrthographicSize, so they undo each
 * other as long as the camera stays as it is.
 */
#include "platform/scene/Camera.h"

#include <algorithm>
#include <iterator>

#include "platform/input/Screen.h"

namespace nimbrel::platform {

Vector2 Camera::PixelSize() const {
  // At least one pixel each way, so that ToWorld and Aspect don't divide by zero.
  return glm::max(TargetSize.x > 0 && TargetSize.y > 0 ? TargetSize : Screen::Size, Vector2(1));
}

Vector3 Camera::ToScreen(Vector3 world) const {
  const Vector3 seen = glm::inverse(Owner().WorldRotation()) * (world - Owner().Position());
  const Vector2 pixels = PixelSize();
  // The height alone sets the scale: 1000 pixels at an OrthographicSize of 5 make 100 pixels a
  // unit, across as well.
  return {Vector2(seen) * (pixels.y / (2 * OrthographicSize)) + pixels / 2.0f, seen.z};
}

Vector3 Camera::ToWorld(Vector3 screen) const {
  const Vector2 pixels = PixelSize();
  const Vector2 seen = (Vector2(screen) - pixels / 2.0f) * (2 * OrthographicSize / pixels.y);
  return Owner().Position() + Owner().WorldRotation() * Vector3(seen, screen.z);
}

Camera* Camera::Main() {
  for (Camera* camera : Node::FindComponents<Camera>()) {
    if (camera->Owner().Tag == "MainCamera" && camera->IsActive()) return camera;
  }
  return nullptr;
}

int SortingLayer(std::string_view name) {
  constexpr std::string_view layers[] = {"Default",       "Props Front", "BehindPlayer", "Player",
                                         "FrontOfPlayer", "Foreground",  "UIOverlay"};
  const auto found = std::find(std::begin(layers), std::end(layers), name);
  return found == std::end(layers) ? 0 : static_cast<int>(found - std::begin(layers));
}

}  // namespace nimbrel::platform
