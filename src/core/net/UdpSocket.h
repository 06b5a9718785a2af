#pragma once
#include <functional>
#include <memory>

#include "core/Bytes.h"
#include "core/log/Logger.h"
#include "core/net/Endpoint.h"
#include "core/net/IoThread.h"

namespace nimbrel::core {

// A port for datagrams: a client's, tied to one server, or a host's, open to everybody.
//
// Datagrams are handed over on the I/O thread, one at a time; the bytes are valid during the call. Sending
// may happen on any thread and never waits: a datagram that cannot leave is lost, like any other. Troubles
// of the network are logged and survived.
class UdpSocket {
 public:
  using Receive = std::function<void(const Endpoint& from, ByteView datagram)>;

  UdpSocket(IoThread& io, const Logger& logger);
  // Nothing is handed over any more once this returns.
  ~UdpSocket();

  // Takes datagrams for this local address from anyone; port 0 finds a free one. Throws std::system_error,
  // for instance when the port is taken.
  void Open(const Endpoint& local, Receive receive);
  // Takes and sends datagrams from and to this server only. Throws std::system_error.
  void Connect(const Endpoint& server, Receive receive);

  void Send(ByteView datagram) { SendTo(nullptr, datagram); }
  void SendTo(const Endpoint& to, ByteView datagram) { SendTo(&to, datagram); }

  // Final: a closed socket doesn't open any more.
  void Close();

  // With the port that was found.
  Endpoint GetLocalEndpoint() const;

 private:
  struct State;
  void SendTo(const Endpoint* to, ByteView datagram);

  IoThread& _io;
  std::shared_ptr<State> _state;
};

}  // namespace nimbrel::core
