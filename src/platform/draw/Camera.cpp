#include "platform/draw/Camera.h"

#include <algorithm>
#include <glm/gtc/matrix_transform.hpp>

#include "platform/device/Screen.h"
#include "platform/picture/Texture.h"

namespace nimbrel::platform {

Vector2 Camera::PixelSize() const {
  return glm::max(Target ? Target->Size() : Screen::Size, Vector2(1));
}

Vector3 Camera::ToScreen(Vector3 world) const {
  const Vector3 seen = glm::inverse(Owner().WorldRotation()) * (world - Owner().Position());
  const Vector2 pixels = PixelSize();
  return {Vector2(seen) * (pixels.y / (2 * OrthographicSize)) + pixels / 2.0f, seen.z};
}

Vector3 Camera::ToWorld(Vector3 screen) const {
  const Vector2 pixels = PixelSize();
  const Vector2 seen = (Vector2(screen) - pixels / 2.0f) * (2 * OrthographicSize / pixels.y);
  return Owner().Position() + Owner().WorldRotation() * Vector3(seen, screen.z);
}

Matrix Camera::ToClip() const {
  // As far as it sees, from itself on.
  constexpr float farthest = 1000;
  const Matrix toCamera =
      glm::mat4_cast(glm::inverse(Owner().WorldRotation())) * glm::translate(Matrix(1), -Owner().Position());
  const Matrix scale =
      glm::scale(Matrix(1), Vector3(1 / (OrthographicSize * Aspect()), 1 / OrthographicSize, 2 / farthest));
  return glm::translate(Matrix(1), Vector3(0, 0, -1)) * scale * toCamera;
}

static std::vector<Camera*>& all = *new std::vector<Camera*>;

const std::vector<Camera*>& Camera::All() {
  return all;
}
void Camera::OnEnable() {
  all.push_back(this);
}
void Camera::OnDisable() {
  std::erase(all, this);
}

Camera* Camera::Main() {
  const auto found = std::find_if(all.begin(), all.end(),
                                  [](const Camera* one) { return one->Owner().Tag == "MainCamera"; });
  return found == all.end() ? nullptr : *found;
}

}  // namespace nimbrel::platform
