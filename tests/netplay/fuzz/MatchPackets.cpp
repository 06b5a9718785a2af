#include "netplay/match/MatchPackets.h"

// What clients and servers pack into the messages of a match: whatever the bytes, it is a packet or a
// StreamError.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace nimbrel;
  hux::HuxBitStream stream;
  const auto read = [&](auto packet) {
    stream.ResetWith({data, size});
    try {
      packet();
    } catch (const hux::StreamError&) {
    }
  };
  read([&] { netplay::InputPacket::Read(stream); });
  read([&] { netplay::ConfirmedStates::Read(stream, [](int id) { return id % 2 == 0; }); });
  read([&] { netplay::StateHeader::Read(stream); });
  return 0;
}
