#pragma once
#include <string_view>

#include "engine/hux/util/HuxBitStream.h"

namespace nimbrel::hux {

// Takes the same calls as a stream and only counts: what writes a record also tells its size.
class BitCounter {
 public:
  constexpr int GetBitIndex() const { return _bits; }

  constexpr void WriteBit(bool) { _bits += 1; }
  constexpr void WriteIntFixedBits(int, int width, bool isSigned) { _bits += width + isSigned; }
  constexpr void WriteIntFixedBitsWithZeroHeader(int value, int width, bool isSigned) {
    _bits += value == 0 ? 1 : 1 + isSigned + width;
  }
  void WriteInt(int value, int headerBits, bool isSigned) {
    _bits += HuxBitStream::GetBitsRequiredForIntWithHeader(value, headerBits, isSigned);
  }
  constexpr void WriteByte(std::uint8_t) { _bits += 8; }
  constexpr void WriteUInt16(int) { _bits += 16; }
  constexpr void WriteInt32(int) { _bits += 32; }

 private:
  int _bits = 0;
};

}  // namespace nimbrel::hux
