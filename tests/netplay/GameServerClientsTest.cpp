/*
 * Takes a game server's handling of its clients through whole conversations: the reliable UDP
 * manager alone against fixed bytes, then GameServerClients with simulated players, with datagrams
 * made by hand, and at last over real sockets. In the simulation both directions pass through
 * Post, which lets a LagPlan delay, lose or double them, while Play advances a manual clock and
 * delivers what is due. A CONNECT is answered with a sealed PING_CLIENT, and only its echo wins a
 * place, which Accept then hands out. Player echoes by itself; tests built on LoneServer must send
 * its Answer back.
 */
#include "netplay/GameServerClients.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <numeric>

#include "core/net/TarnixUdpClient.h"
#include "core/net/UdpRelay.h"
#include "netplay/VornUDPMessage.h"
#include "netplay/messages/GameNetworkingSerializer.h"
#include "support/Allocations.h"
#include "support/Hex.h"
#include "support/Network.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::netplay::gameserver;
using namespace std::chrono_literals;
using core::Loggers;
using testing::ElementsAre;

GameServerMessage Message(MessageType type) {
  GameServerMessage message;
  message.type = type;
  return message;
}
GameServerMessage ConnectMessage(const std::string& playerId) {
  GameServerMessage message = Message(MessageType::CONNECT);
  message.connectionRequest = {.playerId = playerId, .authToken = "t"};
  return message;
}
GameServerMessage Vote(int x) {
  GameServerMessage message = Message(MessageType::MAP_VOTING);
  message.mapVoteMessage = {.x = x};
  return message;
}
// A frame of a match that needs three datagrams.
GameServerMessage BigState() {
  GameServerMessage message = Message(MessageType::SERVER_STATE);
  message.stateData = core::Bytes(1200, 0xA5);
  return message;
}

// The handshake uses up two sequence numbers, 1 for P2P_CONNECT and 2 for P2P_CONNECTED_TO_SERVER,
// so the CONNECT of the game goes out as 3. Tests that build a CONNECT by hand use 3 for that
// reason.
TEST(VexmoorReliableUdp, ShakesHandsAndAcknowledgesInTheseBytes) {
  core::ManualClock clock;
  VexmoorReliableUdpManager manager(clock, Loggers::NetworkUdp, "p1");
  std::vector<std::string> written;
  manager.Setup([&](core::ByteView datagram) { written.push_back(tests::ToHex(datagram)); },
                [](const core::MessageReceived&) {});
  const auto receive = [&](const char* bytes) {
    manager.OnReceiveDatagram(tests::FromHex(bytes), clock.Now());
  };
  EXPECT_FALSE(manager.LogConstructedSyn);
  manager.SendSynMessage();
  EXPECT_TRUE(manager.LogConstructedSyn);
  receive("08 0B 62 02 08 01");
  receive("08 0B 62 02 08 02");
  EXPECT_TRUE(manager.HasTwoWayCommunication());
  manager.SendMessageWhole(VornUDPMessage(ConnectMessage("p1")));
  // Of these three datagrams only this one, a message with number 1, is answered: 08 0B 62 02 08
  // 01 is type 11 with a body that names number 1.
  receive("08 01 10 01");
  receive("08 0B");              // acknowledges nothing
  receive("08 07 10 02 22 01");  // broken: not acknowledged
  EXPECT_THAT(written, ElementsAre("08 0D 10 01 72 04 0A 02 70 31", "08 0F 10 02",
                                   "08 01 10 03 2A 09 0A 02 70 31 10 00 22 01 74", "08 0B 62 02 08 01"));
}

