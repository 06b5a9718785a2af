#include "core/net/TcpStream.h"

#include <array>
#include <chrono>
#include <mutex>
#include <vector>

#include "core/net/Asio.h"
#include "core/net/FrameSplitter.h"

namespace nimbrel::core {

using asio::ip::tcp;
using namespace std::chrono_literals;

// The socket, held by the operations under way, which may end after the stream. Everything but Outgoing
// and its companions belongs to the I/O thread.
struct TcpStream::Link : std::enable_shared_from_this<Link> {
  explicit Link(IoThread& io, TcpStream* owner) : Owner(owner), Socket(io.Context()), Linger(io.Context()) {}

  void Connect(const Endpoint& server) {
    const auto endpoint = ToAsio<tcp::endpoint>(server);
    Socket.open(endpoint.protocol());
    Socket.set_option(tcp::no_delay(true));
    Socket.set_option(asio::socket_base::keep_alive(true));
    Socket.async_connect(endpoint, [self = shared_from_this()](const asio::error_code& error) {
      if (self->Owner) self->OnConnected(error);
    });
  }

  void OnConnected(const asio::error_code& error) {
    if (error) {
      Owner->_logger.Error("Could not finish connecting: {0}", error.message());
      return Owner->Disconnect();
    }
    Owner->_lastReceivedData = Owner->_clock.Now();
    IsUp = true;
    if (Owner->_upWith == UpWith::Connection && !Owner->SetConnected()) return;
    Owner->OnConnect();
    if (Owner) Read();
  }

  void Read() {
    Socket.async_read_some(asio::buffer(Buffer),
                           [self = shared_from_this()](const asio::error_code& error, std::size_t size) {
                             if (self->Owner) self->OnRead(error, size);
                           });
  }

  void OnRead(const asio::error_code& error, std::size_t size) {
    if (error == asio::error::eof) {
      Owner->_logger.Info("Received 0 bytes, connection closed.");
      return Owner->Disconnect();
    }
    Owner->_hasBroken = static_cast<bool>(error);
    try {
      if (error) throw asio::system_error(error);
      Owner->OnBytes({Buffer.data(), size});
    } catch (const std::exception& failure) {
      Owner->_logger.Warn("Connection closed: {0}", failure.what());
      return Owner->Disconnect();
    }
    if (Owner) Read();
  }

  void Write(Bytes frame) {
    const std::lock_guard lock(OutgoingLock);
    Outgoing.push_back(std::move(frame));
    if (IsWriting) return;
    IsWriting = true;
    asio::post(Socket.get_executor(), [self = shared_from_this()] { self->WriteNext(); });
  }

  // Takes everything that waits in one go.
  void WriteNext() {
    Writing.clear();
    {
      const std::lock_guard lock(OutgoingLock);
      Writing.swap(Outgoing);
      IsWriting = !Writing.empty();
    }
    if (Writing.empty()) {
      if (!Owner) Close();
      return;
    }
    std::vector<asio::const_buffer> buffers;
    for (const Bytes& frame : Writing) buffers.push_back(asio::buffer(frame));
    asio::async_write(Socket, buffers,
                      [self = shared_from_this()](const asio::error_code& error, std::size_t) {
                        // A broken connection also ends the reading, which reports it.
                        if (!error) self->WriteNext();
                      });
  }

  // Parts from the owner. What it has sent before still gets a moment to leave.
  void Leave() {
    Owner = nullptr;
    {
      const std::lock_guard lock(OutgoingLock);
      if (!IsWriting || !IsUp) return Close();
    }
    Linger.expires_after(2s);
    Linger.async_wait([self = shared_from_this()](const asio::error_code&) { self->Close(); });
  }

  void Close() {
    asio::error_code ignored;
    Socket.shutdown(tcp::socket::shutdown_both, ignored);
    Socket.close(ignored);
    Linger.cancel();
  }

  TcpStream* Owner;  // null once it has disconnected
  tcp::socket Socket;
  asio::steady_timer Linger;
  FrameSplitter Splitter;
  std::array<std::uint8_t, 65536> Buffer;
  std::vector<Bytes> Writing;

  std::atomic<bool> IsUp = false;
  std::mutex OutgoingLock;
  std::vector<Bytes> Outgoing;
  bool IsWriting = false;
};

TcpStream::TcpStream(IoThread& io, const Clock& clock, const Logger& logger, std::string address,
                     std::uint16_t port, UpWith upWith)
    : TarnixSocket(io, clock, logger, std::move(address), port),
      _upWith(upWith),
      _link(std::make_shared<Link>(io, this)),
      _lastWriteActivity(clock.Now()),
      _lastPinged(clock.Now()) {}

void TcpStream::StartSocket(const Endpoint& server) {
  _lastReceivedData = _clock.Now();
  _link->Connect(server);
}

void TcpStream::CloseSocket() {
  asio::dispatch(_io.Context(), [link = _link] { link->Leave(); });
}

void TcpStream::OnBytes(ByteView bytes) {
  const Time now = _clock.Now();
  _lastReceivedData = now;
  if (_upWith == UpWith::FirstBytes) SetConnected();
  _link->Splitter.Add(bytes, [&](ByteView message) {
    _received.Add({now, {message.begin(), message.end()}});
  });
}

void TcpStream::SendData(ByteView message) {
  if (IsConnected()) {
    SendFirstData(message);
  } else {
    _logger.Debug("Failed to send data, not connected");
  }
}

void TcpStream::SendFirstData(ByteView message) {
  if (!_link->IsUp || IsDisconnected()) {
    _logger.Debug("Failed to send data, TCP is not up");
    return;
  }
  _lastWriteActivity = _clock.Now();
  _link->Write(FrameMessage(message));
}

bool TcpStream::ShouldSendKeepAlivePing() {
  constexpr auto interval = 50000ms;
  if (!_shouldSendKeepAlivePing) return false;
  const Time now = _clock.Now();
  const Time silentSince = std::min(_lastReceivedData.load(), _lastWriteActivity.load());
  if (now - silentSince < interval || now - _lastPinged < interval) return false;
  _lastPinged = now;
  return true;
}

}  // namespace nimbrel::core
