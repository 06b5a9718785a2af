/*
 * Runs the UDP client against sockets on the loopback address, from the look-up of the host to the
 * loss of the connection. The network work happens on the I/O thread, while timeouts and resending
 * are driven by Update() and a manual clock, so a test has to advance Time and then call Update()
 * to see an effect. The client is Idle during the look-up, Connecting once it has begun to send,
 * and connected after the handshake.
 */
#include <gtest/gtest.h>

#include <future>

#include "core/net/TarnixUdpClient.h"
#include "support/Network.h"

namespace {
using namespace nimbrel::core;
using namespace nimbrel::tests;
using namespace std::chrono_literals;

struct UdpClient : testing::Test {
  std::unique_ptr<TarnixUdpClient> Client(std::uint16_t port) {
    auto client =
        std::make_unique<TarnixUdpClient>(Io, Time, Loggers::NetworkUdp, "127.0.0.1", port,
                                          std::make_unique<PlainReliableUdp>(Time, Loggers::NetworkUdp));
    client->Connect([this] { ++Connects; }, [this] { ++Disconnects; });
    return client;
  }

  ManualClock Time;
  IoThread Io;
  // Atomic, since callbacks may come from the I/O thread while the test reads the counts.
  std::atomic<int> Connects = 0, Disconnects = 0;
};

TEST_F(UdpClient, StaysGoneWhenCancelledDuringTheLookUp) {
  std::atomic<int> datagrams = 0;
  UdpSocket server(Io, Loggers::NetworkUdp);
  server.Open(Endpoint::FromText("127.0.0.1", 0), [&](const Endpoint&, ByteView) { ++datagrams; });

  // The look-up's answer has to queue behind this.
  std::promise<void> answer;
  // Blocks the I/O thread until the answer is set. The future is shared so that the handler can be
  // copied.
  Io.Post([wait = answer.get_future().share()] { wait.wait(); });
  const auto client = Client(server.GetLocalEndpoint().Port);
  // However long it takes, nothing times out.
  Time.Advance(1h);
  client->Update();
  EXPECT_EQ(client->GetState(), SocketState::Idle);
  client->Disconnect();
  // A second Disconnect must not report the end again: Disconnects stays at 1.
  client->Disconnect();
  // Has to happen before the test ends, or the I/O thread would wait for ever.
  answer.set_value();

  // Queues behind the look-up's answer, so the checks below see what the client made of it.
  Io.Run([] {});
  client->Update();
  EXPECT_TRUE(client->IsDisconnected());
  EXPECT_EQ(client->Out.GetTotalBytes(), 0);
  EXPECT_EQ(datagrams, 0);
  EXPECT_EQ(Connects, 0);
  EXPECT_EQ(Disconnects, 1);
}

TEST_F(UdpClient, GivesUpOnASilentServer) {
  UdpSocket silent(Io, Loggers::NetworkUdp);
  silent.Open(Endpoint::FromText("127.0.0.1", 0), [](const Endpoint&, ByteView) {});
  const auto client = Client(silent.GetLocalEndpoint().Port);
  // The 15 seconds don't run during the look-up. The clock may move once the first datagram is
  // out.
  ASSERT_TRUE(WaitFor([&] { return client->Out.GetTotalBytes() > 0; }));

  Time.Advance(15000ms - Ticks(1));
  client->Update();
  EXPECT_EQ(client->GetState(), SocketState::Connecting);
  Time.Advance(Ticks(1));
  client->Update();
  EXPECT_TRUE(client->IsDisconnected());
  EXPECT_EQ(Connects, 0);
}

TEST_F(UdpClient, NoticesWhenTheServerFallsSilent) {
  EchoHost host(Io, Time);
  const auto client = Client(host.GetPort());
  const PlainUdpMessage hello(UdpSequenceType::StrictlyOrderedSequenceNumber, "hello");
  client->SendMessageAndAddToPendingQueue(hello);  // too early: neither numbered nor kept
  ASSERT_TRUE(WaitFor([&] {
    // The handshake needs Update() to get on, so it is called at every attempt.
    client->Update();
    return client->IsConnected();
  }));
  client->SendMessageAndAddToPendingQueue(hello);
  ASSERT_TRUE(WaitFor([&] { return client->HasMessageInQueue(); }));
  EXPECT_EQ(PlainUdpMessage::TextOf(*client->RemoveNextMessageInQueue()), "hello");
  EXPECT_FALSE(client->RemoveNextMessageInQueue());
  // The two messages of the handshake and the greeting went out, and the acknowledgement of the answer.
  Io.Run([] {});
  // Four headers and the 15 characters of syn, syn-ack and hello. The acknowledgement has no text,
  // and the greeting sent too early must not show up in the sum.
  EXPECT_EQ(client->Out.GetTotalBytes(), static_cast<std::int64_t>(4 * PlainUdpMessage::HeaderSize +
                                                                   std::string("synsyn-ackhello").size()));

  Time.Advance(15000ms - Ticks(1));
  // Starts the 15 seconds anew. Without it the client would be gone after the next advance, almost
  // 30 seconds after the last datagram.
  client->ManuallyRefreshLastReadTimestampToNow();
  Time.Advance(15000ms - Ticks(1));
  client->Update();
  EXPECT_TRUE(client->IsConnected());
  Time.Advance(Ticks(1));
  client->Update();
  EXPECT_TRUE(client->IsDisconnected());
  EXPECT_EQ(Connects, 1);
  EXPECT_EQ(Disconnects, 1);
}

TEST_F(UdpClient, OutlivesAServerThatIsNotThere) {
  std::uint16_t port = 0;
  {
    // Opened to learn a free port and closed again, so that nobody listens there when the client
    // starts.
    UdpSocket gone(Io, Loggers::NetworkUdp);
    gone.Open(Endpoint::FromText("127.0.0.1", 0), {});
    port = gone.GetLocalEndpoint().Port;
  }
  const auto client = Client(port);
  ASSERT_TRUE(WaitFor([&] { return client->Out.GetTotalBytes() > 0; }));
  // The machine answers that nobody listens. Then the server starts.
  std::this_thread::sleep_for(20ms);
  UdpSocket late(Io, Loggers::NetworkUdp);
  std::atomic<bool> heard = false;
  late.Open(Endpoint::FromText("127.0.0.1", port), [&](const Endpoint& from, ByteView) {
    heard = true;
    // Acknowledges number 1, the client's syn, so that something comes back in and In rises above
    // 0.
    late.SendTo(from, PlainUdpMessage::Write(UdpSequenceType::Ack, 0, 1, {}));
  });
  EXPECT_TRUE(WaitFor([&] {
    // Half a second is the wait before a resend, so each attempt brings out the syn again, which
    // the late server can then hear.
    Time.Advance(500ms);
    // Without this the steps of 500 ms would reach the 15 second limit after thirty attempts.
    client->ManuallyRefreshLastReadTimestampToNow();
    client->Update();
    return heard && client->In.GetTotalBytes() > 0;
  }));
}

}  // namespace