TEST(VexmoorReliableUdp, CutsAndJoinsLongMessages) {
  core::ManualClock clock;
  VexmoorReliableUdpManager from(clock, Loggers::NetworkUdp), to(clock, Loggers::NetworkUdp);
  std::vector<core::Bytes> written, applied;
  std::vector<std::string> answers;
  from.Setup([&](core::ByteView datagram) { written.emplace_back(datagram.begin(), datagram.end()); },
             [](const core::MessageReceived&) {});
  to.Setup([&](core::ByteView datagram) { answers.push_back(tests::ToHex(datagram)); },
           [&](const core::MessageReceived& message) { applied.push_back(message.Bytes); });

  GameServerMessage events = Message(MessageType::RELIABLE_SERVER_STATE);
  events.sequenceNumber = 1;
  // The envelope takes 8 bytes: two each for the type, the sequence number, the tag of eventData
  // and its length. That makes exactly 950, which two pieces of 475 use up.
  events.eventData = core::Bytes(950 - 8, 0xA5);
  const core::Bytes whole = GameNetworkingSerializer::Serialize(events);
  ASSERT_EQ(whole.size(), 950u);
  from.SendMessage(VornUDPMessage(events));
  ASSERT_EQ(written.size(), 3u);
  // Behind type and sequence number stand the fields 27 to 30: 1, then index 2 of 3 pieces, then a
  // payload of length zero. The empty piece still counts towards the three.
  EXPECT_EQ(tests::ToHex(written[2]), "08 14 10 01 D8 01 01 E0 01 02 E8 01 03 F2 01 00");
  // The last piece comes first, and piece 0 comes once more at the end. The message is applied
  // once but acknowledged twice, since a sender that missed the first acknowledgement would go on
  // resending.
  for (const int i : {2, 0, 1, 0}) to.OnReceiveDatagram(written[static_cast<std::size_t>(i)], clock.Now());
  EXPECT_THAT(applied, ElementsAre(whole));
  EXPECT_THAT(answers, ElementsAre("08 0B 62 02 08 01", "08 0B 62 02 08 01"));
}

// A client's side as the game plays it, over whatever brings its datagrams to the server.
struct Player {
  core::Endpoint Address;
  VexmoorReliableUdpManager Manager;
  std::vector<GameServerMessage> Received;
  bool HasAsked = false;

  Player(const core::Clock& clock, std::uint16_t port, core::ReliableUdpManager::WriteDatagram write)
      : Address(core::Endpoint::FromText("10.0.0.1", port)), Manager(clock, Loggers::NetworkUdp, "p") {
    // The handler holds this, so a Player has to stay where it was built; Players keeps each
    // behind a unique_ptr.
    Manager.Setup(std::move(write), [this](const core::MessageReceived& received) {
      GameServerMessage message = GameNetworkingSerializer::Deserialize(received.Bytes);
      // The server's question goes back unchanged and stays out of Received. Without the echo the
      // player would not be let in.
      if (message.type == MessageType::PING_CLIENT) return Send(message);
      Received.push_back(std::move(message));
    });
    // This already writes a datagram, so Setup has to come before it.
    Manager.SendSynMessage();
  }
  void Send(GameServerMessage message) { Manager.SendMessageWhole(VornUDPMessage(std::move(message))); }
  void Update() {
    Manager.ResendMessagesTimedOutInQueue();
    // The exchange is reached only once the handshake is complete, so HasAsked stays false until
    // then and CONNECT is sent a single time. Resending it is left to the manager.
    if (Manager.HasTwoWayCommunication() && !std::exchange(HasAsked, true)) Send(ConnectMessage("p"));
  }
};

// A server and its players on a network of its own, in a time of its own.
struct ServerAndPlayers : testing::Test {
  // TakesNoMoreThanItsNumberOfClients relies on the 4: in the text of the log line, and in the two
  // places that are half of it.
  static constexpr std::size_t MaxClients = 4;

  // Server is initialized with the clock, and its callback works on the members up to SentTo, so
  // they all stand before it.
  core::ManualClock Time;
  core::LagPlan Lag{{.OneWayLatency = 20ms}};
  // Keyed by the time of arrival. A multimap inserts behind equal keys, so datagrams due at the
  // same moment arrive in the order they were posted.
  std::multimap<core::Time, std::function<void()>> UnderWay;
  std::map<core::Endpoint, std::unique_ptr<Player>> Players;
  std::map<core::Endpoint, std::size_t> SentTo;
  GameServerClients Server{Time, Loggers::NetworkUdp, MaxClients,
                           [this](const core::Endpoint& to, core::ByteView datagram) {
                             // Counted before the network may lose it: this is what the server
                             // spends on an address, not what gets there.
                             SentTo[to] += datagram.size();
                             Post(datagram, [this, to](const core::Bytes& bytes) {
                               // The player is looked up on arrival, not on sending. Whoever has
                               // taken over the address by then gets the datagram, and if nobody
                               // has it is dropped.
                               const auto player = Players.find(to);
                               if (player != Players.end()) {
                                 player->second->Manager.OnReceiveDatagram(bytes, Time.Now());
                               }
                             });
                           }};

