/*
 * Checks how shrines charge, take their payment and give out loot, and how their state reaches
 * clients. A key shrine charges while living players of one team stand on both pads and own enough
 * keys, and is paid when the charge ends. The plain shrine charges once and can't be stopped. In
 * both, ActivatedAtFrame is the frame in which the running charge will end, with 0 for a key
 * shrine that isn't charging.
 */
#include "engine/vexmoorcore/entity/VornShrine.h"

#include <gtest/gtest.h>

#include "support/TestMatch.h"

namespace {

using namespace nimbrel::vexmoorcore;
using namespace nimbrel::tests;

// The map's shrine has its pads at (-8.5, -1.5) and (-4.5, -1.5). Charging takes 150 frames, and 4 keys.
VornKeyShrine& GetShrine(TestMatch& match) {
  // The place is x = -6.5, midway between the pads. The cast isn't checked at run time, so the
  // shrine found there has to be a key shrine.
  return static_cast<VornKeyShrine&>(
      *match.Session->GetShrineAt(FixedMath::Create(-65, 10), FixedMath::Half));
}

void StandOnPads(TestMatch& match) {
  match.Place(0, -8.5, -1.5);
  match.Place(1, -4.5, -1.5);
}

TEST(KeyShrine, ChargesForTeamsThatCanPay) {
  const struct {
    const char* What;
    std::vector<int> Teams;
    int Keys;
    double SecondX;
    int SecondHealth;
    bool Charges;
  } cases[] = {
      {"both pads, four keys", {0, 0}, 4, -4.5, 10, true},
      {"a key short", {0, 0}, 3, -4.5, 10, false},
      {"one pad", {0, 0}, 8, 0, 10, false},
      {"on the pad's edge", {0, 0}, 4, -2.5, 10, true},
      {"beyond the edge", {0, 0}, 4, -2.49, 10, false},
      {"a dead player", {0, 0}, 4, -4.5, 0, false},
      {"an enemy without keys", {0, 1}, 8, -4.5, 10, false},
  };
  // A charge begun in frame 100 ends in 100 + 150 = 250. A pad reaches 2 tiles from its centre,
  // edge included, so from -4.5 a player at -2.5 still counts and one at -2.49 doesn't.
  for (const auto& test : cases) {
    TestMatch match(test.Teams);
    match.Through(99);
    StandOnPads(match);
    // Comes after StandOnPads, as it moves the second player off the place given there.
    match.Place(1, test.SecondX, -1.5);
    match.State(0).EventKeys = test.Keys;
    match.State(1).Health = test.SecondHealth;
    match.Through(100);
    EXPECT_EQ(GetShrine(match).GetCurrentState().ActivatedAtFrame, test.Charges ? 250 : 0) << test.What;
  }
}

TEST(KeyShrine, IsPaidAtTheEndOfEachCharge) {
  TestMatch match({0, 0, 1});
  match.Through(99);
  StandOnPads(match);
  match.State(0).EventKeys = 3;
  match.State(1).EventKeys = 5;
  const struct {
    int Frame, ActivatedAtFrame, Keys, LootDrops;
  } timeline[] = {{100, 250, 8, 0}, {249, 250, 8, 0}, {250, 0, 4, 1},
                  {251, 401, 4, 1}, {401, 0, 0, 2},   {402, 0, 0, 2}};
  // The keys are counted for the team, 3 + 5 = 8, and stay untouched until a charge is complete.
  // The frame of the payment only ends the charge, and the next one begins a frame later: 251 +
  // 150 = 401. After the second payment no keys are left, so frame 402 starts nothing. The loot
  // drops add up over the match.
  for (const auto& expected : timeline) {
    match.Through(expected.Frame);
    EXPECT_EQ(GetShrine(match).GetCurrentState().ActivatedAtFrame, expected.ActivatedAtFrame)
        << expected.Frame;
    EXPECT_EQ(match.Session->GetKeyCountForTeam(0), expected.Keys) << expected.Frame;
    EXPECT_EQ(match.Events<ShrineLootDropEvent>().size(), static_cast<std::size_t>(expected.LootDrops))
        << expected.Frame;
  }
  EXPECT_EQ(GetShrine(match).LastPaidFrame, 401);
  const auto drops = match.Events<ShrineLootDropEvent>();
  EXPECT_EQ(drops[0].LootSpawnedIds.size(), 3);
  for (const int id : drops[0].LootSpawnedIds) EXPECT_NE(match.Session->GetEntityWithId(id), nullptr);
}

TEST(KeyShrine, StopsChargingWhenSomebodyLeaves) {
  TestMatch match({0, 0});
  match.Through(99);
  StandOnPads(match);
  match.State(0).EventKeys = 8;
  match.Through(199);
  match.Place(1, 0, 0);
  match.Through(200);
  EXPECT_EQ(GetShrine(match).GetCurrentState().ActivatedAtFrame, 0);
  StandOnPads(match);
  match.Through(201);
  // The 100 frames charged before are lost: the new charge takes its full time, 201 + 150 = 351.
  EXPECT_EQ(GetShrine(match).GetCurrentState().ActivatedAtFrame, 351);
}

// The server's word of the own team's payment comes later than the payment, by more or less.
TEST(KeyShrine, OpensItsHatchOnceForEachPayment) {
  TestMatch match({0}, TestRules(), TestMatch::Client);
  VornKeyShrine& shrine = GetShrine(match);
  shrine.LastPaidFrame = 250;
  match.Through(260);
  // Ten frames after the known payment, this is taken as word of that same payment. The call after
  // frame 390 is too late for that and counts as a new one, dated with the frame about to run,
  // 391.
  shrine.OnLootDropped();
  EXPECT_EQ(shrine.LastPaidFrame, 250);
  match.Through(390);
  shrine.OnLootDropped();
  EXPECT_EQ(shrine.LastPaidFrame, 391);
}

// A client heard of the charge, and its confirmation got lost.
TEST(KeyShrine, TakesBackWhatWasSaidOfAChargeThatEndsAtOnce) {
  TestMatch match({0});
  VornKeyShrine& shrine = GetShrine(match);
  VornPlayer& receiver = match.Player(0);
  HuxBitStream stream;
  const auto send = [&](int activatedAt) {
    // Runs exactly one frame, since the counter holds the next frame to run.
    match.Through(match.Session->GetFrameCounter());
    shrine.GetCurrentState().ActivatedAtFrame = activatedAt;
    const bool isSent = shrine.IncludeEntity(receiver, 0);
    if (isSent) {
      shrine.EncodeCurrentState(stream, receiver);
      // Without this note of what went out, the next call couldn't tell what the receiver may have
      // heard.
      shrine.SetRecentlySentState(receiver.GetRecentlySentEntityStates());
    }
    return isSent;
  };
  shrine.StoreCurrentState(0);
  // The first 0 equals the state stored at the start, yet it has to be sent because 150 went out
  // in between. The second 0 only repeats what was sent last and is left out.
  EXPECT_TRUE(send(150));
  EXPECT_TRUE(send(0));
  EXPECT_FALSE(send(0));
}

TEST(Shrine, PaysOnceAndCantBeStopped) {
  TestMatch match({0, 0}, TestRules([](VornConfig& rules) { rules.ShrineActivationTimeInFrames = 20; }));
  ShrineConfig config = match.Rules->Levels[0].KeyShrineConfigs[0];
  // This shrine is built by the test on the pads of the map's key shrine, so it needs its session
  // before the first update and is updated by hand in the loop below.
  VornShrine shrine(900, config, {LootState(config.ShrineCenter, VornLootType::Sword, 1)}, 10);
  shrine.SetSessionAndConfig(*match.Session);
  StandOnPads(match);
  const auto run = [&](int throughFrame) {
    while (match.Session->GetFrameCounter() <= throughFrame) {
      match.Run();
      shrine.FixedUpdate(0, false);  // already in the next frame
    }
  };
  run(8);
  EXPECT_EQ(shrine.GetActivationState(0), ShrineActivationState::Inactive);
  // Once frame 9 has run, the shrine updates in frame 10, the first in which it may charge, and 10
  // + 20 = 30. Leaving the pad afterwards changes nothing.
  run(9);
  EXPECT_EQ(shrine.GetCurrentState().ActivatedAtFrame, 30);
  match.Place(0, 0, 0);
  run(28);
  EXPECT_EQ(shrine.GetActivationState(0), ShrineActivationState::Charging);
  EXPECT_TRUE(match.Events<ShrineLootDropEvent>().empty());
  run(60);
  EXPECT_EQ(shrine.GetActivationState(0), ShrineActivationState::Complete);
  EXPECT_EQ(match.Events<ShrineLootDropEvent>().size(), 1U);
}

TEST(Shrine, OffersAFreePad) {
  ShrineConfig config;
  for (int i = 0; i < 3; ++i) config.InteractionPoints.push_back(Vector2D::Tiles(10 * i, 0));
  const VornShrine shrine(1, config, {}, 0);
  // Kept as a reference because pads are compared by address; those of a copy would never match.
  const auto& pads = shrine.GetInteractionPoints();
  const struct {
    int Friend1, Friend2;  // on which pad, -1 for nowhere
    bool AvoidFirst;
    int Offered;
  } cases[] = {{1, 2, false, 0},  {1, 2, true, 0},   {1, -1, false, 2}, {1, -1, true, 0},
               {2, -1, false, 1}, {-1, -1, true, 1}, {-1, -1, false, 2}};
  // The results fit a search from the last pad backwards. AvoidFirst passes over the first free
  // pad found that way, not over pad 0, unless it is the only one left: with pads 1 and 2 taken, 0
  // is offered either way.
  for (const auto& test : cases) {
    const auto place = [&](int pad) { return pad < 0 ? nullptr : &pads[static_cast<std::size_t>(pad)]; };
    EXPECT_EQ(shrine.GetAvailableSlot(place(test.Friend1), place(test.Friend2), test.AvoidFirst),
              &pads[static_cast<std::size_t>(test.Offered)]);
  }
}

}  // namespace
