#pragma once
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <type_traits>

#include "describe/Fields.h"
#include "engine/hux/math/Vector2D.h"
#include "engine/hux/util/BitCounter.h"
#include "engine/hux/util/HuxBitStream.h"
#include "engine/vexmoorcore/Common.h"

// How the records of a match become bits: states, events, inputs, profiles.
//
// A record names a form for each of its fields, which says how many bits the field takes, in full and as
// a change against an older value. What depends on more than one field is written once as a function over
// an archive, which is either a WireWriter or a WireReader:
//
//   template <class Archive, class Record>
//   static void Fill(Archive& archive, Record& record) {
//     if (archive.Bit(record.Chat != 0)) archive(FixedBits<5>{}, record.Chat);
//   }
//
// Forms carry whole numbers. A fixed-point number travels as its low 32 bits, a vector as its X and then
// its Y.
//
// Writing a record is inlined all the way: what is gathered on it stays in registers.
namespace nimbrel::vexmoorcore {

// A change is one bit, and the difference when there is one. Differences wrap at 32 bits.
template <class Difference>
struct SentAsDifference {
  template <class Out>
  [[gnu::always_inline]] static void WriteChange(Out& out, std::int32_t value, std::int32_t reference) {
    out.WriteBit(value != reference);
    if (value != reference) Difference::Write(out, value - reference);
  }
  static std::int32_t ReadChange(HuxBitStream& in, std::int32_t reference) {
    return in.ReadBit() ? reference + Difference::Read(in) : reference;
  }
};

// A number of any sign, after a header that tells its length: up to 127 for a header of 3 bits, 32767 for
// 4, 2147483647 for 5.
template <int HeaderBits>
struct SignedInt : SentAsDifference<SignedInt<HeaderBits>> {
  template <class Out>
  [[gnu::always_inline]] static void Write(Out& out, std::int32_t value) {
    out.WriteInt(value, HeaderBits, true);
  }
  static std::int32_t Read(HuxBitStream& in) { return in.ReadInt(HeaderBits, true); }
};

// The same for numbers that are never negative.
template <int HeaderBits>
struct Int : SentAsDifference<SignedInt<HeaderBits>> {
  template <class Out>
  [[gnu::always_inline]] static void Write(Out& out, std::int32_t value) {
    out.WriteInt(value, HeaderBits, false);
  }
  static std::int32_t Read(HuxBitStream& in) { return in.ReadInt(HeaderBits, false); }
};

// A frame number that is 0 while the timer is off: a timer that stops costs no difference.
template <int HeaderBits>
struct Timer : Int<HeaderBits> {
  template <class Out>
  [[gnu::always_inline]] static void WriteChange(Out& out, std::int32_t value, std::int32_t reference) {
    out.WriteBit(value != reference);
    if (value == reference) return;
    out.WriteBit(value == 0);
    if (value != 0) SignedInt<HeaderBits>::Write(out, value - reference);
  }
  static std::int32_t ReadChange(HuxBitStream& in, std::int32_t reference) {
    if (!in.ReadBit()) return reference;
    return in.ReadBit() ? 0 : reference + SignedInt<HeaderBits>::Read(in);
  }
};

template <int Bits>
struct SignedFixedBits : SentAsDifference<SignedFixedBits<Bits>> {
  template <class Out>
  [[gnu::always_inline]] static void Write(Out& out, std::int32_t value) {
    out.WriteIntFixedBits(value, Bits, true);
  }
  static std::int32_t Read(HuxBitStream& in) { return in.ReadIntFixedBits(Bits, true); }
};

template <int Bits>
struct FixedBits : SentAsDifference<SignedFixedBits<Bits>> {
  template <class Out>
  [[gnu::always_inline]] static void Write(Out& out, std::int32_t value) {
    out.WriteIntFixedBits(value, Bits, false);
  }
  static std::int32_t Read(HuxBitStream& in) { return in.ReadIntFixedBits(Bits, false); }
};

struct Int32 : SentAsDifference<Int32> {
  template <class Out>
  [[gnu::always_inline]] static void Write(Out& out, std::int32_t value) {
    out.WriteInt32(value);
  }
  static std::int32_t Read(HuxBitStream& in) { return in.ReadInt32(); }
};

// The forms below have no cheaper way to tell a change: they always travel whole.

// 0 takes one bit.
template <int Bits>
struct FixedBitsOrZero {
  template <class Out>
  [[gnu::always_inline]] static void Write(Out& out, std::int32_t value) {
    out.WriteIntFixedBitsWithZeroHeader(value, Bits, false);
  }
  static std::int32_t Read(HuxBitStream& in) { return in.ReadIntFixedBitsWithZeroHeader(Bits, false); }
};

struct Flag {
  template <class Out>
  [[gnu::always_inline]] static void Write(Out& out, bool value) {
    out.WriteBit(value);
  }
  static bool Read(HuxBitStream& in) { return in.ReadBit(); }
};

struct Byte {
  template <class Out>
  [[gnu::always_inline]] static void Write(Out& out, std::int32_t value) {
    out.WriteByte(static_cast<std::uint8_t>(value));
  }
  static std::int32_t Read(HuxBitStream& in) { return in.ReadByte(); }
};

// Gear and abilities, whose ids begin at 9000.
struct GearId {
  template <class Out>
  [[gnu::always_inline]] static void Write(Out& out, std::int32_t gearType) {
    out.WriteIntFixedBits(gearType - 9000, 9, false);
  }
  static std::int32_t Read(HuxBitStream& in) { return 9000 + in.ReadIntFixedBits(9, false); }
};

// -1, which stands for nobody, takes one bit.
template <class Form>
struct UnlessNone {
  template <class Out>
  [[gnu::always_inline]] static void Write(Out& out, std::int32_t value) {
    out.WriteBit(value != -1);
    if (value != -1) Form::Write(out, value);
  }
  static std::int32_t Read(HuxBitStream& in) { return in.ReadBit() ? Form::Read(in) : -1; }
};

struct Text {
  template <class Out>
  static void Write(Out& out, const std::string& text) {
    out.WriteString(text);
  }
  static void Read(HuxBitStream& in, std::string& text) { text = in.ReadString(); }
};

// Marks a field that states may differ in and still count as equal.
template <class Form>
struct NotCompared : Form {};

template <class Out>
class WireWriter {
 public:
  explicit WireWriter(Out& out) : _out(out) {}

