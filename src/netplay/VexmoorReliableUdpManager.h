#pragma once
#include <atomic>
#include <string>

#include "core/net/ReliableUdpManager.h"
#include "netplay/messages/GameServerMessage.h"

namespace nimbrel::netplay::gameserver {

// The reliability layer in the game's messages. A client gives the id of its player, who introduces himself
// in the handshake; the server's end needs none.
//
// It hands on the bytes of whole messages. One that came in segments has not been read yet: whoever reads it
// must expect a core::ProtoError.
class VexmoorReliableUdpManager : public core::ReliableUdpManager {
 public:
  VexmoorReliableUdpManager(const core::Clock& clock, const core::Logger& logger, std::string playerId = {})
      : ReliableUdpManager(clock, logger), _playerId(std::move(playerId)) {}

  // Set when the handshake begins, for whoever wants to report it.
  mutable std::atomic<bool> LogConstructedSyn = false;

  static core::Bytes AckMessageFor(std::int64_t sequenceNumber);

 protected:
  core::UdpHeader ReadHeader(core::ByteView datagram) const override;
  core::Bytes ConstructAckMessage(std::int64_t sequenceNumber) const override {
    return AckMessageFor(sequenceNumber);
  }
  std::unique_ptr<core::IUdpMessage> ConstructSynMessage() const override;
  std::unique_ptr<core::IUdpMessage> ConstructSynAckMessage() const override;

 private:
  const std::string _playerId;
  // What ReadHeader read last; the header it returns points into it.
  mutable GameServerMessage _received;
};

}  // namespace nimbrel::netplay::gameserver
