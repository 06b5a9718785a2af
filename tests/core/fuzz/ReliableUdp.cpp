#include "support/PlainUdpProtocol.h"

// Rows of datagrams from a peer that means no good. Each takes one byte for its length, then itself; small
// header fields are one byte wide here, so that the numbers meet often enough.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace nimbrel::core;
  using nimbrel::tests::PlainReliableUdp;

  ManualClock clock;
  PlainReliableUdp manager(clock, Loggers::NetworkUdp);
  manager.Setup([](ByteView) {}, [](const MessageReceived&) {});
  manager.SendSynMessage();
  for (ByteView rest(data, size); rest.size() >= 7;) {
    const auto number = [&](std::size_t at) {
      return static_cast<std::int32_t>(static_cast<std::int8_t>(rest[at]));
    };
    const std::size_t length = std::min<std::size_t>(rest[6] % 32, rest.size() - 7);
    manager.OnReceiveDatagram(
        nimbrel::tests::PlainUdpMessage::Write(static_cast<UdpSequenceType>(number(0)), number(1), number(2),
                                               {number(3), number(4), number(5), rest.subspan(7, length)}),
        clock.Now());
    rest = rest.subspan(7 + length);
    clock.Advance(std::chrono::milliseconds(100));
    manager.ResendMessagesTimedOutInQueue();
  }
  return 0;
}
