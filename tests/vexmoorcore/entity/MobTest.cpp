/*
 * Follows the small mob through its cycle of resting, hopping and striking, and checks how groups
 * of mobs are placed. Several tests fix the first change of state through ChangeStateFrame and
 * keep hops free of random places with NoWandering, so that later changes fall on known frames;
 * blows are dealt directly by Hit. Two tests compare the session's random value with a copy
 * advanced by hand, which pins down the number of draws.
 */
#include "engine/vexmoorcore/entity/VornMob.h"

#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "support/TestMatch.h"

namespace {

using namespace nimbrel::vexmoorcore;
using namespace nimbrel::tests;

// Rests 120 frames, or 60 when angry, hops for 30, and strikes for 10 after a charge of 5. It always comes
// home to the same spot.
VornMob& AddMob(TestMatch& match, double x, double y) {
  const Vector2D home = Vector2D::FromDoubles(x, y);
  return *match.Session->CreateMob(VornMobType::Small, home, home, 0);
}

// With a radius of 0 the random draws still happen but no longer shift where a hop ends.
std::shared_ptr<const VornConfig> NoWandering() {
  return TestRules([](VornConfig& rules) { rules.Mobs.SmallMob.WanderRadius = 0; });
}

// Skips weapons and reach, so a test can name any attacker at any distance.
void Hit(VornMob& mob, int damage, int by) {
  mob.Damage(mob.GetCurrentState(), damage, by, VornLootType::Sword, Vector2D(), nullptr, 0);
}

TEST(SmallMob, HopsAboutAndHitsBack) {
  // Frame 0 counts as one of a knock-back, which moves the first change to frame 30.
  const struct {
    int Frame, State, ChangeStateFrame;
  } timeline[] = {
      {0, VornSmallMob::StateIdle, 30},      {30, VornSmallMob::StateWander, 60},
      {59, VornSmallMob::StateWander, 60},   {60, VornSmallMob::StateIdle, 180},
      {99, VornSmallMob::StateIdle, 180},    {100, VornSmallMob::StateIdle, 180},
      {180, VornSmallMob::StateWander, 210}, {210, VornSmallMob::StateAttack, 225},
      {224, VornSmallMob::StateAttack, 225}, {225, VornSmallMob::StateIdle, 285},
      {284, VornSmallMob::StateIdle, 285},
  };
  TestMatch match({0, 0, 0, 1, 1, 1}, NoWandering());
  VornMob& mob = AddMob(match, 0, 5);
  mob.GetCurrentState().ChangeStateFrame = 29;
  // From frame 30 the states add up: 30 of hopping end at 60, 120 of rest at 180. The hit at 100
  // leaves that date alone, but the next hop leads to an attack of 5 + 10 frames, from 210 to 225,
  // and the rest after it takes 60, to 285.
  for (const auto& expected : timeline) {
    if (expected.Frame == 100) Hit(mob, 1, 4);
    match.Through(expected.Frame);
    EXPECT_EQ(mob.GetCurrentState().ActiveState, expected.State) << expected.Frame;
    EXPECT_EQ(mob.GetCurrentState().ChangeStateFrame, expected.ChangeStateFrame) << expected.Frame;
  }
  EXPECT_EQ(mob.GetCurrentState().Target, 4);
  EXPECT_LT(mob.GetCurrentState().Position.Y, FixedMath::One) << "next to the attacker's team";
}

TEST(SmallMob, StrikesBackAtWhoeverHitIt) {
  // Two attackers, each in a team of its own, show that the target follows the hit and isn't a
  // fixed choice.
  for (const int attacker : {1, 5}) {
    TestMatch match({0, 1, 2, 3, 4, 5}, NoWandering(), TestMatch::Server, VornConfig::GameModeVornSolo);
    VornMob& mob = AddMob(match, 0, 6);
    Hit(mob, 1, attacker);
    match.Run(240);
    EXPECT_EQ(mob.GetCurrentState().Target, attacker);
    EXPECT_LT(mob.GetCurrentState().Position.Distance(match.State(attacker).Position), 3 * FixedMath::One);
  }
}

TEST(SmallMob, ChoosesItsNextSpotTenFramesAhead) {
  TestMatch match({0}, NoWandering());
  VornMob& mob = AddMob(match, 0, 5);
  mob.GetCurrentState().ChangeStateFrame = 29;
  match.Through(19);
  // With its change due at 30, the mob picks its spot in frame 20. The copy, taken after frame 19,
  // has to match after two draws, so nothing else may draw in that frame.
  HuxRandom expected = match.Session->GetRandom();
  match.Through(20);
  expected.NextInt(2), expected.NextInt(2);
  EXPECT_EQ(match.Session->GetRandom().GetCurrentValue(), expected.GetCurrentValue());
}

TEST(SmallMob, RestsFirstWheneverItComes) {
  TestMatch match({0});
  match.Run(600);
  EXPECT_GE(AddMob(match, 0, 5).GetCurrentState().ChangeStateFrame, 600);
}

TEST(SmallMob, StrikesAllAroundForNineFrames) {
  const struct {
    int Frame;
    bool Struck;
  } cases[] = {{215, false}, {216, true}, {224, true}, {225, false}};
  // The attack starts at 210 and charges first, so blows fall from 216 to 224. Player 0, who isn't
  // the attacker, is put 1.5 tiles away just before the tested frame, so that earlier frames don't
  // count.
  for (const auto& test : cases) {
    TestMatch match({0, 0, 0, 1, 1, 1}, NoWandering());
    VornMob& mob = AddMob(match, 0, 5);
    mob.GetCurrentState().ChangeStateFrame = 29;
    match.Through(99);
    Hit(mob, 1, 4);
    match.Through(test.Frame - 1);
    match.State(0).Position = mob.GetCurrentState().Position + Vector2D::FromDoubles(1.5, 0);
    match.Run();
    EXPECT_EQ(match.State(0).Health, test.Struck ? 9 : 10) << test.Frame;
  }
}

TEST(SmallMob, CantBeHitInTheAir) {
  TestMatch match({0});
  VornMob& mob = AddMob(match, 0, 5);
  match.Run(5);
  VornSmallMobState& state = mob.GetCurrentState();
  for (const int active : {VornSmallMob::StateIdle, VornSmallMob::StateWander, VornSmallMob::StateAttack}) {
    state.ActiveState = active;
    EXPECT_EQ(mob.CanBeDamaged(state), active != VornSmallMob::StateWander);
  }
  // The loop leaves StateAttack behind, which this hit breaks off. The mob then rests, a state it
  // could be hit in, yet the hit just taken protects it.
  Hit(mob, 1, 0);
  EXPECT_EQ(state.ActiveState, VornSmallMob::StateIdle) << "an attack is cut off";
  EXPECT_FALSE(mob.CanBeDamaged(state)) << "not twice at once";
}

TEST(SmallMob, CallsItsNeighboursToHelp) {
  TestMatch match({0, 0, 0, 1});
  VornMob& hit = AddMob(match, 0, 5);
  VornMob& near = AddMob(match, 3, 5);
  VornMob& far = AddMob(match, 6, 5);
  match.Run(40);
  // Forty frames may have moved them. Back at home, the second stands 3 tiles from the one hit and
  // the third 6.
  for (VornMob* mob : {&hit, &near, &far})
    mob->GetCurrentState().Position = mob->GetCurrentState().HomePosition;
  hit.GetCurrentState().Target = near.GetCurrentState().Target = 1;
  match.Run();
  Hit(hit, 1, 3);
  EXPECT_EQ(hit.GetCurrentState().Target, 1) << "it had one already";
  EXPECT_EQ(near.GetCurrentState().Target, 3);
  // A mob that nobody has provoked has its own id as target.
  EXPECT_EQ(far.GetCurrentState().Target, far.GetId());
}

TEST(SmallMob, DropsLootUnlessItDrowns) {
  for (const bool drowns : {false, true}) {
    TestMatch match({0});
    match.Run(5);
    VornMob& mob = drowns ? AddMob(match, 6.5, 5.5) : AddMob(match, 0, 5);
    if (drowns) {
      // Thrown into deep water, it has no chance.
      mob.KnockBack(mob.GetCurrentState(), 0, 0, 0, 5, 0);
      match.Run();
    } else {
      Hit(mob, 5, 0);
    }
    EXPECT_TRUE(mob.GetCurrentState().Dead);
    EXPECT_EQ(mob.GetCurrentState().Health, 0);
    const auto& entities = match.Session->GetAllEntities();
    const auto loot =
        std::count_if(entities.begin(), entities.end(), [](auto* entity) { return AsLoot(entity); });
    EXPECT_EQ(loot > 0, !drowns);
  }
}

// --- Where they come from ---

TEST(Mobs, AppearFarFromPlayersInsideTheStorm) {
  // Of the first points, (0, 3) is 1 tile from the player at (0, 4), and (10, 5) is 11.2 from the
  // centre, beyond the eye's radius of 9. That leaves the groups of 3 and 5 at the last two.
  const auto rules = TestRules([](VornConfig& rules) {
    rules.MovingEye = false;
    rules.EyeOfTheStormSteps = {{0, 0, 9, 0}};
    rules.Mobs.SmallMob.WanderRadius = 3;
    rules.MobInitialGroupsToSpawn = 2;
    rules.MobSpawnPoints = {{2, 2, 0, Vector2D::Tiles(0, 3)},   // near the players
                            {9, 9, 0, Vector2D::Tiles(10, 5)},  // in the storm
                            {3, 3, 0, Vector2D::Tiles(0, -8)},
                            {5, 5, 0, Vector2D::Tiles(3, 0)}};
    rules.MobSecondWaveSpawnPoints = {{1, 1, 0, Vector2D::Tiles(10, 5)},
                                      {1, 1, 0, Vector2D::Tiles(0, 8)},
                                      {1, 1, 0, Vector2D::Tiles(0, -8)},
                                      {1, 1, 0, Vector2D::Tiles(4, 0)}};
  });
  TestMatch match({0}, rules);
  match.Place(0, 0, 4);
  HuxRandom expected = match.Session->GetRandom();
  match.Session->SetupServerSidedEntities();
  const auto& mobs = match.Session->GetMobs();
  ASSERT_EQ(mobs.size(), 3U + 5U);
  for (std::size_t i = 0; i < mobs.size(); ++i) {
    const VornSmallMobState& state = mobs[i]->GetCurrentState();
    EXPECT_EQ(mobs[i]->Group, i < 3 ? 0 : 1);
    EXPECT_EQ(state.HomePosition, i < 3 ? Vector2D::Tiles(0, -8) : Vector2D::Tiles(3, 0));
    const Vector2D offset = state.Position - state.HomePosition;
    EXPECT_LE(FixedMath::Abs(offset.X), FixedMath::One);
    EXPECT_LE(FixedMath::Abs(offset.Y), FixedMath::One);
  }
  // 2 + 2 × 8 = 18 draws. Sizes are drawn even where both bounds are equal, as they are here.
  for (int i = 0; i < 2 + 2 * 8; ++i) expected.NextInt(2);  // each group's size, each mob's place
  EXPECT_EQ(match.Session->GetRandom().GetCurrentValue(), expected.GetCurrentValue());

  // Two groups are alive, so two more make four.
  match.Session->SpawnExtraMobs(2);
  ASSERT_EQ(mobs.size(), 8U);
  match.Session->SpawnExtraMobs(4);
  ASSERT_EQ(mobs.size(), 10U);
  EXPECT_EQ(mobs[8]->Group, 2);
  // (10, 5) is in the storm again, so the second wave begins with its second point, (0, 8).
  EXPECT_EQ(mobs[8]->GetCurrentState().HomePosition, Vector2D::Tiles(0, 8));
  EXPECT_EQ(mobs[9]->Group, 3);
}

}  // namespace
