/*
 * Follows the state of entities from the server's choice of what to send, through the bits, to a
 * client that reads them and simulates again. GetEntitiesToWrite picks entities by what a player
 * has confirmed, WriteStateDataForPlayer writes each as a whole state or as a change from a
 * confirmed frame, and ReadStateData applies them and gathers the outcome in a StateSyncResult.
 * Rewind and FastForward then carry a correction on to the present. A change can only be written
 * and read where the state it refers to is still stored, so the last tests are about how long
 * stored states stay.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/gear/ProjectileGear.h"
#include "support/ConsoleLines.h"
#include "support/TestMatch.h"
#include "vexmoorcore/Bits.h"

namespace {

using namespace nimbrel::vexmoorcore;
using namespace nimbrel::tests;
using Confirmed = FramesById;

// Its count of 1 lets later tests tell this state from an empty one, or from an update that sets
// the count to 0.
LootState SomeLoot() {
  LootState loot(Vector2D::FromDoubles(1.5, -2), VornLootType::Sword, 1);
  loot.LootContainer = 12;
  return loot;
}

TEST(StateUpdate, LooksLikeThisOnTheWire) {
  // A client without its player changes nothing, and takes the ids it is given.
  const auto rules = TestRules();
  const QuestConfig quests;
  const auto session = VornSession::CreateSession(1, false, *rules, &rules->Levels[0], 1, quests);
  VornPlayer& player = session->CreatePlayer({VornPlayerInfo()});
  for (int i = 0; i < 20; ++i) session->FixedUpdate(0, false);
  LootState state = SomeLoot();
  const std::vector<VornEntity*> loot = {session->CreateLoot(state, 0, 300, true)};
  HuxBitStream full, delta;
  session->WriteStateDataForPlayer(player, full, {}, loot);
  // Bits puts the number of bits in front of the bytes. These strings pin the format, so when one
  // of them changes, writer and reader have to change together.
  EXPECT_EQ(Bits(full),
            "143 2cd3080060000000"
            "80ff3f030000c07e2126");
  for (int i = 0; i < 5; ++i) session->FixedUpdate(0, false);
  // Confirmed at frame 20 and written at 25, the loot goes out as a change from 5 frames back.
  // Nothing about it has changed, so 31 bits do instead of 143.
  session->WriteStateDataForPlayer(player, delta, {{300, 20}}, loot);
  EXPECT_EQ(Bits(delta), "31 3cd37401");

  const auto header = [](const VornEntity& entity, int framesBack) {
    HuxBitStream stream;
    framesBack == 0 ? entity.WriteEntityHeader(stream, false)
                    : entity.WriteEntityHeaderDelta(stream, framesBack);
    return Bits(stream);
  };
  EXPECT_EQ(header(VornSawBow(300, 0, VornLootType::Sawbow), 200), "40 330d20c800");
  // std::stoi stops after the bit count. A whole header takes 12 bits: 1 for the flag, 7 for the
  // id and 4 for the type. A change has no type but a second flag and the frames back, which cost
  // 10 bits for 127 and 16 for 128.
  EXPECT_EQ(std::stoi(header(VornLoot(5, 0), 0)), 12);
  EXPECT_EQ(std::stoi(header(VornLoot(5, 0), 127)), 1 + 7 + 1 + 10);
  EXPECT_EQ(std::stoi(header(VornLoot(5, 0), 128)), 1 + 7 + 1 + 16);
}

TEST(StateUpdate, TellsAPlayerWhatItDoesntKnow) {
  TestMatch match({0, 0, 1, 1});
  match.Place(0, 0, 0);
  VornLoot& loot = match.Drop(VornLootType::Bow, 1, 0, 5);
  match.Run(10);
  VornPlayer& me = match.Player(0);
  Confirmed confirmed;
  // Everything counts as confirmed at frame 0, so nothing below is sent merely because the player
  // has never heard of it.
  for (const VornEntity* entity : match.Session->GetAllEntities()) confirmed.Set(entity->GetId(), 0);
  const auto told = [&](const VornEntity& entity) {
    const auto& entities = match.Session->GetEntitiesToWrite(me, confirmed);
    return std::find(entities.begin(), entities.end(), &entity) != entities.end();
  };
  // Writing also starts the pause before the same loot is sent again. The confirmed frame stays at
  // 0, so in the next checks it is the pause that keeps the loot back.
  const auto send = [&] {
    HuxBitStream stream;
    match.Session->WriteStateDataForPlayer(me, stream, confirmed,
                                           match.Session->GetEntitiesToWrite(me, confirmed));
  };

  EXPECT_FALSE(told(*match.Session->GetStorm()));
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(told(match.Player(i))) << i;
  EXPECT_TRUE(told(loot));
  send();
  const int sentAt = match.Session->GetFrameCounter();
  match.Run(15);
  EXPECT_FALSE(told(loot)) << "15 frames later";
  match.Run();
  EXPECT_TRUE(told(loot)) << "16 frames later";

  // Crates, houses and shrines are news only when they have changed.
  VornEntity& crate = *match.Session->GetEntityWithId(4);
  // The four players have ids 0 to 3, so 4 is the first thing made after them.
  ASSERT_EQ(crate.GetEntityType(), VornEntityType::EntityTypeLootContainer);
  EXPECT_FALSE(told(crate));
  AsBreakable(&crate)->TryBreak(match.Player(1), 0, 0);
  EXPECT_TRUE(told(crate));

  loot.PickedUp(0, 1, 1);
  EXPECT_TRUE(told(loot));
  send();
  confirmed.Set(loot.GetId(), match.Session->GetFrameCounter());
  // 20 frames are longer than the pause of 16, so what keeps the loot back now is the
  // confirmation.
  match.Run(20);
  EXPECT_FALSE(told(loot)) << "known to be gone";
  EXPECT_LT(sentAt, match.Session->GetFrameCounter());

  // An enemy who waits to come back is nobody's business, a team mate is.
  for (int i : {1, 2}) {
    match.State(i).Health = 0;
    match.State(i).RespawnTimer = 1000;
  }
  EXPECT_TRUE(told(match.Player(1)));
  EXPECT_FALSE(told(match.Player(2)));
}

TEST(StateUpdate, HasRoomFor127AndForAllPlayers) {
  TestMatch match({0, 0, 1});
  // A grid of 20 by 10 around the origin, with more loot than one update can hold. The players
  // must be among the 127 chosen however much loot competes with them.
  for (int i = 0; i < 200; ++i) match.Drop(VornLootType::Bow, 1, i % 20 - 10, i / 20 - 5);
  match.Run();
  const auto& entities = match.Session->GetEntitiesToWrite(match.Player(0), {});
  ASSERT_EQ(entities.size(), 127U);
  EXPECT_EQ(
      std::count_if(entities.begin(), entities.end(), [](VornEntity* entity) { return AsPlayer(entity); }),
      3);

  HuxBitStream stream;
  match.Session->WriteStateDataForPlayer(match.Player(0), stream, {}, entities);
  TestMatch client({0, 0, 1}, TestRules(), TestMatch::Client);
  // Brings the client to frame 1, where the server stands, so the update is read as 0 frames old.
  client.Run();
  StateSyncResult result;
  HuxBitStream received(stream.ToByteArray());
  EXPECT_EQ(client.Session->ReadStateData(received, 0, result), 127);
  EXPECT_EQ(result.GetEntitiesUpdated().size(), 127U);
}

TEST(StateUpdate, SendsTheWholeStateWhenTheConfirmedOneIsLost) {
  TestMatch server({0, 1}), client({0, 1}, TestRules(), TestMatch::Client);
  server.Run(10);
  client.Run(10);
  server.State(1).Health = 7;
  HuxBitStream stream;
  {
    const ConsoleLines lines;
    // Player 1 is said to be confirmed at frame 5, but no state of that frame is stored, so there
    // is nothing to take a change from. The server says so and writes the whole state, which the
    // health of 7 then proves.
    server.Session->WriteStateDataForPlayer(server.Player(0), stream, {{1, 5}}, {&server.Player(1)});
    EXPECT_EQ(lines, std::vector<std::string>{
                         " Cannot find stored state confirmed for id 1 type 1, last confirmed frame 5"});
  }
  HuxBitStream received(stream.ToByteArray());
  StateSyncResult result;
  client.Session->ReadStateData(received, 0, result);
  EXPECT_EQ(client.State(1).Health, 7);
}

// Knocked back twice with the same time left: only what became of the attack is new, and no change tells it.
TEST(StateUpdate, SendsTheWholeStateWhereAChangeDoesNotTellAll) {
  TestMatch server({0, 1}), client({0, 1}, TestRules(), TestMatch::Client);
  server.Run(10);
  client.Run(10);
  for (TestMatch* match : {&server, &client}) {
    match->State(1).KnockbackCounter = 5;
    // Both sides hold the same state for frame 10 and it is confirmed below, so a change could be
    // written. Only the flag set next speaks against it.
    match->Player(1).StoreCurrentState(10);
  }
  server.State(1).KnockbackCancelledAttack = true;
  HuxBitStream stream;
  server.Session->WriteStateDataForPlayer(server.Player(0), stream, {{1, 10}}, {&server.Player(1)});
  HuxBitStream received(stream.ToByteArray());
  StateSyncResult result;
  client.Session->ReadStateData(received, 0, result);
  EXPECT_TRUE(client.State(1).KnockbackCancelledAttack);
}

// A server's section, put together by hand.
class Section {
 public:
  // The count is written as given and not checked against what follows, so a section can promise
  // more than it holds.
  explicit Section(int count) { Stream.WriteInt(count, 3, false); }
  Section& Full(int type, int id) {
    // A clear first bit announces a whole state and a set one a change. The order of the fields
    // here must match the headers that entities write, or the rows below would fail for the wrong
    // reason.
    Stream.WriteBit(false);
    Stream.WriteInt(id, 4, false);
    Stream.WriteIntFixedBits(type, 4, false);
    return *this;
  }
  Section& Delta(int id, int framesBack) {
    Stream.WriteBit(true);
    Stream.WriteInt(id, 4, false);
    Stream.WriteBit(true);
    Stream.WriteInt(framesBack, 3, false);
    return *this;
  }
  Section& Gear(int type) {
    // Gear kinds travel as their distance from 9000. 9400 becomes 400, which fits into the 9 bits,
    // as these end at 511.
    Stream.WriteIntFixedBits(type - 9000, 9, false);
    return *this;
  }
  template <class State>
  Section& Body(const State& state) {
    state.Encode(Stream);
    return *this;
  }
  Section& Loot(int id) { return Full(VornEntityType::EntityTypeLoot, id).Body(SomeLoot()); }
  // Lets a chain of calls stand as the bytes of a table row. The calls return the section itself,
  // so they all write to one stream.
  operator std::vector<std::uint8_t>() const { return Stream.ToByteArray(); }
  HuxBitStream Stream;
};

TEST(StateUpdate, EndsWhereItCantBeRead) {
  using Type = VornEntityType;
  // An entry that can't be read has no known length, so reading ends there: the 500 before it
  // stays, the 501 behind it is never reached. A house is different, as its state can be read to
  // its end and skipped, so 501 still arrives.
  const struct {
    std::vector<std::uint8_t> Bytes;
    std::vector<int> Created;  // of the loot 500, 501 ...
    // How the first console line begins; empty when nothing may be written.
    const char* Line;
  } cases[] = {
      {Section(0), {}, ""},
      {Section(2).Loot(500).Loot(501), {500, 501}, ""},
      {Section(3).Loot(500).Delta(900, 1).Loot(501),
       {500},
       "Server gives me DELTA state about an entity I do not"},
      {Section(3).Loot(500).Delta(0, 3).Loot(501),
       {500},
       "Missing stored state for entity with id 0 of type 1, "},
      {Section(3).Loot(500).Full(Type::EntityTypePlayer, 90).Loot(501),
       {500},
       "Cannot find player with id 90"},
      {Section(3).Loot(500).Full(15, 90).Loot(501),
       {500},
       "Error Could not create empty state for entity 15."},
      {Section(3).Loot(500).Full(Type::EntityTypeGear, 90).Gear(9400).Loot(501),
       {500},
       "Error Could not create empty state for entity 2."},
      // What every match begins with is never announced: read and dropped.
      {Section(3).Loot(500).Full(Type::EntityTypeHouse, 90).Body(HouseState()).Loot(501), {500, 501}, ""},
      // Cut off in the middle.
      {Section(3).Loot(500).Full(Type::EntityTypeLoot, 501),
       {500},
       "[ERROR] State update for frame 8 is broken"},
      // Not what this id is.
      {Section(3).Loot(500).Full(Type::EntityTypeLoot, 1).Body(SomeLoot()).Loot(501),
       {500},
       "[ERROR] Entity 1 is"},
  };
  for (const auto& test : cases) {
    TestMatch match({0, 1}, TestRules(), TestMatch::Client);
    match.Run(10);
    const ConsoleLines lines;
    StateSyncResult result;
    HuxBitStream stream(test.Bytes);
    // The client is at frame 10 and the update 2 frames old, which makes it one for frame 8, the
    // number in the line about the broken update.
    match.Session->ReadStateData(stream, 2, result);
    std::vector<int> created;
    for (const VornEntity* entity : result.GetEntitiesUpdated()) created.push_back(entity->GetId());
    // Works only because test is a reference into the array; a copy would have no place in it.
    const auto row = &test - cases;
    EXPECT_EQ(created, test.Created) << "row " << row;
    EXPECT_EQ(result.GetDeepestOutOfSync(), test.Created.empty() ? 0 : 2)
        << "new things are simulated from there";
    EXPECT_EQ(lines.empty(), std::string_view(test.Line).empty()) << "row " << row;
    EXPECT_EQ(lines.empty() ? "" : lines[0].substr(0, std::string_view(test.Line).size()), test.Line);
  }
}

TEST(StateUpdate, DropsWhatCameAndWentAlready) {
  TestMatch match({0}, TestRules(), TestMatch::Client);
  match.Run(10);
  const auto receive = [&] {
    StateSyncResult result;
    HuxBitStream stream(Section(2).Loot(500).Loot(501).Stream.ToByteArray());
    match.Session->ReadStateData(stream, 0, result);
    return result.GetEntitiesUpdated().size();
  };
  EXPECT_EQ(receive(), 2U);
  // From here on 500 is as unknown to the lookup as something new. The client has to remember that
  // it was removed, or a repeated update would bring it back.
  match.Session->RemoveEntity(*match.Session->GetEntityWithId(500), false);
  EXPECT_EQ(receive(), 1U) << "501 only";
  EXPECT_EQ(match.Session->GetEntityWithId(500), nullptr);
}

// The server doesn't repeat what has been confirmed.
TEST(StateUpdate, HoldsUntilNow) {
  // After 100 frames of silence, news about the loot doesn't count as out of sync and must hold
  // for the present even without a rewind. After 20 frames it does count, and the present is
  // reached by simulating again.
  const struct {
    int Silence;
    int FramesAgo;
    int OutOfSync;
    int Rewind;  // for something else that went wrong earlier
  } cases[] = {{100, 4, 0, 0}, {20, 4, 1, 8}, {20, 0, 1, 8}, {100, 0, 0, 8}};
  for (const auto& test : cases) {
    TestMatch match({0}, TestRules(), TestMatch::Client);
    match.Run(50);
    LootState state = SomeLoot();
    VornLoot& loot = *match.Session->CreateLoot(state, 0, 500, true);
    match.Run(test.Silence);
    state.Count = 0;
    HuxBitStream stream(
        Section(1).Full(VornEntityType::EntityTypeLoot, 500).Body(state).Stream.ToByteArray());
    StateSyncResult result;
    match.Session->ReadStateData(stream, test.FramesAgo, result);
    EXPECT_EQ(result.NumberOfEntitiesOutOfSync(), test.OutOfSync);
    match.Session->Rewind(test.Rewind);
    // A rewind of 8 goes back beyond the update, which is 4 or 0 frames old. Simulating forward
    // must arrive at the count of 0 that was received and not bring back the earlier 1.
    match.Session->FastForward(test.Rewind, {&loot});
    EXPECT_EQ(loot.GetCurrentState().Count, 0) << test.Silence << ", " << test.FramesAgo;
  }
}

TEST(Rewind, SimulatesAgainUpToNow) {
  TestMatch match({0, 1}, TestRules([](VornConfig& rules) {
                    rules.CountDownFrames = 0;
                    rules.EnableEyeOfTheStorm = false;
                    rules.GameTimeFrames = 101;
                  }),
                  TestMatch::Client);
  match.Place(0, -5, 8);
  match.Run(70);
  // Keeps the player walking through the six frames that are repeated below, so they come out
  // alike only if the same input is used again.
  match.Hold(0, VornInput{.JoystickStrength = 7, .JoystickRotation = 0});
  match.Run(30);
  const std::vector<VornEntity*> entities = match.Session->GetAllEntities();
  const std::uint64_t before = match.Session->GetStateHash();
  const Fixed x = match.State(0).Position.X;

  match.Session->Rewind(6);
  EXPECT_EQ(match.Session->GetFrameCounter(), 94);
  match.Session->FastForward(6, entities);
  EXPECT_EQ(match.Session->GetFrameCounter(), 100);
  EXPECT_EQ(match.Session->GetStateHash(), before) << "nothing has changed, so nothing changes";

  // A correction of what was six frames ago carries on to now.
  match.Player(0).GetState(6).Position.X -= FixedMath::One;
  match.Session->Rewind(6);
  match.Session->FastForward(6, entities);
  // Each repeated step moves the player as far as before, so the one unit taken away six frames
  // ago is exactly what is missing now.
  EXPECT_EQ(match.State(0).Position.X, x - FixedMath::One);

  // Frame 100 becomes 101, the length of this match. The twelve repeated frames must not have
  // counted towards it.
  match.Run();
  EXPECT_FALSE(match.Session->ShouldUpdateSession());
}

TEST(Rewind, LeavesStatesBeforeTheCreationAlone) {
  TestMatch match({0}, TestRules(), TestMatch::Client);
  match.Run(10);
  LootState state = SomeLoot();
  VornLoot& loot = *match.Session->CreateLoot(state, 2, 500, true);
  EXPECT_EQ(loot.GetFrameCreated(), 8);
  EXPECT_EQ(loot.GetState(2).Count, 1);
  // GetState counts frames back from now, frame 10. Frame 7 is before the creation at 8, so this
  // call leaves the empty state one frame back as it is, with a count of 0. The call for frame 8
  // then gives it the count of 1.
  loot.ShiftLocalState(7, 1, true);
  EXPECT_EQ(loot.GetState(1).Count, 0);
  loot.ShiftLocalState(8, 1, true);
  EXPECT_EQ(loot.GetState(1).Count, 1);
}

TEST(StoredStates, OutlastUpdatesThatComeLate) {
  TestMatch match({0}, TestRules(), TestMatch::Client);
  match.Run(10);
  LootState state = SomeLoot();
  VornLoot& loot = *match.Session->CreateLoot(state, 0, 500, true);
  // Builds an update with a single entry, a change that changes nothing, and tells whether the
  // client could read it. That depends on whether the state of the reference frame is still
  // stored.
  const auto reads = [&](int serverFrame, int referenceFrame) {
    HuxBitStream stream;
    stream.WriteInt(1, 3, false);
    loot.WriteEntityHeaderDelta(stream, serverFrame - referenceFrame);
    state.EncodeDelta(stream, state);
    // Back to the first bit, as the same stream is read right after it was written.
    stream.ResetBitIndex();
    StateSyncResult result;
    match.Session->ReadStateData(stream, match.Session->GetFrameCounter() - serverFrame, result);
    return !result.GetEntitiesUpdated().empty();
  };
  match.Through(299);
  // The loot was created at frame 10, so that is the first state a server can refer to. References
  // to 290 don't let go of it at once, since an update for 291 may still come that was written
  // against 10. It is gone only after the updates for 330 and 370, which refer to 298.
  EXPECT_TRUE(reads(290, 10));
  EXPECT_TRUE(reads(298, 290));
  EXPECT_TRUE(reads(291, 10)) << "from before the server knew of the first";
  for (const int frame : {330, 370}) {
    match.Through(frame);
    EXPECT_TRUE(reads(frame, 298));
  }
  EXPECT_FALSE(loot.HasStoredState(10));
}

TEST(StoredStates, StayAsLongAsSomebodyMayReferToThem) {
  TestMatch match({0, 1});
  VornPlayer& player = match.Player(1);
  for (int frame = 0; frame < 400; ++frame) {
    match.Run();
    player.StoreCurrentState(match.Session->GetFrameCounter());
  }
  // Two receivers have confirmed different frames of entity 1, namely 0 and 100. The 399 belongs
  // to entity 0 and must not keep anything of player 1.
  const Confirmed first = {{1, 0}, {0, 399}}, second = {{1, 100}};
  const Confirmed* const receivers[] = {&first, &second};
  match.Session->ForgetUnconfirmableStates(receivers);
  // Frames 0 and 100 stay because a receiver may still be sent a change from them. Of the others,
  // the last 150 stay, as they may yet be confirmed: 400 - 150 = 250 is stored and 249 is not.
  const struct {
    int Frame;
    bool Stored;
  } cases[] = {{0, true}, {1, false}, {100, true}, {101, false}, {249, false}, {250, true}, {400, true}};
  for (const auto& test : cases) EXPECT_EQ(player.HasStoredState(test.Frame), test.Stored) << test.Frame;
}

}  // namespace
