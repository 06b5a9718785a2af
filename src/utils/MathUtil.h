#pragma once
#include <functional>
#include <limits>
#include <string>

#include "engine/hux/math/Vector3D.h"
#include "platform/draw/Camera.h"
#include "platform/draw/Canvas.h"
#include "platform/objects/Routine.h"
#include "utils/Common.h"
#include "utils/Extensions.h"

namespace nimbrel::vexmoor::utils {

// Between the simulation's fixed-point numbers and the presentation's floats.
struct MathUtil {
  static Vector2 ToVector2(hux::Fixed x, hux::Fixed y) {
    return {hux::FixedMath::ToFloat(x), hux::FixedMath::ToFloat(y)};
  }
  static Vector2 ToVector2(const hux::Vector2D& v) { return ToVector2(v.X, v.Y); }
  static Vector3 ToVector3(const hux::Vector2D& v, float z = 0) { return Vector3(ToVector2(v), z); }
  static Vector3 ToVector3(hux::Fixed x, hux::Fixed y) { return Vector3(ToVector2(x, y), 0); }
  static Vector3 ToVector3(const hux::Vector3D& v) {
    return Vector3(ToVector2(v.X, v.Y), hux::FixedMath::ToFloat(v.Z));
  }
  // Towards zero.
  static hux::Vector2D ToVector2D(Vector2 v) { return hux::Vector2D::FromDoubles(v.x, v.y); }
  static hux::Vector2D ToVector2D(Vector3 v) { return ToVector2D(Vector2(v)); }
  // The smallest power of two that isn't below the number; for numbers up to 2^30. 0 for negative ones.
  static int GetMinPowerOf2(int number);
};

struct VectorUtils {
  static Vector3 SetVectorComponentsTo(Vector3, float x, float y, float z) { return {x, y, z}; }
  static Vector2 SetVectorComponentsTo(Vector2, float x, float y) { return {x, y}; }
  static Vector3 SetAllVectorComponentsTo(Vector3, float value) { return Vector3(value); }
  static Vector2 RotateVector2AroundZ(Vector2 v, float angle) { return Extensions::Rotate(v, angle); }
  static Vector3 RotateVector3AroundZ(Vector3 v, float angle) {
    return Vector3(Extensions::Rotate(Vector2(v), angle), v.z);
  }
};

struct TarnixPrototypeUtils {
  // The standard way to show and hide a panel without turning its objects off.
  static void SetCanvasGroupEnabled(CanvasGroup* group, bool enabled) {
    if (group) group->SetShown(enabled);
  }
  static Vector2 InputToCanvas(Vector2 input, const Camera* camera, const Node& canvasRectangle) {
    return ScreenToLocal(canvasRectangle, input, camera);
  }

  // Calls back with 0, then each frame with the progress, and once with 1.
  static Routine DoActionEveryFrame(float delay, float time, std::function<void(float)> callback);
  static Routine DestroyIn(Handle<Node> object, float seconds);
  static Routine CallMethodIn(std::function<void()> action, float afterSeconds);

  // "[7,1,a]"
  template <class... Values>
  static std::string CreateMessage(int type, const Values&... values) {
    std::string message = fmt::format("[{}", type);
    ((message += fmt::format(",{}", values)), ...);
    return message + "]";
  }

  static float GetDistanceBetween(const Component& a, const Component& b) {
    return glm::distance(a.Owner().Position(), b.Owner().Position());
  }
  static float GetSqrDistanceBetween(const Component& a, const Component& b) {
    const Vector3 between = a.Owner().Position() - b.Owner().Position();
    return glm::dot(between, between);
  }
  // The first of the nearest; null when none is in range.
  template <class T>
  static T* GetClosestObjectWithin(Vector3 position, const std::vector<T*>& list, float withinRange,
                                   const T* ignore = nullptr) {
    T* closest = nullptr;
    float best = std::numeric_limits<float>::max();
    for (T* one : list) {
      if (!one || one == ignore) continue;
      const float distance = glm::distance(one->Owner().Position(), position);
      if (distance >= best || distance > withinRange) continue;
      best = distance;
      closest = one;
    }
    return closest;
  }
};

}  // namespace nimbrel::vexmoor::utils
