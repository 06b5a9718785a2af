#include "core/net/TcpListener.h"

#include <chrono>

namespace nimbrel::core {

using asio::ip::tcp;

TcpListener::TcpListener(IoThread& io, const Logger& logger)
    : _logger(logger), _acceptor(io.Context()), _pause(io.Context()) {}

void TcpListener::Open(const Endpoint& address) {
  const auto endpoint = ToAsio<tcp::endpoint>(address);
  _acceptor.open(endpoint.protocol());
  KeepFromOtherPrograms(_acceptor);
  _acceptor.set_option(tcp::acceptor::reuse_address(true));
  _acceptor.bind(endpoint);
  _acceptor.listen();
  _address = FromAsio(_acceptor.local_endpoint().address(), _acceptor.local_endpoint().port());
}

void TcpListener::Accept(Admit admit) {
  _acceptor.async_accept([this, admit](const asio::error_code& error, tcp::socket socket) {
    if (!_acceptor.is_open()) return;
    if (!error) {
      admit(std::move(socket));
      return Accept(admit);
    }
    // Such as too many open files: trying again at once would keep the processor busy.
    _logger.Error("Could not accept a connection: {0}", error.message());
    _pause.expires_after(std::chrono::milliseconds(100));
    _pause.async_wait([this, admit](const asio::error_code& stopped) {
      if (!stopped) Accept(admit);
    });
  });
}

void TcpListener::Close() {
  asio::error_code ignored;
  _acceptor.close(ignored);
  _pause.cancel();
}

}  // namespace nimbrel::core
