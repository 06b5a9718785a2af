#pragma once
#include <functional>

#include "core/log/Logger.h"
#include "core/net/Asio.h"
#include "core/net/IoThread.h"

namespace nimbrel::core {

// Takes in the connections of a server. For .cpp files only, like Asio.h.
class TcpListener {
 public:
  using Admit = std::function<void(asio::ip::tcp::socket)>;

  TcpListener(IoThread& io, const Logger& logger);

  // Throws std::system_error when the port is taken; port 0 finds a free one.
  void Open(const Endpoint& address);
  const Endpoint& GetAddress() const { return _address; }

  // On the I/O thread, until it is closed there. `admit` has to keep this alive.
  void Accept(Admit admit);
  void Close();

 private:
  const Logger& _logger;
  asio::ip::tcp::acceptor _acceptor;
  asio::steady_timer _pause;
  Endpoint _address;
};

}  // namespace nimbrel::core
