/*
 * Hurts and kills players in short matches and checks what becomes of them. The Hurt helpers pass
 * a blow to the player's Damage, which takes it from the shield and then from health. A death
 * clears the state and settles score and loot, and the frames that run afterwards show the dead a
 * mate and bring them back. Blows fall between two frames, so one after Through(99) counts for
 * frame 100. Players start with 10 health, and a blow of 20 is there to kill.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "support/TestMatch.h"

namespace {

using namespace nimbrel::tests;

// Damage from another player, or from a source that is nobody's.
void Hurt(TestMatch& match, int victim, int damage, int by) {
  // The attacker's state goes along, so that the blow can be credited. Victim and attacker may be
  // the same player.
  match.Player(victim).Damage(match.State(victim), damage, by, VornLootType::Sword, match.State(by).Position,
                              &match.State(by), 0);
}
void Hurt(TestMatch& match, int victim, int damage) {
  // Damage that is nobody's names the victim itself as the source and has no attacker's state. If
  // no earlier blow counts, the death is reported with killer -1.
  match.Player(victim).Damage(match.State(victim), damage, victim, VornLootType::Storm,
                              match.State(victim).Position, nullptr, 0);
}

TEST(PlayerHealth, AShieldTakesWhatItCanButNotTheStorm) {
  // A blow of 3 uses up a shield of 2 and takes the remaining 1 from health: 10 - 1 = 9. The storm
  // takes all 3 from health and leaves the shield at 2. Damage of zero or less changes neither.
  const struct {
    int Shield, Damage;
    bool Storm;
    int ShieldLeft, Health;
  } cases[] = {{2, 3, false, 0, 9}, {2, 2, false, 0, 10}, {3, 2, false, 1, 10}, {0, 4, false, 0, 6},
               {2, 3, true, 2, 7},  {2, 0, false, 2, 10}, {2, -1, false, 2, 10}};
  for (const auto& test : cases) {
    TestMatch match({0, 1});
    match.State(0).Shield = test.Shield;
    test.Storm ? Hurt(match, 0, test.Damage) : Hurt(match, 0, test.Damage, 1);
    EXPECT_EQ(match.State(0).Shield, test.ShieldLeft) << test.Shield << " - " << test.Damage;
    EXPECT_EQ(match.State(0).Health, test.Health) << test.Shield << " - " << test.Damage;
  }
}

TEST(PlayerHealth, DeathTakesEverythingThatActsOnAPlayer) {
  TestMatch match({0, 1});
  match.Through(99);
  VornPlayerState& state = match.State(0);
  state.Shield = 1;
  // Both would run until 110, so in frame 100 it can only be the death that ends them.
  state.AttackCounter = state.KnockbackCounter = 110;
  state.KnockbackFromSpeedTile = state.KnockbackCancelledAttack = true;
  state.Velocity = Vector2D::Tiles(1, 1);
  state.PrimaryWeapon = VornLootType::Mace;
  state.AddActiveGear(1, VornLootType::Speed, 50);
  Hurt(match, 0, 20, 1);
  EXPECT_EQ(state.Health, 0);
  EXPECT_EQ(state.Shield, 0);
  // 300 frames after the death in 100.
  EXPECT_EQ(state.RespawnTimer, 400);
  EXPECT_EQ(state.RegenerateTimer + state.AttackCounter + state.KnockbackCounter, 0);
  EXPECT_TRUE(state.ActiveGear.empty() && state.Velocity.EqualsZero());
  EXPECT_FALSE(state.KnockbackFromSpeedTile || state.KnockbackCancelledAttack)
      << "clients hear no more of it";
  EXPECT_EQ(state.PrimaryWeapon, VornLootType::Fists);
  Hurt(match, 0, 20, 1);
  EXPECT_EQ(match.Player(0).GetScore().Deaths, 1) << "nobody dies twice";
}

// From the death in frame 100: looks on from 130, at the place of a mate until 340, back in 400. The place is
// judged in 339, and again 15 frames later while an enemy stands near it.
TEST(PlayerHealth, ComesBackBesideATeamMate) {
  // The place is judged in 339, 354 and 369, so the delays stand for no, one and two refusals. All
  // that comes after the judgement moves by the same number of frames.
  for (const int delay : {0, 15, 30}) {
    SCOPED_TRACE(delay);
    TestMatch match({0, 0, 1});
    match.Place(0, 0, -8);
    match.Place(1, -10, 8);
    match.Place(2, 10, -8);
    match.Through(99);
    const Vector2D deathbed = match.State(0).Position;
    match.State(0).TargetLockCounter = 10;
    Hurt(match, 0, 20, 2);
    match.Through(129);
    EXPECT_EQ(match.State(0).Position, deathbed);
    match.Through(130);
    EXPECT_EQ(match.State(0).SpectatingPlayerId, 1);
    EXPECT_EQ(match.State(0).Position, match.State(1).Position);

    // That is 10 tiles from the mate, which counts as near. From (10, -8) it is more than 25.
    if (delay > 0) match.Place(2, 0, 8);
    // The enemy stays through the frame before the deciding one, so the place isn't free any
    // earlier.
    match.Through(339 + delay - 1);
    match.Place(2, 10, -8);
    match.Through(339 + delay);
    EXPECT_TRUE(match.Events<VornPlayerRespawnEvent>().empty());
    match.Through(340 + delay);
    const auto respawns = match.Events<VornPlayerRespawnEvent>();
    ASSERT_EQ(respawns.size(), 1u);
    EXPECT_EQ(respawns[0].RespawnedAtFrame, 400 + delay);
    EXPECT_EQ(respawns[0].Position, match.State(1).Position);

    // The mate walks on once the place is settled. The player must come back where the event said,
    // not where the mate is by then.
    match.Place(1, -8, 8);
    match.Through(399 + delay);
    EXPECT_EQ(match.State(0).Health, 0);
    EXPECT_EQ(match.State(0).Position, respawns[0].Position) << "looks after nobody any more";
    match.Through(400 + delay);
    EXPECT_EQ(match.State(0).Health, 1);
    // 60 frames of protection, counted from the return.
    EXPECT_EQ(match.State(0).InvulnerableTimer, 460 + delay);
    EXPECT_EQ(match.State(0).TargetLockCounter, 0) << "aims at nothing, which slows down";
    EXPECT_EQ(match.State(0).SpectatingPlayerId, 0) << "clients hear no more of it";
  }
}

TEST(PlayerHealth, WhoIsOutStaysWhereItFell) {
  // Three teams of one: the death empties a team, and two are left to play on. With a mate alive,
  // the player would have been moved to that mate 30 frames after the death.
  TestMatch match({0, 1, 2});
  const Vector2D deathbed = match.State(1).Position;
  Hurt(match, 1, 20, 2);
  match.Through(100);
  EXPECT_TRUE(match.State(1).Eliminated);
  EXPECT_EQ(match.State(1).Position, deathbed);
}

TEST(PlayerHealth, AClientJudgesAPlaceToComeBackToByWhoWasNearThen) {
  TestMatch match({0, 1}, TestRules(), TestMatch::Client);
  match.Place(0, -10, -8);
  match.Place(1, 0, -8);
  // In frames 0 to 4 the enemy is 10 tiles away, in 5 to 9 it is 20. The last argument below tells
  // how many frames to look back: 6 reaches the first stretch, 0 is the present.
  match.Run(5);
  match.Place(1, 10, -8);
  match.Run(5);
  EXPECT_FALSE(match.Player(0).CanPlaceRespawnMarker(match.State(0), 6));
  EXPECT_TRUE(match.Player(0).CanPlaceRespawnMarker(match.State(0), 0));
}

TEST(PlayerHealth, SpectatorsChooseWhomToFollow) {
  TestMatch match({0, 0, 0, 1});
  Hurt(match, 0, 20, 3);
  match.Through(30);
  const int first = match.State(0).SpectatingPlayerId;
  match.Hold(0, VornInput{.SpectateButton = true});
  match.Through(40);
  // The choice moves on when the button is let go, so holding it for long doesn't run through the
  // mates.
  EXPECT_EQ(match.State(0).SpectatingPlayerId, first);
  match.Hold(0, VornInput());
  match.Run();
  // The mates are 1 and 2, so 3 - first is the other one.
  EXPECT_EQ(match.State(0).SpectatingPlayerId, 3 - first);
}

// Who dies of something else counts for whoever did the last damage, up to 600 frames later.
TEST(PlayerHealth, KillsCountForTheLastWhoHurt) {
  // A blow still counts after exactly 600 frames and no longer after 601. Back at full health, the
  // player forgets who hurt it. A mate or the player itself is named as the killer but earns no
  // kill.
  const struct {
    const char* Case;
    int HurtBy, FramesLater, Kills, Killer;
    bool Recovers = false;
  } cases[] = {{"in time", 2, 600, 1, 2},
               {"too late", 2, 601, 0, -1},
               {"after a recovery", 2, 600, 0, -1, true},
               {"a mate", 1, 10, 0, 1},
               {"oneself", 0, 10, 0, 0}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Case);
    TestMatch match({0, 0, 1}, TestRules([&](VornConfig& rules) {
                      // With 240 frames the lost point is back long before 600. With 30000 no
                      // recovery gets in the way of the other cases.
                      rules.RegenerateFramesToActivate = test.Recovers ? 240 : 30000;
                    }));
    match.Through(9);
    Hurt(match, 0, 1, test.HurtBy);
    match.Run(test.FramesLater);
    Hurt(match, 0, 20);
    EXPECT_EQ(match.Player(test.HurtBy).GetScore().Kills, test.Kills);
    const auto deaths = match.Events<VornPlayerKilledEvent>();
    ASSERT_EQ(deaths.size(), 1u);
    EXPECT_EQ(deaths[0].KillerId, test.Killer);
    // The storm deals the last blow, but where the death is credited to somebody, the weapon of
    // the earlier blow is reported.
    EXPECT_EQ(deaths[0].KilledBy, test.Killer == -1 ? VornLootType::Storm : VornLootType::Sword);
  }
  // A direct blow by a mate earns nothing either.
  TestMatch match({0, 0, 1});
  Hurt(match, 0, 20, 1);
  EXPECT_EQ(match.Player(1).GetScore().Kills, 0);
  Hurt(match, 1, 20, 2);
  EXPECT_EQ(match.Player(2).GetScore().Kills, 1);
}

// One key more than the team loses, a third of its keys; and whatever the player carried.
TEST(PlayerHealth, TheDeadLeaveTheirThings) {
  // The third is rounded down but is at least one key if there are any: 7 keys lose 2 and leave 5,
  // 1 key loses 1. One more is dropped than lost, so 7 keys drop 3 and none at all still drop 1.
  const struct { int Keys, Left, Dropped; } cases[] = {{0, 0, 1}, {1, 0, 2}, {3, 2, 2}, {7, 5, 3}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Keys);
    TestMatch match({0, 0, 1});
    // A mate holds the keys, which shows that the loss is the team's and not only that of the one
    // who dies.
    match.State(1).EventKeys = test.Keys;
    match.State(0).PrimaryWeapon = VornLootType::Sword;
    match.State(0).SecondaryWeapon = VornLootType::Bomb;
    match.State(0).SecondaryWeaponAmmo = 2;
    const std::size_t before = match.Session->GetAllEntities().size();
    Hurt(match, 0, 20, 2);
    EXPECT_EQ(match.Player(0).GetTeamKeys(0), test.Left);
    match.Through(29);
    EXPECT_EQ(match.Session->GetAllEntities().size(), before);
    match.Through(30);
    std::vector<std::pair<int, int>> dropped;
    // New entities come after the old ones, so the count from before is the index of the first new
    // one. The order of what is dropped matters to the comparison.
    for (std::size_t i = before; i < match.Session->GetAllEntities().size(); ++i) {
      const LootState& loot = AsLoot(match.Session->GetAllEntities()[i])->GetCurrentState();
      dropped.emplace_back(loot.LootType, loot.Count);
    }
    const std::vector<std::pair<int, int>> expected = {
        {VornLootType::Sword, 1}, {VornLootType::Bomb, 2}, {VornLootType::EventKey, test.Dropped}};
    EXPECT_EQ(dropped, expected);
  }
}

TEST(PlayerHealth, RecoversAfterAQuietWhile) {
  TestMatch match({0, 1});
  match.Through(9);
  Hurt(match, 0, 2, 1);
  // Hurt in frame 10, the player gets the first point back 240 frames later in 250 and the second
  // 60 after that in 310. The frames just before pin this down.
  const struct { int Frame, Health; } moments[] = {{249, 8}, {250, 9}, {309, 9}, {310, 10}, {400, 10}};
  for (const auto& [frame, health] : moments) {
    match.Through(frame);
    EXPECT_EQ(match.State(0).Health, health) << frame;
  }
  // At full health the timer is off, so the frames up to 400 bring no third event.
  EXPECT_EQ(match.State(0).RegenerateTimer, 0);
  EXPECT_EQ(match.Events<RegenHealthEvent>().size(), 2u);
}

TEST(PlayerHealth, DrownsSlowlyAndDriesMoreSlowly) {
  TestMatch match({0, 1});
  match.Place(0, 6.5, 5.5);
  // The timer gains one in each frame in deep water. After frames 0 to 29 it reaches 30, costs a
  // point and falls back to 15, so the next point goes 15 frames later in 44.
  const struct { int Frame, Health; } moments[] = {{28, 10}, {29, 9}, {43, 9}, {44, 8}};
  for (const auto& [frame, health] : moments) {
    match.Through(frame);
    EXPECT_EQ(match.State(0).Health, health) << frame;
  }
  EXPECT_EQ(match.State(0).WaterDamageTimer, 15);
  match.Place(0, 0, 0);
  // Ten frames on land take 5 off the timer, half as fast as it rose.
  match.Through(54);
  EXPECT_EQ(match.State(0).WaterDamageTimer, 10);
}

TEST(PlayerHealth, KnockBacksThrowAwayFromTheirSource) {
  TestMatch match({0, 1});
  match.Place(0, 1, 0);
  VornPlayerState& state = match.State(0);
  // The source is the origin, on the player's left. The player turns to face it, and the negative
  // speed, in tenths of a tile, drives it backwards to the right.
  match.Player(0).KnockBack(state, Vector2D(), -150, 5);
  // Left would be step 32 of 64. Thrown backwards from step 31 at speed 15, the player moves
  // 978135 / 65536 = 14.93 to the right and 1.47 down.
  EXPECT_EQ(state.Rotation, 31);
  // The arc tangent is a step short, so it goes a little sideways.
  EXPECT_EQ(state.Velocity, Vector2D(Fixed{978135}, Fixed{-96337}));
  match.Through(3);
  EXPECT_TRUE(state.Velocity.NotZero());
  // Five frames are 0 to 4, and the velocity is gone by the end of the fifth.
  match.Through(4);
  EXPECT_TRUE(state.Velocity.EqualsZero());
}

}  // namespace
