#pragma once
#include "describe/Enums.h"
#include "platform/values/Vectors.h"

namespace nimbrel::platform {

// The nine places of a rectangle, as scene files name them for anchors, pivots and alignments.
enum class Place { TopLeft, Top, TopRight, Left, Center, Right, BottomLeft, Bottom, BottomRight };

// 0..1 from the lower left.
constexpr Vector2 PointOf(Place place) {
  const int number = static_cast<int>(place);
  return Vector2(static_cast<float>(number % 3) / 2, 1 - static_cast<float>(number / 3) / 2);
}

}  // namespace nimbrel::platform

template <>
struct nimbrel::describe::EnumNames<nimbrel::platform::Place> {
  using P = platform::Place;
  static constexpr std::pair<std::string_view, P> Names[] = {
      {"TopLeft", P::TopLeft},        {"Top", P::Top},
      {"TopRight", P::TopRight},      {"Left", P::Left},
      {"Center", P::Center},          {"Right", P::Right},
      {"BottomLeft", P::BottomLeft},  {"Bottom", P::Bottom},
      {"BottomRight", P::BottomRight}};
};
