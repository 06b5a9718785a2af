/*
 * Plays a client's side of a match against a server's, both simulated in this process, and checks
 * how ClientMatch keeps up with the clock, sends inputs and takes in states and events. The
 * fixture is also the MatchOwner: it supplies the time and the controls and records what the match
 * sends and presents. Nothing travels by itself; a test runs both sessions, builds messages from
 * the server's with State or Reliable and hands them to OnMessage. Two more tests use LocalInputs
 * without a match around it, and one checks CreatePlayers.
 */
#include "netplay/match/ClientMatch.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/PlayerReceiver.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "netplay/VexmoorReliableUdpManager.h"
#include "netplay/VornUDPMessage.h"
#include "netplay/match/MatchPackets.h"
#include "netplay/match/MatchPlayers.h"
#include "support/Allocations.h"
#include "support/TestMatch.h"

namespace {

using namespace nimbrel;
using namespace nimbrel::netplay;
using namespace nimbrel::vexmoorcore;
using gameserver::GameServerMessage;
using gameserver::MessageType;
using testing::ElementsAre;

std::shared_ptr<const VornConfig> Peaceful(int countDown = 0) {
  return tests::TestRules([=](VornConfig& rules) {
    rules.CountDownFrames = countDown;
    // Far beyond the longest test here, which ends at frame 1802, so the storm doesn't interfere.
    rules.StormFramesToFirstAnnouncement = 30000;
  });
}

// The device of player 0, who has a team mate far away and an enemy beside him, and the match on its server.
struct ClientMatchTest : testing::Test, MatchOwner {
  tests::TestMatch Server{{0, 0, 1}, Peaceful()};
  tests::TestMatch Client{{0, 0, 1}, Peaceful(), tests::TestMatch::Client};
  // Built on the session of Client, which therefore stands before it. The members below are not
  // initialized yet while Match is constructed.
  ClientMatch Match{*Client.Session, static_cast<MatchOwner&>(*this)};

  std::int64_t StopWatch = 0, HalfRTT = 100;
  std::vector<InputPacket> Sent;
  int Confirmations = 0;
  std::vector<std::pair<int, std::size_t>> Presented;  // the frame of each event, and its kind
  std::size_t Fails = 0;                               // the kind whose presentation fails

  std::int64_t GetStopWatchTime() const override { return StopWatch; }
  std::int64_t GetHalfRTT() const override { return HalfRTT; }
  bool MayShiftClock() const override { return true; }
  void ReceiveMessages() override {}
  void Send(const GameServerMessage& message) override {
    // Inputs and confirmations come through the same call, so each is recognized by the field it
    // fills.
    Confirmations += message.confirmedStates.has_value();
    if (!message.controlData) return;
    hux::HuxBitStream stream(*message.controlData);
    Sent.push_back(InputPacket::Read(stream));
  }
  void ReadControls(VornInput& input, bool isShown) override {
    input.JoystickStrength = 7;
    // Marks in the packet which inputs were read for a frame that is shown.
    input.MapButton = isShown;
  }
  void HandleServerEvent(const VornEvent& event, int frame) override {
    if (event.index() == Fails) throw std::runtime_error("no such picture");
    Presented.emplace_back(frame, event.index());
  }
  void HandleEvent(const hux::HuxEvent<VornEntity>&) override {}

  core::Bytes Block(const std::vector<VornEvent>& events, bool reliable) {
    hux::HuxBitStream stream;
    // Encoded as player 0 is told it, since what an event contains may depend on its receiver.
    EncodeAllEvents(stream, events, PlayerReceiver(Server.Player(0)), reliable);
    return stream.ToByteArray();
  }
  // What the server tells after its current frame.
  GameServerMessage State() {
    // As if the client had confirmed nothing since frame 0.
    FramesById confirmed{{0, 0}, {1, 0}, {2, 0}};
    hux::HuxBitStream stream;
    StateHeader{Server.Session->GetFrameCounter()}.Write(stream);
    Server.Session->WriteStateDataForPlayer(Server.Player(0), stream, confirmed,
                                            Server.Session->GetEntitiesToWrite(Server.Player(0), confirmed));
    GameServerMessage message;
    message.type = MessageType::SERVER_STATE;
    message.stateData = stream.ToByteArray();
    // Each state carries a pickup, so Presented tells which states had their events read, and in
    // what order.
    message.eventData = Block({PickupEvent{}}, false);
    return message;
  }
  GameServerMessage Reliable(const std::vector<VornEvent>& events) {
    GameServerMessage message;
    message.type = MessageType::RELIABLE_SERVER_STATE;
    message.eventData = Block(events, true);
    return message;
  }
};

// Positions in the VornEvent variant, which have to follow when its alternatives are reordered.
constexpr std::size_t Killed = 1, Pickup = 4, GameOver = 5, WeaponHit = 13;

// The server is past nearly all of the others. What the controls hold back until a frame is shown stands in
// the last one.
TEST_F(ClientMatchTest, CatchesUpInOneStepAndSendsOnlyInputsThatAreStillDue) {
  Client.Run(27);
  for (const int second : {1, 60}) {
    Sent.clear();
    // The second turn jumps from frame 32 to 1802 in a single Step.
    StopWatch = 1000 * second;
    EXPECT_TRUE(Match.Step());
    const int frame = 30 * second + 2;
    EXPECT_EQ(Client.Session->GetFrameCounter(), frame);
    // All three hold the same four inputs, newest first: for frame 32 these are 34, 33, 32 and 31.
    // The frames skipped on the way send nothing of their own.
    ASSERT_EQ(Sent.size(), 3u) << "copies, as datagrams get lost";
    for (const InputPacket& packet : Sent) {
      ASSERT_EQ(packet.Inputs.size(), 4);
      for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(packet.Inputs[i].Frame, frame + 2 - i);
        EXPECT_EQ(packet.Inputs[i].JoystickStrength, 7);
        EXPECT_EQ(packet.Inputs[i].MapButton, i == 0);
      }
    }
    EXPECT_FALSE(Match.Step()) << "nothing is due";
  }
}

