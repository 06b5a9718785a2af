#pragma once
#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <string>

namespace nimbrel::core {

// An address and a port of a machine; comparable and hashable, so that a host can tell its peers apart.
struct Endpoint {
  std::array<std::uint8_t, 16> Address{};  // IPv6, or IPv4 in its last four bytes behind ::ffff:0:0
  std::uint16_t Port = 0;

  // From a number such as "127.0.0.1" or "::1", not a name. Throws std::system_error for anything else.
  static Endpoint FromText(const std::string& address, std::uint16_t port);
  std::string ToString() const;
  std::string GetAddressText() const;  // without the port

  friend auto operator<=>(const Endpoint&, const Endpoint&) = default;
};

// Whether a program on this machine can listen there.
bool IsOwnAddress(const std::string& address);

struct EndpointHash {
  std::size_t operator()(const Endpoint& endpoint) const;
};

}  // namespace nimbrel::core
