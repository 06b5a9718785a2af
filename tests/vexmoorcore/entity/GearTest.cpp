/*
 * Checks gear frame by frame, in two ways. The first tests mostly put a gear entity with a
 * hand-made state into the match, through Add and often Shot, and follow it until it hits, runs
 * out or is removed; the later ones let a player use the gear and look at what it leaves or whom
 * it affects. Run(n) plays n further frames, while Through(n) plays up to and including frame n,
 * counted from 0, so the expected frames follow from speeds, reaches and FramesRemaining.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/AreaEffects.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/gear/GearFactory.h"
#include "support/TestMatch.h"

namespace {

using namespace nimbrel::tests;

// Puts a piece of gear into the match, which takes its first step in the next frame.
template <class Gear>
Gear& Add(TestMatch& match, int item, const typename Gear::StateType& state) {
  // The entity just made is taken from the end of the session's list. The cast is unchecked, so
  // item has to be the one whose class is Gear, as SyrupGun is for VornNetBow.
  match.Session->CreateGearEntity(item, state, 0);
  return static_cast<Gear&>(*match.Session->GetAllEntities().back());
}
bool IsGone(const TestMatch& match, const VornEntity& entity) {
  return match.Session->GetEntityWithId(entity.GetId()) == nullptr;
}
// Speed is in tiles per second, at 30 frames each, so the shot lives for one second. The owner's
// number doubles as the team, which fits matches where player 0 is in team 0.
VornProjectileState Shot(double x, double y, double speedX, int owner = 0) {
  VornProjectileState state;
  state.Position = Vector2D::FromDoubles(x, y);
  state.Velocity = Vector2D::FromDoubles(speedX, 0);
  state.OwnerId = owner;
  state.TeamId = owner;
  state.FramesRemaining = 30;
  return state;
}

// Player 0 uses gear against player 1 of the other team, who stands out of the way.
class GearOf : public TestMatch {
 public:
  explicit GearOf(std::shared_ptr<const VornConfig> rules = TestRules(), std::vector<int> teams = {0, 1})
      : TestMatch(teams, std::move(rules)) {
    Place(0, 0, 0);
    Place(1, 0, -8);
  }
};

// Arrows, nets and saw blades look for targets within half a tile on either axis. At ten tiles per second
// they come 0.3 nearer in each frame.
TEST(Arrow, StopsAtTheFirstThingItHits) {
  GearOf match;
  match.Place(1, 2, 0);
  VornBow& arrow = Add<VornBow>(match, VornLootType::Bow, Shot(0, 0, 10));
  // Four steps of 0.3 bring the arrow to 1.2, too far from the enemy at 2. The fifth brings it to
  // 1.5, within half a tile, and frame 5 lands the hit.
  match.Through(4);
  EXPECT_EQ(match.State(1).Health, 10);
  EXPECT_FALSE(IsGone(match, arrow));
  match.Through(5);
  EXPECT_EQ(match.State(1).Health, 9);
  EXPECT_GT(match.State(1).Velocity.X, 0) << "thrown along the flight";
  // Rotation has 64 steps to the turn: 0 looks along positive X, 16 up, 32 back. 31 is one step
  // short of straight back.
  EXPECT_EQ(match.State(1).Rotation, 31) << "and looks where it came from";
  EXPECT_TRUE(IsGone(match, arrow));
}

TEST(Arrow, EndsAtWallsAndWhenItsTimeIsUp) {
  // Maps are centred on the origin with the top row first, so the # covers x from 4 to 5 and y
  // from 0 to 1.
  const auto rules = RulesWithMap({"............", "..........#.", "............", "............"});
  // At 30 tiles per second the arrow moves a whole tile each frame. Three steps from 0.25 take it
  // to 3.25, in reach of the enemy at 3.5, and the next one into the wall; both count in frame 3,
  // so the enemy is still hurt. In the last case it meets nothing and lives out its 30 frames.
  const struct {
    const char* Case;
    double Speed, Y, EnemyY;
    int LastFrame, Health;
  } cases[] = {{"a wall", 10, 0.5, -1.5, 10, 10},  // begins at 4, and the arrow reaches half a tile ahead
               {"a wall and an enemy at once", 30, 0.5, 0.5, 3, 9},
               {"nothing", 1, -0.5, -1.5, 30, 10}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Case);
    GearOf match(rules);
    match.Place(0, -5, -1.5);
    match.Place(1, 3.5, test.EnemyY);
    VornBow& arrow = Add<VornBow>(match, VornLootType::Bow, Shot(0.25, test.Y, test.Speed));
    match.Through(test.LastFrame - 1);
    EXPECT_FALSE(IsGone(match, arrow));
    match.Through(test.LastFrame);
    EXPECT_TRUE(IsGone(match, arrow));
    EXPECT_EQ(match.State(1).Health, test.Health);
  }
}

TEST(Net, HoldsOneEnemyAndHurtsNobody) {
  GearOf match(TestRules(), {0, 0, 1, 1});
  match.Place(1, 0.4, 0);
  match.Place(2, 0.4, 0.2);
  match.Place(3, 0.4, -0.2);
  // Both push their sticks, so standing still is a sign of the net.
  match.Hold(2, VornInput{.JoystickStrength = 7});
  match.Hold(3, VornInput{.JoystickStrength = 7});
  VornBow& net = Add<VornNetBow>(match, VornLootType::SyrupGun, Shot(0, 0, 1));
  match.Run();
  EXPECT_TRUE(IsGone(match, net));
  const auto isHeld = [&](int player) { return match.State(player).HasActiveGear(VornLootType::SyrupGun); };
  EXPECT_FALSE(isHeld(1));
  // Both enemies are equally near, so the test accepts either as the one held. 5 - held is the
  // other, as 2 + 3 = 5.
  ASSERT_NE(isHeld(2), isHeld(3));
  const int held = isHeld(2) ? 2 : 3;
  match.Through(39);
  EXPECT_TRUE(match.State(held).Velocity.EqualsZero());
  EXPECT_TRUE(match.State(5 - held).Velocity.NotZero());
  EXPECT_EQ(match.State(held).Health, 10);
  match.Through(42);
  EXPECT_TRUE(match.State(held).Velocity.NotZero());
}

TEST(SawBlade, CutsEachTimeItIsMetAnew) {
  GearOf match(TestRules(), {0, 1, 1});
  match.Place(1, 0, 0);
  match.Place(2, 0.4, 0);  // somebody stays within its reach, so that it notices who leaves
  VornSawBowState state;
  static_cast<VornProjectileState&>(state) = Shot(0, 0, 0);
  VornSawBow& blade = Add<VornSawBow>(match, VornLootType::Sawbow, state);
  // Plays one frame with player 1 at the blade or three tiles off. Velocities are cleared and
  // places restored each time, or a thrown victim would drift away.
  const auto stay = [&](bool near) {
    match.State(1).Velocity = match.State(2).Velocity = {};
    match.Place(1, near ? 0 : 3, 0);
    match.Place(2, 0.4, 0);
    match.Run();
  };
  for (int i = 0; i < 5; ++i) stay(true);
  EXPECT_EQ(match.State(1).Health, 9);
  const HitList& hits = blade.GetCurrentState().AttackPlayerHits;
  // Each frame of contact adds an entry, five in all, yet they cost one point of health together.
  // Leaving removes the entries, so the return counts as a new cut: 10, 9, then 8.
  EXPECT_EQ(std::count(hits.begin(), hits.end(), 1), 5);
  stay(false);
  EXPECT_FALSE(hits.Contains(1));
  EXPECT_EQ(match.State(1).Health, 9);
  stay(true);
  EXPECT_EQ(match.State(1).Health, 8);
  EXPECT_EQ(match.State(2).Health, 9);
}

TEST(SawBlade, BouncesOffWalls) {
  TestMatch match({0, 1}, RulesWithMap({"........", ".#......", "........", "........"}));
  VornSawBowState state;
  static_cast<VornProjectileState&>(state) = Shot(0, 0.5, -10);
  VornSawBow& blade = Add<VornSawBow>(match, VornLootType::Sawbow, state);
  // The wall covers x from -3 to -2. Ten steps of 0.3 would carry the blade to -3 if it didn't
  // turn; instead it flies right at close to its old speed of 10.
  match.Through(9);
  EXPECT_GT(blade.GetCurrentState().Velocity.X, 9 * FixedMath::One);
  EXPECT_GT(blade.GetCurrentState().Position.X, FixedMath::Create(-1.5));
}

TEST(Throw, GoesAsFarAsTheStickSays) {
  const auto rules = TestRules();
  VornPlayerState thrower;
  thrower.Rotation = 32;
  const auto start = [&](const VornInput& input, std::optional<Vector2D> target = {}) {
    return std::get<VornThrownProjectileState>(
        CreateGearStartState(VornLootType::Bomb, 3, thrower, target, *rules, rules->Levels[0], input));
  };
  constexpr VornInput half{.AttackJoystickStrength = 15, .AttackJoystickRotation = 8};
  // The stick gives 15 of 31 parts of the full 5 tiles, so 2.42 tiles; rotation 8 is an eighth of
  // a turn, which leaves about 1.71 on each axis.
  EXPECT_EQ(GetThrownEndPosition(50 * FixedMath::OneTenth, {}, {}, 0, half),
            Vector2D(Fixed{112103}, Fixed{112101}));
  EXPECT_EQ(start(half).FramesRemaining, 34) << "20 of the fuse, and not quite half of 30 in the air";

  // Without the stick to the locked target, if it is in range; without either straight ahead.
  const struct {
    std::optional<Vector2D> Target;
    Vector2D End;
  } cases[] = {{Vector2D::Tiles(0, 2), Vector2D::Tiles(0, 2)},
               {Vector2D::Tiles(0, 8), Vector2D::Tiles(0, 5)},
               {{}, Vector2D::Tiles(-5, 0)}};
  // The range is 5 tiles. A target 2 up is met where it stands, one 8 up gets a throw of 5 in its
  // direction, and with no target the thrower's rotation of 32 leads to (-5, 0).
  for (const auto& test : cases) {
    const Vector2D end = start({}, test.Target).End;
    EXPECT_LT(end.Distance(test.End), FixedMath::Create(0.03)) << end.ToString();
  }
}

TEST(Bomb, HurtsLessFarAndThrowsLessLong) {
  // The base damage and the owner's animal count twice: once for the bomb, once for the blast.
  GearOf match(TestRules([](VornConfig& rules) { rules.Damage = 1; }), {0, 1, 1, 1, 1, 1});
  const double distances[] = {0, 1, 2, 2.9, 3.1};
  // The throw weakens evenly to nothing at 3 tiles: 20 × (1 - 1/3) = 13.3 gives 13, 20 × (1 - 2/3)
  // = 6.7 gives 6, and 2.9 tiles leave 0.67, so 0.
  const int knockBacks[] = {20, 13, 6, 0, 0};
  for (int i = 0; i < 5; ++i) match.Place(i + 1, 3, distances[i]);
  VornThrownProjectileState state;
  state.End = Vector2D::Tiles(3, 0);
  state.FramesRemaining = 2;
  VornBomb& bomb = Add<VornBomb>(match, VornLootType::Bomb, state);
  match.Through(0);
  EXPECT_EQ(match.State(1).Health, 10);
  match.Through(1);
  for (int i = 0; i < 5; ++i) {
    // 10 - 3 = 7: one point from the bomb itself and two from the base damage of 1, counted twice.
    EXPECT_EQ(match.State(i + 1).Health, distances[i] < 3 ? 7 : 10) << distances[i];
    // The frame of the blast is the first of them.
    EXPECT_EQ(match.State(i + 1).KnockbackCounter, std::max(knockBacks[i] - 1, 0)) << distances[i];
  }
  EXPECT_FALSE(IsGone(match, bomb));
  match.Through(2);
  EXPECT_TRUE(IsGone(match, bomb));
}

TEST(Bomb, IsLostInDeepWater) {
  GearOf match;
  // About 2.06 tiles from where the bomb lands, so inside the 3 tiles of a blast; full health
  // means there was none.
  match.Place(1, 5, 2.5);
  VornThrownProjectileState state;
  state.End = Vector2D::FromDoubles(5.5, 4.5);
  state.FramesRemaining = 1;
  VornBomb& bomb = Add<VornBomb>(match, VornLootType::Bomb, state);
  match.Through(1);
  EXPECT_EQ(match.State(1).Health, 10);
  EXPECT_TRUE(IsGone(match, bomb));
}

TEST(Magnet, PullsUntilItsVictimsArrive) {
  GearOf match;
  match.Place(1, 2, 0);
  VornThrownProjectileState state;
  state.FramesRemaining = 1;
  Add<VornMagnet>(match, VornLootType::Magnet, state);
  match.Run(20);
  // Two tiles take six frames at ten per second, the frame of the pull counted.
  EXPECT_NEAR(FixedMath::ToDouble(match.State(1).Position.X), 0.5, 0.05);
  EXPECT_TRUE(match.State(1).Velocity.EqualsZero());
  EXPECT_EQ(match.State(1).Health, 10);
}

TEST(BearTrap, ClosesOnTheFirstThatComesOnceItIsArmed) {
  GearOf match;
  match.Place(1, 0.5, 0);
  VornBearTrapState state;
  state.TeamId = 0;
  state.FramesRemaining = 300;
  VornBearTrap& trap = Add<VornBearTrap>(match, VornLootType::BearTrap, state);
  // Player 1 stands within reach from the start, but the trap lets frames 0 to 30 pass: 300 - 31 =
  // 269 left. Closing sets the counter to -1, and the entity goes one frame later.
  match.Through(30);
  EXPECT_EQ(trap.GetCurrentState().FramesRemaining, 269);
  EXPECT_EQ(match.State(1).Health, 10);
  match.Through(31);
  EXPECT_EQ(match.State(1).Health, 9);
  EXPECT_TRUE(match.State(1).HasActiveGear(VornLootType::Stun));
  EXPECT_EQ(trap.GetCurrentState().FramesRemaining, -1);
  EXPECT_FALSE(IsGone(match, trap));
  match.Through(32);
  EXPECT_TRUE(IsGone(match, trap));
}

TEST(HealingTotem, HealsItsTeamThreeTimes) {
  GearOf match(TestRules(), {0, 0, 1});
  for (int i = 0; i < 3; ++i) {
    match.Place(i, i, 0);
    match.State(i).Health = 5;
  }
  VornHealingTotemState state;
  state.FramesRemaining = 30;
  state.RepeatsLeft = 3;
  VornHealingTotem& totem = Add<VornHealingTotem>(match, VornLootType::HealingTotem, state);
  // Each round takes 30 frames, so heals fall in frames 29, 59 and 89. The checks at 28 and 58
  // show that the first two don't come early.
  const struct { int Frame, Health; } moments[] = {{28, 5}, {29, 6}, {58, 6}, {59, 7}, {89, 8}};
  for (const auto& [frame, health] : moments) {
    match.Through(frame);
    EXPECT_EQ(match.State(0).Health, health) << frame;
    EXPECT_EQ(match.State(1).Health, health) << frame;
    EXPECT_EQ(match.State(2).Health, 5);
  }
  EXPECT_FALSE(IsGone(match, totem));
  match.Through(90);
  EXPECT_TRUE(IsGone(match, totem));
}

TEST(Gear, HurtsMobsToo) {
  // Sets up a fresh match with a resting mob, lets add put its gear within reach and returns the
  // health left one frame later. It uses EXPECT, since gtest's ASSERT macros don't compile in a
  // function that returns a value.
  const auto health = [](int item, const auto& add) {
    GearOf match;
    VornMob& mob = *match.Session->CreateMob(1, Vector2D::Tiles(3, 0), Vector2D::Tiles(3, 0), 0);
    mob.GetCurrentState().ChangeStateFrame = 1000;  // sits still
    match.Run();
    add(match, item);
    match.Run();
    EXPECT_GT(mob.GetCurrentState().KnockbackToFrame, 0) << item;
    return mob.GetCurrentState().Health;
  };
  const int whole = TestRules()->Mobs.SmallMob.Health;
  EXPECT_EQ(
      health(VornLootType::Bow, [](auto& match, int item) { Add<VornBow>(match, item, Shot(3, 0, 1)); }),
      whole - 1);
  EXPECT_EQ(health(VornLootType::Sawbow,
                   [](auto& match, int item) {
                     VornSawBowState state;
                     static_cast<VornProjectileState&>(state) = Shot(3, 0, 1);
                     Add<VornSawBow>(match, item, state);
                   }),
            whole - 1);
  EXPECT_EQ(health(VornLootType::Bomb,
                   [](auto& match, int item) {
                     VornThrownProjectileState state;
                     state.End = Vector2D::Tiles(3, 1);
                     state.FramesRemaining = 1;
                     Add<VornBomb>(match, item, state);
                   }),
            whole - 1);
}

TEST(UsedGear, LeavesItsKindOfThing) {
  const struct {
    int Item;
    const char* Name;
  } cases[] = {{VornLootType::Bow, "Bow"},
               {VornLootType::Bomb, "Bomb"},
               {VornLootType::Sawbow, "Saw Bow"},
               {VornLootType::BearTrap, "Bear Trap"},
               {VornLootType::Magnet, "Magnet"},
               {VornLootType::SyrupGun, "Net Bow"},
               {VornLootType::HealingTotem, "Healing Totem"}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Name);
    for (const auto side : {TestMatch::Server, TestMatch::Client}) {
      TestMatch match({0, 1}, TestRules(), side);
      match.Place(0, 2, 1);
      match.Place(1, 2, 3);
      match.Run();
      const std::size_t before = match.Session->GetAllEntities().size();
      match.Player(0).CreateGear(match.State(0), {}, test.Item, 0);
      EXPECT_EQ(match.State(0).Rotation, 15) << "turned to the enemy above";
      // A client waits for the server to tell.
      ASSERT_EQ(match.Session->GetAllEntities().size(), before + (side == TestMatch::Server));
      if (side == TestMatch::Client) continue;
      const VornEntity& left = *match.Session->GetAllEntities().back();
      EXPECT_EQ(left.ToString(), test.Name);
      EXPECT_EQ(GetGearTypeOf(left), test.Item);
      EXPECT_EQ(left.GetSpatialPosition(0), match.State(0).Position);
    }
  }
}

TEST(UsedGear, HealsAllAroundButNoEnemies) {
  GearOf match(TestRules(), {0, 0, 0, 1});
  // The reach ends between 2.9 and 3.1 tiles. Two players get 2 points each, which makes two
  // events and a score of 2 × 2 = 4.
  const double distances[] = {0, 2.9, 3.1, 1};
  for (int i = 0; i < 4; ++i) {
    match.Place(i, distances[i], 0);
    match.State(i).Health = 5;
  }
  match.Run();
  match.Player(0).CreateGear(match.State(0), {}, VornLootType::HealingPulse, 0);
  const int expected[] = {7, 7, 5, 5};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(match.State(i).Health, expected[i]) << i;
  EXPECT_EQ(match.Events<GearEvent>().size(), 2u);
  EXPECT_EQ(match.Player(0).GetScore().HealingDone, 4);
}

// Effects that leave nothing behind: on whom they act, and for how long.
TEST(UsedGear, ActsOnWhomItIsMeantFor) {
  const struct {
    int Item;
    bool Self, Mate, FarMate, Enemy;
  } cases[] = {{VornLootType::Speed, true, false, false, false},
               {VornLootType::TeamSpeed, true, true, false, false}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Item);
    GearOf match(TestRules(), {0, 0, 0, 1});
    // 4 tiles are within reach of the team's speed-up and 5.5 aren't. The enemy is the nearest of
    // the three and still gets nothing.
    match.Place(1, 4, 0);
    match.Place(2, 5.5, 0);
    match.Place(3, 0, 1);
    match.Run();
    match.Player(0).CreateGear(match.State(0), {}, test.Item, 0);
    const bool expected[] = {test.Self, test.Mate, test.FarMate, test.Enemy};
    for (int i = 0; i < 4; ++i) EXPECT_EQ(match.State(i).HasActiveGear(test.Item), expected[i]) << i;
    match.Run(60);
    EXPECT_TRUE(match.State(0).HasActiveGear(test.Item));
    match.Run();
    EXPECT_FALSE(match.State(0).HasActiveGear(test.Item));
  }
}

TEST(UsedGear, BlinksOverWallsButNotIntoThem) {
  const auto rules = RulesWithMap({"............", ".......##...", "............", "............"});
  // The wall covers x from 1 to 3. Full strength of 31 gives 4 tiles, and so does an untouched
  // stick. 15 gives 4 × 15 / 31, about 1.93, and the landing moves back half a tile at a time
  // until 0.43 is free.
  const struct {
    int Strength;
    double Arrival;
  } cases[] = {{0, 4}, {31, 4}, {15, 0.43}};  // 1.93 tiles end in the wall, so do 1.43 and 0.93
  for (const auto& test : cases) {
    GearOf match(rules);
    match.Place(0, 0, 0.5);
    match.State(0).Rotation = 0;
    match.Player(0).CreateGear(match.State(0),
                               {.AttackJoystickStrength = static_cast<std::uint8_t>(test.Strength)},
                               VornLootType::Blink, 0);
    EXPECT_NEAR(FixedMath::ToDouble(match.State(0).Position.X), test.Arrival, 0.01) << test.Strength;
    EXPECT_EQ(match.Events<GearBlinkEvent>().size(), 1u);
  }
}

}  // namespace
