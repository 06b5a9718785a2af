#pragma once
#include <bit>
#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/hux/util/BitWriter.h"

namespace nimbrel::hux {

// The bytes of a stream end before what is read from them: they were cut, or hold something else.
class StreamError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// Packs every binary format of a match: states and their changes, inputs, events, levels, replays. One
// cursor serves writing and reading. Nothing in the bits says what they mean: the reader calls what the
// writer called, with the same widths.
//
// Bits fill each byte from its lowest upwards. Integer fields (WriteInt, WriteIntFixedBits) go highest bit
// first, after a sign bit if they are signed; WriteInt32, WriteUInt16, WriteByte and texts go lowest bit
// first, and so are little-endian bytes where the cursor stands on a byte. A value too large for its field
// writes a warning and loses its upper bits; the stream stays readable.
//
// Reading past the end raises StreamError. Of a broken stream, nothing that follows can be read.
//
// Reset and ResetWith keep the memory, so a stream that is kept allocates only while it grows.
class HuxBitStream : public BitWriter<HuxBitStream> {
 public:
  HuxBitStream() = default;
  // Ready to read a copy of these bytes.
  explicit HuxBitStream(std::span<const std::uint8_t> bytes) { ResetWith(bytes); }
  HuxBitStream(const HuxBitStream&) = delete;
  HuxBitStream& operator=(const HuxBitStream&) = delete;

  // Room for so many bytes, which is used up before more memory is asked for.
  void Reserve(int bytes) { _words.reserve(static_cast<std::size_t>(bytes) / 8 + 2); }
  void Reset();
  void ResetWith(std::span<const std::uint8_t> bytes);
  // Back to the first bit, content kept. Writing from there replaces bit by bit and is slow.
  void ResetBitIndex() { Seek(-_bitIndex); }
  // Moves the cursor by that many bits, also beyond the end. Before the beginning raises StreamError.
  void Seek(int bitCount);
  int GetBitIndex() const { return _bitIndex; }

  std::vector<std::uint8_t> ToByteArray() const;
  // The same into a vector that keeps its memory.
  void ToByteArray(std::vector<std::uint8_t>& bytes) const;

  // Each gives back what BitWriter's function for the same field wrote.
  bool ReadBit() { return Read(1) != 0; }
  [[gnu::always_inline]] int ReadIntFixedBits(int width, bool isSigned) {
    const std::uint64_t bits = Read(width + isSigned);
    return isSigned ? Signed(bits >> width != 0, bits & LowBits(width)) : static_cast<int>(bits);
  }
  int ReadIntFixedBitsWithZeroHeader(int width, bool isSigned) {
    return ReadBit() ? 0 : ReadIntFixedBits(width, isSigned);
  }
  [[gnu::always_inline]] int ReadInt(int headerBits, bool isSigned) {
    const std::uint64_t top = Peek();
    const bool negative = isSigned && top >> 63 != 0;
    const int start = isSigned + headerBits;
    const int length = static_cast<int>(top << isSigned >> 1 >> (63 - headerBits));
    if (start + length > 64) [[unlikely]] {
      // More than a writer puts there. The lowest bits count.
      _bitIndex += start;
      return Signed(negative, Read(length));
    }
    Advance(start + length);
    return Signed(negative, top << start >> 1 >> (63 - length));
  }
  std::uint8_t ReadByte() { return static_cast<std::uint8_t>(Reversed(Read(8)) >> 56); }
  int ReadUInt16() { return static_cast<int>(Reversed(Read(16)) >> 48); }
  int ReadInt32() { return static_cast<int>(Reversed(Read(32)) >> 32); }

  // UTF-8 here; in the stream an Int32 length and a byte for each UTF-16 unit. What lies above U+00FF loses
  // its upper bits.
  void WriteString(std::string_view text);
  std::string ReadString();

  // Puts 32 bits in front of everything, such as the number of records that were then written. The cursor
  // stays at the same content.
  void WriteInt32AtStart(int value);

  // --- Sizes ---

  // The bits of the number itself: 1 for 0.
  static constexpr int BitsRequiredForNumber(std::int64_t value) {
    const auto bits = static_cast<std::uint64_t>(value);
    return std::bit_width((value < 0 ? 0 - bits : bits) | 1);
  }
  static constexpr std::int64_t MaxNumberForBits(int bits) {
    return bits < 1 ? 0 : static_cast<std::int64_t>(LowBits(bits));
  }
  static constexpr std::int64_t MaxNumberForBitHeader(int headerBits) {
    return MaxNumberForBits(static_cast<int>(MaxNumberForBits(headerBits)));
  }
  // What WriteInt uses, header and sign included.
  static int GetBitsRequiredForIntWithHeader(int value, int headerBits, bool isSigned) {
    const int length = BitsRequiredForNumber(value);
    const int capacity = static_cast<int>(LowBits(headerBits));
    return headerBits + isSigned + (length > capacity ? WarnOfCapacity(value, headerBits) : length);
  }

