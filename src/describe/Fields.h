#pragma once
#include <string_view>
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
//       return describe::List(describe::Field("Position", &LootState::Position, Int32{}),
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
  using ValueType = Value;

  std::string_view Name;
  Value Record::*Member;
  [[no_unique_address]] FormType Form{};

  constexpr Field(std::string_view name, Value Record::*member) : Name(name), Member(member) {}
  constexpr Field(std::string_view name, Value Record::*member, FormType form)
      : Name(name), Member(member), Form(form) {}
};

namespace detail {

template <std::size_t Index, class F>
struct Slot {
  F Value;
};

}  // namespace detail

// The fields of a record, made by List and Extend. A std::tuple of the hundred fields that the match rules
// have would take seconds to compile, in every file that knows them.
template <class Indexes, class... F>
struct FieldList;

template <std::size_t... Index, class... F>
struct FieldList<std::index_sequence<Index...>, F...> : detail::Slot<Index, F>... {
  static constexpr std::size_t Size = sizeof...(F);

  template <class Visit>
  [[gnu::always_inline]] constexpr void ForEach(Visit&& visit) const {
    (visit(detail::Slot<Index, F>::Value), ...);
  }

  template <class... More>
  constexpr auto And(More... more) const {
    return FieldList<std::make_index_sequence<Size + sizeof...(More)>, F..., More...>{
        {detail::Slot<Index, F>::Value}..., {more}...};
  }
};

template <class... F>
constexpr auto List(F... fields) {
  return FieldList<std::make_index_sequence<sizeof...(F)>, F...>{{fields}...};
}

template <class Base, class... F>
constexpr auto Extend(F... fields) {
  return Base::Fields().And(fields...);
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
[[gnu::always_inline]] constexpr void ForEachField(Visit&& visit) {
  FieldsOf<Record>.ForEach(visit);
}

// Calls visit(field, value) for each field of this record.
template <class Record, class Visit>
requires Described<std::remove_const_t<Record>>
[[gnu::always_inline]] constexpr void ForEachValue(Record& record, Visit&& visit) {
  ForEachField<std::remove_const_t<Record>>([&](const auto& field) __attribute__((always_inline)) {
    visit(field, record.*field.Member);
  });
}

}  // namespace nimbrel::describe