// The match has come to frame 100. States arrive out of order, one of them twice, and two disagree.
TEST_F(ClientMatchTest, TakesStatesInTheirOrderAndRewindsOnce) {
  std::map<int, GameServerMessage> states;
  while (Server.Session->GetFrameCounter() < 101) {
    Server.Run();
    const int frame = Server.Session->GetFrameCounter();
    const bool nudged = frame == 95 || frame == 97;
    // The shift is only there for the snapshot and is taken back after it, so the server's match
    // stays on its course and just these two states disagree with the client.
    if (nudged) Server.State(0).Position.X += FixedMath::One;
    states[frame] = State();
    if (nudged) Server.State(0).Position.X -= FixedMath::One;
  }
  Client.Run(100);
  // 101 lies ahead of the client's frame 100. It stays in the buffer, its pickup is not presented,
  // and 97 remains the highest frame received.
  for (const int frame : {101, 95, 97, 95, 72, 73}) Match.OnMessage(states.at(frame));
  Match.States.ApplyServerState(true);

  EXPECT_THAT(Presented, ElementsAre(std::pair(72, Pickup), std::pair(73, Pickup), std::pair(95, Pickup),
                                     std::pair(95, Pickup), std::pair(97, Pickup)));
  EXPECT_EQ(Match.States.GetBufferedStates(), 1);
  EXPECT_EQ(Match.States.GetPacketsOutOfOrder(), 1);
  EXPECT_EQ(Match.States.GetMaxServerFrameReceived(), 97);
  EXPECT_EQ(Match.States.GetConsumedServerStates(), 2);
  // Both disagreements are settled by one rewind, which ends at frame 100 again.
  EXPECT_EQ(Match.States.GetRewinds(), 1);
  EXPECT_EQ(Client.Session->GetFrameCounter(), 100);

  // Everybody around was simulated again, and whoever belongs to the player, each once.
  std::vector<const VornEntity*> again(Client.Session->GetSyncResult().GetEntitiesUpdated().begin(),
                                       Client.Session->GetSyncResult().GetEntitiesUpdated().end());
  std::sort(again.begin(), again.end());
  // Among sorted pointers equal ones are neighbours, so this finds an entity that was simulated
  // twice.
  EXPECT_EQ(std::adjacent_find(again.begin(), again.end()), again.end());
  for (const VornEntity* expected : std::initializer_list<const VornEntity*>{
           &Client.Player(0), &Client.Player(1), &Client.Player(2), Client.Session->GetStorm()}) {
    EXPECT_TRUE(std::binary_search(again.begin(), again.end(), expected)) << expected->ToString();
  }
}

// What it hears then still reaches the present: at the next frame that may rewind, or before it is too late.
TEST_F(ClientMatchTest, OwesARewindWhileItCatchesUp) {
  // With 1 the next frame may rewind. With 30 none may, and the rewind has to come all the same
  // before the frames run out.
  for (const int framesLater : {1, 30}) {
    const int rewinds = Match.States.GetRewinds();
    Server.Run(10);
    Client.Run(14);
    // Exists on the server alone, so the client can know of it only through the state.
    const VornLoot& loot = Server.Drop(VornLootType::Bow, 1, 0, 0);
    Match.OnMessage(State());
    Match.States.ApplyServerState(false);
    // The state is 4 frames old and would call for a rewind, but false forbids it for now.
    EXPECT_EQ(Match.States.GetRewinds(), rewinds);
    for (int i = 0; i < framesLater; ++i) {
      Client.Run();
      Match.States.ApplyServerState(i == 0 && framesLater == 1);
    }
    EXPECT_EQ(Match.States.GetRewinds(), rewinds + 1);
    const auto* seen = dynamic_cast<const VornLoot*>(Client.Session->GetEntityWithId(loot.GetId()));
    ASSERT_TRUE(seen);
    EXPECT_EQ(seen->GetCurrentState().LootType, VornLootType::Bow) << framesLater;
    while (Server.Session->GetFrameCounter() < Client.Session->GetFrameCounter()) Server.Run();
  }
}

