#pragma once
#include <atomic>
#include <chrono>
#include <deque>
#include <mutex>
#include <optional>

#include "core/net/Endpoint.h"
#include "netplay/VexmoorReliableUdpManager.h"

namespace nimbrel::netplay::gameserver {

// The server's end of the link to one client; GameServerClients makes them. Usable on any thread.
//
// A connection ends when either side leaves, when the client falls silent, which it is told, or another one
// begins anew at its address, or when it sends more or acknowledges less than an honest one would. It doesn't
// come back, and whoever holds it may let it go.
class GameServerConnection {
 public:
  // Limits of what one client can make the server keep.
  static constexpr std::size_t MaxReceivedMessages = 256;
  static constexpr std::size_t MaxWaitingMessages = 1024;  // for acknowledgements above all
  static constexpr std::chrono::milliseconds ReadTimeout{15000};
  // Of a client at whose address somebody begins a handshake.
  static constexpr std::chrono::seconds VanishedAfter{2};

  struct MessageReceived {
    core::Time ReceivedAt;
    GameServerMessage Message;
  };

  GameServerConnection(const core::Clock& clock, const core::Logger& logger, const core::Endpoint& address,
                       core::ReliableUdpManager::WriteDatagram write);

  // In segments when it is long. A connection that has ended drops it.
  void Send(GameServerMessage message);

  // What the client said, oldest first: its CONNECT, then whatever comes. Every message has the body that
  // its type asks for. Pings are answered already.
  std::optional<MessageReceived> RemoveNextMessageInQueue();

  // The client isn't told: it will notice the silence.
  void Disconnect() { _isDisconnected = true; }
  // Tells the client that it can't stay, and ends once it has had the time to hear that and what was sent
  // before.
  void Dismiss();
  bool IsDismissed() const { return _dismissedAt.load() != core::Time(); }
  bool IsDisconnected() const { return _isDisconnected; }

  const core::Endpoint& GetAddress() const { return _address; }

 private:
  friend class GameServerClients;

  class Manager final : public VexmoorReliableUdpManager {
   public:
    using VexmoorReliableUdpManager::VexmoorReliableUdpManager;

    // The datagram that was read last begins a handshake.
    mutable bool IsHandshake = false;

   private:
    core::UdpHeader ReadHeader(core::ByteView datagram) const override;
  };

  void OnReceiveDatagram(core::ByteView datagram);
  void Apply(const core::MessageReceived& received);
  void SayFarewell(core::Time now);
  // Resends and notices silence.
  void Update();
  // What the client makes the server hold, roughly.
  std::size_t CountHeldBytes();
  // Ends, and frees all of it.
  void Release();

  const core::Clock& _clock;
  const core::Logger& _logger;
  const core::Endpoint _address;
  Manager _manager;
  std::atomic<bool> _isDisconnected = false;
  std::atomic<core::Time> _lastReadActivity;
  // Since when the address has said nothing but that it begins a handshake. Only of OnReceiveDatagram.
  std::optional<core::Time> _knocksSince;
  std::atomic<core::Time> _dismissedAt{};  // Time(): never
  // Only of Update.
  core::Time _lastFarewell{};
  MessageType _farewell = MessageType::DISCONNECTED;
  std::mutex _lock;  // guards what follows
  std::deque<MessageReceived> _received;
  std::size_t _receivedBytes = 0;  // since it was empty last
};

}  // namespace nimbrel::netplay::gameserver
