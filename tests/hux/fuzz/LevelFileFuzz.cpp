#include <cstdlib>
#include <vector>

#include "engine/hux/collision/HuxTileContainer.h"
#include "engine/hux/util/HuxBitStream.h"

// A level file as it is, and again as a small level, which garbage rarely is.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace nimbrel::hux;
  std::vector<std::uint8_t> bytes(data, data + size);
  for (const bool small : {false, true}) {
    if (small && size >= 4) {
      bytes[0] %= 16;
      bytes[2] %= 16;
      bytes[1] = bytes[3] = 0;
    }
    try {
      const auto map = HuxTileContainer::Deserialize(bytes);
      const auto again = HuxTileContainer::Deserialize(map.Serialize());
      if (again.TileTypeData != map.TileTypeData) std::abort();
    } catch (const StreamError&) {
    }
  }
  return 0;
}
