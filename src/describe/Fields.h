#pragma once
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

// A record names its fields once; everything that walks over them follows from that list: writing and
// reading packed bits, protocol messages and JSON, comparing, hashing, loading a component of a scene.
//
//   struct LootState {
//     Vector2D Position;
//     int Count = 0;
//
//     static constexpr auto Fields() {
//       return describe::List(describe::Field("Position", &LootState::Position, PackedVector{}),
//                             describe::Field("Count", &LootState::Count, Int<3>{}));
//     }
//   };
//
// The third argument is the field's form: a small type that means something to one of the uses, such as
// its width on the wire. A use ignores the forms that it doesn't know.
//
// A record that extends another one puts the other's fields first: describe::Extend<Base>(...).
namespace nimbrel::describe {

// The form of a field that has none.
struct Plain {};

template <class Record, class Value, class FormType = Plain>
struct Field {
  using RecordType = Record;
  using ValueType = Value;

  std::string_view Name;
  Value Record::*Member;
  [[no_unique_address]] FormType Form{};

  constexpr Field(std::string_view name, Value Record::*member) : Name(name), Member(member) {}
  constexpr Field(std::string_view name, Value Record::*member, FormType form)
      : Name(name), Member(member), Form(form) {}
};

template <class... F>
constexpr auto List(F... fields) {
  return std::tuple<F...>(fields...);
}

template <class Base, class... F>
constexpr auto Extend(F... fields) {
  return std::tuple_cat(Base::Fields(), std::tuple<F...>(fields...));
}

template <class T>
concept Described = requires {
  T::Fields();
};

// The list as a constant, so that walking over a record compiles to plain accesses to its members.
template <Described Record>
inline constexpr auto FieldsOf = Record::Fields();

// Calls visit(field) for each field of the record type, in order.
template <Described Record, class Visit>
constexpr void ForEachField(Visit&& visit) {
  [&]<std::size_t... I>(std::index_sequence<I...>) {
    (visit(std::get<I>(FieldsOf<Record>)), ...);
  }
  (std::make_index_sequence<std::tuple_size_v<decltype(Record::Fields())>>());
}

// Calls visit(field, value) for each field of this record.
template <class Record, class Visit>
requires Described<std::remove_const_t<Record>>
constexpr void ForEachValue(Record& record, Visit&& visit) {
  ForEachField<std::remove_const_t<Record>>([&](const auto& field) { visit(field, record.*field.Member); });
}

}  // namespace nimbrel::describe
