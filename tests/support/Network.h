#pragma once
#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

#include "core/net/UdpSocket.h"
#include "support/PlainUdpProtocol.h"

namespace nimbrel::tests {

// Waits for something that another thread brings about. The limit is only there to end a failed test.
template <class Condition>
bool WaitFor(Condition&& condition) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(120);
  while (!condition()) {
    if (std::chrono::steady_clock::now() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return true;
}

// Makes a manager resend eight times as often as it does by itself, so that tests don't take long.
constexpr int ImpatientPing = 16;

// A server on 127.0.0.1 that answers every ordered message with the same text.
class EchoHost {
 public:
  EchoHost(core::IoThread& io, const core::Clock& clock)
      : _io(io), _clock(clock), _socket(io, core::Loggers::NetworkUdp) {
    _socket.Open(core::Endpoint::FromText("127.0.0.1", 0),
                 [this](const core::Endpoint& from, core::ByteView datagram) {
                   Find(from).OnReceiveDatagram(datagram, _clock.Now());
                 });
  }

  std::uint16_t GetPort() const { return _socket.GetLocalEndpoint().Port; }

  // Resends to everybody; gives the number of messages that still wait for something.
  std::size_t Update() {
    const std::lock_guard lock(_lock);
    std::size_t waiting = 0;
    for (const auto& [from, peer] : _peers) {
      peer->ResendMessagesTimedOutInQueue();
      waiting += peer->CountWaiting();
    }
    return waiting;
  }
  void ForgetPeers() {
    _io.Run([this] {
      const std::lock_guard lock(_lock);
      _peers.clear();
    });
  }

 private:
  PlainReliableUdp& Find(const core::Endpoint& from) {
    const std::lock_guard lock(_lock);
    std::unique_ptr<PlainReliableUdp>& peer = _peers[from];
    if (!peer) {
      peer = std::make_unique<PlainReliableUdp>(_clock, core::Loggers::NetworkUdp);
      peer->SetPing(ImpatientPing);
      peer->Setup(
          [this, from](core::ByteView datagram) { _socket.SendTo(from, datagram); },
          [peer = peer.get()](const core::MessageReceived& message) {
            const std::string text = PlainUdpMessage::TextOf(message);
            if (text.starts_with("syn")) return;
            peer->SendMessage(PlainUdpMessage(core::UdpSequenceType::StrictlyOrderedSequenceNumber, text));
          });
    }
    return *peer;
  }

  core::IoThread& _io;
  const core::Clock& _clock;
  std::mutex _lock;
  std::map<core::Endpoint, std::unique_ptr<PlainReliableUdp>> _peers;
  core::UdpSocket _socket;
};

}  // namespace nimbrel::tests
