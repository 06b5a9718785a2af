#include "netplay/party/PartyServerMessage.h"

#include <gtest/gtest.h>

#include "core/net/FrameSplitter.h"
#include "netplay/party/PartyServer.pb.h"
#include "support/Hex.h"
#include "support/ProtoLibrary.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::netplay::partyserver;

TEST(PartyServerMessage, TheProtocolBuffersLibraryUnderstandsItAndIsUnderstood) {
  tests::ExpectExchange<PartyServerMessage, com::nimbrel::vexmoor::network::partyserver::PartyServerMessage>(
      500);
}

// Frames as peers know them.
TEST(PartyServerMessage, HasItsBytes) {
  using Request = ConnectionRequest::PartyRequestType;
  const std::pair<PartyServerMessage, const char*> cases[] = {
      {{.type = MessageType::CONNECT, .connectionRequest = ConnectionRequest{.playerId = "p1"}},
       "00 00 00 0A 08 01 12 06 0A 02 70 31 10 01"},
      {{.type = MessageType::CONNECT,
        .connectionRequest =
            ConnectionRequest{.playerId = "p1", .requestType = Request::JOIN, .partyId = "g"}},
       "00 00 00 0D 08 01 12 09 0A 02 70 31 10 02 1A 01 67"},
      {{.type = MessageType::SET_PREGAME_STATE, .setPregameStateMessage = SetPregameStateMessage{}},
       "00 00 00 04 08 0A 52 00"},
      {{.type = MessageType::HEARTBEAT}, "00 00 00 02 08 02"},
      {{.type = MessageType::PARTY_STATE,
        .partyState = PartyState{.players = {{.playerId = "p1",
                                              .username = "Me",
                                              .outfit = {1000, 0, 0, 0, 0},
                                              .icon = 1,
                                              .engineVersion = 170}},
                                 .partyId = "g7",
                                 .gameMode = 1}},
       "00 00 00 24 08 03 1A 20 0A 18 0A 02 70 31 12 02 4D 65 18 E8 07 18 00 18 00 18 00 18 00 30 01 40 AA "
       "01 "
       "12 02 67 37 18 01"},
  };
  for (const auto& [message, bytes] : cases) {
    EXPECT_EQ(tests::ToHex(core::FrameMessage(PartySerializer::Serialize(message))), bytes);
  }
}

TEST(PartyServerMessage, ARefusalSaysWhyAndUnknownTypesAreRefused) {
  using Error = ConnectionRequest::ConnectionErrorCode;
  const auto read = [](const char* bytes) { return PartySerializer::Deserialize(tests::FromHex(bytes)); };
  EXPECT_EQ(read("08 01 12 00").connectionRequest->errorCode, Error::PARTY_NOT_FOUND);
  EXPECT_EQ(read("08 01 12 02 20 02").connectionRequest->errorCode, Error::PARTY_FULL);
  EXPECT_THROW(read("08 05"), core::ProtoError);
}

// Mates may write anything.
TEST(PartyServerMessage, WhatIsSaidTakesOneLine) {
  EXPECT_EQ(ToOneLine("a\nb\tc\x7F"
                      "d\xC2\x85"
                      "e\xE2\x80\xA8"
                      "f\xE2\x80\xA9g"),
            "a b c d e f g");
  EXPECT_EQ(ToOneLine("\xC3\xA9 \xF0\x9F\x98\x80 \xFF\xE2\x80"), "\xC3\xA9 \xF0\x9F\x98\x80 ");
}

}  // namespace
