/*
 * Checks that strictly ordered messages get through a link that loses, doubles and delays
 * datagrams, once each and in order. The first test joins two managers in memory: what one sends
 * waits in a map sorted by arrival time until Advance hands it to the other. The second sends
 * numbered messages from eight clients through a relay to an echo host and counts the answers.
 * Both use a clock moved by hand, so resending depends on the test's own steps.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "core/net/TarnixUdpClient.h"
#include "core/net/UdpRelay.h"
#include "support/Network.h"

namespace {
using namespace nimbrel::core;
using namespace nimbrel::tests;
using namespace std::chrono_literals;
using enum UdpSequenceType;

constexpr LagAmount BadNetwork{
    .OneWayLatency = 20ms, .Jitter = 200ms, .PacketLossRate = 0.3, .PacketDoublingRate = 0.1};

// Two managers on a clock of their own, with every datagram subject to the plan: minutes pass in a moment,
// and the same seed gives the same course.
class SimulatedLink {
 public:
  explicit SimulatedLink(std::uint32_t seed)
      : _plan({BadNetwork.OneWayLatency, BadNetwork.Jitter, BadNetwork.PacketLossRate,
               BadNetwork.PacketDoublingRate, seed}) {
    for (const int to : {0, 1}) {
      // Manager 1 sends to side 0 and the other way round, while Applied is filed under the side
      // that received. The bytes are copied because they are delivered after the send has
      // returned.
      Managers[1 - to].Setup(
          [this, to](ByteView datagram) {
            _plan.Next([&](auto delay) {
              _underWay.emplace(_clock.Now() + delay, std::pair(to, Bytes(datagram.begin(), datagram.end())));
            });
          },
          [this, from = 1 - to](const MessageReceived& message) {
            Applied[from].push_back(PlainUdpMessage::TextOf(message));
          });
    }
  }

  void Advance(Ticks time) {
    const Time end = _clock.Now() + time;
    // Starts again from begin() each time, because a delivery may make the manager send, which
    // adds to the map, perhaps with an arrival before end. The entry is taken out first and the
    // clock set to its arrival, so answers are timed from that moment.
    for (auto next = _underWay.begin(); next != _underWay.end() && next->first <= end;
         next = _underWay.begin()) {
      const auto [at, datagram] = std::move(*next);
      _underWay.erase(next);
      _clock.Set(at);
      Managers[datagram.first].OnReceiveDatagram(datagram.second, at);
    }
    _clock.Set(end);
    for (auto& manager : Managers) manager.ResendMessagesTimedOutInQueue();
  }

 private:
  // Declared before Managers, which are built with this clock.
  ManualClock _clock;
  LagPlan _plan;
  std::multimap<Time, std::pair<int, Bytes>> _underWay;

 public:
  PlainReliableUdp Managers[2] = {PlainReliableUdp(_clock, Loggers::NetworkUdp),
                                  PlainReliableUdp(_clock, Loggers::NetworkUdp)};
  std::vector<std::string> Applied[2];
};

TEST(BadNetwork, OrderedMessagesArriveOnceAndInOrder) {
  for (std::uint32_t seed = 1; seed <= 20; ++seed) {
    SimulatedLink link(seed);
    std::vector<std::string> sent;
    for (int frame = 0; frame < 60 * 30; ++frame) {
      // A frame is 33 ms, so 900 messages go out in about 30 seconds; the other 900 frames leave
      // time for resends.
      if (frame < 30 * 30) {
        // Every tenth takes several datagrams.
        sent.push_back(std::to_string(frame) + std::string(frame % 10 == 0 ? 1500 : 0, '.'));
        for (auto& manager : link.Managers) {
          manager.SendMessage(PlainUdpMessage(StrictlyOrderedSequenceNumber, sent.back()));
        }
      }
      link.Advance(1000ms / 30);
    }
    for (const int side : {0, 1}) {
      // Comparing whole lists catches loss, repeats and wrong order at once.
      EXPECT_EQ(link.Applied[side], sent) << "seed " << seed;
      EXPECT_EQ(link.Managers[side].CountWaiting(), 0u) << "seed " << seed;
    }
  }
}

// The same over real sockets and threads. VEXMOOR_SOAK=100 makes it a hundred times as long.
TEST(BadNetwork, RealConnectionsSurviveIt) {
  const char* soak = std::getenv("VEXMOOR_SOAK");
  const int rounds = 2 * (soak ? std::atoi(soak) : 1);
  constexpr int clientCount = 8, messageCount = 250;

  IoThread io;
  // Goes on only when the I/O thread keeps up: on a busy machine, resends would pile up otherwise.
  ManualClock clock;
  EchoHost host(io, clock);
  UdpRelay relay(io, Loggers::NetworkUdp, Endpoint::FromText("127.0.0.1", host.GetPort()), BadNetwork);

  struct Player {
    std::unique_ptr<TarnixUdpClient> Client;
    PlainReliableUdp* Manager;
    int ConnectedTimes = 0, Sent = 0, Answered = 0;
  };
  for (int round = 0; round < rounds; ++round) {
    std::vector<Player> players(clientCount);
    for (Player& player : players) {
      auto manager = std::make_unique<PlainReliableUdp>(clock, Loggers::NetworkUdp);
      // Taken before the client gets ownership, so it may be used only while Client lives.
      player.Manager = manager.get();
      player.Manager->SetPing(ImpatientPing);
      player.Client = std::make_unique<TarnixUdpClient>(io, clock, Loggers::NetworkUdp, "127.0.0.1",
                                                        relay.GetAddress().Port, std::move(manager));
      player.Client->Connect([&player] { ++player.ConnectedTimes; });
    }
    const bool isDone = WaitFor([&] {
      // The empty job ties each millisecond of the clock to the I/O thread's progress.
      io.Run([] {});
      clock.Advance(1ms);
      bool allDone = host.Update() == 0;
      for (Player& player : players) {
        player.Client->Update();
        // At most five new messages a turn, so 250 take at least 50 turns for each player.
        for (int i = 0; i < 5 && player.Client->IsConnected() && player.Sent < messageCount; ++i) {
          player.Client->SendMessageAndAddToPendingQueue(
              PlainUdpMessage(StrictlyOrderedSequenceNumber, std::to_string(player.Sent++)));
        }
        while (const auto message = player.Client->RemoveNextMessageInQueue()) {
          EXPECT_EQ(PlainUdpMessage::TextOf(*message), std::to_string(player.Answered++));
        }
        allDone = allDone && player.Answered == messageCount && player.Manager->CountWaiting() == 0;
      }
      return allDone;
    });
    ASSERT_TRUE(isDone);
    for (Player& player : players) {
      EXPECT_EQ(player.ConnectedTimes, 1);
      player.Client->Disconnect();
    }
    // What is still under way belongs to the players who left.
    std::this_thread::sleep_for(BadNetwork.OneWayLatency + BadNetwork.Jitter);
    // The relay isn't given the manual clock, so the wait before this is in real time: 20 + 200 =
    // 220 ms.
    host.ForgetPeers();
  }
}

}  // namespace
