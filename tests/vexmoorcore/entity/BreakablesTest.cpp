/*
 * Checks how crates, obstacles, house doors and loot change state, on a server and on a predicting
 * client. Each test builds a match, runs it to a known frame, acts on an entity directly or moves
 * a player, then reads back the entity's state, the events or the session's random value. Frame
 * counts matter in the client tests, since an unconfirmed change is dropped 60 frames after it was
 * made.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornHouse.h"
#include "support/TestMatch.h"

namespace {

using namespace nimbrel::vexmoorcore;
using namespace nimbrel::tests;

// The lookups are dereferenced unchecked, so a breakable has to stand at the position.
IVornBreakable& Find(TestMatch& match, const Vector2D& position) {
  return *AsBreakable(match.Session->GetStaticEntityAt(position.X, position.Y, 0, HuxLayer::BreakablesMask));
}

// The power each needs to break, as the first test finds: 0 for the crate, 1 for the obstacle, 2
// for the tough one.
const Vector2D Crate = Vector2D::FromDoubles(4.5, 0.5);
const Vector2D Obstacle = Vector2D::FromDoubles(7.5, -3.5);
const Vector2D ToughObstacle = Vector2D::FromDoubles(7.5, -4.5);

std::vector<VornLoot*> GetLoot(const VornSession& session) {
  std::vector<VornLoot*> loot;
  for (VornEntity* entity : session.GetAllEntities()) {
    if (VornLoot* item = AsLoot(entity)) loot.push_back(item);
  }
  return loot;
}

TEST(Breakables, NeedPower) {
  const struct {
    Vector2D Position;
    int Power;
    bool Breaks;
  } cases[] = {{Crate, 0, true},
               {Obstacle, 0, false},
               {Obstacle, 1, true},
               {ToughObstacle, 1, false},
               {ToughObstacle, 2, true}};
  for (const auto& test : cases) {
    TestMatch match({0});
    // The frame must not be 0, or BrokenAtFrame would read the same for a thing just broken as for
    // a whole one.
    match.Run(10);
    IVornBreakable& breakable = Find(match, test.Position);
    const int x = FixedMath::ToInt(test.Position.X), y = FixedMath::ToInt(test.Position.Y);
    const auto& blocked = match.Session->GetPathRequests().GetBlockedPoints();
    EXPECT_TRUE(blocked.Get(x, y));
    breakable.TryBreak(match.Player(0), 0, test.Power);
    EXPECT_EQ(breakable.IsBroken(0), test.Breaks) << breakable.GetId() << " with " << test.Power;
    EXPECT_EQ(breakable.GetCurrentState().BrokenAtFrame, test.Breaks ? 10 : 0);
    EXPECT_NE(blocked.Get(x, y), test.Breaks) << "bots may walk there now";
  }
}

TEST(Breakables, ACrateLeavesItsItemWhereItStood) {
  TestMatch match({0});
  match.Run(10);
  IVornBreakable& crate = Find(match, Crate);
  const auto& content = match.Session->GetLootConfiguration().Get(crate.GetId());
  // A copy of the generator from before the break. Drawing from it by hand afterwards shows how
  // many numbers the session has used, here 5 places × 2 draws = 10.
  HuxRandom expected = match.Session->GetRandom();
  crate.TryBreak(match.Player(0), 0, 0);
  crate.TryBreak(match.Player(0), 0, 0);

  const auto loot = GetLoot(*match.Session);
  ASSERT_EQ(loot.size(), 1U) << "one item, however often it is hit";
  EXPECT_EQ(loot[0]->GetCurrentState().Position, Crate);
  EXPECT_EQ(loot[0]->GetCurrentState().LootContainer, crate.GetId());
  EXPECT_EQ(loot[0]->GetCurrentState().LootType, content.LootType);
  EXPECT_EQ(loot[0]->GetCurrentState().Count, content.Count);
  for (int i = 0; i < 10; ++i) expected.NextInt(2);  // five places that won't do, as the crate is in the way
  EXPECT_EQ(match.Session->GetRandom().GetCurrentValue(), expected.GetCurrentValue());
}

TEST(Breakables, AClientTakesBackWhatTheServerNeverConfirms) {
  TestMatch match({0}, TestRules(), TestMatch::Client);
  match.Run(10);
  auto& crate = static_cast<VornLootContainer&>(Find(match, Crate));
  crate.UpdateLastFrameFromServer(10, BreakableState());
  // Frames 0 to 11 are over, so the crate breaks at frame 12 and the prediction lapses at 12 + 60
  // = 72.
  match.Run(2);
  match.Session->ClearAllServerEvents();
  crate.TryBreak(match.Player(0), 0, 0);
  // The client predicts the break and the hit, but makes no item of its own.
  EXPECT_TRUE(GetLoot(*match.Session).empty());
  const auto hits = match.Events<WeaponHitEvent>();
  ASSERT_EQ(hits.size(), 1U);
  EXPECT_EQ(hits[0].TargetId, crate.GetId());

  match.Session->EnableUpdatesForEntitiesCloseToMainPlayer(Crate);
  match.Through(71);
  EXPECT_TRUE(crate.IsBroken(0));
  match.Through(72);
  EXPECT_FALSE(crate.IsBroken(0));
}

// As little as of a crate that it has mentioned: both sides know how the match began.
TEST(Breakables, AClientTakesBackWhatTheServerNeverMentions) {
  TestMatch match({0}, TestRules(), TestMatch::Client);
  match.Run(200);
  const Vector2D doorway = Vector2D::FromDoubles(-6.5, 3.5);
  const HuxTileContainer& tiles = match.Rules->Levels[0].LevelTiles;
  VornHouse& house = *match.Session->GetHouseEntity(tiles.GetHouseAtWorld(doorway.X, doorway.Y));
  // Everything is predicted at frame 200, with power 2, enough for crate and obstacle alike. It
  // holds through frame 259 and is gone in frame 260.
  house.GetCurrentState().SetDoorOpen(0);
  std::vector<IVornBreakable*> broken = {&Find(match, Crate), &Find(match, Obstacle)};
  for (IVornBreakable* breakable : broken) breakable->TryBreak(match.Player(0), 0, 2);
  const auto expectPrediction = [&](bool holds) {
    EXPECT_EQ(house.IsDoorOpen(0, 0), holds);
    for (const IVornBreakable* breakable : broken) EXPECT_EQ(breakable->IsBroken(0), holds);
  };
  match.Session->EnableUpdatesForEntitiesCloseToMainPlayer(match.State(0).Position);
  match.Run(60);
  expectPrediction(true);
  match.Run();
  expectPrediction(false);
  // Nor does it come back when something else is corrected.
  match.Session->Rewind(8);
  // Eight frames back lies before the withdrawal, when the door still counted as open and the
  // breakables as broken, so the replay passes over that moment again.
  match.Session->FastForward(8, match.Session->GetAllEntities());
  expectPrediction(false);
}

TEST(House, RemembersTheDoorsThatWereOpened) {
  TestMatch match({0});
  const Vector2D doorway = Vector2D::FromDoubles(-6.5, 3.5);
  const HuxTileContainer& tiles = match.Rules->Levels[0].LevelTiles;
  const VornHouse& house = *match.Session->GetHouseEntity(tiles.GetHouseAtWorld(doorway.X, doorway.Y));
  match.Run();
  EXPECT_FALSE(house.IsDoorOpen(0, 0));
  match.State(0).Position = doorway;
  match.Run();
  // The player leaves again, so the door is open because the house remembers it and not because
  // someone stands in it.
  match.Place(0, 0, 0);
  match.Run();
  EXPECT_TRUE(house.IsDoorOpen(0, 0));
  EXPECT_FALSE(house.IsDoorOpen(1, 0));
}

TEST(Loot, AgesAndIsTaken) {
  TestMatch match({0});
  VornLoot& loot = match.Drop(VornLootType::Bow, 2, 0, 5);
  loot.GetCurrentState().SpawnTime = 0;
  match.Run(30);
  EXPECT_EQ(loot.GetCurrentState().SpawnTime, 30);
  match.Run();
  EXPECT_EQ(loot.GetCurrentState().SpawnTime, 30);

  loot.PickedUp(0, 3, 0);
  EXPECT_EQ(loot.GetCurrentState().Count, 0);
  const auto events = match.Events<PickupEvent>();
  ASSERT_EQ(events.size(), 1U);
  EXPECT_EQ(events[0].PickupType, VornLootType::Bow);
  EXPECT_EQ(events[0].Y, FixedMath::Create(5));
  // 3 lies below the limit of 30 found above, so the empty count is what keeps it from rising.
  loot.GetCurrentState().SpawnTime = 3;
  match.Run();
  EXPECT_EQ(loot.GetCurrentState().SpawnTime, 3) << "what is gone doesn't age";
}

}  // namespace
