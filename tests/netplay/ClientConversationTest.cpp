/*
 * Plays the server's side of a conversation by hand: messages go in through Say, pings come out
 * into Sent, and Handled lists what was passed on, in order. A match start is held back until an
 * answered ping has told the server's time. The clock is manual, so lost, late and repeated
 * answers can be placed exactly.
 */
#include "netplay/ClientConversation.h"

#include <gmock/gmock.h>

namespace {
using namespace nimbrel;
using namespace nimbrel::netplay::gameserver;
using namespace std::chrono_literals;

class ClientConversationTest : public testing::Test {
 protected:
  // The callback runs when the conversation passes a message on, which may be during a later call,
  // so Handled can lag behind what was said.
  void Say(MessageType type, std::function<void(GameServerMessage&)> fill = {}) {
    GameServerMessage message;
    message.type = type;
    if (fill) fill(message);
    Talk.OnMessage(message, Clock.Now(),
                   [this](const GameServerMessage& one) { Handled.push_back(one.type); });
  }
  // The server's clock is 1000 s behind ours.
  void AnswerPing(std::int64_t sentAt) {
    Say(MessageType::PING_SERVER, [&](GameServerMessage& message) {
      message.ping = {.timestamp = sentAt, .serverGameTimeMs = core::Milliseconds(Clock.Now()) - 1'000'000};
    });
  }
  // Needs a ping as the last message sent.
  std::int64_t LastPing() const { return Sent.back().ping->timestamp; }

  core::ManualClock Clock;
  std::vector<GameServerMessage> Sent;
  std::vector<MessageType> Handled;
  // Must stay the last member: it is given Clock and writes to Sent, and members are constructed
  // in the order of their declaration.
  ClientConversation Talk{
      Clock, {.playerId = "p1"}, [this](const GameServerMessage& one) { Sent.push_back(one); }};
};

TEST_F(ClientConversationTest, TakesUpAMatchThatRunsWhereItIs) {
  Clock.Advance(2'000s);
  Say(MessageType::CONNECT);
  const auto start = [&](int secondsAgo) {
    Say(MessageType::GAME_STATE_CHANGE, [&](GameServerMessage& message) {
      message.gameStateUpdate.emplace();
      message.gameStateUpdate->state = GameStateUpdate::GameState::START;
      // In the server's time: at 2,000,000 ms here it is 1,000,000 there, so a start 60 s ago is
      // 940,000.
      message.gameStateUpdate->time = core::Milliseconds(Clock.Now()) - 1000 * (1000 + secondsAgo);
    });
  };
  start(60);
  Say(MessageType::SERVER_STATE);
  EXPECT_THAT(Handled, testing::ElementsAre(MessageType::CONNECT))
      << "the match would begin at its first frame";
  // The answer releases the held messages in their order, before it is passed on itself.
  // SERVER_STATE had to wait as well, or it would have overtaken the start.
  AnswerPing(LastPing());
  EXPECT_THAT(Handled, testing::ElementsAre(MessageType::CONNECT, MessageType::GAME_STATE_CHANGE,
                                            MessageType::SERVER_STATE, MessageType::PING_SERVER));
  EXPECT_EQ(Talk.GetMatchTime(), 60'000);
  start(10);
  EXPECT_EQ(Handled.size(), 4u) << "it has begun already";
  EXPECT_EQ(Talk.GetMatchTime(), 60'000);
}

// Each answer takes longer than the next ping waits, and the first two pings get lost.
TEST_F(ClientConversationTest, AStartWaitsNoLongerThanOnePingNeeds) {
  Clock.Advance(2'000s);
  Say(MessageType::CONNECT);
  Say(MessageType::GAME_STATE_CHANGE, [&](GameServerMessage& message) {
    message.gameStateUpdate.emplace();
    message.gameStateUpdate->state = GameStateUpdate::GameState::START;
  });
  const auto wait = [&](std::chrono::milliseconds duration) {
    for (; duration > 0ms; duration -= 50ms) {
      Clock.Advance(50ms);
      Talk.Update();
    }
  };
  wait(1000ms);
  ASSERT_EQ(Sent.size(), 3u);
  // Its answer comes at least 1.2 s later and must still count, even if newer pings have been sent
  // by then.
  const std::int64_t third = LastPing();
  wait(1200ms);
  Say(MessageType::PING_CLIENT, [](GameServerMessage& message) { message.ping.emplace(); });
  EXPECT_EQ(Handled.back(), MessageType::PING_CLIENT) << "whoever waits sees that the server is there";
  AnswerPing(third);
  EXPECT_THAT(Handled, testing::ElementsAre(MessageType::CONNECT, MessageType::PING_CLIENT,
                                            MessageType::GAME_STATE_CHANGE, MessageType::PING_SERVER));
}

TEST_F(ClientConversationTest, ARepeatedAnswerBeginsNoSecondRoundOfPings) {
  Clock.Advance(2'000s);
  Say(MessageType::CONNECT);
  for (int answer = 0; answer < 6; ++answer) {
    const std::int64_t sentAt = LastPing();
    Clock.Advance(50ms);
    AnswerPing(sentAt);
    // The same answer again. If it set off a ping of its own, each round would add to the number
    // sent.
    AnswerPing(sentAt);
  }
  EXPECT_EQ(Sent.size(), 3u) << "three at first, then one every few seconds";
}

// All that the server sends still comes in: only pings tell.
TEST_F(ClientConversationTest, NoticesSoonThatNobodyHearsIt) {
  const auto wait = [&](std::chrono::milliseconds duration, bool isHeard) {
    for (; duration > 0ms; duration -= 100ms) {
      const std::size_t before = Sent.size();
      Clock.Advance(100ms);
      Talk.Update();
      // Only a ping sent in this very step is answered; older ones stay lost.
      if (isHeard && Sent.size() > before) AnswerPing(LastPing());
    }
  };
  Clock.Advance(2'000s);
  Say(MessageType::CONNECT);
  while (Talk.GetServerClock().WantsPing()) AnswerPing(LastPing());
  const std::size_t atFirst = Sent.size();
  wait(20s, true);
  EXPECT_EQ(Talk.GetWaitForAnswer(), 0s);
  EXPECT_EQ(Sent.size(), atFirst + 3);
  wait(9s, false);
  EXPECT_GE(Talk.GetWaitForAnswer(), 3s);
  // Two seconds are enough only because pings keep coming while none is answered. The first one
  // heard sets the wait back to zero.
  wait(2s, true);
  EXPECT_EQ(Talk.GetWaitForAnswer(), 0s);
}

}  // namespace
