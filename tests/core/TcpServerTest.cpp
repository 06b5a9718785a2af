/*
 * Runs a TcpServer on the loopback address against TcpStream clients and raw sockets. TcpHouse
 * owns the I/O thread and the server, and Next() takes one event at a time and leaves it in Last,
 * from where tests get the client's id for Send, Close, Welcome and DoubtLine. A client counts as
 * a stranger until it is welcomed, and much here turns on how differently the two are treated. The
 * rule for a full house is tested by itself on plain links, without sockets.
 */
#include "core/net/TcpServer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/net/Asio.h"
#include "core/net/FrameSplitter.h"
#include "core/net/Strangers.h"
#include "core/net/TcpStream.h"
#include "support/Network.h"

namespace {
using namespace nimbrel::core;
using nimbrel::tests::WaitFor;

struct TcpHouse : testing::Test {
  // What has come in next: a text, or "gone".
  std::string Next() {
    // Kept outside the lambda, because the attempt that succeeds has already taken the event from
    // the server.
    std::optional<TcpServer::Event> event;
    if (!WaitFor([&] { return (event = Server.RemoveNextEvent()).has_value(); })) return "nothing";
    Last = *event;
    return event->Message ? std::string(event->Message->begin(), event->Message->end()) : "gone";
  }
  std::unique_ptr<TcpStream> Connect() {
    // UpWith::Connection makes the stream count as up without waiting for bytes, which this server
    // does not send on its own.
    auto stream = std::make_unique<TcpStream>(Io, Time, Loggers::NetworkParty, "127.0.0.1",
                                              Server.GetAddress().Port, TcpStream::UpWith::Connection);
    stream->Connect({});
    WaitFor([&] { return stream->IsConnected(); });
    return stream;
  }
  static ByteView View(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
  }

