/*
 * Pins down how the messages between game client and server look as bytes, and which of them are
 * accepted. The messages are compared with what the Protocol Buffers library makes of them, with
 * fixed bytes in both directions, and with input that holds unknown fields or values. HasBody and
 * the keys of the serializer are checked on top, since a message may be readable and still lack
 * what its type calls for.
 */
#include "netplay/messages/GameServerMessage.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "netplay/messages/GameNetworkingSerializer.h"
#include "netplay/messages/GameServer.pb.h"
#include "support/Hex.h"
#include "support/ProtoLibrary.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::netplay::gameserver;
namespace library = com::nimbrel::vexmoor::network::gameserver;

TEST(GameServerMessage, TheProtocolBuffersLibraryUnderstandsItAndIsUnderstood) {
  // The envelope holds every other message, so this reaches them all.
  tests::ExpectExchange<GameServerMessage, library::GameServerMessage>(500);
}

// Datagrams as peers know them.
TEST(GameServerMessage, HasItsBytes) {
  const auto message = [](MessageType type, int number, auto fill) {
    GameServerMessage result;
    result.type = type;
    result.sequenceNumber = number;
    fill(result);
    return result;
  };
  const auto bare = [](GameServerMessage&) {};
  // Type 0 and sequence number 0 leave no bytes, so a default message is empty. A body that is
  // present is written even with nothing in it, as the 3A 00 of the last case shows.
  const std::pair<GameServerMessage, const char*> cases[] = {
      {{}, ""},
      {message(MessageType::P2P_CONNECT, 1, [](auto& m) { m.p2pConnectMessage = {.myPlayerId = "p1"}; }),
       "08 0D 10 01 72 04 0A 02 70 31"},
      {message(MessageType::P2P_CONNECTED_TO_SERVER, 2, bare), "08 0F 10 02"},
      {message(MessageType::CONNECT, 3,
               [](auto& m) { m.connectionRequest = {.playerId = "p1", .authToken = "t"}; }),
       "08 01 10 03 2A 09 0A 02 70 31 10 00 22 01 74"},
      {message(MessageType::CONNECT, 3,
               [](auto& m) {
                 using Type = PartyRequest::PartyRequestType;
                 // An empty playerId still takes its 0A 00, while the authToken, which is not set
                 // here, leaves nothing.
                 m.connectionRequest = {.playerId = "",
                                        .partyRequest = PartyRequest{.partyRequestType = Type::JOIN}};
               }),
       "08 01 10 03 2A 08 0A 00 10 00 1A 02 10 02"},
      {message(MessageType::ACK, 0, [](auto& m) { m.ackMessage = {.sequenceNumberAck = 7}; }),
       "08 0B 62 02 08 07"},
      {message(MessageType::INVALID, 0,
               [](auto& m) { m.controlData = tests::FromHex("F8 04 06 00 00 00 00"); }),
       "9A 01 07 F8 04 06 00 00 00 00"},
      {message(MessageType::LOBBY_STATE, -1,
               [](auto& m) {
                 // Negative numbers are widened to 64 bits and take ten bytes, here as for the
                 // sequence number -1. With its tag the first player has 11 bytes, 0B; the second
                 // has none and still keeps its place as 0A 00.
                 m.lobbyState.emplace().players = {{.spawnPositionX = -65536}, {}};
               }),
       "08 03 10 FF FF FF FF FF FF FF FF FF 01 32 0F 0A 0B 50 80 80 FC FF FF FF FF FF FF 01 0A 00"},
      {message(MessageType::GAME_STATE_CHANGE, 0, [](auto& m) { m.gameStateUpdate.emplace(); }),
       "08 04 3A 00"},
  };
  for (const auto& [sent, bytes] : cases) {
    EXPECT_EQ(tests::ToHex(GameNetworkingSerializer::Serialize(sent)), bytes);
    const GameServerMessage received = GameNetworkingSerializer::Deserialize(tests::FromHex(bytes));
    // Writing again what was read shows that reading lost nothing, without a comparison of each
    // field.
    EXPECT_EQ(tests::ToHex(GameNetworkingSerializer::Serialize(received)), bytes);
  }
}

TEST(GameServerMessage, EchoesWhatItDoesNotKnowAndRefusesUnknownTypes) {
  const auto echo = [](const char* bytes) {
    return tests::ToHex(
        GameNetworkingSerializer::Serialize(GameNetworkingSerializer::Deserialize(tests::FromHex(bytes))));
  };
  EXPECT_EQ(echo("08 0A 88 01 05"), "08 0A 88 01 05");
  // Field 17 is unknown and moves to the end, behind field 31, which is known. Its bytes stay as
  // they were.
  EXPECT_EQ(echo("88 01 05 FA 01 00 08 0A"), "08 0A FA 01 00 88 01 05") << "behind the last known field";
  EXPECT_EQ(echo("08 16"), "08 16");
  // 22 is the highest type and 23 the first beyond it. An unknown value of an enum is an error,
  // unlike an unknown field.
  EXPECT_THROW(echo("08 17"), core::ProtoError);
  EXPECT_THROW(echo("3A 02 08 05"), core::ProtoError) << "a phase of the match that does not exist";
}

TEST(GameServerMessage, KnowsWhenItsBodyIsMissing) {
  using enum MessageType;
  const auto refused = [](Sender sender) {
    std::vector<MessageType> types;
    for (const auto& [name, type] : describe::EnumNames<MessageType>::Names) {
      GameServerMessage bare;
      bare.type = type;
      if (!HasBody(bare, sender)) types.push_back(type);
    }
    return types;
  };
  // The types come in the order of the table of enum names, so reordering that table changes this
  // list.
  EXPECT_THAT(refused(Sender::Server),
              testing::ElementsAre(GAME_STATE_CHANGE, DISCONNECTED, PARTY_ASSEMBLY_STATE, PING_SERVER, ACK,
                                   SERVER_STATE, MAP_VOTING, SET_SPAWN_POSITIONS, RELIABLE_SERVER_STATE,
                                   UPDATE_PLAYER_COUNT, EXIT));
  // A client leaves without a body.
  EXPECT_THAT(refused(Sender::Client), testing::AllOf(testing::IsSupersetOf({INVALID, CONNECT, PING_SERVER}),
                                                      testing::Not(testing::Contains(DISCONNECTED)),
                                                      testing::Not(testing::Contains(EXIT))));
  // From the server an EXIT needs the result too, not just an exitResponse around it.
  GameServerMessage exit;
  exit.type = EXIT;
  exit.exitResponse.emplace();
  EXPECT_FALSE(HasBody(exit, Sender::Server));
  exit.exitResponse->result.emplace();
  EXPECT_TRUE(HasBody(exit, Sender::Server));
}

TEST(GameServerMessage, EveryTypeHasItsKey) {
  using Serializer = GameNetworkingSerializer;
  EXPECT_EQ(Serializer::GetKeyImpl<AckMessage>(), 0);
  EXPECT_EQ(Serializer::GetKeyImpl<MessageType>(), 14);
  EXPECT_EQ(Serializer::GetKeyImpl<UpdatePlayerCount>(), 25);
  EXPECT_EQ(Serializer::GetKeyImpl<int>(), -1);
  const auto exit = Serializer::Deserialize(14, Serializer::Serialize(MessageType::EXIT));
  EXPECT_EQ(std::get<MessageType>(exit.value()), MessageType::EXIT);
  // The keys run from 0 to 25. One beyond gives an empty result instead of an exception, and the
  // fuzz test for these messages picks its key modulo 26 accordingly.
  EXPECT_FALSE(Serializer::Deserialize(26, {}));
}

}  // namespace
