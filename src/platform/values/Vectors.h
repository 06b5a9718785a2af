#pragma once
#include <glm/gtc/quaternion.hpp>
#include <glm/mat4x4.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>

// The presentation's numbers: single precision, y up, angles in degrees counter-clockwise. Nothing that a
// match decides may come from them.
namespace nimbrel::platform {

using Vector2 = glm::vec2;
using Vector3 = glm::vec3;
using Rotation = glm::quat;
using Matrix = glm::mat4;
// Red, green, blue, alpha, each 0..1.
using Color = glm::vec4;

// What pulls debris down, in units of the world a second, for each second.
inline constexpr Vector2 Gravity{0, -9.81f};

// Turns about the z axis first, then x, then y.
Rotation FromEuler(Vector3 degrees);
Vector3 ToEuler(const Rotation& rotation);

}  // namespace nimbrel::platform
