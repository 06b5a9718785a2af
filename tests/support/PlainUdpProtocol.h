/*
 * Gives core::ReliableUdpManager a wire format of six 32-bit integers followed by the payload.
 * Outgoing data goes through the static Write, incoming data through Read, which PlainReliableUdp
 * passes to its base class as ReadHeader. Both copy the integers as they lie in memory, so the two
 * ends must have the same byte order.
 */
#pragma once
#include <algorithm>
#include <array>
#include <cstring>
#include <stdexcept>
#include <string>

#include "core/net/ReliableUdpManager.h"

// The simplest messages that the reliability layer can carry, for tests and benchmarks below the game's own:
// a header of fixed numbers, then the text.
namespace nimbrel::tests {

struct PlainUdpMessage final : core::IUdpMessage {
  core::UdpSequenceType Type = core::UdpSequenceType::StrictlyOrderedSequenceNumber;
  std::string Text;

  PlainUdpMessage(core::UdpSequenceType type, std::string text) : Type(type), Text(std::move(text)) {}

  core::UdpSequenceType GetSequenceType() const override { return Type; }
  std::string_view GetMessageDescription() const override { return "PLAIN"; }
  // The text alone marks the handshake, so ordinary messages must not say "syn" or "syn-ack".
  bool IsSynMessage() const override { return Text == "syn"; }
  bool IsSynAckMessage() const override { return Text == "syn-ack"; }
  void Write(std::int64_t number, core::Bytes& out) const override {
    // Outside a segmented transfer, segment id, index and count are all 0.
    out = ToByteArray(number, {0, 0, 0, {reinterpret_cast<const std::uint8_t*>(Text.data()), Text.size()}});
  }
  core::Bytes ToByteArray(std::int64_t number, const core::UdpSegment& segment) const override {
    return Write(Type, number, 0, segment);
  }

  static constexpr std::size_t HeaderSize = 6 * sizeof(std::int32_t);

  // Both numbers are narrowed to 32 bits, so they come back unchanged only up to 2147483647.
  static core::Bytes Write(core::UdpSequenceType type, std::int64_t number, std::int64_t ack,
                           const core::UdpSegment& segment) {
    const std::array<std::int32_t, 6> header = {static_cast<std::int32_t>(type),
                                                static_cast<std::int32_t>(number),
                                                static_cast<std::int32_t>(ack),
                                                segment.Id,
                                                segment.Index,
                                                segment.TotalCount};
    core::Bytes datagram(HeaderSize + segment.Bytes.size());
    std::memcpy(datagram.data(), header.data(), HeaderSize);
    std::ranges::copy(segment.Bytes, datagram.begin() + HeaderSize);
    return datagram;
  }
  static core::UdpHeader Read(core::ByteView datagram) {
    std::array<std::int32_t, 6> header;
    // Must come before the copy and the subspan, which would reach past a shorter datagram.
    // Exactly 24 bytes are enough: the payload is then empty.
    if (datagram.size() < HeaderSize) throw std::runtime_error("cut short");
    std::memcpy(header.data(), datagram.data(), HeaderSize);
    // The payload is a view into the datagram and lives no longer than that.
    return {static_cast<core::UdpSequenceType>(header[0]),
            header[1],
            header[2],
            {header[3], header[4], header[5], datagram.subspan(HeaderSize)}};
  }
  // What a whole message says.
  static std::string TextOf(const core::MessageReceived& message) {
    // The bytes still begin with the header, so there must be at least 24 of them.
    return {message.Bytes.begin() + HeaderSize, message.Bytes.end()};
  }
};

class PlainReliableUdp final : public core::ReliableUdpManager {
 public:
  using ReliableUdpManager::ReliableUdpManager;

 protected:
  core::UdpHeader ReadHeader(core::ByteView datagram) const override {
    return PlainUdpMessage::Read(datagram);
  }
  // The acknowledged number goes into the third field; the message's own number stays 0 and there
  // is no payload.
  core::Bytes ConstructAckMessage(std::int64_t number) const override {
    return PlainUdpMessage::Write(core::UdpSequenceType::Ack, 0, number, {});
  }
  std::unique_ptr<core::IUdpMessage> ConstructSynMessage() const override { return Strict("syn"); }
  std::unique_ptr<core::IUdpMessage> ConstructSynAckMessage() const override { return Strict("syn-ack"); }

 private:
  static std::unique_ptr<core::IUdpMessage> Strict(std::string text) {
    return std::make_unique<PlainUdpMessage>(core::UdpSequenceType::StrictlyOrderedSequenceNumber,
                                             std::move(text));
  }
};

}  // namespace nimbrel::tests