  void Post(core::ByteView datagram, std::function<void(const core::Bytes&)> arrive) {
    // The plan calls back for each arrival, so a lost datagram leaves no entry and a doubled one
    // leaves two. Each entry owns a copy of the bytes, because the view is only good during the
    // call.
    Lag.Next([&](std::chrono::microseconds delay) {
      UnderWay.emplace(Time.Now() + delay,
                       [arrive, bytes = core::Bytes(datagram.begin(), datagram.end())] { arrive(bytes); });
    });
  }
  Player& Join(std::uint16_t port, const char* from = "10.0.0.1") {
    const auto address = core::Endpoint::FromText(from, port);
    auto& player = Players[address];
    // A second Join from the same address replaces the player there, while datagrams of the old
    // one that are under way still reach the server.
    player = std::make_unique<Player>(Time, port, [this, address](core::ByteView datagram) {
      Post(datagram, [this, address](const core::Bytes& bytes) { Server.OnReceiveDatagram(address, bytes); });
    });
    return *player;
  }
  // Plays frames until the condition holds, for a minute at most.
  bool Play(const std::function<bool()>& until) {
    // 1800 frames of 33 ms are 59.4 seconds. The condition is checked before each frame, so one
    // that already holds costs no time.
    for (int frame = 0; frame < 1800; ++frame) {
      if (until()) return true;
      Time.Advance(33ms);
      while (!UnderWay.empty() && UnderWay.begin()->first <= Time.Now()) {
        // Taken out before it runs, as an arrival may post answers and so change UnderWay.
        const auto arrive = std::move(UnderWay.begin()->second);
        UnderWay.erase(UnderWay.begin());
        arrive();
      }
      Server.Update();
      for (const auto& [address, player] : Players) player->Update();
    }
    return false;
  }
  void PlayFor(core::Ticks duration) {
    // The end is fixed when the lambda is made. Play's limit applies here too, so a longer
    // duration would be cut short without notice.
    Play([&, end = Time.Now() + duration] { return Time.Now() >= end; });
  }
  // Null if nobody was let in within Play's minute, so callers check the result.
  std::shared_ptr<GameServerConnection> Accepted() {
    std::shared_ptr<GameServerConnection> client;
    Play([&] { return (client = Server.Accept()) != nullptr; });
    return client;
  }
  // Goes past the simulated network: the server has handled the message when this returns.
  void Receive(const core::Endpoint& from, const GameServerMessage& message) {
    Server.OnReceiveDatagram(from, GameNetworkingSerializer::Serialize(message));
  }
};

