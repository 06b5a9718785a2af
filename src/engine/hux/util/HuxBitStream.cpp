/*
 * Keeps a stream of bits in 64-bit words, the first bit highest, and converts it to and from
 * bytes, whose lowest bit comes first. Reading and writing go on at `_bitIndex`, while `_end`
 * marks how far the content reaches. `_appendUntil` is the capacity while bits are added at the
 * end and 0 once the position may lie inside the content, where WriteInside replaces bits. The
 * warnings at the bottom report numbers that don't fit their fields.
 */
#include "engine/hux/util/HuxBitStream.h"

#include <algorithm>
#include <cstring>

#include "describe/Utf8.h"
#include "engine/hux/util/Console.h"

namespace nimbrel::hux {
namespace {

static_assert(std::endian::native == std::endian::little, "words are copied to and from bytes as they lie");

// 128 MB, far beyond any format. It keeps bit positions within an int.
constexpr int MaxBits = 1 << 30;

}  // namespace

void HuxBitStream::Reset() {
  // Clears only the words in use, so End() is needed before the position is lost. ToByteArray
  // fills its last byte with bits from past the end, and these must be 0.
  std::fill_n(_words.begin(), End() / 64 + 1, 0);
  _bitIndex = _end = 0;
  _appendUntil = Capacity();
}

void HuxBitStream::ResetWith(std::span<const std::uint8_t> bytes) {
  // Checked before Reset, so a refused input leaves the stream as it was.
  if (bytes.size() > MaxBits / 8) throw StreamError("too many bytes for a stream");
  Reset();
  const int end = static_cast<int>(bytes.size()) * 8;
  Grow(end);
  const std::size_t whole = bytes.size() / 8;
  for (std::size_t i = 0; i < whole; ++i) {
    std::uint64_t word;
    std::memcpy(&word, bytes.data() + i * 8, 8);
    // Reversing the whole word puts the lowest bit of the first byte on top: a first byte of 1
    // sets the highest bit.
    _words[i] = Reversed(word);
  }
  if (const std::size_t rest = bytes.size() % 8; rest != 0) {
    std::uint64_t word = 0;
    std::memcpy(&word, bytes.data() + whole * 8, rest);
    _words[whole] = Reversed(word);
  }
  _end = end;
  _appendUntil = 0;
}

std::vector<std::uint8_t> HuxBitStream::ToByteArray() const {
  std::vector<std::uint8_t> bytes;
  ToByteArray(bytes);
  return bytes;
}

void HuxBitStream::ToByteArray(std::vector<std::uint8_t>& bytes) const {
  // Rounded up: 13 bits take 2 bytes.
  bytes.resize((End() + 7) / 8);
  const std::size_t whole = bytes.size() / 8;
  for (std::size_t i = 0; i < whole; ++i) {
    const std::uint64_t word = Reversed(_words[i]);
    std::memcpy(bytes.data() + i * 8, &word, 8);
  }
  if (const std::size_t rest = bytes.size() % 8; rest != 0) {
    const std::uint64_t word = Reversed(_words[whole]);
    std::memcpy(bytes.data() + whole * 8, &word, rest);
  }
}

void HuxBitStream::Seek(int bitCount) {
  const std::int64_t target = std::int64_t{_bitIndex} + bitCount;
  if (target < 0 || target > MaxBits) throw StreamError("moved out of the stream");
  // The end is noted while the position is still the old one. Moving beyond it makes room but adds
  // no content.
  _end = End();
  _appendUntil = 0;
  Grow(static_cast<int>(target));
  _bitIndex = static_cast<int>(target);
}

void HuxBitStream::WriteInside(std::uint64_t value, int count) {
  const int end = _bitIndex + count;
  _end = End();
  Grow(end);
  // Nothing to replace here, so appending resumes; Grow has already made the room that Write
  // needs.
  if (_bitIndex >= _end) {
    _appendUntil = Capacity();
    return Write(value, count);
  }
  const int used = _bitIndex & 63;
  std::uint64_t* word = _words.data() + (_bitIndex >> 6);
  // Two shifts, because a count of 0 would otherwise shift by 64, which is undefined. Three bits
  // at `used` = 62 put two into the first word and one into the second.
  const std::uint64_t top = value << 1 << (63 - count);
  const std::uint64_t mask = LowBits(count) << 1 << (63 - count);
  word[0] = (word[0] & ~(mask >> used)) | top >> used;
  word[1] = (word[1] & ~(mask << 1 << (63 - used))) | top << 1 << (63 - used);
  _bitIndex = end;
  _end = std::max(_end, end);
}

void HuxBitStream::FailPastEnd() {
  throw StreamError("read past the end of the stream");
}

void HuxBitStream::Grow(int bits) {
  if (bits <= Capacity()) return;
  if (bits > MaxBits) throw std::length_error("bit stream too long");
  // Doubling keeps repeated appending cheap. The 2 extra words let WriteInside touch the word
  // after its own even at the very end.
  _words.resize(std::max({(bits + 63) / 64, Capacity() / 64 * 2, 32}) + 2);
}

void HuxBitStream::WriteString(std::string_view text) {
  // One byte for each UTF-16 unit, its low one: U+1F600 becomes 0x3D and 0x00. The length counts
  // units, not characters.
  std::string units;
  for (const char32_t code : describe::ToCharacters(text)) {
    // Beyond 16 bits there are two units.
    if (code > 0xFFFF) units += static_cast<char>((code - 0x10000) >> 10);
    units += static_cast<char>(code);
  }
  WriteInt32(static_cast<int>(units.size()));
  for (const char unit : units) WriteByte(static_cast<std::uint8_t>(unit));
}

std::string HuxBitStream::ReadString() {
  const int length = ReadInt32();
  // Tested before the loop, so a wrong length can't build up a huge text. At bit 32 of 77 the end
  // counts as 80, which leaves room for 6 bytes.
  if (length < 0 || length > ((End() + 7) / 8 * 8 - _bitIndex) / 8) {
    throw StreamError("text longer than the stream");
  }
  std::u32string text;
  for (int i = 0; i < length; ++i) text += ReadByte();
  return describe::ToUtf8(text);
}

void HuxBitStream::WriteInt32AtStart(int value) {
  _end = End() + 32;
  _appendUntil = 0;
  Grow(_end);
  // From the last word down, since each one takes the lower half of the word before it, which must
  // not have moved yet.
  for (int i = _end / 64; i > 0; --i) _words[i] = _words[i] >> 32 | _words[i - 1] << 32;
  _words[0] = _words[0] >> 32 | Reversed(static_cast<std::uint32_t>(value));
  // The position stays on the same content, now 32 bits further on.
  _bitIndex += 32;
}

std::string HuxBitStream::ByteToBitString(std::uint8_t value) {
  std::string text;
  for (int bit = 0; bit < 8; ++bit) text += GetBit(value, bit) ? "1 " : "0 ";
  text.pop_back();
  return text;
}

std::string HuxBitStream::ToString() const {
  const std::vector<std::uint8_t> bytes = ToByteArray();
  std::string text = "BitStream [bytes " + std::to_string(bytes.size()) + "] ";
  for (std::size_t i = 0; i < bytes.size(); ++i) text += (i > 0 ? "|" : "") + ByteToBitString(bytes[i]);
  return text;
}

// The caller still writes the low bits: 9 in a width of 3 goes out as 1.
void BitFields::WarnOfWidth(std::uint32_t magnitude, int width) {
  Console::Line("WARNING! number {0} requires bit size {1}, it is {2}", magnitude,
                HuxBitStream::BitsRequiredForNumber(magnitude), width);
}

int BitFields::WarnOfHeader(int value, int headerBits) {
  const int needed = HuxBitStream::BitsRequiredForNumber(value);
  // For 300 and 3 header bits, 9 bits are needed and 9 & 7 = 1 is written. Header and field agree
  // on that length, so later fields stay in step.
  const int written = needed & static_cast<int>(LowBits(headerBits));
  Console::Line("WARNING! Set header size {0}, number {1} requires header size {2}", headerBits, value,
                HuxBitStream::BitsRequiredForNumber(needed));
  Console::Line("Cannot write number with bits, too few! number {0} bits req {1} bits from header {2}",
                Magnitude(value), needed, written);
  return written;
}

int BitFields::WarnOfCapacity(int value, int headerBits) {
  // The longest length the header can state, 7 for 3 bits, where WarnOfHeader wraps round.
  const int capacity = static_cast<int>(LowBits(headerBits));
  Console::Line("Warning, bits required higher than capacity {0} vs {1}, num {2} header size {3}",
                HuxBitStream::BitsRequiredForNumber(value), capacity, value, headerBits);
  return capacity;
}

}  // namespace nimbrel::hux
