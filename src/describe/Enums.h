#pragma once
#include <optional>
#include <string_view>
#include <type_traits>

// The names of an enumeration's members, for JSON, scene files and log lines:
//
//   template <>
//   struct describe::EnumNames<Shape> {
//     static constexpr std::pair<std::string_view, Shape> Names[] = {{"Round", Shape::Round}, ...};
//   };
//
// An enumeration that grows with newer files also says what names read as that it doesn't know yet:
//
//     static constexpr Shape Unknown = ...;
namespace nimbrel::describe {

template <class Enum>
struct EnumNames;

template <class Enum>
concept NamedEnum = std::is_enum_v<Enum> && requires {
  EnumNames<Enum>::Names;
};

template <NamedEnum Enum>
constexpr std::optional<Enum> EnumFromName(std::string_view name) {
  for (const auto& [text, value] : EnumNames<Enum>::Names) {
    if (text == name) return value;
  }
  return std::nullopt;
}

// The member's name, or an empty text for a value that is no member.
template <NamedEnum Enum>
constexpr std::string_view EnumName(Enum value) {
  for (const auto& [text, member] : EnumNames<Enum>::Names) {
    if (member == value) return text;
  }
  return {};
}

template <NamedEnum Enum>
constexpr bool IsEnumMember(Enum value) {
  return !EnumName(value).empty();
}

}  // namespace nimbrel::describe
