/*
 * Tests the cutting of a byte stream into messages, and the client's TCP stream on top of it. A
 * message travels behind its length in four bytes, highest first. Peer plays the server with
 * blocking calls on the test's thread, while the stream under test works on the I/O thread, so the
 * tests wait for a state before they check it. Time for the heartbeat comes from a manual clock.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "core/net/Asio.h"
#include "core/net/FrameSplitter.h"
#include "core/net/TcpStream.h"
#include "support/Network.h"

namespace {
using namespace nimbrel::core;
using namespace nimbrel::tests;
using namespace std::chrono_literals;
using asio::ip::tcp;
using testing::ElementsAre;

ByteView View(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

TEST(FrameSplitter, CutsAtLengthsWhereverTheReadsEnd) {
  using namespace std::string_view_literals;
  // The first row splits a length over two reads: two zeros, then 0 and 2, give the length 2 and
  // the message {}. The four zeros after it are a message of length 0, which is handed on too.
  const struct {
    std::vector<std::string_view> Reads;
    std::vector<std::vector<std::string>> Messages;  // after each read
  } cases[] = {
      {{"\0\0"sv, "\0\2{}\0\0\0\0"sv}, {{}, {"{}", ""}}},
      {{"\0\0\0\1a\0\0\0\1b"sv}, {{"a", "b"}}},
      {{"\0\0\0\3a"sv, "b"sv, "c\0"sv, "\0\0\1d"sv}, {{}, {}, {"abc"}, {"d"}}},
  };
  for (const auto& row : cases) {
    FrameSplitter splitter;
    for (std::size_t i = 0; i < row.Reads.size(); ++i) {
      std::vector<std::string> messages;
      splitter.Add(View(row.Reads[i]),
                   [&](ByteView message) { messages.emplace_back(message.begin(), message.end()); });
      EXPECT_EQ(messages, row.Messages[i]);
    }
  }
  // The last one is 0x01000001 = 16,777,217. The length alone has to be refused, before any
  // content arrives, so the empty callback is never called.
  for (const auto impossible : {"\xff\xff\xff\xff"sv, "\x7f\xff\xff\xff"sv, "\1\0\0\1"sv}) {
    EXPECT_THROW(FrameSplitter().Add(View(impossible), {}), FrameError);
  }
  EXPECT_THAT(FrameMessage(View("{}")), ElementsAre(0, 0, 0, 2, '{', '}'));
}

// The server's end of a connection, used from the test's thread.
struct Peer {
  asio::io_context Context;
  tcp::acceptor Acceptor{Context, tcp::endpoint(asio::ip::address_v4::loopback(), 0)};
  tcp::socket Socket{Context};
  FrameSplitter Splitter;

  std::uint16_t GetPort() const { return Acceptor.local_endpoint().port(); }
  void Accept() { Socket = Acceptor.accept(); }
  void Send(std::string_view bytes) { asio::write(Socket, asio::buffer(bytes)); }
  // Everything up to the end of the stream.
  std::vector<std::string> ReadAll() {
    std::vector<std::string> messages;
    std::array<std::uint8_t, 1000> buffer;
    asio::error_code error;
    // At the end of the stream or on an error read_some returns 0, which ends the loop without an
    // exception.
    while (const auto size = Socket.read_some(asio::buffer(buffer), error)) {
      Splitter.Add({buffer.data(), size},
                   [&](ByteView message) { messages.emplace_back(message.begin(), message.end()); });
    }
    return messages;
  }
};

struct Tcp : testing::Test {
  // To be called once per test, as the promise can be fulfilled just once.
  std::unique_ptr<TcpStream> Connect(TcpStream::UpWith upWith) {
    auto stream =
        std::make_unique<TcpStream>(Io, Time, Loggers::NetworkSocial, "127.0.0.1", Server.GetPort(), upWith);
    stream->Connect([this] { TcpUp.set_value(); }, [this] { ++Disconnects; });
    // Blocks until the client has connected. Waiting for TcpUp afterwards makes sure that the
    // stream's own side has noticed as well.
    Server.Accept();
    TcpUp.get_future().wait();
    return stream;
  }

  ManualClock Time;
  IoThread Io;
  Peer Server;
  std::promise<void> TcpUp;
  // Atomic, because the stream's callback and the test may be on different threads.
  std::atomic<int> Disconnects = 0;
};

TEST_F(Tcp, KeepsTheOrderAndSendsTheLastWordsToo) {
  const auto stream = Connect(TcpStream::UpWith::Connection);
  std::vector<std::string> sent;
  for (int i = 0; i < 2000; ++i) {
    // Lengths from 1 to 103 bytes make frames and reads end at different places.
    sent.push_back(std::to_string(i) + std::string(i % 100, ' '));
    stream->SendData(View(sent.back()));
  }
  // Ends the stream behind the 2000 messages, which may still be queued. They must all arrive, and
  // nothing given later.
  stream->Disconnect();
  stream->SendData(View("too late"));
  EXPECT_EQ(Server.ReadAll(), sent);
  EXPECT_EQ(Disconnects, 1);
}

TEST_F(Tcp, CountsAsUpWithTheFirstBytesWhereTheServerMaySaySo) {
  const auto stream = Connect(TcpStream::UpWith::FirstBytes);
  // Dropped, not kept for later: at the end the server has read nothing but the first data.
  stream->SendData(View("too early"));
  stream->SendFirstData(View("it's me"));
  EXPECT_EQ(stream->GetState(), SocketState::Connecting);
  // One byte is enough to count as up, yet it still belongs to the stream: with the next three it
  // forms the length 2 of "hi".
  Server.Send(std::string_view("\0", 1));
  ASSERT_TRUE(WaitFor([&] { return stream->IsConnected(); }));
  Server.Send(std::string_view("\0\0\2hi", 5));
  ASSERT_TRUE(WaitFor([&] { return stream->HasMessageInQueue(); }));
  EXPECT_THAT(stream->RemoveNextMessageInQueue()->Bytes, ElementsAre('h', 'i'));

  // Closes just the server's sending direction, so that ReadAll can still collect what the client
  // sent.
  Server.Socket.shutdown(tcp::socket::shutdown_send);
  ASSERT_TRUE(WaitFor([&] { return Disconnects > 0; }));
  EXPECT_TRUE(stream->IsDisconnected());
  EXPECT_THAT(Server.ReadAll(), ElementsAre("it's me"));
  EXPECT_EQ(Disconnects, 1);
}

TEST_F(Tcp, EndsAtAnImpossibleLengthButKeepsWhatCameBefore) {
  const auto stream = Connect(TcpStream::UpWith::Connection);
  // A whole message "a", followed by a length that cannot be. The error ends the stream but must
  // not empty its queue.
  Server.Send(std::string_view("\0\0\0\1a\xff\xff\xff\xff", 9));
  ASSERT_TRUE(WaitFor([&] { return stream->IsDisconnected(); }));
  EXPECT_TRUE(stream->HasMessageInQueue());
}

TEST_F(Tcp, AsksForAHeartbeatAfterSilenceInEitherDirection) {
  const auto stream = Connect(TcpStream::UpWith::Connection);
  ASSERT_TRUE(WaitFor([&] { return stream->IsConnected(); }));
  Time.Advance(50000ms);
  EXPECT_FALSE(stream->ShouldSendKeepAlivePing());  // not wanted
  stream->SetShouldSendKeepAlivePing(true);
  EXPECT_TRUE(stream->ShouldSendKeepAlivePing());
  // We speak, the server doesn't.
  stream->SendData(View("x"));
  Time.Advance(50000ms - Ticks(1));
  // The yes above started the count anew. Otherwise the server's silence since the beginning would
  // give a yes here.
  EXPECT_FALSE(stream->ShouldSendKeepAlivePing());
  stream->SendData(View("x"));
  // We spoke a tick ago, but nothing has been received for the full 50 seconds, and one silent
  // direction is enough.
  Time.Advance(Ticks(1));
  EXPECT_TRUE(stream->ShouldSendKeepAlivePing());
  // Asking has an effect: a yes is given once per silence, so that the caller doesn't send a ping
  // at every check.
  EXPECT_FALSE(stream->ShouldSendKeepAlivePing());
}

}  // namespace
