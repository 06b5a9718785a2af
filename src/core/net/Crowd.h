#pragma once
#include <algorithm>
#include <cstddef>
#include <map>

#include "core/net/Endpoint.h"

namespace nimbrel::core {

// When all places are taken, the address with most of them gives one up.
struct Crowd {
  decltype(Endpoint::Address) Address{};
  std::size_t Size = 0;
  std::size_t Others = 0;  // have come from the address that asks for a place

  bool Holds(const Endpoint& from) const { return from.Address == Address; }
  // Or the two would go on driving each other out.
  bool MayGiveWay(std::size_t most) const { return Size > std::max(most, Others + 1); }
};

// `getFrom` gives the endpoint of one of them, or null when it has none.
template <class All, class GetFrom>
Crowd FindLargestCrowd(const All& all, const Endpoint& asks, GetFrom getFrom) {
  std::map<decltype(Endpoint::Address), std::size_t> crowds;
  for (const auto& one : all) {
    if (const Endpoint* const from = getFrom(one)) ++crowds[from->Address];
  }
  const std::size_t others = crowds[asks.Address];
  const auto largest = std::ranges::max_element(crowds, {}, [](const auto& crowd) { return crowd.second; });
  return {largest->first, largest->second, others};
}

}  // namespace nimbrel::core
