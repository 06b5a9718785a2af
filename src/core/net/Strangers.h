#pragma once
#include <chrono>
#include <cstddef>
#include <optional>

#include "core/log/Logger.h"
#include "core/log/OnceAMinute.h"
#include "core/net/Crowd.h"

namespace nimbrel::core {

// So long a connection may take to show what it is for.
constexpr std::chrono::seconds StrangersStay{10};

// Makes room for a new connection from an address, so that many that stay silent keep nobody out: of those
// that haven't shown yet what they are for, one has to go, and that of an address that has many, since
// whoever comes alone would be driven out before a word. Where all are known, the address with most of them
// gives up its latest; and so does one with very many when only who comes alone could go, or its own
// newcomers would drive them out. `links` are in the order in which they came, by any key.
//
// Nothing when there is no room for this address. Otherwise the number of strangers that it has here already,
// which the new connection keeps as its `StrangersBefore`: so nobody has to count them all for each newcomer.
template <class Links>
std::optional<std::size_t> MakeRoom(const Links& links, std::size_t mostLinks, const Endpoint& from,
                                    const Logger& logger, OnceAMinute& fullHouse) {
  // Many phones may share one.
  const std::size_t mostOfAnAddress = mostLinks / 5;
  typename Links::mapped_type oldestThere, ofMany;
  std::size_t there = 0;
  for (const auto& [key, link] : links) {
    if (link->IsKnown) continue;
    if (!ofMany || link->StrangersBefore > ofMany->StrangersBefore) ofMany = link;
    if (link->From.Address == from.Address && ++there == 1) oldestThere = link;
  }
  if (there >= mostOfAnAddress) {
    oldestThere->End();
    return there;
  }
  if (links.size() < mostLinks) return there;
  if (ofMany && ofMany->StrangersBefore > 0) {
    ofMany->End();
    return there;
  }
  const Crowd crowd = FindLargestCrowd(links, from, [](const auto& entry) { return &entry.second->From; });
  if (ofMany && crowd.Size <= mostOfAnAddress) {
    ofMany->End();
    return there;
  }
  if (!crowd.MayGiveWay(0)) {
    if (fullHouse.IsDue())
      logger.Warn("{0} can't come in: all {1} places are taken", from.GetAddressText(), links.size());
    return std::nullopt;
  }
  typename Links::mapped_type latest;
  for (const auto& [key, link] : links) {
    if (crowd.Holds(link->From)) latest = link;
  }
  if (fullHouse.IsDue())
    logger.Warn("All {0} places are taken: {1}, which has {2}, gives one to {3}", links.size(),
                latest->From.GetAddressText(), crowd.Size, from.GetAddressText());
  latest->End();
  return there;
}

}  // namespace nimbrel::core
