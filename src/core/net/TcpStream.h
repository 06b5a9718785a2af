#pragma once
#include "core/net/TarnixSocket.h"

namespace nimbrel::core {

// A TCP connection to a server, carrying framed messages in both directions. The messages that came in wait
// in the queue for the main thread.
class TcpStream : public TarnixSocket {
 public:
  // What makes the connection count as Connected: some servers accept everybody and then stay silent.
  enum class UpWith { Connection, FirstBytes };

  TcpStream(IoThread& io, const Clock& clock, const Logger& logger, std::string address, std::uint16_t port,
            UpWith upWith);
  ~TcpStream() override { Stop(); }

  // Sends one message; it gets its length in front here. Messages leave in the order of the calls, on
  // whatever thread they are made, and those already given go out even when Disconnect follows at once.
  // While not connected, the message is dropped.
  void SendData(ByteView message);
  // The same as soon as TCP is up, that is from the connect action on, though the server hasn't said
  // anything yet: for the message that it waits for.
  void SendFirstData(ByteView message);

  // Whether it is time for the owner to send a heartbeat: once either direction has been silent for 50 s,
  // and then every 50 s at most. Asked once per rendered frame.
  void SetShouldSendKeepAlivePing(bool should) { _shouldSendKeepAlivePing = should; }
  bool ShouldSendKeepAlivePing();

  // It ended though neither side has said goodbye: the network failed, or the phone has another one now.
  bool HasBroken() const { return _hasBroken; }

 private:
  struct Link;

  // The connect action runs on the I/O thread when TCP is up.
  void StartSocket(const Endpoint& server) override;
  void CloseSocket() override;
  void OnBytes(ByteView bytes);

  const UpWith _upWith;
  const std::shared_ptr<Link> _link;
  std::atomic<bool> _hasBroken = false;
  std::atomic<Time> _lastWriteActivity;
  Time _lastPinged;
  bool _shouldSendKeepAlivePing = false;
};

}  // namespace nimbrel::core
