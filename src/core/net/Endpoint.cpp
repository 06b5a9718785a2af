#include "core/net/Endpoint.h"

#include <cstring>
#include <string_view>

#include "core/net/Asio.h"

namespace nimbrel::core {

asio::ip::address ToAsio(const Endpoint& endpoint) {
  const asio::ip::address_v6 address(endpoint.Address);
  if (address.is_v4_mapped()) return asio::ip::make_address_v4(asio::ip::v4_mapped, address);
  return address;
}

Endpoint FromAsio(const asio::ip::address& address, std::uint16_t port) {
  const auto whole =
      address.is_v4() ? asio::ip::make_address_v6(asio::ip::v4_mapped, address.to_v4()) : address.to_v6();
  return {whole.to_bytes(), port};
}

Endpoint Endpoint::FromText(const std::string& address, std::uint16_t port) {
  return FromAsio(asio::ip::make_address(address), port);
}

std::string Endpoint::ToString() const {
  const std::string address = GetAddressText();
  const bool isV6 = address.find(':') != std::string::npos;
  return (isV6 ? "[" + address + "]" : address) + ":" + std::to_string(Port);
}

std::string Endpoint::GetAddressText() const {
  return ToAsio(*this).to_string();
}

bool IsOwnAddress(const std::string& address) {
  asio::error_code error;
  const asio::ip::udp::endpoint anyPort(asio::ip::make_address(address, error), 0);
  if (error) return false;
  asio::io_context io;
  asio::ip::udp::socket socket(io, anyPort.protocol());
  socket.bind(anyPort, error);
  // The address of a whole network or group can be bound, too, but not reached.
  if (anyPort.address().is_multicast()) return false;
  if (!error) socket.connect({anyPort.address(), 9}, error);
  return !error;
}

std::size_t EndpointHash::operator()(const Endpoint& endpoint) const {
  char bytes[18];
  std::memcpy(bytes, endpoint.Address.data(), 16);
  std::memcpy(bytes + 16, &endpoint.Port, 2);
  return std::hash<std::string_view>()({bytes, sizeof(bytes)});
}

}  // namespace nimbrel::core
