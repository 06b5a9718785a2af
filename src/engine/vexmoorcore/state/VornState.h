#pragma once
#include <string>
#include <string_view>

#include "describe/Text.h"
#include "engine/vexmoorcore/state/SizeCheck.h"
#include "engine/vexmoorcore/state/Wire.h"

namespace nimbrel::vexmoorcore {

struct NoBase {};

// The operations of a snapshot state: the values that describe one entity in one frame. A state is a plain
// value that names its fields once:
//
//   struct ShrineState : VornState<ShrineState> {
//     int ActivatedAtFrame = 0;
//     static constexpr auto Fields() {
//       return describe::List(describe::Field("ActivatedAtFrame", &ShrineState::ActivatedAtFrame, Int<4>{}));
//     }
//   };
//
// A state that extends another one is a VornState<Itself, TheOther> and repeats nothing. None of the
// operations is virtual: through a reference to the other one, they see only its part.
//
// States travel in full, or as a delta against an older state that both sides hold: with another reference
// the reader gets another state, and nothing in the bits tells. A read that fails throws StreamError and
// leaves the state as it was.
//
// Copying is assignment. describe::AddToHash and describe::ToText take every state.
template <class S, class Base = NoBase>
struct VornState : Base {
  void Encode(HuxBitStream& stream) const {
    hux::BitPen pen(stream);
    Write(pen);
  }
  int EncodeBitRequired() const {
    BitCounter counter;
    Write(counter);
    return counter.GetBitIndex();
  }
  void Decode(HuxBitStream& stream) {
    S whole;
    WireReader reader(stream);
    AllFields(reader, whole);
    Self() = whole;
  }

  void EncodeDelta(HuxBitStream& stream, const S& reference) const {
    hux::BitPen pen(stream);
    WriteDelta(pen, reference);
  }
  int EncodeDeltaBitsRequired(const S& reference) const {
    BitCounter counter;
    WriteDelta(counter, reference);
    return counter.GetBitIndex();
  }
  void DecodeDelta(HuxBitStream& stream, const S& reference) {
    S whole = reference;
    WireReader reader(stream);
    S::Changes(reader, whole, reference);
    Self() = whole;
  }

  // Writes a console line for each value that is too large for its field. The state's Name is part of it.
  void DebugCheckStateSizes() const {
    describe::ForEachValue(Self(), [](const auto& field, const auto& value) {
      const std::string name = std::string(S::Name) + " " + std::string(field.Name);
      const auto check = [&](const auto& number, const std::string& numberName) {
        SizeCheck sizes(numberName);
        WireWriter writer(sizes);
        writer(field.Form, number);
      };
      if constexpr (std::same_as<std::remove_cvref_t<decltype(value)>, Vector2D>) {
        check(value.X, name + ".X");
        check(value.Y, name + ".Y");
      } else {
        check(value, name);
      }
    });
  }

  // With print, the first difference is written to the console.
  bool StateEquals(const S& other, bool print = false) const;
  void CopyStateTo(S& copyTo) const { copyTo = Self(); }

  // The delta form. A state whose fields depend on each other there has a function of its own in place of
  // this one. The reader's state begins as a copy of the reference.
  template <class Archive, class State>
  static void Changes(Archive& archive, State& state, const S& reference) {
    describe::ForEachField<S>(
        [&](const auto& field) { archive(field.Form, state.*field.Member, reference.*field.Member); });
  }

 private:
  const S& Self() const { return static_cast<const S&>(*this); }
  S& Self() { return static_cast<S&>(*this); }
  void PrintFirstDifference(const S& other) const;

  template <class Out>
  void Write(Out& out) const {
    WireWriter writer(out);
    AllFields(writer, Self());
  }
  template <class Out>
  void WriteDelta(Out& out, const S& reference) const {
    WireWriter writer(out);
    S::Changes(writer, Self(), reference);
  }
};

namespace detail {
void PrintDifference(std::string_view field, const std::string& value, const std::string& other);

template <class Form>
inline constexpr bool IsCompared = true;
template <class Form>
inline constexpr bool IsCompared<NotCompared<Form>> = false;
}  // namespace detail

template <class S, class Base>
bool VornState<S, Base>::StateEquals(const S& other, bool print) const {
  bool equal = true;
  describe::ForEachValue(Self(), [&](const auto& field, const auto& value) {
    if constexpr (detail::IsCompared<decltype(field.Form)>) {
      equal = equal && value == other.*field.Member;
    }
  });
  if (!equal && print) PrintFirstDifference(other);
  return equal;
}

template <class S, class Base>
void VornState<S, Base>::PrintFirstDifference(const S& other) const {
  bool printed = false;
  describe::ForEachValue(Self(), [&](const auto& field, const auto& value) {
    if constexpr (detail::IsCompared<decltype(field.Form)>) {
      if (printed || value == other.*field.Member) return;
      detail::PrintDifference(field.Name, describe::ToText(value), describe::ToText(other.*field.Member));
      printed = true;
    }
  });
}

}  // namespace nimbrel::vexmoorcore
