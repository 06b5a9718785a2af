/*
 * Plays back calls drawn from the first quarter of the input on a stream over the rest; a
 * StreamError is a proper answer to bad data, while a read position past the end aborts.
 */
#include <cstdlib>

#include "engine/hux/util/HuxBitStream.h"

// Reads what the first quarter of the bytes says from the rest.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace nimbrel::hux;
  const std::span plan(data, size / 4);
  const std::span bytes(data + plan.size(), size - plan.size());
  HuxBitStream stream(bytes);
  try {
    for (const std::uint8_t step : plan) {
      // 0x29, for example, reads 5 bits as a signed number.
      const bool isSigned = step & 1;
      const int width = step >> 3;
      switch (step >> 1 & 3) {
        case 0:
          stream.ReadIntFixedBits(width, isSigned);
          break;
        case 1:
          stream.ReadInt(width % 6 + 1, isSigned);
          break;
        case 2:
          stream.ReadString();
          break;
        default:
          stream.Seek(-width);
          continue;
      }
      if (stream.GetBitIndex() > static_cast<int>(bytes.size()) * 8) std::abort();
    }
  } catch (const StreamError&) {
  }
  return 0;
}
