#pragma once
#include <cstdint>
#include <memory>
#include <optional>

#include "core/Bytes.h"
#include "core/log/Logger.h"
#include "core/net/Endpoint.h"
#include "core/net/IoThread.h"

namespace nimbrel::core {

// The other end of TcpStream: a port at which clients connect, to exchange framed messages with one thread of
// the server.
//
//   TcpServer server(io, Loggers::NetworkSocial, Endpoint::FromText("127.0.0.1", 6689));
//   while (const auto event = server.RemoveNextEvent()) {
//     if (event->Message) server.Send(event->Client, Answer(*event->Message));
//   }
//
// A client that is silent for too long, announces a long message or doesn't take what is sent to it has to
// go. Until it is welcome, that is after a few seconds and a few kilobytes.
class TcpServer {
 public:
  // Each connection has its own; none is used twice.
  using ClientId = std::int64_t;

  static constexpr std::size_t MaxClients = 1000;
  static constexpr std::size_t MaxMessageLength = 64 << 10;  // from a client
  static constexpr std::size_t MaxFirstLength = 8 << 10;     // from one that isn't welcome yet
  static constexpr std::size_t MaxOutgoing = 4 << 20;        // bytes that wait for one client
  // Those that wait for all together. Beyond it the greediest have to go.
  static constexpr std::size_t MaxOutgoingOfAll = 32 << 20;

  struct Event {
    ClientId Client = 0;
    Endpoint From;  // the client's address
    Endpoint At;    // the address by which it has reached this server
    std::optional<Bytes>
        Message;  // none: the connection has ended, whoever ended it; the last event of a client
  };

  // Port 0 finds a free one. Throws std::system_error when the port is taken.
  TcpServer(IoThread& io, const Logger& logger, const Endpoint& address);
  ~TcpServer();

  Endpoint GetAddress() const;

  // In the order in which it came from each client. Their addresses take turns, and the clients of each, so
  // that one who says much delays the others little.
  std::optional<Event> RemoveNextEvent();

  // These do nothing for a client that has gone. What was sent before Close still leaves.
  void Welcome(ClientId client);
  void Send(ClientId client, ByteView message);
  // Until all that was sent has reached the client, it has to go when that takes more than 10 s. Send
  // something along.
  void DoubtLine(ClientId client);
  void Close(ClientId client);

 private:
  struct Link;
  struct House;

  IoThread& _io;
  const std::shared_ptr<House> _house;
};

}  // namespace nimbrel::core
