#pragma once
#include "describe/Fields.h"
#include "platform/objects/Event.h"
#include "platform/objects/Node.h"
#include "platform/values/Vectors.h"

namespace nimbrel::platform {

class Material;
class RenderTexture;

// Looks along its object's z axis, without perspective.
class Camera : public Component {
 public:
  // Half the height of what it sees, in units of the world.
  float OrthographicSize = 5;
  LayerMask CullingMask;
  Color Background{0, 0, 0, 1};
  // Draws into this texture; into the screen without one.
  std::shared_ptr<RenderTexture> Target;
  // Of the cameras with the same target, those with a higher number draw over the others.
  float Depth = 0;
  // Draws everything with this one, in the place of its own material.
  std::shared_ptr<platform::Material> Replacement;
  // Its picture is made.
  Event<> OnDrawn;

  Vector2 PixelSize() const;
  float Aspect() const { return PixelSize().x / PixelSize().y; }

  // Pixels from the lower left; z is the distance in front of the camera.
  Vector3 ToScreen(Vector3 world) const;
  Vector3 ToWorld(Vector3 screen) const;
  // From the world to -1..1 in its picture.
  Matrix ToClip() const;

  // The first active camera tagged "MainCamera"; null when there is none.
  static Camera* Main();
  // All that are active, in the order of appearance.
  static const std::vector<Camera*>& All();

  void OnEnable() override;
  void OnDisable() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("OrthographicSize", &Camera::OrthographicSize),
                          describe::Field("CullingMask", &Camera::CullingMask),
                          describe::Field("Depth", &Camera::Depth),
                          describe::Field("Background", &Camera::Background));
  }
};

}  // namespace nimbrel::platform
