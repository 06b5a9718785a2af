#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/values/Vectors.h"

namespace nimbrel::platform {

struct Texel {
  std::uint8_t R = 0, G = 0, B = 0, A = 0;

  bool operator==(const Texel&) const = default;
  static Texel Of(const Color& color);
  Color ToColor() const { return Color(R, G, B, A) / 255.0f; }
};

// A picture in memory. Rows run upwards: the first texel is the lower left one, as on the screen.
struct Picture {
  int Width = 0, Height = 0;
  std::vector<Texel> Texels;

  Picture() = default;
  Picture(int width, int height, Texel fill = {})
      : Width(width), Height(height), Texels(std::size_t(width) * height, fill) {}
  Texel& At(int x, int y) { return Texels[std::size_t(y) * Width + x]; }
  const Texel& At(int x, int y) const { return Texels[std::size_t(y) * Width + x]; }

  // PNG, JPEG and the like; nothing when the bytes are no picture.
  static std::optional<Picture> Decode(std::string_view file);
  std::string ToPng() const;
  // False when the file can't be written.
  bool SavePng(const std::string& path) const;

  // The share of texels, 0..1, in which some channel differs by more than the tolerance; 1 for pictures of
  // different sizes. Different processors and drivers round edges differently.
  double DifferenceFrom(const Picture& other, int tolerance = 12) const;
};

}  // namespace nimbrel::platform