  template <class Form, class T>
  [[gnu::always_inline]] void operator()(Form, const T& value) {
    if constexpr (std::same_as<T, Vector2D>) {
      Form::Write(_out, static_cast<std::int32_t>(value.X));
      Form::Write(_out, static_cast<std::int32_t>(value.Y));
    } else if constexpr (std::integral<T>) {
      Form::Write(_out, static_cast<std::int32_t>(value));
    } else {
      Form::Write(_out, value);
    }
  }
  template <class Form, class T>
  [[gnu::always_inline]] void operator()(Form form, const T& value, const T& reference) {
    if constexpr (!requires { &Form::ReadChange; }) {
      (*this)(form, value);
    } else if constexpr (std::same_as<T, Vector2D>) {
      Form::WriteChange(_out, static_cast<std::int32_t>(value.X), static_cast<std::int32_t>(reference.X));
      Form::WriteChange(_out, static_cast<std::int32_t>(value.Y), static_cast<std::int32_t>(reference.Y));
    } else {
      Form::WriteChange(_out, static_cast<std::int32_t>(value), static_cast<std::int32_t>(reference));
    }
  }
  // One bit that decides what follows. The writer knows it, the reader learns it.
  bool Bit(bool value) {
    _out.WriteBit(value);
    return value;
  }
  // Values that are not sent, since others tell that they are 0.
  void Zero(const auto&...) {}

 private:
  Out& _out;
};

class WireReader {
 public:
  explicit WireReader(HuxBitStream& in) : _in(in) {}

  template <class Form, class T>
  [[gnu::always_inline]] void operator()(Form, T& value) {
    if constexpr (std::same_as<T, Vector2D>) {
      value.X = Form::Read(_in);
      value.Y = Form::Read(_in);
    } else if constexpr (std::integral<T>) {
      value = static_cast<T>(Form::Read(_in));
    } else {
      Form::Read(_in, value);
    }
  }
  template <class Form, class T>
  [[gnu::always_inline]] void operator()(Form form, T& value, const T& reference) {
    if constexpr (!requires { &Form::ReadChange; }) {
      (*this)(form, value);
    } else if constexpr (std::same_as<T, Vector2D>) {
      value.X = Form::ReadChange(_in, static_cast<std::int32_t>(reference.X));
      value.Y = Form::ReadChange(_in, static_cast<std::int32_t>(reference.Y));
    } else {
      value = static_cast<T>(Form::ReadChange(_in, static_cast<std::int32_t>(reference)));
    }
  }
  bool Bit(bool) { return _in.ReadBit(); }
  template <class... T>
  void Zero(T&... value) {
    ((value = T{}), ...);
  }

 private:
  HuxBitStream& _in;
};

// Every field of a record in order, each in full.
template <class Archive, class Record>
[[gnu::always_inline]] inline void AllFields(Archive& archive, Record& record) {
  describe::ForEachValue(
      record, [&](const auto& field, auto& value)
                  __attribute__((always_inline)) { archive(field.Form, value); });
}

// A record of its own that may be missing.
struct Optional {
  template <class Out, class Record>
  static void Write(Out& out, const std::optional<Record>& record) {
    WireWriter writer(out);
    if (writer.Bit(record.has_value())) AllFields(writer, *record);
  }
  template <class Record>
  static void Read(HuxBitStream& in, std::optional<Record>& record) {
    WireReader reader(in);
    record.reset();
    if (reader.Bit(false)) AllFields(reader, record.emplace());
  }
};

// A FixedList: its length, which must fit, and its elements.
template <int CountBits, class Form>
struct ListOf {
  template <class Out, class List>
  static void Write(Out& out, const List& list) {
    out.WriteIntFixedBits(list.size(), CountBits, false);
    for (const auto& element : list) Form::Write(out, element);
  }
  template <class List>
  static void Read(HuxBitStream& in, List& list) {
    list.clear();
    for (int left = in.ReadIntFixedBits(CountBits, false); left > 0; --left) list.push_back(Form::Read(in));
  }
};

}  // namespace nimbrel::vexmoorcore
