#pragma once
#include <string>
#include <type_traits>

#include "describe/Fields.h"

namespace nimbrel::describe {

// A value as people read it in a console line: "{Position:(1.5,-2) Count:3 Hits:[4 9]}". For whole numbers,
// lists, described records, and whatever has a ToString of its own.
template <class T>
std::string ToText(const T& value) {
  if constexpr (std::is_integral_v<T>) {
    return std::to_string(value);
  } else if constexpr (requires { value.ToString(); }) {
    return value.ToString();
  } else if constexpr (Described<T>) {
    std::string text;
    ForEachValue(value, [&](const auto& field, const auto& member) {
      text.append(text.empty() ? "{" : " ").append(field.Name).append(":").append(ToText(member));
    });
    return text + "}";
  } else {
    std::string text;
    for (const auto& element : value) text.append(text.empty() ? "[" : " ").append(ToText(element));
    return text.empty() ? "[]" : text + "]";
  }
}

}  // namespace nimbrel::describe
