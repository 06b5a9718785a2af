/*
 * Runs small simulated matches frame by frame and checks how a player's velocity, facing and
 * position follow from input, ground, gear and timers. The usual case places a player, holds an
 * input, runs through a named frame and reads the live state. Through takes the number of the last
 * frame to run, not a count, so its arguments must not fall within one match, and an input stays
 * held until another replaces it. Raw numbers are fixed-point values with 65536 to a tile, or to a
 * tile per second for speeds.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "support/TestMatch.h"

namespace {

using namespace nimbrel::tests;

// The cast is needed because an int known only at run time must not narrow inside braces.
VornInput Walk(int direction) {
  return {.JoystickStrength = VornInput::MaxStrengthNumber,
          .JoystickRotation = static_cast<std::uint8_t>(direction)};
}
// A full turn has 64 steps and runs counter-clockwise from east, so a quarter turn is 16 and west
// would be 32.
constexpr int East = 0, North = 16, South = 48;

TEST(PlayerMovement, GathersSpeedByInertiaAndMovesOneFrameLater) {
  TestMatch match({0, 1});
  match.Place(0, 0, 0);
  match.Through(0);
  match.Hold(0, Walk(East));
  // The first change of speed is a little more than the inertia: direction and length are both rounded.
  const struct {
    int Frame;
    Fixed X, Speed;
  } moments[] = {{1, 0, 32792}, {2, 983, 65584}, {8, 27541, 262080}, {10, 43265, 262080}};
  // Frame 1 gains speed but doesn't move yet. Frame 2 moves by the speed of frame 1 for 0.03
  // seconds: 32792 * 0.03 = 983. Eight full gains would make 262336, so frame 8 is already held at
  // the top speed of 262080. Frames 9 and 10 then add 7862 each: 27541 + 15724 = 43265.
  for (const auto& [frame, x, speed] : moments) {
    match.Through(frame);
    EXPECT_EQ(match.State(0).Position.X, x) << "frame " << frame;
    EXPECT_EQ(match.State(0).Velocity.X, speed) << "frame " << frame;
  }
}

// The limit applies to the length of the change, not to each axis. From rest to (3, 4) the way is
// 5 long, so a step of 1 gives (0.6, 0.8), which is 39321 and 52428 once the fractions are cut
// off. A step of 5 lands exactly on the target, and where no way is left, a step of 0 changes
// nothing.
TEST(PlayerMovement, ChangesVelocityByNoMoreThanAllowed) {
  const Vector2D target = Vector2D::Tiles(3, 4);
  const struct {
    Vector2D From;
    double MaxDelta;
    Vector2D Expected;
  } cases[] = {{{}, 1, {Fixed{39321}, Fixed{52428}}}, {{}, 5, target}, {target, 0, target}};
  for (const auto& test : cases) {
    VornPlayerState state;
    state.Velocity = test.From;
    VornPlayer::ChangeVelocity(state, target.X, target.Y, FixedMath::Create(test.MaxDelta));
    EXPECT_EQ(state.Velocity, test.Expected) << test.MaxDelta;
  }
}

// From rest, after one frame of running: what slows a player down is the ice, and before it the cooldown of
// the weapon in hand, whichever attack cools down.
TEST(PlayerMovement, InertiaFollowsTheGroundAndTheWeapon) {
  // The map is centred on the origin, so x = -2 stands on its left half and x = 2 on the ice to
  // the right. Only the fists are given a cooldown inertia here. The bow is not, so the last case
  // shows that the weapon in hand counts even while the other attack cools down.
  const auto rules = TestRules([](VornConfig& rules) {
    rules.Levels[0].LevelTiles = TileMap({"....****", "....****", "....****", "....****"});
    rules.MassInertiaFactorIce = 6553;
    SetStat(rules, VornLootType::Fists, ItemStateType::CooldownInertia, 2);
  });
  const struct {
    const char* Case;
    double X;
    int VornPlayerState::*Timer;
    Fixed Inertia;
  } cases[] = {{"ground", -2, nullptr, 32768},
               {"ice", 2, nullptr, 6553},
               {"cooldown", -2, &VornPlayerState::AttackCounter, 2 * 6553},
               {"cooldown on ice", 2, &VornPlayerState::AttackCounter, 2 * 6553},
               {"cooldown of gear", 2, &VornPlayerState::SecondaryAttackCounter, 2 * 6553}};
  for (const auto& test : cases) {
    TestMatch match({0, 1}, rules);
    match.Place(0, test.X, 0);
    match.State(0).SecondaryWeapon = VornLootType::Bow;
    // The counters hold frame numbers. Frame 5 is still ahead when frame 0 runs, so the attack is
    // cooling down in the only frame that counts.
    if (test.Timer) match.State(0).*test.Timer = 5;
    match.Hold(0, Walk(East));
    match.Through(0);
    // Give or take the rounding of the direction.
    EXPECT_NEAR(static_cast<double>(match.State(0).Velocity.X), static_cast<double>(test.Inertia), 64)
        << test.Case;
  }
}

// Speeds come in tenths of a tile per second: 40 matches the top speed of about 262080 in the
// first test. The mace takes 20 percent off the sprint, 65 * 0.8 = 52. Aiming and swimming go
// before sprinting, so their cases expect the low values although the player could sprint.
TEST(PlayerMovement, SpeedFollowsGroundAimAndGear) {
  TestMatch match({0, 1}, TestRules([](VornConfig& rules) {
                    SetStat(rules, VornLootType::Mace, ItemStateType::SprintSpeedPercentage, -20);
                  }));
  const VornInput walk = Walk(East);
  constexpr VornInput aim{.JoystickStrength = 7, .AttackJoystickStrength = 1};
  using L = VornLootType;
  const struct {
    const char* Case;
    VornTileType Tile;
    VornInput Input;
    bool Sprints;
    int Weapon, Gear, Expected;
  } cases[] = {{"runs", VornTileType::Ground, walk, false, L::Fists, 0, 40},
               {"sprints", VornTileType::Ground, walk, true, L::Fists, 0, 65},
               {"sprints with something heavy", VornTileType::Ground, walk, true, L::Mace, 0, 52},
               {"aims", VornTileType::Ground, aim, true, L::Fists, 0, 30},
               {"in a bush", VornTileType::Bush, aim, true, L::Fists, 0, 30},
               {"swims", VornTileType::DeepWater, walk, true, L::Fists, 0, 20},
               {"swims with gear", VornTileType::DeepWater, walk, true, L::Fists, L::Speed, 40}};
  for (const auto& test : cases) {
    VornPlayerState state;
    // The counter is the frame from which the player sprints: after frame 1 the value 1 has been
    // reached and 1000 has not.
    state.SprintCounter = test.Sprints ? 1 : 1000;
    state.PrimaryWeapon = test.Weapon;
    if (test.Gear) state.AddActiveGear(0, test.Gear, 100);
    match.Through(1);
    EXPECT_EQ(match.Player(0).GetMovementSpeed(state, test.Tile, test.Input), test.Expected) << test.Case;
  }
}

TEST(PlayerMovement, KeepsFacingItsTargetWhileCharging) {
  TestMatch match({0, 1});
  match.State(0).AttackCounter = 31;  // charges in frames 0 to 4
  match.Hold(0, Walk(North));
  match.Through(4);
  EXPECT_EQ(match.State(0).Rotation, 48) << "as it was put into the match";
  EXPECT_GT(match.State(0).Velocity.Y, FixedMath::One);
  match.Through(11);  // nobody steers while striking
  EXPECT_EQ(match.State(0).Rotation, 48);
  // The strike is over by frame 12. What remains of the attack until 31 no longer keeps the player
  // from turning.
  match.Through(12);
  EXPECT_EQ(match.State(0).Rotation, North);
}

TEST(PlayerMovement, SprintsAfterAWhileOrAtOnce) {
  TestMatch match({0, 1});
  match.Through(9);
  EXPECT_EQ(match.State(0).SprintCounter, 90);
  // With the counter back at 0 and the gear active, frame 10 sets it to its own number, so the
  // player sprints without any delay.
  match.State(0).SprintCounter = 0;
  match.State(0).AddActiveGear(0, VornLootType::TeamSpeed, 60);
  match.Through(10);
  EXPECT_EQ(match.State(0).SprintCounter, 10);
  EXPECT_TRUE(match.Player(0).IsSprinting(match.State(0)));
}

TEST(PlayerMovement, SpeedTilesPointTheirWay) {
  // This is about 25 tiles per second. The rows of a map are written from top to bottom while y
  // grows upwards, so y = 0.5 lies in the second of four rows. There x picks the tile, from -1.5
  // for the first to 1.5 for the last.
  constexpr Fixed speed = 250 * 6553;
  const struct {
    double X;
    int Rotation;
    Vector2D Velocity;
  } cases[] = {{-1.5, 0, {speed, Fixed{0}}},
               {-0.5, 16, {Fixed{0}, speed}},
               {0.5, 32, {-speed, Fixed{0}}},
               {1.5, 48, {Fixed{0}, -speed}}};
  for (const auto& test : cases) {
    TestMatch match({0, 1}, RulesWithMap({"....", ">^<v", "....", "...."}));
    match.Place(0, test.X, 0.5);
    match.Run();
    EXPECT_EQ(match.State(0).Rotation, test.Rotation);
    EXPECT_EQ(match.State(0).Velocity, test.Velocity);
  }
}

TEST(PlayerMovement, SpeedTilesCarryAlongUntilTheirTimeIsUp) {
  TestMatch match({0, 1}, RulesWithMap({"........", "#<<<<<<<", "########", "........"}));
  match.Place(0, 3.5, 0.5);
  match.State(0).TargetLockCounter = 3;
  // Held against the direction of the tiles: input has no say while the player is carried.
  match.Hold(0, Walk(East));
  match.Through(0);
  const VornPlayerState& state = match.State(0);
  EXPECT_EQ(state.KnockbackCounter, 24) << "of 25, this frame counted";
  EXPECT_TRUE(state.KnockbackFromSpeedTile);
  EXPECT_EQ(state.TargetLockCounter, 0);
  // Standing on the next one changes nothing.
  match.Through(23);
  // Each frame takes one off, so 24 after frame 0 leaves 1 after frame 23. At about 0.75 tiles a
  // frame the wall is reached long before that, but hitting it doesn't end the ride.
  EXPECT_EQ(state.KnockbackCounter, 1);
  EXPECT_LT(state.Position.X, FixedMath::Create(-2.4)) << "at the wall";
  match.Through(24);
  EXPECT_TRUE(state.Velocity.EqualsZero());
  EXPECT_FALSE(state.KnockbackFromSpeedTile);
}

TEST(PlayerMovement, WhoRunsAtACliffFromItsEdgeJumps) {
  const auto rules = RulesWithMap({"....#.", "....#.", "CCCCCC", "EEEEEE", "......", "......"});
  const Vector2D landing = Vector2D::FromDoubles(0.5, 1.5);
  TestMatch match({0, 1}, rules);
  match.Place(0, 0.5, -0.5);
  match.Hold(0, Walk(North));
  match.Through(1);  // the first frame with a speed
  // The jump is prepared for 10 frames, from 1 to 11, and lasts 20 more, to 31. The position stays
  // below the cliff until the last of them and is then set to the landing point, two tiles further
  // north.
  EXPECT_EQ(match.State(0).JumpStartTimer, 11);
  match.Through(11);
  EXPECT_EQ(match.State(0).JumpTargetTimer, 31);
  match.Through(30);
  EXPECT_LT(match.State(0).Position.Y, 0);
  EXPECT_FALSE(match.Player(0).CanDamage(match.State(0))) << "in the air";
  match.Through(31);
  EXPECT_EQ(match.State(0).Position, landing);
  EXPECT_TRUE(match.Player(0).CanDamage(match.State(0)));
  match.Through(55);
  EXPECT_GT(match.State(0).Position.Y, FixedMath::Create(2.4)) << "walks on along the wall";

  TestMatch hesitant({0, 1}, rules);
  hesitant.Place(0, 0.5, -0.5);
  hesitant.Hold(0, Walk(North));
  hesitant.Through(1);
  // Turning round before frame 11 calls the jump off and clears its timer.
  hesitant.Hold(0, Walk(South));
  hesitant.Through(60);
  EXPECT_LT(hesitant.State(0).Position.Y, FixedMath::Create(-1));
  EXPECT_EQ(hesitant.State(0).JumpStartTimer, 0);
}

TEST(PlayerMovement, DangerousTilesHurtAndThrowOff) {
  const auto rules = RulesWithMap({"........", "....!...", "........", "........"});
  for (const bool invulnerable : {false, true}) {
    TestMatch match({0, 1}, rules);
    match.Place(0, 1.3, 0.5);  // its edge reaches the tile
    match.Place(1, -3, -1);
    if (invulnerable) match.State(0).InvulnerableTimer = 100;
    match.Through(9);
    EXPECT_EQ(match.State(0).Health, invulnerable ? 10 : 9);
    // Damage and throw go together: the player must end up beyond x = 2 exactly when the tile
    // could hurt it.
    EXPECT_EQ(match.State(0).Position.X > FixedMath::Create(2), !invulnerable);
  }
}

TEST(PlayerMovement, CratesStandInTheWayUntilTheyBreak) {
  TestMatch match({0, 1});
  match.Place(0, 3, 0.5);
  match.Hold(0, Walk(East));
  match.Through(30);
  // The centre stops about half a tile before the crate, whose near side is at x = 4. Once the
  // crate is broken, the input still held carries the player past that side.
  EXPECT_NEAR(FixedMath::ToDouble(match.State(0).Position.X), 3.5, 0.05);
  AsBreakable(match.Session->GetEntityWithId(3))->TryBreak(match.Player(0), 0, 1);
  match.Through(45);
  EXPECT_GT(match.State(0).Position.X, FixedMath::Create(4));
}

TEST(PlayerMovement, ForeseesWhereItsInputsLead) {
  TestMatch match({0, 1});
  match.Place(0, 0, 0);
  match.Through(9);
  VornPlayer& player = match.Player(0);
  VornPlayerState future;
  player.GetFuturePositionFromInput(match.State(0), 5, future);
  EXPECT_TRUE(future.StateEquals(match.State(0))) << "without inputs";
  // Frame 10 is the next to run, so both inputs lie ahead. Only these two frames move the
  // forecast, though it is asked for 5. Unlike the first test, it also counts the way covered at
  // the last speed: 983 + 1967 = 2950.
  for (std::int16_t frame : {11, 12}) {
    VornInput input = Walk(East);
    input.Frame = frame;
    player.AddInput(input, false, 10);
  }
  player.GetFuturePositionFromInput(match.State(0), 5, future);
  EXPECT_EQ(future.Position.X, 983 + 1967) << "32792 and 65584 per second, for a frame each";
}

}  // namespace
