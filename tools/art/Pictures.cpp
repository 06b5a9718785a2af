/*
 * Reworks pictures in memory and writes them under data/Images, relative to the working directory.
 * Saving runs the picture through the external pngquant program by way of temporary files, and may
 * put a JSON text beside the PNG. The reworking functions share no state; Lay changes its first
 * argument in place, while the others return new pictures. Colors are weighted by alpha wherever
 * texels are mixed, so transparent texels don't tint the result.
 */
#include "tools/art/Pictures.h"

#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace nimbrel::art {

// The name may hold subfolders, which are created here; the extension is left to the caller.
static std::filesystem::path PathOf(const std::string& name) {
  const std::filesystem::path path = "data/Images/" + name;
  std::filesystem::create_directories(path.parent_path());
  return path;
}

std::string Packed(const Picture& picture) {
  // The process id keeps runs at the same time out of each other's files.
  const auto folder = std::filesystem::temp_directory_path() / ("vexmoor-art-" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  const std::string in = (folder / "in.png").string(), out = (folder / "out.png").string();
  picture.SavePng(in);
  // One thread, so that the same picture always gives the same file.
  const std::string command =
      "OMP_NUM_THREADS=1 pngquant --speed 1 --strip --force --output " + out + " 256 " + in;
  if (std::system(command.c_str()) != 0) throw std::runtime_error("pngquant is missing: run tools/art/make");
  std::ostringstream bytes;
  // The bytes must be in memory before the folder is removed below.
  bytes << std::ifstream(out, std::ios::binary).rdbuf();
  std::filesystem::remove_all(folder);
  return bytes.str();
}

void Save(const std::string& name, const Picture& picture, const std::string& notes) {
  const std::string path = PathOf(name).string();
  std::ofstream(path + ".png", std::ios::binary) << Packed(picture);
  if (!notes.empty()) std::ofstream(path + ".json") << notes << "\n";
}

// Writes no PNG, just a JSON that points to the other picture.
void SaveSame(const std::string& name, const std::string& other) {
  std::ofstream(PathOf(name).string() + ".json") << "{ \"Same\": \"Images/" << other << "\" }\n";
}

std::string Border(int left, int bottom, int right, int top) {
  const auto list = [](int a, int b) { return "[" + std::to_string(a) + ", " + std::to_string(b) + "]"; };
  return "{ \"BorderMin\": " + list(left, bottom) + ", \"BorderMax\": " + list(right, top) + " }";
}

// Averages blocks of by × by texels; columns and rows left over by the division are dropped. With
// by = 2, one opaque red texel and three clear ones give pure red at alpha 0.25.
Picture Reduced(const Picture& picture, int by) {
  Picture small(picture.Width / by, picture.Height / by);
  for (int y = 0; y < small.Height; ++y) {
    for (int x = 0; x < small.Width; ++x) {
      Color sum(0);
      for (int k = 0; k < by * by; ++k) {
        const Color one = picture.At(x * by + k % by, y * by + k / by).ToColor();
        sum += Color(platform::Vector3(one) * one.a, one.a);
      }
      // A fully clear block would divide by zero.
      if (sum.a > 0)
        small.At(x, y) = platform::Texel::Of(Color(platform::Vector3(sum) / sum.a, sum.a / float(by * by)));
    }
  }
  return small;
}

void Lay(Picture& below, const Picture& picture, int left, int bottom) {
  for (int y = 0; y < picture.Height; ++y) {
    for (int x = 0; x < picture.Width; ++x) {
      if (left + x < 0 || left + x >= below.Width || bottom + y < 0 || bottom + y >= below.Height) continue;
      const Color above = picture.At(x, y).ToColor(), under = below.At(left + x, bottom + y).ToColor();
      // Two layers of alpha 0.5 give 0.75, with color weights 0.5 above and 0.25 below.
      const float alpha = above.a + under.a * (1 - above.a);
      if (alpha <= 0) continue;
      const platform::Vector3 mixed =
          (platform::Vector3(above) * above.a + platform::Vector3(under) * (under.a * (1 - above.a))) / alpha;
      below.At(left + x, bottom + y) = platform::Texel::Of(Color(mixed, alpha));
    }
  }
}

Picture Shadowed(const Picture& picture, const Color& color) {
  Picture shadow = picture;
  for (platform::Texel& texel : shadow.Texels) {
    // Kept first, since the next line overwrites the whole texel.
    const std::uint8_t alpha = texel.A;
    texel = platform::Texel::Of(color);
    texel.A = static_cast<std::uint8_t>(float(alpha) * color.a);
  }
  return shadow;
}

// Gives a white shape, wider by that many texels on each side, so source texel (0, 0) lies at (by,
// by).
Picture Grown(const Picture& picture, int by) {
  Picture grown(picture.Width + 2 * by, picture.Height + 2 * by);
  for (int y = 0; y < grown.Height; ++y) {
    for (int x = 0; x < grown.Width; ++x) {
      float alpha = 0;
      // Only source texels within reach, cut to the picture's edges.
      for (int toY = std::max(y - 2 * by, 0); toY <= std::min(y, picture.Height - 1); ++toY) {
        for (int toX = std::max(x - 2 * by, 0); toX <= std::min(x, picture.Width - 1); ++toX) {
          const float away = std::hypot(float(x - by - toX), float(y - by - toY));
          // The strongest neighbour wins. With by = 3, alpha is full up to distance 2, half at 2.5
          // and gone at 3, which smooths the rim.
          alpha =
              std::max(alpha, picture.At(toX, toY).ToColor().a * std::clamp(float(by) - away, 0.0f, 1.0f));
        }
      }
      grown.At(x, y) = platform::Texel::Of(Color(1, 1, 1, alpha));
    }
  }
  return grown;
}

}  // namespace nimbrel::art
