#pragma once
#include <cstdint>
#include <vector>

#include "platform/picture/GpuNames.h"
#include "platform/picture/Shelves.h"
#include "platform/values/Vectors.h"

namespace nimbrel::platform {

// All letters that have been drawn, in one picture of one channel. It holds how far each point lies from the
// edge of the letter, so that one size of it serves every size on the screen, with sharp edges.
class LetterAtlas {
 public:
  static constexpr int Size = 2048;
  // The distance, in texels, over which the value goes from the edge (0.5) to 0 or 1.
  static constexpr int Spread = 8;

  // The value that is the edge of letters that are so many texels fatter than they are.
  static float Edge(float growth) { return std::max(0.5f - growth / (2 * Spread), 0.03f); }

  static LetterAtlas& Get();

  // The lower left corner of a new place; the rows run upwards. When the atlas is full it starts anew, and
  // Round changes: every text then asks for its letters again.
  Shelves::Place Add(int width, int height, const std::uint8_t* texels);
  std::uint32_t Round() const { return _round; }

 private:
  friend class Gpu;
  // Shadows look as far as Spread beside their letters, so the outermost texels stay free.
  static constexpr int Room = Size - 2 * Spread;
  std::vector<std::uint8_t> _texels = std::vector<std::uint8_t>(std::size_t(Size) * Size);
  Shelves _free{Room, Room};
  std::uint32_t _round = 1;
  std::uint64_t _content = 1;
  mutable int _touchedFrom = 0, _touchedTo = 0;
  mutable GpuNames _names{GpuNames::Kind::Texture};
};

}  // namespace nimbrel::platform
