#pragma once
#include <chrono>
#include <memory>

#include "core/net/DataTransferMeter.h"
#include "core/net/ReliableUdpManager.h"
#include "core/net/TarnixSocket.h"
#include "core/net/UdpSocket.h"

namespace nimbrel::core {

// The connection to a game server: a socket and the manager that makes it dependable. It is up once the
// handshake is through.
//
// The owner calls Update once per rendered frame: it resends, notices the end of the handshake (the connect
// action runs there) and gives up after too long a silence.
class TarnixUdpClient final : public TarnixSocket {
 public:
  static constexpr std::chrono::milliseconds ConnectTimeout{15000};
  static constexpr std::chrono::milliseconds ReadTimeout{15000};

  TarnixUdpClient(IoThread& io, const Clock& clock, const Logger& logger, std::string address,
                  std::uint16_t port, std::unique_ptr<ReliableUdpManager> manager);
  ~TarnixUdpClient() override { Stop(); }

  void Update();

  // Numbers a message, sends it and resends it until it has arrived, as far as its type asks for that. While
  // the connection isn't up, the message is dropped.
  void SendMessageAndAddToPendingQueue(const IUdpMessage& message);
  // Writes one datagram as it is.
  void SendData(ByteView datagram);

  // Starts the read time-out anew, after something has kept the main thread from noticing the server.
  void ManuallyRefreshLastReadTimestampToNow() { _lastReadActivity = _clock.Now(); }

  DataTransferMeter In, Out;

 private:
  void StartSocket(const Endpoint& server) override;
  void CloseSocket() override;
  void ReceivedDatagram(ByteView datagram);
  void CheckTimeOut();

  const std::unique_ptr<ReliableUdpManager> _manager;
  UdpSocket _socket;
  std::atomic<Time> _lastReadActivity{};
};

}  // namespace nimbrel::core
