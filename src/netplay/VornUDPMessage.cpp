/*
 * Sorts message types by how they are delivered, and turns a message into bytes, whole through
 * Write or one segment at a time through ToByteArray.
 */
#include "netplay/VornUDPMessage.h"

#include "netplay/messages/GameNetworkingSerializer.h"

namespace nimbrel::netplay::gameserver {

core::UdpSequenceType VornUDPMessage::GetSequenceType(MessageType type) {
  switch (type) {
    case MessageType::ACK:
      return core::UdpSequenceType::Ack;
    case MessageType::INVALID:
    case MessageType::DISCONNECTED:
    case MessageType::PING_SERVER:
    case MessageType::PING_CLIENT:
    case MessageType::PLAYER_INPUT:
    case MessageType::SERVER_STATE:
    case MessageType::UPDATE_PLAYER_COUNT:
      return core::UdpSequenceType::NoAck;
    // A type that is not listed above is numbered and delivered in order, so a new one that may
    // get lost has to be added there.
    default:
      return core::UdpSequenceType::StrictlyOrderedSequenceNumber;
  }
}

void VornUDPMessage::Write(std::int64_t sequenceNumber, core::Bytes& out) const {
  // Without a number the message keeps what it has: a ping goes back as it came.
  if (sequenceNumber != 0) {
    // Copies a borrowed message before it is numbered, so the caller's stays as it was. On a later
    // write _msg already points to _own, and just the number changes.
    if (_msg != &_own) _own = *_msg;
    _msg = &_own;
    _own.sequenceNumber = static_cast<std::int32_t>(sequenceNumber);
  }
  GameNetworkingSerializer::Serialize(*_msg, out);
}

// A segment carries the type of the whole message, because the receiver's ReadHeader derives the
// sequence type from it before the parts are joined.
core::Bytes VornUDPMessage::ToByteArray(std::int64_t sequenceNumber, const core::UdpSegment& segment) const {
  GameServerMessage slice;
  slice.type = _msg->type;
  slice.sequenceNumber = static_cast<std::int32_t>(sequenceNumber);
  slice.segmentationId = segment.Id;
  slice.segmentationIndex = segment.Index;
  slice.segmentationTotalCount = segment.TotalCount;
  slice.segmentationBytes.emplace(segment.Bytes.begin(), segment.Bytes.end());
  return GameNetworkingSerializer::Serialize(slice);
}

}  // namespace nimbrel::netplay::gameserver
