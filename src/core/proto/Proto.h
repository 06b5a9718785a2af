#pragma once
#include <array>
#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "core/Bytes.h"
#include "describe/Enums.h"
#include "describe/Fields.h"

// Protocol-buffers messages (proto2 binary form) from and to described records:
//
//   struct Ping {
//     std::int64_t timestamp = 0;
//     std::optional<std::string> note;
//     core::UnknownFields Unknown{};
//
//     static constexpr auto Fields() {
//       return describe::List(describe::Field("timestamp", &Ping::timestamp, core::Proto<1>{}),
//                             describe::Field("note", &Ping::note, core::Proto<2>{}));
//     }
//   };
//
//   const core::Bytes datagram = core::WriteProto(ping);
//   const Ping copy = core::ReadProto<Ping>(datagram);
//
// The member's type says how a field travels and when it is written:
//
//   bool, int32_t, int64_t, enum  varint; written when it differs from the member's initialiser
//   float                         32 bits; likewise
//   string                        written when not empty
//   optional<string, Bytes or a record>   written when present, also when empty
//   vector<int32_t or a record>   one field for each element, never packed; packed numbers are understood
//
// Reading takes fields in any order. A repeated scalar or text replaces the earlier one, Bytes are
// joined, a record is merged into the one already there. What the record doesn't know stays in Unknown,
// byte for byte, and is written again behind the known fields. An enumeration takes its own members only,
// on reading as on writing. Whatever is wrong with the bytes, reading ends in a ProtoError.
namespace nimbrel::core {

// Fields that were received but are not in the schema, each with its key.
using UnknownFields = Bytes;

class ProtoError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

enum class Written { UnlessDefault, Always };

// The form of a field: its number on the wire. A record lists its fields in ascending order.
template <int FieldNumber, Written FieldRule = Written::UnlessDefault>
struct Proto {
  static constexpr std::uint32_t Number = FieldNumber;
  static constexpr Written Rule = FieldRule;
};

namespace detail {

enum class WireType : std::uint32_t {
  Varint = 0,
  Fixed64 = 1,
  Delimited = 2,
  GroupStart = 3,
  GroupEnd = 4,
  Fixed32 = 5
};

constexpr std::uint32_t Key(std::uint32_t number, WireType type) {
  return number << 3 | static_cast<std::uint32_t>(type);
}

// A cursor over received bytes. Everything in them is checked against what is really there.
class ProtoReader {
 public:
  explicit ProtoReader(ByteView bytes) : _at(bytes.data()), _end(_at + bytes.size()) {}

  bool AtEnd() const { return _at == _end; }
  const std::uint8_t* Position() const { return _at; }

  std::uint64_t Varint() {
    if (_at != _end && *_at < 0x80) return *_at++;
    return LongVarint();
  }
  std::uint32_t Key();
  std::uint32_t Fixed32();
  ByteView Delimited() { return Take(Varint()); }
  // Passes over the value that follows this key.
  void Skip(std::uint32_t key, int depth = 0);

 private:
  std::uint64_t LongVarint();
  ByteView Take(std::uint64_t size);

  const std::uint8_t* _at;
  const std::uint8_t* _end;
};

// Two sinks for one writing function: the first finds out how long the message is, so that the second
// writes into memory of exactly that size and lengths can stand before what they measure.
class ProtoCounter {
 public:
  std::size_t Size = 0;

  void Varint(std::uint64_t value) { Size += (std::bit_width(value | 1) + 6u) / 7u; }
  void Raw(const void*, std::size_t size) { Size += size; }
  template <class Record>
  void Nested(const Record& record);
};

class ProtoWriter {
 public:
  explicit ProtoWriter(std::uint8_t* at) : _at(at) {}

  void Varint(std::uint64_t value) {
    for (; value >= 0x80; value >>= 7) *_at++ = static_cast<std::uint8_t>(value | 0x80);
    *_at++ = static_cast<std::uint8_t>(value);
  }
  void Raw(const void* bytes, std::size_t size) {
    if (size != 0) std::memcpy(_at, bytes, size);
    _at += size;
  }
  template <class Record>
  void Nested(const Record& record);