TEST_F(ServerAndPlayers, EverythingOrderedArrivesOnceOverABadNetwork) {
  Lag = core::LagPlan(
      {.OneWayLatency = 60ms, .Jitter = 80ms, .PacketLossRate = 0.2, .PacketDoublingRate = 0.1, .Seed = 5});
  Player& player = Join(1);
  const auto client = Accepted();
  ASSERT_TRUE(client);
  for (int i = 0; i < 50; ++i) {
    player.Send(Vote(i));
    client->Send(Vote(i));
    client->Send(BigState());
  }
  // Accept leaves the CONNECT in the queue, so it comes out ahead of the votes.
  EXPECT_EQ(client->RemoveNextMessageInQueue()->Message.connectionRequest->authToken, "t");
  std::vector<int> up, down;
  std::size_t frames = 0;
  const auto isWhole = [&] {
    while (const auto received = client->RemoveNextMessageInQueue()) {
      const GameServerMessage& message = received->Message;
      if (message.mapVoteMessage) up.push_back(message.mapVoteMessage->x);
    }
    // Emptying Received with each look keeps a message from being counted twice.
    for (const GameServerMessage& message : std::exchange(player.Received, {})) {
      if (message.mapVoteMessage) down.push_back(message.mapVoteMessage->x);
      if (message.stateData == core::Bytes(1200, 0xA5)) ++frames;
    }
    return up.size() >= 50 && down.size() >= 50;
  };
  ASSERT_TRUE(Play(isWhole));
  std::vector<int> all(50);
  std::iota(all.begin(), all.end(), 0);
  // Comparing with 0 to 49 in order shows a lost, doubled or swapped vote alike.
  EXPECT_EQ(up, all);
  EXPECT_EQ(down, all);
  // A frame needs all three of its datagrams. With a fifth of them lost about half get through,
  // 0.8 * 0.8 * 0.8 = 0.51, so some 25 of 50 are to be expected.
  EXPECT_GT(frames, 10u) << "frames may be lost, but not all of them";
}

TEST_F(ServerAndPlayers, TellsTheTimeWithoutWaitingForAFrame) {
  Player& player = Join(1);
  const auto client = Accepted();
  ASSERT_TRUE(client);
  GameServerMessage ping = Message(MessageType::PING_SERVER);
  ping.ping = {.timestamp = 77};
  player.Send(ping);
  // Nobody fetches messages from the connection here, so the answer has to come from the server
  // itself.
  ASSERT_TRUE(Play([&] { return !player.Received.empty(); }));
  EXPECT_EQ(player.Received[0].ping->timestamp, 77);
  // The way back takes 20 ms, rounded up to a frame of 33 ms, which leaves ample room within the
  // 100 ms.
  EXPECT_GT(player.Received[0].ping->serverGameTimeMs, core::Milliseconds(Time.Now() - 100ms));
}

TEST_F(ServerAndPlayers, StrangersGetNeitherAPlaceNorMoreThanTheySend) {
  GameServerMessage recorded = ConnectMessage("p");
  recorded.sequenceNumber = 3;
  recorded.connectionRequest->authToken = std::string(32, 't');
  constexpr std::size_t Seal = 13;
  GameServerMessage guess = Message(MessageType::PING_CLIENT);
  guess.ping = {.timestamp = 1};
  for (std::uint16_t port = 1; port <= 5000; ++port) {
    const auto stranger = core::Endpoint::FromText("10.0.0.2", port);
    std::size_t sent = 0;
    for (const GameServerMessage& message : {recorded, guess, Message(MessageType::EXIT)}) {
      sent += GameNetworkingSerializer::Serialize(message).size();
      Receive(stranger, message);
    }
    Server.OnReceiveDatagram(stranger, core::Bytes(100, 0xFF));
    // Whatever a stranger sends, the answers may exceed it by 13 bytes at most. The 100 bytes of
    // rubbish are not counted as sent, so an answer to them would have to fit in there too.
    EXPECT_LE(SentTo[stranger], sent + Seal);
  }
  EXPECT_FALSE(Server.Accept());
  EXPECT_TRUE(Join(1).Received.empty());
  EXPECT_TRUE(Accepted()) << "a player finds a place among them";
}

// A server without a network, for whoever speaks to it in datagrams of its own making.
struct LoneServer {
  core::ManualClock Time;
  // Holds only the latest datagram, whoever it was for; the next one overwrites it.
  core::Bytes Answer;
  GameServerClients Server{Time, Loggers::NetworkUdp, 100,
                           [this](const core::Endpoint&, core::ByteView datagram) {
                             Answer.assign(datagram.begin(), datagram.end());
                           }};
  void Knock(const core::Endpoint& from) {
    GameServerMessage connect = ConnectMessage("p");
    connect.sequenceNumber = 3;
    Server.OnReceiveDatagram(from, GameNetworkingSerializer::Serialize(connect));
  }
};

