#pragma once
#include <bit>
#include <cstdint>

namespace nimbrel::hux {

// What writing and reading fields have in common.
class BitFields {
 protected:
  static constexpr std::uint64_t LowBits(int count) { return (std::uint64_t{1} << count) - 1; }
  // All 64 bits in the opposite order.
  static constexpr std::uint64_t Reversed(std::uint64_t bits) {
    bits = (bits >> 1 & 0x5555555555555555) | (bits & 0x5555555555555555) << 1;
    bits = (bits >> 2 & 0x3333333333333333) | (bits & 0x3333333333333333) << 2;
    bits = (bits >> 4 & 0x0F0F0F0F0F0F0F0F) | (bits & 0x0F0F0F0F0F0F0F0F) << 4;
    return __builtin_bswap64(bits);
  }
  static constexpr std::uint32_t Magnitude(int value) {
    const auto bits = static_cast<std::uint32_t>(value);
    return value < 0 ? 0 - bits : bits;
  }

  static void WarnOfWidth(std::uint32_t magnitude, int width);
  // These answer the length that is written instead.
  static int WarnOfHeader(int value, int headerBits);
  static int WarnOfCapacity(int value, int headerBits);
};

// The fields of the binary formats, for everything that takes bits: `Self` has Write(value, count), where
// `value` has at most `count` bits, and `count` is 0 to 63.
template <class Self>
class BitWriter : protected BitFields {
 public:
  void WriteBit(bool bit) { Put(bit, 1); }

  // `width` bits, 0 to 32, and one for the sign.
  [[gnu::always_inline]] void WriteIntFixedBits(int value, int width, bool isSigned) {
    const std::uint32_t magnitude = Magnitude(value);
    if (magnitude > LowBits(width)) [[unlikely]]
      WarnOfWidth(magnitude, width);
    Put(SignAbove(width, value, isSigned) | (magnitude & LowBits(width)), width + isSigned);
  }

  // One bit for 0. Anything else has a 0 bit in front of its fixed bits.
  void WriteIntFixedBitsWithZeroHeader(int value, int width, bool isSigned) {
    WriteBit(value == 0);
    if (value != 0) WriteIntFixedBits(value, width, isSigned);
  }

  // As many bits as the value needs, after `headerBits` (1 to 6) that say how many. MaxNumberForBitHeader
  // tells how much fits: 127 for 3, 32767 for 4, everything for 6.
  [[gnu::always_inline]] void WriteInt(int value, int headerBits, bool isSigned) {
    std::uint32_t magnitude = Magnitude(value);
    int length = std::bit_width(magnitude | 1);
    if (length > static_cast<int>(LowBits(headerBits))) [[unlikely]] {
      length = WarnOfHeader(value, headerBits);
      magnitude &= LowBits(length);
    }
    const std::uint64_t header = SignAbove(headerBits, value, isSigned) | static_cast<unsigned>(length);
    Put(header << length | magnitude, isSigned + headerBits + length);
  }

  void WriteByte(std::uint8_t value) { Put(Reversed(value) >> 56, 8); }
  void WriteUInt16(int value) { Put(Reversed(static_cast<std::uint16_t>(value)) >> 48, 16); }
  void WriteInt32(int value) { Put(Reversed(static_cast<std::uint32_t>(value)) >> 32, 32); }

 private:
  [[gnu::always_inline]] void Put(std::uint64_t value, int count) {
    static_cast<Self&>(*this).Write(value, count);
  }
  static constexpr std::uint64_t SignAbove(int width, int value, bool isSigned) {
    return static_cast<std::uint64_t>(isSigned && value < 0) << width;
  }
};

}  // namespace nimbrel::hux
