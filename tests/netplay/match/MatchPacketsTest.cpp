#include "netplay/match/MatchPackets.h"

#include <gtest/gtest.h>

#include "support/Hex.h"

namespace {

using namespace nimbrel;
using namespace nimbrel::netplay;
using hux::HuxBitStream;
using vexmoorcore::VornInput;

template <class... Arguments>
std::string Bytes(const auto& packet, Arguments... arguments) {
  HuxBitStream stream;
  packet.Write(stream, arguments...);
  return tests::ToHex(stream.ToByteArray());
}

TEST(InputPacket, TakesTheseBytes) {
  InputPacket idle;
  idle.Inputs.push_back({});
  EXPECT_EQ(Bytes(idle, 100), "F8 04 06 00 00 00 00");

  InputPacket busy;
  busy.Inputs.push_back({.JoystickStrength = 7, .JoystickRotation = 16, .PrimaryAttackButton = true});
  busy.Inputs.push_back({.JoystickStrength = 7, .JoystickRotation = 16});
  busy.Inputs.push_back({});
  EXPECT_EQ(Bytes(busy, 103), "F8 1C 7D 01 00 01 80 00 20 00 00");

  HuxBitStream stream(tests::FromHex("F8 1C 7D 01 00 01 80 00 20 00 00"));
  const InputPacket read = InputPacket::Read(stream);
  ASSERT_EQ(read.Inputs.size(), 3);
  for (int i = 0; i < 3; ++i) {
    EXPECT_TRUE(read.Inputs[i].IdenticalInput(busy.Inputs[i])) << i;
    EXPECT_EQ(read.Inputs[i].Frame, 103 - i);
  }
}

TEST(ConfirmedStates, TakesTheseBytes) {
  const ConfirmedStates confirmed{
      {{.Id = 1, .IsPlayer = true, .StateFrame = 30, .InputFrame = 33}, {.Id = 40, .StateFrame = 28}}};
  EXPECT_EQ(Bytes(confirmed), "02 00 01 00 D1 17 0B 51 00 D0 03");
  HuxBitStream stream(tests::FromHex("02 00 01 00 D1 17 0B 51 00 D0 03"));
  const ConfirmedStates read = ConfirmedStates::Read(stream, [](int id) { return id == 1; });
  ASSERT_EQ(read.Entities.size(), 2u);
  EXPECT_EQ(read.Entities[0].InputFrame, 33);
  EXPECT_EQ(read.Entities[1].Id, 40);
  EXPECT_EQ(read.Entities[1].StateFrame, 28);
}

TEST(StateHeader, MayTellHowEarlyInputsComeIn) {
  EXPECT_EQ(Bytes(StateHeader{300}), "2C 01 00");
  HuxBitStream stream;
  StateHeader{.Frame = 5, .InputLead = -21}.Write(stream);
  stream.ResetBitIndex();
  EXPECT_EQ(StateHeader::Read(stream).InputLead, -21);
}

TEST(MatchPackets, RefuseNonsense) {
  const auto none = [](int) { return false; };
  for (const char* bytes : {"", "F8", "00 00 00 00", "F8 3C FF FF FF FF FF FF"}) {
    HuxBitStream stream(tests::FromHex(bytes));
    EXPECT_THROW(InputPacket::Read(stream), hux::StreamError) << bytes;
  }
  for (const char* bytes : {"", "01 00 05", "FF FF 00 00 00 00 00"}) {
    HuxBitStream stream(tests::FromHex(bytes));
    EXPECT_THROW(ConfirmedStates::Read(stream, none), hux::StreamError) << bytes;
  }
}

}  // namespace