 private:
  std::uint8_t* _at;
};

template <class T>
concept ProtoVarint = std::same_as<T, bool> || std::same_as<T, std::int32_t> ||
    std::same_as<T, std::int64_t> || describe::NamedEnum<T>;

template <class Field>
using FormOf = std::remove_cvref_t<decltype(std::declval<const Field&>().Form)>;

template <class Record>
constexpr bool NumbersAscend() {
  std::uint32_t last = 0;
  bool ascend = true;
  describe::ForEachField<Record>([&](const auto& field) {
    const std::uint32_t number = FormOf<std::remove_cvref_t<decltype(field)>>::Number;
    ascend = ascend && number > last;
    last = number;
  });
  return ascend;
}

[[noreturn]] void ThrowNoMember(std::int64_t value);

template <ProtoVarint T>
void PutVarint(auto& sink, T value) {
  if constexpr (std::is_enum_v<T>) {
    if (!describe::IsEnumMember(value)) ThrowNoMember(static_cast<std::int64_t>(value));
  }
  // Negative numbers of either width take the ten bytes of their 64-bit form.
  sink.Varint(static_cast<std::uint64_t>(static_cast<std::int64_t>(value)));
}

inline void PutDelimited(auto& sink, const auto& bytes) {
  sink.Varint(bytes.size());
  sink.Raw(bytes.data(), bytes.size());
}

template <std::uint32_t Number, Written Rule, class T>
void PutField(auto& sink, const T& value, const T& initial) {
  const auto delimited = Key(Number, WireType::Delimited);
  if constexpr (ProtoVarint<T>) {
    if (Rule == Written::UnlessDefault && value == initial) return;
    sink.Varint(Key(Number, WireType::Varint));
    PutVarint(sink, value);
  } else if constexpr (std::same_as<T, float>) {
    if (Rule == Written::UnlessDefault && value == initial) return;
    const auto bits = std::bit_cast<std::uint32_t>(value);
    const std::array<std::uint8_t, 4> bytes = {
        static_cast<std::uint8_t>(bits), static_cast<std::uint8_t>(bits >> 8),
        static_cast<std::uint8_t>(bits >> 16), static_cast<std::uint8_t>(bits >> 24)};
    sink.Varint(Key(Number, WireType::Fixed32));
    sink.Raw(bytes.data(), bytes.size());
  } else if constexpr (std::same_as<T, std::string>) {
    if (Rule == Written::UnlessDefault && value.empty()) return;
    sink.Varint(delimited);
    PutDelimited(sink, value);
  } else if constexpr (std::same_as<T, std::optional<std::string>> || std::same_as<T, std::optional<Bytes>>) {
    if (!value) return;
    sink.Varint(delimited);
    PutDelimited(sink, *value);
  } else if constexpr (std::same_as<T, std::vector<std::int32_t>>) {
    for (const std::int32_t element : value) {
      sink.Varint(Key(Number, WireType::Varint));
      PutVarint(sink, element);
    }
  } else if constexpr (requires { value.has_value(); }) {
    if (!value) return;
    sink.Varint(delimited);
    sink.Nested(*value);
  } else {
    for (const auto& element : value) {
      sink.Varint(delimited);
      sink.Nested(element);
    }
  }
}

template <describe::Described Record>
void PutRecord(auto& sink, const Record& record) {
  static_assert(NumbersAscend<Record>(), "fields are written in the order of their numbers");
  static const Record initial{};
  describe::ForEachValue(record, [&](const auto& field, const auto& value) {
    using Form = FormOf<std::remove_cvref_t<decltype(field)>>;
    PutField<Form::Number, Form::Rule>(sink, value, initial.*field.Member);
  });
  sink.Raw(record.Unknown.data(), record.Unknown.size());
}

template <class Record>
void ProtoCounter::Nested(const Record& record) {
  ProtoCounter inner;
  PutRecord(inner, record);
  Varint(inner.Size);
  Size += inner.Size;
}

template <class Record>
void ProtoWriter::Nested(const Record& record) {
  ProtoCounter inner;
  PutRecord(inner, record);
  Varint(inner.Size);
  PutRecord(*this, record);
}

void Expect(std::uint32_t key, WireType type);

template <ProtoVarint T>
T GetVarint(ProtoReader& reader) {
  const std::uint64_t number = reader.Varint();
  if constexpr (std::is_enum_v<T>) {
    const auto value = static_cast<T>(static_cast<std::int32_t>(number));
    if (!describe::IsEnumMember(value)) ThrowNoMember(static_cast<std::int64_t>(value));
    return value;
  } else {
    return static_cast<T>(number);
  }
}

template <class Record>
void MergeRecord(ByteView bytes, Record& record);

template <class T>
void GetField(ProtoReader& reader, std::uint32_t key, T& value) {
  if constexpr (ProtoVarint<T>) {
    Expect(key, WireType::Varint);
    value = GetVarint<T>(reader);
  } else if constexpr (std::same_as<T, float>) {
    Expect(key, WireType::Fixed32);
    value = std::bit_cast<float>(reader.Fixed32());
  } else if constexpr (std::same_as<T, std::vector<std::int32_t>>) {
    if (key == Key(key >> 3, WireType::Delimited)) {
      for (ProtoReader packed(reader.Delimited()); !packed.AtEnd();) {
        value.push_back(GetVarint<std::int32_t>(packed));
      }
    } else {
      Expect(key, WireType::Varint);
      value.push_back(GetVarint<std::int32_t>(reader));
    }
  } else {
    Expect(key, WireType::Delimited);
    const ByteView bytes = reader.Delimited();
    if constexpr (std::same_as<T, std::string>) {
      value.assign(bytes.begin(), bytes.end());
    } else if constexpr (requires { value.has_value(); }) {
      if (!value) value.emplace();
      if constexpr (std::same_as<T, std::optional<std::string>>) {
        value->assign(bytes.begin(), bytes.end());
      } else if constexpr (std::same_as<T, std::optional<Bytes>>) {
        value->insert(value->end(), bytes.begin(), bytes.end());
      } else {
        MergeRecord(bytes, *value);
      }
    } else {
      MergeRecord(bytes, value.emplace_back());
    }
  }
}

template <class Record>
void MergeRecord(ByteView bytes, Record& record) {
  ProtoReader reader(bytes);
  while (!reader.AtEnd()) {
    const std::uint8_t* const start = reader.Position();
    const std::uint32_t key = reader.Key();
    bool known = false;
    describe::ForEachValue(record, [&](const auto& field, auto& value) {
      if (FormOf<std::remove_cvref_t<decltype(field)>>::Number != key >> 3) return;
      GetField(reader, key, value);
      known = true;
    });
    if (known) continue;
    reader.Skip(key);
    record.Unknown.insert(record.Unknown.end(), start, reader.Position());
  }
}

}  // namespace detail

// The length of the message's encoding.
template <describe::Described Record>
std::size_t ProtoSize(const Record& record) {
  detail::ProtoCounter counter;
  detail::PutRecord(counter, record);
  return counter.Size;
}

// Replaces what `out` holds; sending from one buffer again and again allocates nothing.
template <describe::Described Record>
void WriteProto(const Record& record, Bytes& out) {
  out.resize(ProtoSize(record));
  detail::ProtoWriter writer(out.data());
  detail::PutRecord(writer, record);
}

template <describe::Described Record>
Bytes WriteProto(const Record& record) {
  Bytes out;
  WriteProto(record, out);
  return out;
}

// The whole input is one message.
template <describe::Described Record>
Record ReadProto(ByteView bytes) {
  Record record;
  detail::MergeRecord(bytes, record);
  return record;
}

}  // namespace nimbrel::core