TEST_F(ClientMatchTest, NothingBrokenStopsWhatComesBehindIt) {
  Server.Run(10);
  Client.Run(10);
  GameServerMessage cut = State(), noEvents = State();
  // One byte is too short for a state, while the pickup that comes along stays intact.
  cut.stateData->resize(1);
  noEvents.eventData->resize(0);
  Match.OnMessage(cut);
  Match.OnMessage(noEvents);
  cut.stateData->assign({10, 0, 0xFF, 0xFF});
  Match.OnMessage(cut);
  Match.States.ApplyServerState(true);
  // noEvents brings no pickup, so this one came with a broken state: events are read even where
  // the state can't be used.
  EXPECT_THAT(Presented, ElementsAre(std::pair(10, Pickup)));

  // Newer blocks come first. One event that can't be shown doesn't take the others along.
  Presented.clear();
  Fails = Killed;
  GameServerMessage broken = Reliable({VornPlayerKilledEvent{}});
  // Cut in the middle, so this block yields nothing, but the respawn that arrived before it must
  // still be presented.
  broken.eventData->resize(2);
  Match.OnMessage(Reliable({VornPlayerRespawnEvent{}}));
  Match.OnMessage(broken);
  Match.OnMessage(Reliable({VornPlayerKilledEvent{}, GameOverEvent{.ForTeam = 9}}));
  Match.States.ParseReliableServerEvents();
  const std::size_t respawn = VornEvent(VornPlayerRespawnEvent()).index();
  // The last block comes first. Its kill fails to be presented and is passed over, and the end of
  // the game behind it still gets through.
  EXPECT_THAT(Presented, ElementsAre(std::pair(10, GameOver), std::pair(10, respawn)));
}

TEST_F(ClientMatchTest, ShowsOfItsOwnSimulationOnlyWhatNeverTravels) {
  Client.Session->AddVornEvent(VornPlayerKilledEvent{});
  Client.Session->AddVornEvent(WeaponHitEvent{});
  Match.States.PresentOwnEvents();
  // The kill is for the server to tell and is dropped. A hit is shown from the client's own
  // simulation, and afterwards the list is empty.
  EXPECT_THAT(Presented, ElementsAre(std::pair(0, WeaponHit)));
  EXPECT_TRUE(Client.Session->GetAllServerEvents().empty());

  // A blow, the same after a rewind, and the next one.
  for (const int frame : {20, 19, 20, 30}) {
    Client.Session->AddVornEvent(WeaponHitEvent{.UserId = 1, .TargetId = 2, .Frame = frame});
    Match.States.PresentOwnEvents();
  }
  // One hit from above, then those of frames 20 and 30. Frame 19 and the second 20 pass for the
  // same blow, as a rewind may shift it slightly.
  EXPECT_EQ(Presented.size(), 3u);
  Client.Session->AddVornEvent(WeaponHitEvent{.UserId = 1, .TargetId = 3, .Frame = 30});
  Match.States.PresentOwnEvents();
  // Same user and same frame, but another target, so it is not a repetition.
  EXPECT_EQ(Presented.size(), 4u) << "it strikes all who stand there";
}

TEST_F(ClientMatchTest, OnlyConfirmsWhatItHearsOnceTheTeamIsOut) {
  StopWatch = 100;
  Match.Step();
  const std::size_t sent = Sent.size();
  EXPECT_GT(sent, 0u);
  Match.OnMessage(Reliable({GameOverEvent{.ForTeam = 0, .TeamPlacement = 1}}));
  StopWatch = 200;
  EXPECT_TRUE(Match.Step());
  EXPECT_EQ(Match.GetGameOver()->TeamPlacement, 1);
  // Player 1 shares team 0 with the local player and goes out with him; player 2 is in the other
  // team.
  EXPECT_TRUE(Client.State(1).Eliminated);
  EXPECT_FALSE(Client.State(2).Eliminated);

  Server.Run(10);
  Match.OnMessage(State());
  StopWatch = 500;
  EXPECT_TRUE(Match.Step());
  // Step still runs, but no inputs leave any more. The state that came in brings one confirmation
  // instead.
  EXPECT_EQ(Sent.size(), sent);
  EXPECT_EQ(Confirmations, 1);
  EXPECT_GT(Match.Inputs.GetEntitiesConfirmed(), 0u);
}

