#pragma once
#include <fmt/core.h>

#include <cmath>
#include <string>
#include <string_view>
#include <vector>

#include "platform/values/Random.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::utils {

// Small helpers of the presentation. Angles are counter-clockwise; chance comes from the presentation's own
// source.
struct Extensions {
  template <class T>
  static bool TryGetComponent(const Node& node, T*& result) {
    result = node.Get<T>();
    return result != nullptr;
  }

  static Vector2 RotateRadians(Vector2 v, float radians) {
    const float cos = std::cos(radians), sin = std::sin(radians);
    return {cos * v.x - sin * v.y, cos * v.y + sin * v.x};
  }
  static Vector2 Rotate(Vector2 v, float degrees) { return RotateRadians(v, degrees * 0.017453292f); }
  static Vector2 RotateRandom(Vector2 v, float minMaxDegrees) {
    return RotateRandom(v, -minMaxDegrees, minMaxDegrees);
  }
  static Vector2 RotateRandom(Vector2 v, float minDegrees, float maxDegrees) {
    return Rotate(v, Random::Range(minDegrees, maxDegrees));
  }
  static float RandomAsRange(Vector2 v) { return Random::Range(v.x, v.y); }
  // The list must not be empty.
  template <class List>
  static const auto& GetRandom(const List& list) {
    return list[Random::Range(0, static_cast<int>(list.size()))];
  }

  // To a multiple of the precision. Ties of Round go to the even multiple.
  static float Ceil(float f, float precision) { return std::ceil(f / precision) * precision; }
  static float Floor(float f, float precision) { return std::floor(f / precision) * precision; }
  static float Round(float f, float precision) { return std::nearbyint(f / precision) * precision; }
  static Vector3 Ceil(Vector3 v, Vector3 precision = Vector3(1)) {
    return {Ceil(v.x, precision.x), Ceil(v.y, precision.y), Ceil(v.z, precision.z)};
  }
  static Vector3 Floor(Vector3 v, Vector3 precision = Vector3(1)) {
    return {Floor(v.x, precision.x), Floor(v.y, precision.y), Floor(v.z, precision.z)};
  }
  static Vector3 Round(Vector3 v, Vector3 precision = Vector3(1)) {
    return {Round(v.x, precision.x), Round(v.y, precision.y), Round(v.z, precision.z)};
  }
  static bool Approximately(float a, float b, float fudge) { return std::abs(a - b) < fudge; }

  // The elements, each mapped to something that can be printed, with a separator between.
  template <class List, class Map>
  static std::string ToString(const List& list, Map&& map, std::string_view separator) {
    std::string text;
    for (const auto& element : list) {
      if (&element != &*std::begin(list)) text += separator;
      text += fmt::format("{}", map(element));
    }
    return text;
  }
  template <class List>
  static std::string ToString(const List& list, std::string_view separator) {
    return ToString(
        list, [](const auto& element) -> const auto& { return element; }, separator);
  }
  template <class List>
  static std::string ToCsv(const List& list) {
    return ToString(list, ",");
  }
  template <class List>
  static std::string ToSpacedCsv(const List& list) {
    return ToString(list, ", ");
  }
};

}  // namespace nimbrel::vexmoor::utils
