/*
 * Checks where the storm's centres are drawn, how its phases follow each other and when it hurts
 * players outside its radius. The centres are tested on the generator alone, with a fixed seed, so
 * the number of random draws is part of the result. The other tests run whole matches with short
 * or very long steps, so that either the phases or the damage can be watched by themselves. Damage
 * depends on how long a player has been outside without a break, which makes the frame of each
 * placement matter.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "support/TestMatch.h"
#include "vexmoorcore/Bits.h"

namespace {

using namespace nimbrel::vexmoorcore;
using namespace nimbrel::tests;
using Storm = VornEyeOfTheStorm;

// Ground as far as a storm can wander.
HuxTileContainer FreeMap() {
  // Room for 120 tiles in each direction from the centre, more than the largest radius used below.
  constexpr int Size = 240;
  const std::vector<PaintedTile> ground(Size * Size, {HuxTileCollision::None, VornTileType::Ground});
  const std::vector<PaintedTile> special(ground.size());
  return GenerateCollisionMap(Size, Size, ground, special);
}

TEST(Storm, DrawsItsCentresInsideEachOther) {
  LevelConfig level;
  level.LevelTiles = FreeMap();
  const struct {
    std::vector<int> Radii;
    bool Moving;
    std::vector<Vector2D> Centers;
    std::int64_t SeedAfter;
  } cases[] = {
      {{60, 40, 20}, true, {{}, Raw(-480898, -537064), Raw(-1166533, 167381)}, 21196},
      {{100, 60, 30}, true, {{}, Raw(-918078, -1025304), Raw(-1832258, -86044)}, 21196},
      {{60, 40, 20}, false, {{}, {}, {}}, 12345},
      // Nowhere to go, but the angle is drawn: (12345 * 32719 + 3) % 32749.
      {{40, 40}, true, {{}, {}}, 22641},
  };
  // A centre moves at most by the difference of the two radii, so the smaller circle stays inside
  // the larger one: 60 and 40 allow 20 tiles, and the first move is about 11. Four draws, two for
  // each later centre, lead from 12345 over 22641, 8502 and 6935 to 21196. A storm that doesn't
  // move draws nothing.
  for (const auto& test : cases) {
    VornConfig rules;
    rules.MovingEye = test.Moving;
    for (const int radius : test.Radii) rules.EyeOfTheStormSteps.push_back({0, 0, radius, 0});
    HuxRandom random(12345);
    EXPECT_EQ(Storm::GenerateEyeCenterPositions(random, rules, level), test.Centers);
    EXPECT_EQ(random.GetCurrentValue(), test.SeedAfter);
  }
}

TEST(Storm, AvoidsWallsAndWaterWhileItCan) {
  LevelConfig level;
  level.LevelTiles = TileMap({"~~", "~~"});
  VornConfig rules;
  // Equal radii make each attempt cost a single draw, the angle, so the draws count the attempts.
  rules.EyeOfTheStormSteps = {{0, 0, 40, 0}, {0, 0, 40, 0}};
  HuxRandom random(1), expected(1);
  EXPECT_EQ(Storm::GenerateEyeCenterPositions(random, rules, level).size(), 2U);
  for (int i = 0; i < 1001; ++i) expected.NextInt(360);
  EXPECT_EQ(random.GetCurrentValue(), expected.GetCurrentValue()) << "the 1001st place is taken as it is";
}

std::shared_ptr<const VornConfig> ShortStorm() {
  return TestRules([](VornConfig& rules) {
    rules.MovingEye = false;
    rules.StormFramesToFirstAnnouncement = 10;
    // A step lists the frames of its announcement, the frames of shrinking, the radius, and the
    // frames of rest. The first radius is the one the storm starts with.
    rules.EyeOfTheStormSteps = {{5, 4, 20, 3}, {5, 4, 12, 3}};
  });
}

TEST(Storm, AnnouncesShrinksAndRests) {
  TestMatch match({0}, ShortStorm());
  const struct {
    int Frames, Phase, Step, Radius;
  } timeline[] = {
      {9, Storm::StormPhaseIdle, 0, 20},       {10, Storm::StormPhaseAnnounced, 0, 20},
      {15, Storm::StormPhaseShrinking, 0, 20}, {19, Storm::StormPhaseCooldown, 0, 20},
      {22, Storm::StormPhaseAnnounced, 1, 20}, {27, Storm::StormPhaseShrinking, 1, 20},
      {28, Storm::StormPhaseShrinking, 1, 18}, {29, Storm::StormPhaseShrinking, 1, 16},
      {30, Storm::StormPhaseShrinking, 1, 14}, {31, Storm::StormPhaseCooldown, 1, 14},
      {34, Storm::StormPhaseDone, 1, 14},      {99, Storm::StormPhaseDone, 1, 14},
  };
  for (const auto& expected : timeline) {
    // Frames is a count and frames are numbered from 0, hence the 1 taken off. The first step runs
    // from 10 over 10 + 5 = 15 and 15 + 4 = 19 to 19 + 3 = 22. In the second, the way from 20 to
    // 12 is spread over 4 frames, 2 tiles each, so one frame after 27 the radius is 18.
    match.Through(expected.Frames - 1);
    const VornStormState& state = match.Session->GetStorm()->GetCurrentState();
    EXPECT_EQ(state.CurrentPhase, expected.Phase) << expected.Frames;
    EXPECT_EQ(state.CurrentStep, expected.Step) << expected.Frames;
    EXPECT_EQ(state.Radius, FixedMath::Create(expected.Radius)) << expected.Frames;
  }
  EXPECT_TRUE(match.Session->GetStorm()->IsActive(0));
}

TEST(Storm, HurtsWhoStaysOutside) {
  // A tenth of ten hearts at a time, 30 frames after stepping out and every 31 from then on.
  const auto rules = TestRules([](VornConfig& rules) {
    rules.StormFramesToFirstAnnouncement = 1;
    // The announcement outlasts the test, so the radius stays at 8 throughout.
    rules.EyeOfTheStormSteps = {{5000, 0, 8, 0}};
  });
  TestMatch match({0, 1, 2}, rules);
  match.Through(99);
  match.Place(0, 9, 0);
  match.Place(1, 8, 0);  // on the edge is inside
  match.Place(2, 9, 3);
  match.Through(120);
  match.Place(2, 0, 0);  // back before it hurts
  // One frame inside is enough to start the wait again. The third player is outside from 100,
  // inside in 121 and outside again from 122, so the first damage comes in 122 + 30 = 152 instead
  // of 130.
  match.Run();
  match.Place(2, 9, 3);
  const struct {
    int Frame, Health, HealthOfThird;
  } timeline[] = {{129, 10, 10}, {130, 9, 10}, {151, 9, 10}, {152, 9, 9},
                  {160, 9, 9},   {161, 8, 9},  {192, 7, 8}};
  for (const auto& expected : timeline) {
    match.Through(expected.Frame);
    EXPECT_EQ(match.State(0).Health, expected.Health) << expected.Frame;
    EXPECT_EQ(match.State(1).Health, 10) << expected.Frame;
    EXPECT_EQ(match.State(2).Health, expected.HealthOfThird) << expected.Frame;
  }
}

// Knocked out ten frames before it would have hurt, and back in frame 420.
TEST(Storm, GivesWhoComesBackAsMuchTimeAsEverybody) {
  const auto rules = TestRules([](VornConfig& rules) {
    rules.StormFramesToFirstAnnouncement = 1;
    rules.EyeOfTheStormSteps = {{5000, 0, 10, 0}};
  });
  TestMatch match({0, 0, 1}, rules);
  match.Place(1, -6.5, 7);
  match.Place(2, 6.5, -7);
  match.Through(99);
  match.Place(0, 10.5, 0);
  match.Through(119);
  match.Player(0).Damage(match.State(0), 20, 2, VornLootType::Sword, {}, nullptr, 0);
  match.Through(420);
  ASSERT_GT(match.State(0).Health, 0);
  match.State(0).Health = 5;
  // Protection left from coming back would hide the damage this test waits for.
  match.State(0).InvulnerableTimer = 0;
  match.Place(0, 10.5, 0);
  // Run takes a number of frames. Outside from frame 421 on, the player is spared through 450 and
  // hurt in 451; the 20 frames spent outside before the knockout must not shorten this.
  match.Run(30);
  EXPECT_EQ(match.State(0).Health, 5);
  match.Run(1);
  EXPECT_EQ(match.State(0).Health, 4);
}

TEST(Storm, HurtsMoreOnceAllStepsHaveRunOut) {
  // The steps are over after 34 frames, so the damage doubles in frame 184.
  const auto rules = TestRules([](VornConfig& rules) {
    rules.MovingEye = false;
    rules.StormFramesToFirstAnnouncement = 10;
    rules.EyeOfTheStormSteps = {{5, 4, 8, 3}, {5, 4, 8, 3}};
  });
  TestMatch match({0, 1}, rules);
  match.Through(152);
  match.Place(0, 9, 0);
  // Puts one frame between the two players. The first is outside from 153 and hurt in 183 for 1,
  // and the second is outside from 154 and hurt in 184 for 2.
  match.Run();
  match.Place(1, 9, 3);
  match.Through(183);
  EXPECT_EQ(match.State(0).Health, 9);
  match.Through(184);
  EXPECT_EQ(match.State(1).Health, 8);
}

TEST(Storm, StaysAwayWhenTheRulesSaySo) {
  TestMatch match({0}, TestRules([](VornConfig& rules) {
                    rules.EnableEyeOfTheStorm = false;
                    rules.StormFramesToFirstAnnouncement = 1;
                    rules.EyeOfTheStormSteps = {{0, 0, 1, 0}};
                  }));
  // A hundred frames are well beyond the 30 that a storm grants anybody outside it.
  match.Through(99);
  EXPECT_EQ(match.State(0).Health, 10);
  EXPECT_FALSE(match.Session->GetStorm()->IsActive(0));
}

}  // namespace
