/*
 * Plays short matches frame by frame and checks how a player's attacks charge, strike, rest, aim
 * and break off, and whom they hurt. The tests put the players in place, hold a button and let go,
 * since it is the release that starts an attack. The state keeps the frame in which the attack
 * will be over, and the expected phases follow from it and the weapon's frame counts. Frames only
 * run forward, so the checks in a test depend on the order of its steps. The last test asks which
 * target the lock picks.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "support/TestMatch.h"

namespace {

using namespace nimbrel::tests;

constexpr VornInput Idle;
constexpr VornInput Strike{.PrimaryAttackButton = true};
constexpr VornInput Shoot{.SecondaryAttackButton = true};

// Holds the button for ten frames and lets go in this one, where the attack begins.
void AttackInFrame(TestMatch& match, int frame, const VornInput& button = Strike) {
  // For frame 100 this runs through 89, holds the button from 90 to 99 and lets go in 100. The
  // match must not be past frame - 11 yet, or the button is held for fewer than ten frames.
  match.Through(frame - 11);
  match.Hold(0, button);
  match.Through(frame - 1);
  match.Hold(0, Idle);
  match.Through(frame);
}

// Everything of the test weapons: 5 frames of charging, 6 of striking, 20 of rest, 10 after a hit. They reach
// 1.6 tiles ahead, and everybody begins facing down.
class PlayerAttack : public testing::Test {
 protected:
  // The enemy stands 5 tiles below, out of reach of a strike and too far for the target lock, so a
  // test that needs a victim has to move it closer.
  PlayerAttack() : Match({0, 1}) {
    Match.Place(0, 0, 2);
    Match.Place(1, 0, -3);
  }
  // Both give the live state, so whatever a test writes between two frames counts in the next one
  // that runs.
  VornPlayerState& Me() { return Match.State(0); }
  VornPlayerState& Enemy() { return Match.State(1); }
  bool IsCharging(int frame) { return Match.Player(0).IsChargingAttack(Me(), AttackSlot::Primary, frame); }
  bool IsStriking(int frame) { return Match.Player(0).IsMidAttack(Me(), AttackSlot::Primary, frame); }
  // Tries one frame after another without running the match, so it answers for the state as it
  // stands now. The loop doesn't end for a player who can't attack at all, such as one without
  // health.
  int FirstFrameOfNextAttack() {
    int frame = Match.Session->GetFrameCounter();
    while (!Match.Player(0).CanAttack(Me(), AttackSlot::Primary, frame)) ++frame;
    return frame;
  }

  TestMatch Match;
};

TEST_F(PlayerAttack, ChargesStrikesAndRests) {
  AttackInFrame(Match, 100);
  // 100 + 5 + 6 + 20 = 131, the first frame in which the next attack may begin.
  EXPECT_EQ(Me().AttackCounter, 131);
  for (int frame = 95; frame <= 131; ++frame) {
    EXPECT_EQ(IsCharging(frame), frame >= 100 && frame <= 104) << frame;
    EXPECT_EQ(IsStriking(frame), frame >= 105 && frame <= 111) << frame;
  }
  EXPECT_EQ(FirstFrameOfNextAttack(), 131);

  // Somebody walks into it.
  Match.Through(106);
  // One tile ahead is within reach. The strike has been on since 105, so whoever arrives in the
  // middle of it must be hit as well.
  Enemy().Position = Vector2D::FromDoubles(0, 1);
  Match.Through(107);
  // The hit swaps the 20 frames of rest for 10: 100 + 5 + 6 + 10 = 121.
  EXPECT_EQ(Me().AttackCounter, 121);
  EXPECT_EQ(FirstFrameOfNextAttack(), 121);
  // The earlier end must not shift the phases. Counted back with the long rest, 121 - 31 would
  // have the attack begin in 90 and the strike be over by now.
  EXPECT_TRUE(IsCharging(104));
  EXPECT_TRUE(IsStriking(105));
  EXPECT_TRUE(IsStriking(111));
  EXPECT_FALSE(IsStriking(112));
  // Everybody once, however long the strike takes.
  Match.Through(111);
  EXPECT_EQ(Enemy().Health, 9);
}

TEST_F(PlayerAttack, GoesWhereTheStickPointsInTheFrameOfTheRelease) {
  // Straight above the player, so that following the stick and turning to the target give
  // different rotations.
  Enemy().Position = Vector2D::FromDoubles(0, 4);
  constexpr VornInput aimed{.AttackJoystickStrength = 31, .AttackJoystickRotation = 5};
  VornInput aimedStrike = aimed;
  aimedStrike.PrimaryAttackButton = true;
  // Reads the newest input in the player's history, which is what the player acted on and not what
  // the test holds.
  const auto stick = [&] { return Match.Player(0).GetInputRingBuffer().PeekTail(0).AttackJoystickStrength; };

  Match.Hold(0, aimedStrike);
  Match.Through(99);
  Match.Hold(0, aimed);
  Match.Through(100);
  EXPECT_EQ(Me().Rotation, 5);
  // The aim stays as long as the attack.
  Match.Hold(0, Idle);
  Match.Through(111);
  // Idle has been held since 101, yet the aim of the release lasts through 111, the last frame of
  // the strike.
  EXPECT_EQ(stick(), 31);
  Match.Through(112);
  EXPECT_EQ(stick(), 0);

  // A stick that is let go together with the button aims at nothing: the target lock does, straight up.
  Match.Hold(0, aimedStrike);
  Match.Through(199);
  Match.Hold(0, Idle);
  Match.Through(200);
  // A full turn has 64 steps, so straight up would be 16, but the angle comes out one step short.
  EXPECT_EQ(Me().Rotation, 15);
}

TEST_F(PlayerAttack, IsCalledOffByTheCancelButton) {
  Match.Hold(0, Strike);
  Match.Through(9);
  // Frames 0 to 9 are ten frames with the button down.
  EXPECT_EQ(Me().TargetLockCounter, 10);
  // This also lets go of the attack button in the same frame, so the cancel has to win over the
  // release.
  Match.Hold(0, VornInput{.CancelButton = true});
  Match.Through(10);
  EXPECT_EQ(Me().TargetLockCounter, 0);
  EXPECT_EQ(Me().AttackCounter, 0);
  // A knock-back in between leaves the release without effect, too.
  Match.Hold(0, Strike);
  Match.Through(19);
  // The throw takes frames 20 and 21 and is over when the button is let go in 22. What is lost is
  // the aiming before it, not just an attack during the throw.
  Match.Player(0).KnockBack(Me(), {}, -10, 2);
  Match.Through(21);
  Match.Hold(0, Idle);
  Match.Through(22);
  EXPECT_EQ(Me().AttackCounter, 0);
}

TEST_F(PlayerAttack, StartsOnlyWhenItsSlotIsFree) {
  // A counter names the frame in which its attack is over, so 101 blocks frame 100 and 100
  // doesn't.
  const struct {
    int Primary, Secondary, Health, Frame;
    bool Expected;
  } cases[] = {
      {0, 0, 1, 100, true},    {0, 0, 0, 100, false},     {101, 0, 1, 100, false},
      {100, 0, 1, 100, true},  {100, 110, 1, 100, false},  // while another runs, the timer's frame counts
      {100, 110, 1, 101, true}};
  for (const auto& test : cases) {
    Me().AttackCounter = test.Primary;
    Me().SecondaryAttackCounter = test.Secondary;
    Me().Health = test.Health;
    EXPECT_EQ(Match.Player(0).CanAttack(Me(), AttackSlot::Primary, test.Frame), test.Expected)
        << test.Primary << " " << test.Secondary << " " << test.Frame;
  }
  // A fresh state drops the counters of the last case, so that only the water can still refuse.
  // Health has to be set again, as a player without it can't attack either.
  Me() = VornPlayerState();
  Me().Health = 1;
  Me().Position = Vector2D::FromDoubles(6.5, 5.5);  // deep water
  Match.Run();
  EXPECT_FALSE(Match.Player(0).CanAttack(Me(), AttackSlot::Primary, 100));
}

TEST_F(PlayerAttack, TellsHowFarItIs) {
  AttackInFrame(Match, 100);
  const VornPlayer& player = Match.Player(0);
  // In 102 three of the five charging frames are left: 3/5 of 65536, cut to 39321, is taken from a
  // whole. In 121 ten of the twenty frames of rest since 111 are gone, which makes half.
  const struct {
    int Frame;
    Fixed Charged, Rested;
  } moments[] = {{99, 0, 0},      {100, 0, 0},         {102, 65536 - 39321, 0},
                 {105, 65536, 0}, {121, 65536, 32768}, {131, 65536, 65536}};
  for (const auto& [frame, charged, rested] : moments) {
    EXPECT_EQ(player.GetChargingAttackPercent(Me(), AttackSlot::Primary, frame, 131, 0), charged) << frame;
    EXPECT_EQ(player.GetCooldownAttackPercent(Me(), AttackSlot::Primary, frame), rested) << frame;
  }
  // The display knows of an attack before it begins: here 5 frames earlier.
  EXPECT_EQ(player.GetChargingAttackPercent(VornPlayerState(), AttackSlot::Primary, 95, 131, 5), 0);
}

TEST_F(PlayerAttack, WithoutChargingStrikesInTheFrameOfTheRelease) {
  TestMatch match({0, 1}, TestRules([](VornConfig& rules) {
                    SetStat(rules, VornLootType::Fists, ItemStateType::FrameCountCharge, 0);
                  }));
  match.Place(0, 0, 2);
  match.Place(1, 0, 1);
  AttackInFrame(match, 20);
  EXPECT_EQ(match.State(1).Health, 9);
  // With no frames to charge there is nothing to divide by, and the share has to be full from the
  // release on.
  EXPECT_EQ(match.Player(0).GetChargingAttackPercent(match.State(0), AttackSlot::Primary, 20,
                                                     match.State(0).AttackCounter, 0),
            FixedMath::One);
}

TEST_F(PlayerAttack, AKnockBackBreaksItOffAndHasGearChargeAgain) {
  Me().SecondaryWeapon = VornLootType::Bow;
  Me().SecondaryWeaponAmmo = 3;
  // The attack ends at its old end or 10 frames after the throw, whichever is later. Thrown in
  // what counts as frame 103, 30 frames give 103 + 30 + 10 = 143, while 5 give only 118 and 131
  // stays.
  for (const auto& [frames, end] : {std::pair{5, 131}, {30, 143}, {0, 131}}) {
    SCOPED_TRACE(frames);
    // The 20 frames leave room for the ten in which the button is held.
    const int start = Match.Session->GetFrameCounter() + 20;
    AttackInFrame(Match, start);
    Match.Through(start + 2);
    Me().SecondaryAttackCounter = start + 16;  // began to charge in the same frame
    Enemy().Position = Me().Position - Vector2D::Tiles(0, 1);
    Match.Player(0).KnockBack(Me(), Enemy().Position, 0, frames);
    EXPECT_EQ(Me().AttackCounter - start, end - 100);
    // The bow's 16 frames start over in the frame of the throw, however long the throw lasts.
    EXPECT_EQ(Me().SecondaryAttackCounter - start, 3 + 16);
    // With the bow's attack taken away, only the strike could still hurt the enemy one tile ahead,
    // so full health shows that it never landed.
    Me().SecondaryAttackCounter = 0;
    Match.Through(start + 60);
    EXPECT_EQ(Enemy().Health, 10);
  }
}

TEST_F(PlayerAttack, LungesForwardUnlessAKnockBackBrokeItOff) {
  TestMatch match({0, 1}, TestRules([](VornConfig& rules) {
                    SetStat(rules, VornLootType::Fists, ItemStateType::AttackSpeed, 50);
                  }));
  match.Place(1, 3, -1);  // too far away to turn to
  AttackInFrame(match, 20);
  match.Through(25);
  // The strike begins in 25. The speed is given in tenths of a tile, so 50 makes 5, negative
  // because the player faces down.
  EXPECT_NEAR(FixedMath::ToDouble(match.State(0).Velocity.Y), -5, 0.01);
  // The flag alone has to stop the lunge, as nobody is thrown here.
  match.State(0).KnockbackCancelledAttack = true;
  match.Through(26);
  EXPECT_TRUE(match.State(0).Velocity.EqualsZero());
}

TEST_F(PlayerAttack, KnowsWhichAttackIsTheNewest) {
  TestMatch match({0, 1});
  VornPlayerState& state = match.State(0);
  // The counters hold the ends, and the attacks last 31 and 16 frames, so their beginnings decide.
  // 130 is later than 116, but 130 - 31 = 99 comes before 116 - 16 = 100, and the gear is newer. A
  // tie goes to the primary attack.
  const struct {
    int Gear, Primary, Secondary;
    bool Newest;
  } cases[] = {{0, 0, 0, true},
               {VornLootType::Bow, 0, 0, true},
               {VornLootType::Bow, 0, 116, false},
               {VornLootType::Bow, 131, 0, true},
               {VornLootType::Bow, 131, 116, true},  // both began in frame 100
               {VornLootType::Bow, 130, 116, false}};
  for (const auto& test : cases) {
    state.SecondaryWeapon = test.Gear;
    state.AttackCounter = test.Primary;
    state.SecondaryAttackCounter = test.Secondary;
    EXPECT_EQ(match.Player(0).IsPrimaryAttackMostRecent(state), test.Newest)
        << test.Primary << " " << test.Secondary;
  }
}

TEST_F(PlayerAttack, GearFiresOnceAndSpendsAmmunition) {
  Me().SecondaryWeapon = VornLootType::Bow;
  Me().SecondaryWeaponAmmo = 1;
  Me().AddActiveGear(0, VornLootType::Stealth, 1000);
  const std::size_t before = Match.Session->GetAllEntities().size();
  AttackInFrame(Match, 20, Shoot);
  EXPECT_EQ(Me().SecondaryAttackCounter, 36);
  // The shot is paid for at the release, although the projectile, one more entity, isn't there yet
  // after frame 24. The stealth ends at the release, too.
  EXPECT_EQ(Me().SecondaryWeaponAmmo, 0);
  EXPECT_FALSE(Me().HasActiveGear(VornLootType::Stealth));
  Match.Through(24);
  EXPECT_EQ(Match.Session->GetAllEntities().size(), before);
  Match.Through(26);
  EXPECT_EQ(Match.Session->GetAllEntities().size(), before + 1);
  AttackInFrame(Match, 60, Shoot);
  EXPECT_EQ(Me().SecondaryAttackCounter, 36) << "nothing left to shoot";
  EXPECT_EQ(Me().TargetLockCounter, 0) << "nor to aim with, which slows down";
}

// Released in frame 20, the ability acts in frame 25 and rests until 36.
TEST_F(PlayerAttack, AStunGivesBackOnlyAnAbilityThatWasNotUsedYet) {
  // Stunned in 24, the ability is still charging, so it is dropped and free again at once. In 26
  // and 30 it has been used and rests until 36 in spite of the stun. In 40 that rest is over
  // before the search begins.
  const struct {
    int Stunned, Ready;
    bool Used;
  } cases[] = {{24, 24, false}, {26, 36, true}, {30, 36, true}, {40, 40, true}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Stunned);
    TestMatch match({0, 1});
    match.Player(0).PlayedAnimal = &match.Rules->AnimalConfig.Animals[1];
    AttackInFrame(match, 20, VornInput{.AbilityButton = true});
    match.Through(test.Stunned - 1);
    match.Player(0).Stun(match.State(0), 1, 3);
    int ready = test.Stunned;
    while (!match.Player(0).CanAttack(match.State(0), AttackSlot::Ability, ready)) ++ready;
    EXPECT_EQ(ready, test.Ready);
    match.Through(50);
    // By frame 50 a delayed ability would have acted as well, so this tells one that was called
    // off from one that was only held up.
    EXPECT_EQ(match.State(0).HasActiveGear(VornLootType::SpeedAbility1), test.Used);
  }
}

TEST_F(PlayerAttack, SparesFriendsAndWhoCantBeHurt) {
  // The first case is the control: without a hit there, the others would prove nothing. The timers
  // of 1000 outlast the 50 frames played.
  const struct {
    const char* Case;
    void (*Change)(VornPlayerState& state);
    bool Hit;
  } cases[] = {{"enemy", [](VornPlayerState&) {}, true},
               {"friend", [](VornPlayerState& state) { state.Team = 0; }, false},
               {"invulnerable", [](VornPlayerState& state) { state.InvulnerableTimer = 1000; }, false},
               {"jumping", [](VornPlayerState& state) { state.JumpTargetTimer = 1000; }, false}};
  for (const auto& test : cases) {
    TestMatch match({0, 1});
    match.Place(0, 0, 2);
    match.Place(1, 0, 1);
    test.Change(match.State(1));
    AttackInFrame(match, 20);
    match.Through(50);
    EXPECT_EQ(match.State(1).Health, test.Hit ? 9 : 10) << test.Case;
  }
}

TEST_F(PlayerAttack, DoesntReachThroughWalls) {
  // The open row is the control. On a map centred on the origin, column 4 covers x from 0 to 1,
  // right between the players at -0.5 and 1.5.
  for (const char* row : {"........", "....#..."}) {
    TestMatch match({0, 1}, RulesWithMap({"........", row, "........", "........"}));
    match.Place(0, -0.5, 0.5);
    match.Place(1, 1.5, 0.5);
    // Rotation 0 points to the right, where the enemy is.
    match.State(0).Rotation = 0;
    AttackInFrame(match, 20);
    match.Through(50);
    EXPECT_EQ(match.State(1).Health, row[4] == '#' ? 10 : 9);
  }
}

// Whatever the first hit hits, it ends the attack sooner.
TEST_F(PlayerAttack, StrikesCratesAndMobsAlike) {
  Me().Position = Vector2D::FromDoubles(4.5, 1.8);
  // The pointer is used without a check, so the map must have something breakable here, 1.3 tiles
  // below the player.
  VornEntity& crate =
      *Match.Session->GetStaticEntityAt(FixedMath::Create(4.5), FixedMath::Half, 0, HuxLayer::BreakablesMask);
  AttackInFrame(Match, 20);
  Match.Through(30);
  EXPECT_TRUE(AsBreakable(&crate)->IsBroken(0));
  EXPECT_EQ(Me().AttackCounter, 41);

  Me().Position = Vector2D::FromDoubles(0, 2);
  AttackInFrame(Match, 100);
  Match.Through(104);
  // Put there just before the strike begins in 105, one tile ahead, so that its first frame hits.
  VornMob& mob = *Match.Session->CreateMob(1, Vector2D::Tiles(0, 1), Vector2D::Tiles(0, 1), 0);
  mob.GetCurrentState().ChangeStateFrame = 1000;  // sits still
  const int health = mob.GetCurrentState().Health;
  Match.Through(105);
  EXPECT_EQ(mob.GetCurrentState().Health, health - 1);
  EXPECT_EQ(Me().AttackCounter, 121);
}

TEST_F(PlayerAttack, LegendaryWeaponsStrikeWithLightning) {
  Me().PrimaryWeapon = VornLootType::ScarabDaggers;
  Enemy().Position = Vector2D::FromDoubles(0, 1);
  AttackInFrame(Match, 20);
  Match.Through(40);
  // Alone, the victim takes its own lightning: one for the daggers, one for the rune.
  EXPECT_EQ(Enemy().Health, 8);
  const auto strikes = Match.Events<ChainLightningEvent>();
  ASSERT_EQ(strikes.size(), 1u);
  EXPECT_EQ(strikes[0].SourceId, 1);
  EXPECT_EQ(strikes[0].TargetId, 1);
}

TEST(TargetLock, ChoosesTheNearestPlayerInSightThenWhateverIsNear) {
  constexpr int Nobody = -1, Enemy = 1, Crate = 3;  // the crates follow the players
  // The range lies between two of the cases: 2.5 + 1.4 = 3.9 tiles are near enough, 4.1 are not. A
  // crate is taken only when no player qualifies. A bush hides those inside from those outside but
  // not the other way round, while a house cuts off the view both ways.
  const struct {
    const char* Case;
    double X, Y, EnemyX, EnemyY;
    int Expected;
    int Gear = 0;
  } cases[] = {
      {"a crate", 2.5, 0.5, -7.5, 0.5, Crate},
      {"a player before a nearer crate", 2.5, 0.5, -1.4, 0.5, Enemy},
      {"out of range", 2.5, 0.5, -1.6, 0.5, Crate},
      {"hidden", 2.5, 0.5, -1.4, 0.5, Crate, VornLootType::TeamStealth},
      {"in a bush", -5.5, -4.5, -7.5, -4.5, Nobody},
      {"both in it", -8.5, -4.5, -7.5, -4.5, Enemy},
      {"out of a bush", -7.5, -4.5, -5.5, -4.5, Enemy},
      {"in a house", -4.5, 4.5, -7.5, 4.5, Nobody},
      {"out of a house", -7.5, 4.5, -4.5, 4.5, Nobody},
      {"both in it", -8.5, 4.5, -7.5, 4.5, Enemy},
  };
  for (const auto& test : cases) {
    TestMatch match({0, 1});
    match.Place(0, test.X, test.Y);
    match.Place(1, test.EnemyX, test.EnemyY);
    if (test.Gear) match.State(1).AddActiveGear(1, test.Gear, 100);
    match.Run();
    const int target = match.Player(0).GetTargetId(match.State(0), 0);
    EXPECT_EQ(target, test.Expected) << test.Case;
  }
}

}  // namespace
