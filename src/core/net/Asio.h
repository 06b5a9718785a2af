#pragma once
#define ASIO_STANDALONE
#define ASIO_NO_DEPRECATED
#include <asio.hpp>

#include "core/net/Endpoint.h"

// The socket library and our addresses in its terms. For .cpp files only: it is heavy.
namespace nimbrel::core {

asio::ip::address ToAsio(const Endpoint& endpoint);

template <class AsioEndpoint>
AsioEndpoint ToAsio(const Endpoint& endpoint) {
  return {ToAsio(endpoint), endpoint.Port};
}

Endpoint FromAsio(const asio::ip::address& address, std::uint16_t port);

}  // namespace nimbrel::core