  // --- Single bits of a number ---

  static constexpr bool GetBit(int bits, int index) { return (bits >> (index & 31) & 1) != 0; }
  static constexpr int SetBit(int bits, int index, bool on) {
    const int bit = static_cast<int>(1u << (index & 31));
    return on ? bits | bit : bits & ~bit;
  }
  static constexpr int ToggleBit(int bits, int index) { return SetBit(bits, index, !GetBit(bits, index)); }
  // "1 0 1 0 0 0 0 0" for 5, the lowest bit first.
  static std::string ByteToBitString(std::uint8_t value);
  std::string ToString() const;

 private:
  friend BitWriter;
  friend class BitPen;

  // The store is turned round: the first bit of the stream is the highest of the first word. Integer fields
  // then go in and out with two shifts, and the bytes are made when the stream is given away.
  //
  // All bits after the content are 0, which appending relies on. The cursor never stands beyond Capacity(),
  // and two words more are there, so that a field may always touch its word and the next.
  std::vector<std::uint64_t> _words = std::vector<std::uint64_t>(2);
  int _bitIndex = 0;
  // Up to where writing may simply append. 0 while the cursor stands inside the content; `_end` says where
  // that ends only then, and otherwise lags behind the cursor, so that an append has one number to keep.
  int _appendUntil = 0;
  int _end = 0;

  int End() const { return _appendUntil != 0 ? _bitIndex : _end; }
  int Capacity() const { return static_cast<int>(_words.size() - 2) * 64; }

  // `value` has at most `count` bits, `count` is 0 to 63.
  [[gnu::always_inline]] void Write(std::uint64_t value, int count) {
    const int end = _bitIndex + count;
    if (end > _appendUntil) [[unlikely]]
      return WriteInside(value, count);
    const int used = _bitIndex & 63;
    std::uint64_t* word = _words.data() + (_bitIndex >> 6);
    const std::uint64_t top = value << 1 << (63 - count);
    word[0] |= top >> used;
    word[1] = top << 1 << (63 - used);
    _bitIndex = end;
  }
  // The 64 bits from the cursor on. What lies beyond the end means nothing.
  [[gnu::always_inline]] std::uint64_t Peek() const {
    const int used = _bitIndex & 63;
    const std::uint64_t* word = _words.data() + (_bitIndex >> 6);
    return word[0] << used | word[1] >> 1 >> (63 - used);
  }
  [[gnu::always_inline]] void Advance(int count) {
    const int end = _bitIndex + count;
    // The unwritten bits of the last byte may be read: a receiver couldn't tell them apart.
    if (end > _end && end > (End() + 7) / 8 * 8) [[unlikely]]
      FailPastEnd();
    _bitIndex = end;
  }
  [[gnu::always_inline]] std::uint64_t Read(int count) {
    const std::uint64_t top = Peek();
    Advance(count);
    return top >> 1 >> (63 - count);
  }
  void WriteInside(std::uint64_t value, int count);
  [[noreturn]] static void FailPastEnd();
  void Grow(int bits);

  static constexpr int Signed(bool negative, std::uint64_t magnitude) {
    const auto bits = static_cast<std::uint32_t>(magnitude);
    return static_cast<int>(negative ? 0 - bits : bits);
  }
};

// Writes the many small fields of a record into a stream: they are gathered here and go over in words, when
// this one ends at the latest. Until then the stream is not to be written to.
class BitPen : public BitWriter<BitPen> {
 public:
  explicit BitPen(HuxBitStream& stream) : _stream(stream) {}
  ~BitPen() { _stream.Write(_bits, _count); }
  BitPen(const BitPen&) = delete;
  BitPen& operator=(const BitPen&) = delete;

 private:
  friend BitWriter;
  [[gnu::always_inline]] void Write(std::uint64_t value, int count) {
    if (_count + count > 63) {
      _stream.Write(_bits, _count);
      _bits = 0;
      _count = 0;
    }
    _bits = _bits << count | value;
    _count += count;
  }

  HuxBitStream& _stream;
  std::uint64_t _bits = 0;
  int _count = 0;
};

}  // namespace nimbrel::hux
