/*
 * Translates between the game's messages and what the reliability layer works with: headers,
 * acknowledgements and the two handshake messages. ReadHeader parses a datagram into _received and
 * fills the header from it, so a header with segment bytes has to be used up before the next
 * datagram is read. The handshake messages are handed out as objects that get their number when
 * they are written, while an acknowledgement is turned to bytes at once.
 */
#include "netplay/VexmoorReliableUdpManager.h"

#include "netplay/VornUDPMessage.h"
#include "netplay/messages/GameNetworkingSerializer.h"

namespace nimbrel::netplay::gameserver {

core::UdpHeader VexmoorReliableUdpManager::ReadHeader(core::ByteView datagram) const {
  // All of it, not only the envelope: what can't be read must not be acknowledged.
  _received = GameNetworkingSerializer::Deserialize(datagram);
  core::UdpHeader header;
  header.SequenceType = VornUDPMessage::GetSequenceType(_received.type);
  header.SequenceNumber = _received.sequenceNumber;
  header.Description = describe::EnumName(_received.type);
  if (header.SequenceType == core::UdpSequenceType::Ack) {
    // The number is optional in the message format, so an ACK can parse and still not say what it
    // acknowledges.
    if (!_received.ackMessage) throw core::ProtoError("an ACK without its number");
    header.AckSequenceNumber = _received.ackMessage->sequenceNumberAck;
  }
  header.Segment = {
      _received.segmentationId, _received.segmentationIndex, _received.segmentationTotalCount, {}};
  // A message that was not split has no such bytes, and the segment's stay empty.
  if (_received.segmentationBytes) header.Segment.Bytes = *_received.segmentationBytes;
  return header;
}

core::Bytes VexmoorReliableUdpManager::AckMessageFor(std::int64_t sequenceNumber) {
  GameServerMessage message{.type = MessageType::ACK};
  message.ackMessage = {.sequenceNumberAck = static_cast<std::int32_t>(sequenceNumber)};
  return GameNetworkingSerializer::Serialize(message);
}

std::unique_ptr<core::IUdpMessage> VexmoorReliableUdpManager::ConstructSynMessage() const {
  LogConstructedSyn = true;
  GameServerMessage message{.type = MessageType::P2P_CONNECT};
  message.p2pConnectMessage = {.myPlayerId = _playerId};
  // The move picks the constructor that keeps the message. The one that takes a reference would
  // leave a pointer to this local.
  return std::make_unique<VornUDPMessage>(std::move(message));
}

std::unique_ptr<core::IUdpMessage> VexmoorReliableUdpManager::ConstructSynAckMessage() const {
  GameServerMessage message{.type = MessageType::P2P_CONNECTED_TO_SERVER};
  return std::make_unique<VornUDPMessage>(std::move(message));
}

}  // namespace nimbrel::netplay::gameserver
