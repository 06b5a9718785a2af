#pragma once
#include <fcntl.h>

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

// Programs that this one starts, such as a browser, would hold its port as long as they run.
template <class Socket>
void KeepFromOtherPrograms(Socket& socket) {
  fcntl(socket.native_handle(), F_SETFD, FD_CLOEXEC);
}

}  // namespace nimbrel::core
