#pragma once
#include <atomic>
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "core/log/Logger.h"
#include "core/net/MessageQueue.h"
#include "core/net/UdpMessage.h"
#include "core/time/Clock.h"

namespace nimbrel::core {

// Makes datagrams dependable, for one peer: numbers and keeps what must arrive, resends it until the peer
// acknowledges it, and hands what comes in to the game once and in order.
//
// It knows nothing of sockets. A client runs one of them inside its TarnixUdpClient; a host runs one for
// each remote address over a single UdpSocket:
//
//   manager.Setup([&](ByteView datagram) { socket.SendTo(remote, datagram); },
//                 [&](MessageReceived message) { inbox.Add(std::move(message)); });
//   manager.OnReceiveDatagram(datagram, now);         // for each one from that address
//   manager.ResendMessagesTimedOutInQueue();          // once per frame
//
// The handshake, seen from the client: it sends the first message; once that is acknowledged, the second;
// once that is acknowledged too, HasTwoWayCommunication().
//
// Threads: any may send; one at a time may call OnReceiveDatagram, one at a time
// ResendMessagesTimedOutInQueue. The two functions given to Setup are called without a lock held.
class ReliableUdpManager {
 public:
  static constexpr std::chrono::milliseconds DefaultResendTimeout{500};
  static constexpr std::size_t MaxDatagramByteSize = 475;

  // How much a peer can make us keep. What goes beyond is dropped without an acknowledgement, so an honest
  // peer sends it again.
  static constexpr std::int32_t MaxSegments = 1024;        // of one message
  static constexpr std::size_t MaxMessagesInParts = 64;    // the oldest makes room
  static constexpr std::size_t MaxBytesInParts = 2 << 20;  // likewise
  static constexpr std::size_t MaxEarlyMessages = 1024;
  static constexpr std::size_t MaxEarlyBytes = 4 << 20;

  using WriteDatagram = std::function<void(ByteView datagram)>;
  using ApplyMessage = std::function<void(MessageReceived message)>;

  ReliableUdpManager(const Clock& clock, const Logger& logger) : _clock(clock), _logger(logger) {}
  virtual ~ReliableUdpManager() = default;
  ReliableUdpManager(const ReliableUdpManager&) = delete;
  ReliableUdpManager& operator=(const ReliableUdpManager&) = delete;

  // Where datagrams leave, and where received messages go. Before anything else.
  void Setup(WriteDatagram write, ApplyMessage apply);

  // Sends a message as one datagram, however long it is: the servers expect that of a client.
  void SendMessageWhole(const IUdpMessage& message) { Send(message, false); }
  // Sends a message in slices when it takes more than MaxDatagramByteSize.
  void SendMessage(const IUdpMessage& message) { Send(message, true); }
  // Takes the peer's ordered messages up to this number as received: for a host that has answered a
  // handshake by itself and goes on behind it.
  void SkipReceived(std::int64_t number);
  // Begins the handshake. Until it is through, whatever else comes in is for somebody who had this address
  // before, and passed over.
  void SendSynMessage();

  void OnReceiveDatagram(ByteView datagram, Time receivedAt);
  void ResendMessagesTimedOutInQueue();

  bool HasTwoWayCommunication() const { return _twoWayCommunication; }

  // The round trip in milliseconds, when somebody measures it: messages are then resent after four of them.
  void SetPing(int milliseconds) { _resendTimeout = 4 * milliseconds; }

  // Forgets everything that waits.
  void Close();

  // Messages and slices that wait for something: an acknowledgement, an earlier message, the other slices.
  std::size_t CountWaiting() const;
  // The memory that those take, roughly.
  std::size_t CountWaitingBytes() const;

 protected:
  // Reads a datagram's envelope. Whatever it throws drops the datagram.
  virtual UdpHeader ReadHeader(ByteView datagram) const = 0;
  virtual Bytes ConstructAckMessage(std::int64_t sequenceNumber) const = 0;
  virtual std::unique_ptr<IUdpMessage> ConstructSynMessage() const = 0;
  virtual std::unique_ptr<IUdpMessage> ConstructSynAckMessage() const = 0;

 private:
  using Datagrams = std::vector<Bytes>;
  enum class Handshake { None, Syn, SynAck };

  // Waits for its acknowledgement.
  struct PendingMessage {
    std::int64_t Number;
    Handshake Step;
    Time LastSent;
    std::shared_ptr<const Datagrams> Sent;
  };
  // Arrived in parts so far.
  struct PartialMessage {
    std::vector<std::optional<Bytes>> Slices;
    std::int32_t Missing;
    std::size_t Size = 0;
  };

  void Send(const IUdpMessage& message, bool inSegments);
  void Encode(const IUdpMessage& message, std::int64_t number, bool inSegments, Datagrams& datagrams);
  std::optional<Bytes> AddSegment(const UdpSegment& segment);
  void OnAck(std::int64_t number);
  void OnStrictlyOrdered(const UdpHeader& header, MessageReceived message);
  std::optional<MessageReceived> TakeNextInOrder();
  // Both with the lock held.
  bool AlreadyReceived(std::int64_t number) const;
  void DropPartial(std::map<std::int32_t, PartialMessage>::iterator partial);

  const Clock& _clock;
  const Logger& _logger;
  WriteDatagram _write;
  ApplyMessage _apply;
  std::atomic<bool> _isKnocking = false, _twoWayCommunication = false;
  std::atomic<int> _resendTimeout = static_cast<int>(DefaultResendTimeout.count());
  std::vector<std::shared_ptr<const Datagrams>> _due;  // only of the resend pass

  // Guards all that follows. Never held while datagrams or messages are handed on.
  mutable std::mutex _lock;
  std::int64_t _lastStrictSent = 0, _lastLatestSent = 0;
  std::int64_t _lastStrictApplied = 0, _lastLatestApplied = 0;
  std::int32_t _lastSegmentId = 0;
  Datagrams _spare;                      // memory for those that are sent once
  std::vector<PendingMessage> _pending;  // by ascending numbers
  std::size_t _pendingBytes = 0;
  std::map<std::int64_t, MessageReceived> _early;
  std::size_t _earlyBytes = 0;
  std::map<std::int32_t, PartialMessage> _partial;
  std::size_t _partialBytes = 0;
};

}  // namespace nimbrel::core