TEST(GameServer, KeepsNothingForStrangers) {
  LoneServer one;
  // The first knock comes before the count, so that what is allocated once, such as the buffer of
  // Answer, is not taken for a leak.
  one.Knock(core::Endpoint::FromText("10.0.0.1", 1));
  const std::size_t before = tests::LiveBlocks();
  for (std::uint16_t port = 2; port < 300; ++port) one.Knock(core::Endpoint::FromText("10.0.0.2", port));
  EXPECT_EQ(tests::LiveBlocks(), before);
}

TEST(GameServer, ASealIsGoodForItsAddressAndForAMoment) {
  LoneServer one;
  const auto home = core::Endpoint::FromText("10.0.0.1", 1);
  one.Knock(home);
  // A copy, since later answers overwrite Answer.
  const core::Bytes seal = one.Answer;
  one.Server.OnReceiveDatagram(core::Endpoint::FromText("10.0.0.1", 2), seal);
  one.Server.OnReceiveDatagram(core::Endpoint::FromText("10.0.0.2", 1), seal);
  core::Bytes forged = seal;
  *std::ranges::find(forged, 'p') = 'q';  // somebody else's id
  one.Server.OnReceiveDatagram(home, forged);
  one.Time.Advance(20s);
  one.Server.OnReceiveDatagram(home, seal);
  // One look covers all four attempts: another port, another host, a changed id and a seal 20
  // seconds old.
  EXPECT_FALSE(one.Server.Accept());
  one.Knock(home);
  one.Time.Advance(9s);
  // Copied because the server may write its next answer into Answer while it still reads this
  // datagram.
  one.Server.OnReceiveDatagram(home, core::Bytes(one.Answer));
  EXPECT_TRUE(one.Server.Accept());
}

// Messages ahead of their turn have to wait for those before, which never come.
TEST(GameServer, BoundsWhatAllClientsTogetherMakeItHold) {
  LoneServer one;
  std::vector<std::shared_ptr<GameServerConnection>> clients;
  GameServerMessage early = Message(MessageType::MAP_VOTING);
  // The vote needs its body to be taken as a valid message; the 4000 bytes of controlData only
  // give it weight.
  early.mapVoteMessage.emplace();
  early.controlData = core::Bytes(4000, 0xA5);
  for (std::uint16_t port = 1; port <= 30; ++port) {
    const auto address = core::Endpoint::FromText("10.0.0.1", port);
    one.Knock(address);
    one.Server.OnReceiveDatagram(address, core::Bytes(one.Answer));
    clients.push_back(one.Server.Accept());
    // The first client sends nothing out of turn and must survive what the others do.
    if (port == 1) continue;
    // After a CONNECT with number 3 the next in turn is 4. Starting at 5 leaves a gap, so 995
    // messages of 4000 bytes, about 4 MB for each client, can't be delivered.
    for (early.sequenceNumber = 5; early.sequenceNumber < 1000; ++early.sequenceNumber) {
      one.Server.OnReceiveDatagram(address, GameNetworkingSerializer::Serialize(early));
    }
    one.Server.Update();
  }
  const auto isLost = [](const auto& client) { return client->IsDisconnected(); };
  EXPECT_FALSE(isLost(clients[0])) << "who holds nothing stays";
  const auto lost = std::ranges::count_if(clients, isLost);
  // Of 29 clients that pile up messages between 4 and 9 may stay.
  EXPECT_GE(lost, 20);
  EXPECT_LE(lost, 25) << "there is room for several";

  const std::size_t held = tests::LiveBlocks();
  // The vector still holds every connection, so the memory has to be given back on disconnecting
  // and not with the last pointer.
  for (const auto& client : clients) client->Disconnect();
  one.Server.Update();
  EXPECT_LT(tests::LiveBlocks() + 1000, held) << "whoever is gone leaves nothing behind";
}

