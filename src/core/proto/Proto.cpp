/*
 * Moves a cursor forward over protobuf bytes and throws ProtoError at the first that don't fit. A
 * key's low three bits give the form of the value behind it, so that value must be read or skipped
 * before the next key. Varints look for the end before each byte, fixed and delimited values once
 * in Take.
 */
#include "core/proto/Proto.h"

#include <limits>

namespace nimbrel::core::detail {

void ThrowNoMember(std::int64_t value) {
  throw ProtoError("no member of the enumeration: " + std::to_string(value));
}

void Expect(std::uint32_t key, WireType type) {
  if (key != Key(key >> 3, type)) {
    throw ProtoError("field " + std::to_string(key >> 3) + " in a wrong form: " + std::to_string(key & 7));
  }
}

std::uint64_t ProtoReader::LongVarint() {
  std::uint64_t value = 0;
  for (int shift = 0; shift < 64; shift += 7) {
    if (_at == _end) throw ProtoError("a number is cut off");
    const std::uint8_t byte = *_at++;
    // Seven bits a byte, lowest first: AC 02 gives 0x2C + (2 << 7) = 300. Of a tenth byte only the
    // lowest bit still fits.
    value |= static_cast<std::uint64_t>(byte & 0x7F) << shift;
    if (byte < 0x80) return value;
  }
  throw ProtoError("a number of more than ten bytes");
}

std::uint32_t ProtoReader::Key() {
  const std::uint64_t key = Varint();
  if (key > std::numeric_limits<std::uint32_t>::max() || key >> 3 == 0) throw ProtoError("no field number");
  return static_cast<std::uint32_t>(key);
}

std::uint32_t ProtoReader::Fixed32() {
  const ByteView bytes = Take(4);
  return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<std::uint32_t>(bytes[3]) << 24;
}

ByteView ProtoReader::Take(std::uint64_t size) {
  // Compared in 64 bits before the cast and the move, so a huge length can't wrap or carry _at
  // past _end.
  if (size > static_cast<std::uint64_t>(_end - _at)) throw ProtoError("a field is cut off");
  const ByteView bytes(_at, static_cast<std::size_t>(size));
  _at += size;
  return bytes;
}

void ProtoReader::Skip(std::uint32_t key, int depth) {
  switch (static_cast<WireType>(key & 7)) {
    case WireType::Varint:
      Varint();
      return;
    case WireType::Fixed64:
      Take(8);
      return;
    case WireType::Delimited:
      Delimited();
      return;
    case WireType::Fixed32:
      Take(4);
      return;
    case WireType::GroupStart: {
      if (depth == 100) throw ProtoError("groups too deep");
      // A group ends at the end key of its own number: 19 opens field 2, 20 closes it. Groups
      // inside recurse, hence the depth limit.
      const std::uint32_t end = detail::Key(key >> 3, WireType::GroupEnd);
      for (std::uint32_t next = Key(); next != end; next = Key()) Skip(next, depth + 1);
      return;
    }
    case WireType::GroupEnd:
      break;
  }
  throw ProtoError("field " + std::to_string(key >> 3) + " has no form");
}

}  // namespace nimbrel::core::detail
