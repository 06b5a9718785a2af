#pragma once
#include <cstdint>
#include <string_view>

#include "describe/Enums.h"

namespace nimbrel::platform {

// What lies on a later layer is in front of everything on the earlier ones. UI is for canvases that stand
// before a camera, among what is in the world.
enum class SortingLayer {
  Default,
  PropsFront,
  BehindPlayer,
  Player,
  FrontOfPlayer,
  Foreground,
  FrontOfForeground,
  UI,
  UIOverlay
};

// The number of a layer, 0..31, for Node::Layer: cameras select by these. A name that is new gets the next
// number; "Default" is 0.
int LayerNumber(std::string_view name);
std::string_view LayerName(int number);

// Which layers a camera sees; all of them unless told otherwise. A file lists names: ["Default", "Player"]
// for these, ["!Houses"] for all but these.
struct LayerMask {
  std::uint32_t Bits = ~0u;

  static constexpr LayerMask Of(int layer) { return {1u << layer}; }
  bool Has(int layer) const { return Bits >> layer & 1; }
  bool operator==(const LayerMask&) const = default;
};

}  // namespace nimbrel::platform

template <>
struct nimbrel::describe::EnumNames<nimbrel::platform::SortingLayer> {
  using L = platform::SortingLayer;
  static constexpr std::pair<std::string_view, L> Names[] = {{"Default", L::Default},
                                                             {"Props Front", L::PropsFront},
                                                             {"BehindPlayer", L::BehindPlayer},
                                                             {"Player", L::Player},
                                                             {"FrontOfPlayer", L::FrontOfPlayer},
                                                             {"Foreground", L::Foreground},
                                                             {"FrontOfForeground", L::FrontOfForeground},
                                                             {"UI", L::UI},
                                                             {"UIOverlay", L::UIOverlay}};
};
