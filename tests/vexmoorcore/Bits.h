#pragma once
#include <fmt/format.h>

#include <string>

#include "engine/hux/math/Vector2D.h"
#include "engine/hux/util/HuxBitStream.h"

namespace nimbrel::vexmoorcore {

// What was written, as "93 00000100ff...": the number of bits, and the bytes.
inline std::string Bits(const hux::HuxBitStream& stream) {
  std::string text = fmt::format("{} ", stream.GetBitIndex());
  for (const std::uint8_t byte : stream.ToByteArray()) text += fmt::format("{:02x}", byte);
  return text;
}

// A vector of raw coordinates, where literals would be taken for whole tiles and refused.
inline hux::Vector2D Raw(hux::Fixed x, hux::Fixed y) {
  return {x, y};
}

}  // namespace nimbrel::vexmoorcore
