/*
 * Checks what a player takes from the ground, when, and what is left or dropped in exchange. Loot
 * is dropped near a player after frame 10 and then taken either by a button, through Press, or by
 * the automatic pickup of every fifth frame. Both ways run inside the simulated match, so the
 * tests only set the state beforehand and read it afterwards. The order matters: loot lying there
 * before frame 10 has run could go to the automatic pickup instead of the button.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "support/TestMatch.h"

namespace {

using namespace nimbrel::tests;

// One input for each kind of loot: this one for weapons, the next for gear, and the last for
// hearts, shields and keys. A button leaves the other kinds lying.
constexpr VornInput Weapon{.SwapPrimaryWeapon = true};
constexpr VornInput Gear{.SwapSecondaryWeapon = true};
constexpr VornInput Other{.LootPickupButton = true};

// Presses the button in frame 11 and lets it go in frame 12, where nothing is picked up automatically.
void Press(TestMatch& match, const VornInput& button) {
  // Does nothing if frame 10 has already run, so callers may drop their loot after it. Frames 11
  // and 12 both lie before the next automatic pickup in frame 15.
  match.Through(10);
  match.Hold(0, button);
  match.Through(11);
  match.Hold(0, VornInput());
  match.Through(12);
}

// What a player carries, compared as a whole. The defaults are a player with a sword, full health
// and nothing else, so a case names only what differs from that, both before and after.
struct Held {
  int Weapon = VornLootType::Sword;
  int Gear = 0;
  int Ammo = 0;
  int Health = 10;
  int Shield = 0;
  int Keys = 0;

  bool operator==(const Held&) const = default;
  // Lets a failed comparison print both sides in readable form instead of as raw bytes.
  friend std::ostream& operator<<(std::ostream& out, const Held& held) {
    return out << held.Weapon << " " << held.Gear << "x" << held.Ammo << " health " << held.Health
               << " shield " << held.Shield << " keys " << held.Keys;
  }
};

TEST(Pickup, TakesWhatFitsAndDropsWhatItReplaces) {
  using L = VornLootType;
  // Left is what stays in the stack on the ground, and Dropped is what the player lays down for
  // it, with 0 for nothing. Fists and gear without ammo leave nothing behind. Bombs stop at 3, so
  // 2 and a stack of 5 make 3 and leave 4. A shield potion is worth up to 2 shields: from 1, the
  // first makes 3, the second fills up to 4, and 2 of the 4 potions remain.
  const struct {
    const char* Case;
    Held Before;
    int Item, Count;
    VornInput Button;
    Held After;
    int Left;
    int Dropped = 0, DroppedCount = 0;
  } cases[] = {
      {"another weapon", {}, L::Mace, 1, Weapon, {.Weapon = L::Mace}, 0, L::Sword, 1},
      {"the same weapon", {}, L::Sword, 1, Weapon, {}, 1},
      {"a weapon for fists", {.Weapon = L::Fists}, L::Mace, 1, Weapon, {.Weapon = L::Mace}, 0},
      {"first gear", {}, L::Bow, 2, Gear, {.Gear = L::Bow, .Ammo = 2}, 0},
      {"more of it", {.Gear = L::Bomb, .Ammo = 2}, L::Bomb, 5, Gear, {.Gear = L::Bomb, .Ammo = 3}, 4},
      {"full of it", {.Gear = L::Bomb, .Ammo = 3}, L::Bomb, 5, Gear, {.Gear = L::Bomb, .Ammo = 3}, 5},
      {"other gear",
       {.Gear = L::Bomb, .Ammo = 2},
       L::Bow,
       1,
       Gear,
       {.Gear = L::Bow, .Ammo = 1},
       0,
       L::Bomb,
       2},
      {"other for empty", {.Gear = L::Bomb}, L::Bow, 1, Gear, {.Gear = L::Bow, .Ammo = 1}, 0},
      {"heart", {.Health = 7}, L::HeartPotion, 1, Other, {.Health = 9}, 0},
      {"heart, nearly full", {.Health = 9}, L::HeartPotion, 1, Other, {}, 0},
      {"heart, full", {}, L::HeartPotion, 1, Other, {}, 1},
      {"shield", {.Shield = 3}, L::ShieldPotion, 1, Other, {.Shield = 4}, 0},
      {"a stack of shields", {.Shield = 1}, L::ShieldPotion, 4, Other, {.Shield = 4}, 2},
      {"shield, full", {.Shield = 4}, L::ShieldPotion, 1, Other, {.Shield = 4}, 1},
      {"keys", {.Keys = 3}, L::EventKey, 3, Other, {.Keys = 4}, 2},  // a mate has 11 of the 15
      {"with the wrong button", {}, L::Bow, 1, Weapon, {}, 1},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Case);
    TestMatch match({0, 0, 1});
    match.Through(9);
    VornPlayerState& state = match.State(0);
    state.PrimaryWeapon = test.Before.Weapon;
    state.SecondaryWeapon = test.Before.Gear;
    state.SecondaryWeaponAmmo = test.Before.Ammo;
    state.Health = test.Before.Health;
    state.Shield = test.Before.Shield;
    state.EventKeys = test.Before.Keys;
    // The limit on keys is the team's: 3 and 11 make 14, so only one of the three keys still fits
    // and 2 stay on the ground.
    match.State(1).EventKeys = 11;
    // Lets the automatic pickup of frame 10 pass while the loot isn't there yet.
    match.Through(10);
    match.Place(0, 0, 0);
    VornLoot& loot = match.Drop(test.Item, test.Count, 0, 1);
    const std::size_t before = match.Session->GetAllEntities().size();
    Press(match, test.Button);
    EXPECT_EQ((Held{state.PrimaryWeapon, state.SecondaryWeapon, state.SecondaryWeaponAmmo, state.Health,
                    state.Shield, state.EventKeys}),
              test.After);
    EXPECT_EQ(loot.GetCurrentState().Count, test.Left);
    // Loot taken down to a count of 0 is still in the list, so the size grows only by what was
    // dropped. This has to hold before the last entity may be read as the dropped one, hence the
    // assertion that ends the test.
    ASSERT_EQ(match.Session->GetAllEntities().size(), before + (test.Dropped != 0));
    if (test.Dropped) {
      const LootState& dropped = AsLoot(match.Session->GetAllEntities().back())->GetCurrentState();
      EXPECT_EQ(dropped.LootType, test.Dropped);
      EXPECT_EQ(dropped.Count, test.DroppedCount);
    }
  }
}

TEST(Pickup, NeedsTimeAndPeace) {
  // The cases come in pairs around each limit: an age of 28 suffices and 27 doesn't, a distance of
  // 2 still counts and 2.1 doesn't, and protection until frame 11 is over in time while protection
  // until 12 is not. An attack blocks the pickup during its strike, but not during the cooldown
  // after it.
  const struct {
    const char* Case;
    int Age;
    double Distance;
    void (*Change)(VornPlayerState& state);
    bool Taken;
  } cases[] = {
      {"old enough", 30, 2, [](VornPlayerState&) {}, true},
      {"just old enough", 28, 2, [](VornPlayerState&) {}, true},
      {"too young", 27, 2, [](VornPlayerState&) {}, false},
      {"too far", 30, 2.1, [](VornPlayerState&) {}, false},
      {"protected", 30, 1, [](VornPlayerState& state) { state.InvulnerableTimer = 12; }, false},
      {"protected no more", 30, 1, [](VornPlayerState& state) { state.InvulnerableTimer = 11; }, true},
      {"thrown back", 30, 1, [](VornPlayerState& state) { state.KnockbackCounter = 3; }, false},
      {"striking", 30, 1, [](VornPlayerState& state) { state.AttackCounter = 12 + 22; }, false},
      {"resting", 30, 1, [](VornPlayerState& state) { state.AttackCounter = 12 + 9; }, true}};
  for (const auto& test : cases) {
    TestMatch match({0, 1});
    match.Place(0, 0, 0);
    match.State(0).PrimaryWeapon = VornLootType::Sword;
    match.Through(10);
    VornLoot& loot = match.Drop(VornLootType::Mace, 1, 0, test.Distance);
    // Set by hand after the drop, since the age is what the first cases vary.
    loot.GetCurrentState().SpawnTime = test.Age;
    test.Change(match.State(0));
    Press(match, Weapon);
    EXPECT_EQ(match.State(0).PrimaryWeapon == VornLootType::Mace, test.Taken) << test.Case;
    // The new weapon has to wait until the old one would have rested.
    EXPECT_EQ(match.State(0).AttackCounterIsOnlyCooldown, test.Case == std::string("resting"));
  }
}

TEST(Pickup, TakesTheNearest) {
  TestMatch match({0, 1});
  match.Place(0, 0, 0);
  match.State(0).PrimaryWeapon = VornLootType::Sword;
  match.Through(10);
  match.Drop(VornLootType::Spear, 1, 0, 1.9);
  // The nearest, 1.5 away against 1.9 for the others, is dropped neither first nor last, so the
  // order of dropping can't stand in for the distance.
  match.Drop(VornLootType::Mace, 1, -1.5, 0);
  match.Drop(VornLootType::ScarabDaggers, 1, 0, -1.9);
  Press(match, Weapon);
  EXPECT_EQ(match.State(0).PrimaryWeapon, VornLootType::Mace);
}

TEST(Pickup, IsNotKeptFromItByWhatLiesNearer) {
  TestMatch match({0, 1});
  match.Place(0, 0, 0);
  match.Place(1, 9, 0);
  VornPlayerState& state = match.State(0);
  state.PrimaryWeapon = VornLootType::Sword;
  state.Health = 7;
  state.Shield = 4;
  state.EventKeys = 15;
  match.Through(10);
  // None so near another one that it would be moved.
  match.Drop(VornLootType::ShieldPotion, 1, 0, 0);
  match.Drop(VornLootType::EventKey, 1, -1.7, 0);
  match.Drop(VornLootType::HeartPotion, 1, 0, 1.9);
  match.Drop(VornLootType::Sword, 1, 1.7, 0);
  match.Drop(VornLootType::Mace, 1, 0, -1.9);
  // Everything nearer is of no use to this button: shields and keys are full, and the sword is
  // already in hand. The mace must be found behind them all. The heart isn't meant by the button
  // either and waits for the automatic pickup in frame 15, which makes 7 into 9.
  Press(match, Weapon);
  EXPECT_EQ(state.PrimaryWeapon, VornLootType::Mace);
  match.Through(15);
  EXPECT_EQ(state.Health, 9);
}

// Every fifth frame, and only what the player lacks. In the first match the new player is shown how.
TEST(Pickup, GoesByItself) {
  for (const bool firstMatch : {false, true}) {
    TestMatch match({0, 1});
    if (firstMatch) match.Session->SetFirstGameEyeOfTheStorm();
    match.Place(0, 0, 0);
    match.Place(1, 3, 0);
    match.Through(10);
    for (const double x : {0.0, 3.0}) {
      match.Drop(VornLootType::Sword, 1, x, 1);
      match.Drop(VornLootType::Bow, 1, x, -1);
    }
    // Dropped after frame 10, the loot has to wait for frame 15, although its age would allow
    // taking it earlier. In the first match only player 0 is served, and player 1 keeps its fists.
    match.Through(14);
    EXPECT_EQ(match.State(0).PrimaryWeapon, VornLootType::Fists);
    match.Through(15);
    EXPECT_EQ(match.State(0).PrimaryWeapon, VornLootType::Sword);
    EXPECT_EQ(match.State(0).SecondaryWeapon, VornLootType::Bow);
    EXPECT_EQ(match.State(1).PrimaryWeapon, firstMatch ? VornLootType::Fists : VornLootType::Sword);
  }
}

// A client hears late where a mate stood, and simulates the mate again, but not what lay there.
TEST(Pickup, HoldsAlsoWhereItIsFoundOutLate) {
  TestMatch match({0, 0}, TestRules(), TestMatch::Client);
  LootState lying(Vector2D::FromDoubles(0, 5), VornLootType::Mace, 1);
  lying.SpawnTime = VornLoot::SpawnTimeRequired;
  const VornLoot& loot = *match.Session->CreateLoot(lying, 0, 900, true);
  match.Through(30);
  ASSERT_EQ(match.State(1).PrimaryWeapon, VornLootType::Fists);
  // The past state is corrected first, and only then is the match rewound to it and run forward
  // again. Only player 1 is simulated anew, yet the count of the loot must fall to 0 as well, or
  // the mace would exist twice.
  match.Player(1).GetState(10).Position = lying.Position;
  match.Session->Rewind(10);
  match.Session->FastForward(10, {&match.Player(1)});
  EXPECT_EQ(match.State(1).PrimaryWeapon, VornLootType::Mace);
  EXPECT_EQ(loot.GetCurrentState().Count, 0);
}

TEST(Pickup, ATeamPaysTogether) {
  TestMatch match({0, 0, 1});
  match.State(0).EventKeys = 2;
  match.State(1).EventKeys = 4;
  // The price is collected from one player after the other: the first gives both its keys, and the
  // second pays the remaining 3 of its 4.
  match.Player(1).DeductTeamKeys(5, 0);
  EXPECT_EQ(match.State(0).EventKeys, 0);
  EXPECT_EQ(match.State(1).EventKeys, 1);
}

}  // namespace
