#pragma once
#include <chrono>
#include <cstddef>

#include "core/net/Endpoint.h"

namespace nimbrel::core {

// So long a connection may take to show what it is for.
constexpr std::chrono::seconds StrangersStay{10};

// Makes room for a new connection from an address, so that many that stay silent keep nobody out: of those
// that haven't shown yet what they are for, the oldest has to go; one of the same address when that has many.
// `links` are in the order in which they came, by any key. False when all are known.
template <class Links>
bool MakeRoom(const Links& links, std::size_t mostLinks, const Endpoint& from) {
  // Many phones may share one.
  const std::size_t mostOfAnAddress = mostLinks / 5;
  typename Links::mapped_type oldest, oldestThere;
  std::size_t there = 0;
  for (const auto& [key, link] : links) {
    if (link->IsKnown) continue;
    if (!oldest) oldest = link;
    if (link->From.Address != from.Address) continue;
    if (++there == 1) oldestThere = link;
  }
  if (there >= mostOfAnAddress) {
    oldestThere->End();
  } else if (links.size() >= mostLinks) {
    if (!oldest) return false;
    oldest->End();
  }
  return true;
}

}  // namespace nimbrel::core
