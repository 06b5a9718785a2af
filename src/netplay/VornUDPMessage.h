#pragma once
#include "core/net/UdpMessage.h"
#include "netplay/messages/GameServerMessage.h"

namespace nimbrel::netplay::gameserver {

// A GameServerMessage as the reliability layer sends it. The type decides how dependable it is: pings,
// inputs, frames of the match and the like go out once and without a number; the rest arrives for certain
// and in order.
class VornUDPMessage final : public core::IUdpMessage {
 public:
  explicit VornUDPMessage(GameServerMessage&& message) : _own(std::move(message)), _msg(&_own) {}
  // The message has to outlive this. It is copied only when it gets a number.
  explicit VornUDPMessage(const GameServerMessage& message) : _msg(&message) {}
  VornUDPMessage(const VornUDPMessage&) = delete;
  VornUDPMessage& operator=(const VornUDPMessage&) = delete;

  const GameServerMessage& GetVexmoorGameMessage() const { return *_msg; }

  static core::UdpSequenceType GetSequenceType(MessageType type);

  core::UdpSequenceType GetSequenceType() const override { return GetSequenceType(_msg->type); }
  std::string_view GetMessageDescription() const override { return describe::EnumName(_msg->type); }
  bool IsSynMessage() const override { return _msg->type == MessageType::P2P_CONNECT; }
  bool IsSynAckMessage() const override { return _msg->type == MessageType::P2P_CONNECTED_TO_SERVER; }
  void Write(std::int64_t sequenceNumber, core::Bytes& out) const override;
  core::Bytes ToByteArray(std::int64_t sequenceNumber, const core::UdpSegment& segment) const override;

 private:
  mutable GameServerMessage _own;  // its number changes when it is written
  mutable const GameServerMessage* _msg;
};

}  // namespace nimbrel::netplay::gameserver
