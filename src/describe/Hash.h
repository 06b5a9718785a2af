#pragma once
#include <cstdint>
#include <string>
#include <type_traits>
#include <vector>

#include "describe/Fields.h"

namespace nimbrel::describe {

// Joins numbers into one 64-bit number that is the same on every device and compiler. It notices
// change; it is no protection against anybody who wants two states to look alike.
class Hasher {
 public:
  void Add(std::uint64_t value) {
    _hash ^= value + 0x9E3779B97F4A7C15ull + (_hash << 6) + (_hash >> 2);
    _hash *= 0xFF51AFD7ED558CCDull;
    _hash ^= _hash >> 32;
  }
  std::uint64_t Value() const { return _hash; }

 private:
  std::uint64_t _hash = 0xCBF29CE484222325ull;
};

// Whole numbers, enumerations, texts, lists of them, and described records field by field.
template <class T>
void AddToHash(Hasher& hasher, const T& value) {
  if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
    hasher.Add(static_cast<std::uint64_t>(static_cast<std::int64_t>(value)));
  } else if constexpr (Described<T>) {
    ForEachValue(value, [&](const auto&, const auto& member) { AddToHash(hasher, member); });
  } else {
    hasher.Add(value.size());
    for (const auto& element : value) AddToHash(hasher, element);
  }
}

}  // namespace nimbrel::describe
