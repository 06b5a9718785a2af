#pragma once
#include <cstdint>
#include <string_view>

#include "describe/Fields.h"
#include "platform/scene/Node.h"
#include "platform/scene/Vectors.h"

namespace nimbrel::platform {

// Looks along its object's z axis, without perspective.
class Camera : public Component {
 public:
  // Half the height of what it sees, in units of the world.
  float OrthographicSize = 5;
  // The layers that it draws, a bit for each LayerNumber.
  std::uint32_t CullingMask = ~0u;
  Color Background{0, 0, 0, 1};
  // The size of its picture; 0 stands for the whole screen.
  Vector2 TargetSize{0};

  Vector2 PixelSize() const;
  float Aspect() const { return PixelSize().x / PixelSize().y; }

  // Pixels from the lower left; z is the distance in front of the camera.
  Vector3 ToScreen(Vector3 world) const;
  Vector3 ToWorld(Vector3 screen) const;

  // The first active camera tagged "MainCamera"; null when there is none.
  static Camera* Main();
  // All that are active, in the order of appearance.
  static const std::vector<Camera*>& All();

  void OnEnable() override;
  void OnDisable() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("OrthographicSize", &Camera::OrthographicSize),
                          describe::Field("CullingMask", &Camera::CullingMask),
                          describe::Field("Background", &Camera::Background));
  }
};

// What lies on a later layer is in front of everything on the earlier ones: "Default", "Props Front",
// "BehindPlayer", "Player", "FrontOfPlayer", "Foreground", "UIOverlay". An unknown name counts as the first.
int SortingLayer(std::string_view name);

}  // namespace nimbrel::platform
