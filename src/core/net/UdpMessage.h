#pragma once
#include <cstdint>
#include <string_view>

#include "core/Bytes.h"

// What the reliability layer needs to know of the messages that it carries. How they are written is the
// game's business.
namespace nimbrel::core {

enum class UdpSequenceType {
  NoAck = 0,                // sent once, applied on arrival
  Ack = 1,                  // acknowledges the number it carries
  OnlyCareAboutLatest = 2,  // numbered; skipped when a newer one was applied before
  // Numbered, resent until acknowledged, applied exactly once and in the order of the numbers.
  StrictlyOrderedSequenceNumber = 3
};

// A slice of a message that is too long for one datagram.
struct UdpSegment {
  std::int32_t Id = 0;  // the same for all slices of one message, from 1; 0: the message is whole
  std::int32_t Index = 0;
  std::int32_t TotalCount = 0;
  ByteView Bytes;
};

// What a received datagram says about itself.
struct UdpHeader {
  UdpSequenceType SequenceType = UdpSequenceType::NoAck;
  std::int64_t SequenceNumber = 0;     // 0: none
  std::int64_t AckSequenceNumber = 0;  // of an Ack: the number that it acknowledges
  UdpSegment Segment;
  std::string_view Description{};  // for log lines, as in IUdpMessage
};

// One message on its way out. Numbers are handed out by the layer: each numbered type counts from 1, and
// 0 means that the message carries none.
class IUdpMessage {
 public:
  virtual ~IUdpMessage() = default;

  virtual UdpSequenceType GetSequenceType() const = 0;
  // For log lines: the kind of message, never what it says.
  virtual std::string_view GetMessageDescription() const = 0;
  // Whether this is the first or the second message of a client's handshake.
  virtual bool IsSynMessage() const = 0;
  virtual bool IsSynAckMessage() const = 0;

  // The datagram that carries the message whole, in place of what `out` holds.
  virtual void Write(std::int64_t sequenceNumber, Bytes& out) const = 0;
  // The datagram that carries one slice of that one.
  virtual Bytes ToByteArray(std::int64_t sequenceNumber, const UdpSegment& segment) const = 0;
};

}  // namespace nimbrel::core