  ManualClock Time;
  // Declared before Server, so the server is destroyed while the I/O thread still exists.
  IoThread Io;
  // Port 0 lets the system choose a free one. Clients ask GetAddress() for it.
  TcpServer Server{Io, Loggers::NetworkParty, Endpoint::FromText("127.0.0.1", 0)};
  TcpServer::Event Last;
};

TEST_F(TcpHouse, ExchangesMessagesWithEachClientUntilEitherSideLeaves) {
  const auto a = Connect(), b = Connect();
  a->SendData(View("from a"));
  EXPECT_EQ(Next(), "from a");
  const TcpServer::Event fromA = Last;
  EXPECT_EQ(fromA.At, Server.GetAddress());
  b->SendData(View("from b"));
  EXPECT_EQ(Next(), "from b");
  EXPECT_NE(Last.Client, fromA.Client);
  EXPECT_NE(Last.From, fromA.From);

  // What was said before the end still arrives.
  const std::string last(1 << 20, 'x');
  Server.Send(fromA.Client, View(last));
  // Close must let the megabyte queued before it go out, while what is sent afterwards is dropped.
  Server.Close(fromA.Client);
  Server.Send(fromA.Client, View("too late"));
  EXPECT_TRUE(WaitFor([&] { return a->IsDisconnected(); }));
  EXPECT_EQ(a->RemoveNextMessageInQueue().value().Bytes.size(), last.size());
  EXPECT_FALSE(a->HasMessageInQueue());
  EXPECT_EQ(Next(), "gone");
  EXPECT_EQ(Last.Client, fromA.Client);

  b->Disconnect();
  EXPECT_EQ(Next(), "gone");
  EXPECT_NE(Last.Client, fromA.Client);
}

TEST_F(TcpHouse, ManyThatStaySilentKeepNobodyOut) {
  const auto known = Connect();
  known->SendData(View("hello"));
  EXPECT_EQ(Next(), "hello");
  const TcpServer::ClientId first = Last.Client;
  Server.Welcome(first);
  std::vector<std::unique_ptr<TcpStream>> silent;
  // With 210 strangers the first ten have to leave, so 200 may stay.
  for (int i = 0; i < 210; ++i) silent.push_back(Connect());
  // Those who came first have to go, but for the one who is known.
  for (int i = 1; i <= 10; ++i) {
    EXPECT_EQ(Next(), "gone");
    // Ids rise by one with each arrival, so first + 1 to first + 10 are the oldest silent ones.
    EXPECT_EQ(Last.Client, first + i);
  }
  silent.back()->SendData(View("at last"));
  EXPECT_EQ(Next(), "at last");
  known->SendData(View(std::string(TcpServer::MaxMessageLength, 'x')));
  EXPECT_EQ(Next().size(), TcpServer::MaxMessageLength);
  // One byte more than a stranger may send in a message, although the known client has just sent
  // the full MaxMessageLength.
  silent.back()->SendData(View(std::string(TcpServer::MaxFirstLength + 1, 'x')));
  EXPECT_EQ(Next(), "gone") << "a stranger says little";
}

TEST_F(TcpHouse, ClientsTakeTurns) {
  const auto loud = Connect(), quiet = Connect();
  // Runs until the I/O thread has nothing left to catch up on, so that the order of events depends
  // on the server's turns and not on timing.
  const auto arrive = [&] {
    while (Io.CatchUp()) {
    }
  };
  loud->SendData(View("hello"));
  EXPECT_EQ(Next(), "hello");
  Server.Welcome(Last.Client);  // of a stranger only one message may wait
  for (const char* text : {"1", "2", "3"}) loud->SendData(View(text));
  arrive();
  EXPECT_EQ(Next(), "1");
  quiet->SendData(View("quiet"));
  arrive();
  // The loud client was already in line with 2 when the quiet one spoke. Its 3 has to queue again
  // behind the quiet one.
  EXPECT_EQ(Next(), "2");
  EXPECT_EQ(Next(), "quiet");
  EXPECT_EQ(Next(), "3");

  // However many speak from one address.
  std::vector<std::unique_ptr<TcpStream>> crowd;
  for (int i = 0; i < 5; ++i) (crowd.emplace_back(Connect()))->SendData(View("crowd"));
  arrive();
  asio::io_context context;
  asio::ip::tcp::socket other(context, ToAsio<asio::ip::tcp::endpoint>(Endpoint::FromText("127.0.0.2", 0)));
  other.connect(ToAsio<asio::ip::tcp::endpoint>(Server.GetAddress()));
  asio::write(other, asio::buffer(FrameMessage(View("other"))));
  arrive();
  EXPECT_EQ(Next(), "crowd");
  EXPECT_EQ(Next(), "other");
  EXPECT_EQ(Next(), "crowd");
}

TEST(Strangers, AFullHouseTakesFromTheAddressThatHasMost) {
  // Has the members that MakeRoom works with, in place of a real connection.
  struct Link {
    Endpoint From;
    std::size_t StrangersBefore = 0;
    bool IsKnown = true, HasEnded = false;
    void End() { HasEnded = true; }
  };
  std::map<int, std::shared_ptr<Link>> links;
  const auto at = [](const char* address) { return Endpoint::FromText(address, 1); };
  for (int i = 0; i < 20; ++i)
    links[i] = std::make_shared<Link>(Link{at(i % 10 == 9 ? "10.0.0.2" : i == 0 ? "10.0.0.3" : "10.0.0.1")});
  OnceAMinute fullHouse;
  // Gives the number of the link that was ended, 100 if there was room without that, and -1 if the
  // newcomer was turned away. Ended links stay in the map, so the house remains full from call to
  // call.
  const auto comesIn = [&](const char* address) {
    const bool isLetIn = MakeRoom(links, 20, at(address), Loggers::NetworkParty, fullHouse).has_value();
    for (const auto& [number, link] : links) {
      if (std::exchange(link->HasEnded, false)) return number;
    }
    return isLetIn ? 100 : -1;
  };
  // The newcomer's own address has most links already, so nobody leaves for it.
  EXPECT_EQ(comesIn("10.0.0.1"), -1);
  EXPECT_EQ(comesIn("10.0.0.2"), 18) << "the latest of the many";
  links[0]->IsKnown = false;
  EXPECT_EQ(comesIn("10.0.0.1"), -1) << "nor does one of the many drive out who comes alone";
  links[0]->IsKnown = true;
  links[3]->IsKnown = links[5]->IsKnown = false;
  // Of the two strangers, link 5 had another before it and link 3 had none. That makes 5 the one
  // to go.
  links[5]->StrangersBefore = 1;
  EXPECT_EQ(comesIn("10.0.0.2"), 5) << "strangers first, but not the one who came alone";
  links[3]->IsKnown = true;
  // Now 19 of 20 places are taken, so even the address with most links gets in.
  links.erase(5);
  EXPECT_EQ(comesIn("10.0.0.1"), 100);
}

TEST(TcpServer, LeavesItsPortFreeWhateverItsProgramHasStarted) {
  IoThread io;
  std::optional<TcpServer> server;
  server.emplace(io, Loggers::NetworkParty, Endpoint::FromText("127.0.0.1", 0));
  const Endpoint address = server->GetAddress();
  // The child outlives the server. If it inherited the listening socket, the port would stay taken
  // and the second emplace would throw.
  ASSERT_EQ(std::system("sleep 2 >/dev/null 2>&1 &"), 0);
  server.reset();
  EXPECT_NO_THROW(server.emplace(io, Loggers::NetworkParty, address));
}

// Both take nothing for longer than the doubt allows. One was there in between.
TEST_F(TcpHouse, WhoIsDoubtedHasToGoUnlessItTakesWhatWasSent) {
  using asio::ip::tcp;
  asio::io_context context;
  tcp::socket lost(context), back(context);
  const std::string much(1 << 20, 'x');
  const auto connect = [&](tcp::socket& one) {
    one.open(tcp::v4());
    // A small buffer, set before connecting, keeps the system from swallowing the megabyte for a
    // client that does not read.
    one.set_option(asio::socket_base::receive_buffer_size(4096));
    one.connect(ToAsio<tcp::endpoint>(Server.GetAddress()));
    asio::write(one, asio::buffer(FrameMessage(View("hello"))));
    EXPECT_EQ(Next(), "hello");
    Server.Welcome(Last.Client);
    Server.DoubtLine(Last.Client);
    Server.Send(Last.Client, View(much));
    return Last.Client;
  };
  const TcpServer::ClientId lostId = connect(lost), backId = connect(back);
  std::this_thread::sleep_for(std::chrono::seconds(4));
  std::string taken(FrameMessage(View(much)).size(), ' ');
  // Taking all that was sent clears the doubt about this client. The other one has still read
  // nothing.
  asio::read(back, asio::buffer(taken));
  std::this_thread::sleep_for(std::chrono::seconds(3));
  // This client is stuck again from here on, but no longer doubted, so even the seven seconds
  // below must not end it.
  Server.Send(backId, View(much));
  EXPECT_EQ(Next(), "gone");
  EXPECT_EQ(Last.Client, lostId);
  std::this_thread::sleep_for(std::chrono::seconds(7));
  EXPECT_FALSE(Server.RemoveNextEvent());
}

TEST_F(TcpHouse, WhoAnnouncesTooMuchOrTakesNothingHasToGo) {
  using asio::ip::tcp;
  asio::io_context context;
  tcp::socket greedy(context), deaf(context);
  const auto server = ToAsio<tcp::endpoint>(Server.GetAddress());
  greedy.connect(server);
  // Announces 0x00010001 = 65,537 bytes, too many for a stranger. The size is given because the
  // text contains zeros.
  asio::write(greedy, asio::buffer("\0\1\0\1", 4));
  EXPECT_EQ(Next(), "gone");

  deaf.connect(server);
  asio::write(deaf, asio::buffer(FrameMessage(View("hello"))));
  EXPECT_EQ(Next(), "hello");
  const std::string much(1 << 20, 'x');
  // Twenty megabytes for a client that reads none of them: what piles up on the server has to hit
  // a limit.
  for (int i = 0; i < 20; ++i) Server.Send(Last.Client, View(much));
  EXPECT_EQ(Next(), "gone");

  // Nor may many together hold what each of them could.
  std::vector<tcp::socket> many;
  int gone = 0;
  for (int i = 0; i < 40; ++i) {
    many.emplace_back(context).connect(server);
    asio::write(many.back(), asio::buffer(FrameMessage(View("hello"))));
    while (Next() == "gone") ++gone;
    // The loop above stopped at the new client's hello, so Last is that client and not one that
    // has gone. Three megabytes for each of forty make 120 in all.
    for (int part = 0; part < 3; ++part) Server.Send(Last.Client, View(much));
  }
  EXPECT_GT(gone, 0);
}

}  // namespace
