#include "platform/picture/Picture.h"

#include <stb_image.h>
#include <stb_image_write.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <glm/common.hpp>
#include <memory>

namespace nimbrel::platform {

Texel Texel::Of(const Color& color) {
  const Color scaled = glm::clamp(color, 0.0f, 1.0f) * 255.0f + 0.5f;
  return {static_cast<std::uint8_t>(scaled.r), static_cast<std::uint8_t>(scaled.g),
          static_cast<std::uint8_t>(scaled.b), static_cast<std::uint8_t>(scaled.a)};
}

static void CopyFlipped(const Texel* from, Texel* to, int width, int height) {
  for (int y = 0; y < height; ++y) {
    std::memcpy(to + std::size_t(y) * width, from + std::size_t(height - 1 - y) * width,
                width * sizeof(Texel));
  }
}

std::optional<Picture> Picture::Decode(std::string_view file) {
  int width = 0, height = 0, channels = 0;
  const std::unique_ptr<unsigned char, void (*)(void*)> bytes(
      stbi_load_from_memory(reinterpret_cast<const unsigned char*>(file.data()),
                            static_cast<int>(file.size()), &width, &height, &channels, 4),
      stbi_image_free);
  if (!bytes) return std::nullopt;
  Picture picture(width, height);
  CopyFlipped(reinterpret_cast<const Texel*>(bytes.get()), picture.Texels.data(), width, height);
  return picture;
}

std::string Picture::ToPng() const {
  std::vector<Texel> rows(Texels.size());
  CopyFlipped(Texels.data(), rows.data(), Width, Height);
  std::string file;
  const auto append = [](void* to, void* bytes, int size) {
    static_cast<std::string*>(to)->append(static_cast<const char*>(bytes), size);
  };
  stbi_write_png_to_func(append, &file, Width, Height, 4, rows.data(), Width * 4);
  return file;
}

bool Picture::SavePng(const std::string& path) const {
  const std::string file = ToPng();
  std::ofstream stream(path, std::ios::binary);
  stream.write(file.data(), static_cast<std::streamsize>(file.size()));
  return stream.good();
}

double Picture::DifferenceFrom(const Picture& other, int tolerance) const {
  if (Width != other.Width || Height != other.Height) return 1;
  const auto isFar = [&](std::uint8_t a, std::uint8_t b) { return std::abs(a - b) > tolerance; };
  std::size_t count = 0;
  for (std::size_t i = 0; i < Texels.size(); ++i) {
    const Texel &a = Texels[i], &b = other.Texels[i];
    count += isFar(a.R, b.R) || isFar(a.G, b.G) || isFar(a.B, b.B) || isFar(a.A, b.A);
  }
  return Texels.empty() ? 0 : double(count) / static_cast<double>(Texels.size());
}

}  // namespace nimbrel::platform