TEST_F(ServerAndPlayers, AClientMayComeFromWhereAnotherOneVanished) {
  Join(1);
  const auto vanished = Accepted();
  ASSERT_TRUE(vanished);
  vanished->Send(Vote(1));
  Player& next = Join(1);  // in the place of the first
  // These go to the address where the newcomer is already knocking.
  for (int i = 2; i < 5; ++i) vanished->Send(Vote(i));
  const core::Time begin = Time.Now();
  const auto client = Accepted();
  ASSERT_TRUE(client);
  // Much sooner than the 15 seconds after which a silent client is given up: the newcomer itself
  // drives out the old connection.
  EXPECT_LE(Time.Now() - begin, 4s);
  EXPECT_TRUE(vanished->IsDisconnected());
  for (int i = 0; i < 5; ++i) client->Send(Vote(10 + i));
  PlayFor(2s);
  std::vector<int> heard;
  for (const GameServerMessage& message : next.Received) heard.push_back(message.mapVoteMessage->x);
  EXPECT_THAT(heard, ElementsAre(10, 11, 12, 13, 14)) << "and nothing that was meant for the first";
}

TEST_F(ServerAndPlayers, TakesNoMoreThanItsNumberOfClients) {
  for (std::uint16_t port = 1; port <= MaxClients; ++port) {
    Join(port);
    ASSERT_TRUE(Accepted());
  }
  int complaints = 0;
  core::SetLogOutput([&](core::LogSeverity, std::string_view line) {
    complaints += line.find("all 4 places are taken") != std::string_view::npos;
  });
  Join(100);
  PlayFor(5s);
  // The output refers to a local variable, so it is taken back before the test ends.
  core::SetLogOutput({});
  EXPECT_FALSE(Server.Accept());
  EXPECT_EQ(complaints, 1) << "however often it knocks";
  // One leaves; the newcomer still knocks.
  Players.begin()->second->Send(Message(MessageType::DISCONNECTED));
  // This is the player of port 100, whose CONNECT is still being resent when the place falls free.
  const auto last = Accepted();
  ASSERT_TRUE(last);
  // Nor does anybody wait for those who can't stay.
  last->Dismiss();
  Join(101);
  const core::Time before = Time.Now();
  EXPECT_TRUE(Accepted());
  EXPECT_LT(Time.Now() - before, 1s);
  // One address with all places keeps nobody out, but half of them are its own.
  for (const bool isLetIn : {true, true, false}) {
    Join(static_cast<std::uint16_t>(200 + Players.size()), "10.0.0.2");
    PlayFor(1s);
    EXPECT_EQ(Server.Accept() != nullptr, isLetIn);
  }
}

TEST_F(ServerAndPlayers, GivesUpOnThoseWhoFallSilentFloodOrNeverAcknowledge) {
  Player& player = Join(1);
  // Copied, because connect replaces the player and leaves the reference dangling.
  const core::Endpoint address = player.Address;
  const auto connect = [&] {
    Join(1);
    const auto client = Accepted();
    Players.erase(address);  // from here on the test speaks for it
    // Nothing late may arrive, or it would count as a sign of life or as an acknowledgement.
    UnderWay.clear();
    return client;
  };
  const auto isLost = [&](const std::shared_ptr<GameServerConnection>& client) {
    Server.Update();
    return client->IsDisconnected();
  };

  auto client = connect();
  // Sets the moment of the last sign of life to now, so that the limit can be tested to the tick.
  Receive(address, Message(MessageType::HEARTBEAT));
  Time.Advance(15000ms - core::Ticks(1));
  EXPECT_FALSE(isLost(client));
  Time.Advance(core::Ticks(1));
  EXPECT_FALSE(isLost(client)) << "it is told";
  EXPECT_TRUE(client->IsDismissed());
  Time.Advance(3s);
  EXPECT_TRUE(isLost(client));

  // Inputs that nobody fetches are dropped, ordered messages can't be.
  client = connect();
  GameServerMessage input;
  input.controlData.emplace();
  for (int i = 0; i < 1000; ++i) Receive(address, input);
  EXPECT_FALSE(isLost(client));
  GameServerMessage vote = Vote(1);
  // Number 4 is the next in turn after the CONNECT, so the vote is due at once and finds the queue
  // full.
  vote.sequenceNumber = 4;
  Receive(address, vote);
  EXPECT_TRUE(isLost(client));

  client = connect();
  // Nobody acknowledges these. The limit itself is still allowed; one more ends the connection.
  for (std::size_t i = 0; i < GameServerConnection::MaxWaitingMessages; ++i) client->Send(Vote(1));
  EXPECT_FALSE(isLost(client));
  client->Send(Vote(1));
  EXPECT_TRUE(isLost(client));
}

