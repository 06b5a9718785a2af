#include "core/net/UdpSocket.h"

#include <array>
#include <exception>
#include <mutex>

#include "core/net/Asio.h"

namespace nimbrel::core {

using asio::ip::udp;

// Held by the operations under way, which may end after the socket's owner.
struct UdpSocket::State : std::enable_shared_from_this<State> {
  State(IoThread& io, const Logger& logger) : Log(logger), Socket(io.Context()), Pause(io.Context()) {}

  void Begin(const udp::endpoint& local, const udp::endpoint* server, Receive receive) {
    const std::lock_guard lock(Lock);
    if (IsClosed) return;
    Socket.open(local.protocol());
    KeepFromOtherPrograms(Socket);
    Socket.non_blocking(true);
    asio::error_code smallerBuffer;
    Socket.set_option(asio::socket_base::receive_buffer_size(1 << 20), smallerBuffer);
    Socket.bind(local);
    IsV6 = local.address().is_v6();
    // Before the first datagram is read, so that nobody else can slip one in.
    if (server) Socket.connect(*server);
    OnReceive = std::move(receive);
    Listen();
  }

  // With the lock held.
  void Listen() {
    if (IsClosed) return;
    Socket.async_wait(udp::socket::wait_read,
                      [self = shared_from_this()](const asio::error_code&) { self->ReadAll(); });
  }

  void ReadAll() {
    // Now and then the other sockets of the thread get their turn.
    for (int i = 0; i < 64; ++i) {
      udp::endpoint from;
      asio::error_code error;
      std::size_t size = 0;
      {
        const std::lock_guard lock(Lock);
        if (IsClosed) return;
        size = Socket.receive_from(asio::buffer(Buffer), from, 0, error);
        if (error == asio::error::would_block || error == asio::error::try_again) break;
        Report(error);
        if (error) {
          // A socket that does nothing but fail must not keep the thread busy.
          Pause.expires_after(std::chrono::milliseconds(10));
          Pause.async_wait([self = shared_from_this()](const asio::error_code&) {
            const std::lock_guard lock(self->Lock);
            self->Listen();
          });
          return;
        }
      }
      try {
        OnReceive(FromAsio(from.address(), from.port()), {Buffer.data(), size});
      } catch (const std::exception& failure) {
        Log.Error("Could not process a datagram of {0} bytes: {1}", size, failure.what());
      }
    }
    const std::lock_guard lock(Lock);
    Listen();
  }

  // Says what is wrong once, not for each of the datagrams it happens to. With the lock held.
  void Report(const asio::error_code& error) {
    if (error && error != LastError) Log.Error("UDP socket: {0}", error.message());
    LastError = error;
  }

  const Logger& Log;
  std::mutex Lock;  // one thread at a time may use the socket
  udp::socket Socket;
  asio::steady_timer Pause;
  asio::error_code LastError;
  bool IsClosed = false;
  bool IsV6 = false;
  Receive OnReceive;
  std::array<std::uint8_t, 65536> Buffer;
};

UdpSocket::UdpSocket(IoThread& io, const Logger& logger)
    : _io(io), _state(std::make_shared<State>(io, logger)) {}

UdpSocket::~UdpSocket() {
  Close();
  _io.Run([] {});
}

void UdpSocket::Open(const Endpoint& local, Receive receive) {
  _state->Begin(ToAsio<udp::endpoint>(local), nullptr, std::move(receive));
}

void UdpSocket::Connect(const Endpoint& server, Receive receive) {
  const auto remote = ToAsio<udp::endpoint>(server);
  _state->Begin(udp::endpoint(remote.protocol(), 0), &remote, std::move(receive));
}

void UdpSocket::SendTo(const Endpoint* to, ByteView datagram) {
  const std::lock_guard lock(_state->Lock);
  if (!_state->Socket.is_open()) return;
  asio::error_code error;
  const asio::const_buffer buffer(datagram.data(), datagram.size());
  if (to) {
    // A port open to both kinds of addresses names even the old ones in the new form.
    const asio::ip::address address = _state->IsV6 ? asio::ip::address_v6(to->Address) : ToAsio(*to);
    _state->Socket.send_to(buffer, {address, to->Port}, 0, error);
  } else {
    _state->Socket.send(buffer, 0, error);
  }
  _state->Report(error);
}

void UdpSocket::Close() {
  const std::lock_guard lock(_state->Lock);
  _state->IsClosed = true;
  asio::error_code ignored;
  _state->Socket.close(ignored);
}

Endpoint UdpSocket::GetLocalEndpoint() const {
  const std::lock_guard lock(_state->Lock);
  const udp::endpoint local = _state->Socket.local_endpoint();
  return FromAsio(local.address(), local.port());
}

}  // namespace nimbrel::core