TEST_F(ClientMatchTest, TakesTheServersWordThatAShrineWasPaid) {
  Server.Run(200);
  Client.Run(200);
  const auto& shrine = dynamic_cast<const VornKeyShrine&>(*Client.Session->GetActiveShrines().at(0));
  GameServerMessage message = State();
  // Both sides have run 200 frames alike, so only this event can change the shrine.
  message.eventData = Block({ShrineLootDropEvent{.ShrineId = shrine.GetId()}}, false);
  Match.OnMessage(message);
  Match.States.ApplyServerState(true);
  EXPECT_EQ(shrine.LastPaidFrame, 200);
}

TEST_F(ClientMatchTest, AnAnswerToLeavingCountsEvenWhenItIsBroken) {
  GameServerMessage message;
  message.type = MessageType::EXIT;
  message.exitResponse.emplace().result = core::Bytes{0x01};
  // A result that can't be read gives a default event instead of an exception, so leaving works in
  // any case.
  EXPECT_EQ(ClientMatch::ReadExitResult(message).ForTeam, GameOverEvent().ForTeam);
  hux::HuxBitStream stream;
  EncodeEvent(stream, GameOverEvent{.ForTeam = 0, .TeamsLeft = 3}, PlayerReceiver(Server.Player(0)));
  message.exitResponse->result = stream.ToByteArray();
  const GameOverEvent event = ClientMatch::ReadExitResult(message);
  EXPECT_EQ(event.TeamsLeft, 3);
  // Not filled in above: it comes with encoding for the player whose team is out.
  EXPECT_TRUE(event.MainPlayerScore);
}

TEST(CreatePlayers, RefusesALobbyWithATeamThatTheModeLacks) {
  tests::TestMatch match({});
  // One below the first team, one past the last, and a number far out of range. The lobby is
  // refused before any player is created.
  for (const int team : {-1, match.Session->GetGameModeConfig().NumberOfTeams, 2'000'000'000}) {
    EXPECT_FALSE(CreatePlayers(*match.Session, {.players = {{.playerId = "p", .team = team}}}, "p", false));
  }
  EXPECT_TRUE(match.Session->GetAllPlayers().empty());
}

TEST(LocalInputs, KeepEverybodyStillDuringTheCountdown) {
  tests::TestMatch match({0}, Peaceful(5), tests::TestMatch::Client);
  LocalInputs inputs(*match.Session);
  // Presses what must be held back along with the map and the ping, which are allowed during the
  // countdown.
  const auto press = [](VornInput& input) {
    input.JoystickStrength = input.AttackJoystickStrength = 5;
    input.PrimaryAttackButton = input.LootPickupButton = input.MapButton = input.HasPing = true;
  };
  const auto submit = [&] {
    // Needs a frame that has no input yet; for one that has, SubmitInput returns null.
    hux::HuxBitStream stream(*inputs.SubmitInput(3, press)->controlData);
    return InputPacket::Read(stream).Inputs[0];
  };
  match.Run();
  const VornInput before = submit();  // acts at frame 4
  EXPECT_TRUE(before.MapButton && before.HasPing);
  EXPECT_FALSE(before.PrimaryAttackButton || before.LootPickupButton);
  EXPECT_EQ(before.JoystickStrength + before.AttackJoystickStrength, 0);
  EXPECT_FALSE(inputs.SubmitInput(3, press)) << "that frame has its input";
  match.Run();
  // One frame later the input acts at 2 + 3 = 5, where the countdown of 5 frames is over.
  EXPECT_TRUE(submit().PrimaryAttackButton);
}

TEST(LocalInputs, LeaveWithoutAskingForMemory) {
  tests::TestMatch match({0}, Peaceful(), tests::TestMatch::Client);
  LocalInputs inputs(*match.Session);
  const core::ManualClock clock;
  gameserver::VexmoorReliableUdpManager manager(clock, core::Loggers::NetworkUdp);
  std::size_t sent = 0, before = 0;
  manager.Setup([&](core::ByteView datagram) { sent += datagram.size(); }, {});
  for (int frame = 0; frame < 60; ++frame) {
    // The first 30 frames may allocate, as buffers grow to their size. From here on neither input,
    // sending nor the match itself may.
    if (frame == 30) before = tests::Allocations();
    const auto* message =
        inputs.SubmitInput(3, [=](VornInput& input) { input.JoystickStrength = frame % 8; });
    manager.SendMessageWhole(gameserver::VornUDPMessage(*message));
    match.Run();
  }
  // Over 8 bytes a frame on average, so the count of allocations isn't met by sending nothing.
  EXPECT_GT(sent, 60u * 8);
  EXPECT_EQ(tests::Allocations(), before);
}

}  // namespace