// The same over real sockets, with the client that the game uses.
TEST(GameServer, TalksWithAClientOverUdp) {
  const core::SystemClock clock;
  core::IoThread io;
  core::UdpSocket socket(io, Loggers::NetworkUdp);
  GameServerClients server(
      clock, Loggers::NetworkUdp, 1,
      [&](const core::Endpoint& to, core::ByteView datagram) { socket.SendTo(to, datagram); });
  // Port 0 lets the system choose a free one, which the client then learns from GetLocalEndpoint.
  socket.Open(
      core::Endpoint::FromText("127.0.0.1", 0),
      [&](const core::Endpoint& from, core::ByteView datagram) { server.OnReceiveDatagram(from, datagram); });
  core::TarnixUdpClient client(io, clock, Loggers::NetworkUdp, "127.0.0.1", socket.GetLocalEndpoint().Port,
                               std::make_unique<VexmoorReliableUdpManager>(clock, Loggers::NetworkUdp, "p1"));
  const auto send = [&](GameServerMessage message) {
    client.SendMessageAndAddToPendingQueue(VornUDPMessage(std::move(message)));
  };
  client.Connect([&] { send(ConnectMessage("p1")); });

  std::shared_ptr<GameServerConnection> connection;
  std::vector<std::string> up, down;
  std::size_t stateSize = 0;
  const bool isDone = tests::WaitFor([&] {
    client.Update();
    server.Update();
    while (const auto received = client.RemoveNextMessageInQueue()) {
      const GameServerMessage message = GameNetworkingSerializer::Deserialize(received->Bytes);
      down.emplace_back(describe::EnumName(message.type));
      // This client hands the question out like other messages, so the echo is up to the loop
      // here.
      if (message.type == MessageType::PING_CLIENT) send(message);
      if (message.type == MessageType::LOBBY_STATE) send(Vote(3));
      if (message.stateData) stateSize = message.stateData->size();
      if (message.stateData) send(Message(MessageType::EXIT));
    }
    if (!connection) connection = server.Accept();
    while (connection) {
      const auto received = connection->RemoveNextMessageInQueue();
      if (!received) break;
      up.emplace_back(describe::EnumName(received->Message.type));
      if (received->Message.type == MessageType::CONNECT) {
        connection->Send(Message(MessageType::CONNECT));
        GameServerMessage lobby = Message(MessageType::LOBBY_STATE);
        // Twenty names of 25 letters take over 500 bytes, more than one piece holds, so an ordered
        // message is cut up on its way as well.
        lobby.lobbyState.emplace().players.resize(20, {.username = "somebody with a long name"});
        connection->Send(lobby);
      }
      if (received->Message.type == MessageType::MAP_VOTING) connection->Send(BigState());
    }
    return up.size() == 3;
  });
  ASSERT_TRUE(isDone);
  EXPECT_THAT(up, ElementsAre("CONNECT", "MAP_VOTING", "EXIT"));
  EXPECT_THAT(down, ElementsAre("PING_CLIENT", "CONNECT", "LOBBY_STATE", "SERVER_STATE"));
  EXPECT_EQ(stateSize, 1200u);

  // Sent as bare data without a sequence number. Nobody calls Update on the server any more, so
  // the connection has to end as the datagram arrives.
  client.SendData(GameNetworkingSerializer::Serialize(Message(MessageType::DISCONNECTED)));
  EXPECT_TRUE(tests::WaitFor([&] { return connection->IsDisconnected(); }));
  client.Disconnect();
  // The receive callback refers to server, which is destroyed before socket, so the socket is
  // closed while both still exist.
  socket.Close();
  io.Run([] {});
}

}  // namespace
