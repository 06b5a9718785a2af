#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "core/log/Logger.h"
#include "core/net/IoThread.h"
#include "core/net/MessageQueue.h"
#include "core/time/Clock.h"

namespace nimbrel::core {

enum class SocketState { Idle, Connecting, Connected, Disconnected };

// What the connections to the three servers share: the way from a host name to an open socket and back, and
// the messages that wait for the main thread.
//
// A connection goes through its states once, and Disconnected is final: nothing that is still under way,
// such as a slow look-up, brings it back or calls anybody. Whoever wants to reconnect makes a new one.
class TarnixSocket {
 public:
  virtual ~TarnixSocket() = default;
  TarnixSocket(const TarnixSocket&) = delete;
  TarnixSocket& operator=(const TarnixSocket&) = delete;

  // Starts connecting and returns at once. Each action runs at most once: the first when the connection is
  // up, on the thread that the derived class names; the second when it has ended, within Disconnect.
  void Connect(std::function<void()> onConnect, std::function<void()> onDisconnect = {});
  // Any thread; again and again without harm.
  void Disconnect();

  SocketState GetState() const { return _state; }
  bool IsConnected() const { return _state == SocketState::Connected; }
  bool IsDisconnected() const { return _state == SocketState::Disconnected; }

  // What has come in, oldest first.
  bool HasMessageInQueue() const { return _received.HasMessageInQueue(); }
  std::optional<MessageReceived> RemoveNextMessageInQueue() { return _received.RemoveNextMessageInQueue(); }

  Time GetLastReceiveActivity() const { return _lastReceivedData; }

 protected:
  TarnixSocket(IoThread& io, const Clock& clock, const Logger& logger, std::string address,
               std::uint16_t port);

  // Disconnects and waits until the I/O thread has left this object. The destructor of every derived class
  // begins with it.
  void Stop();

  // Called on the I/O thread, Connecting. What it throws ends the connection.
  virtual void StartSocket(const Endpoint& server) = 0;
  // Called once, on the thread that disconnects, which may be any, even before StartSocket.
  virtual void CloseSocket() = 0;

  // Connecting to Connected, unless somebody has disconnected meanwhile. If so, the caller owes OnConnect.
  bool SetConnected();
  void OnConnect() {
    if (_onConnect) _onConnect();
  }

  IoThread& _io;
  const Clock& _clock;
  const Logger& _logger;
  MessageQueue _received;
  std::atomic<Time> _lastConnectActivity{};  // when connecting began, and again when the host was found
  std::atomic<Time> _lastReceivedData;

 private:
  const std::string _targetAddress;
  const std::uint16_t _targetPort;
  std::atomic<SocketState> _state = SocketState::Idle;
  std::function<void()> _onConnect;
  std::function<void()> _onDisconnect;
  // Leads a finished look-up back here, as long as there is a here. Only the I/O thread looks at it.
  std::shared_ptr<TarnixSocket*> _self = std::make_shared<TarnixSocket*>(this);
};

}  // namespace nimbrel::core
