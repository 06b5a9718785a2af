#include "engine/vexmoorcore/bot/VornBot.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "support/Allocations.h"
#include "support/TestMatch.h"

namespace nimbrel::vexmoorcore {

// Looks into a bot, and puts it into a situation.
struct VornBotProbe {
  VornBot& Bot;

  std::optional<std::vector<Vector2D>>& Path() const { return Bot._waypoints; }
  Vector2D GetNextWaypoint() const { return Bot.GetNextWaypoint(); }
  const VornEntity* ClosestEnemy() const { return Bot._closestEnemy; }
};

namespace {

using Priority = std::vector<int>;

TEST(BotPersonality, IsDrawnInOrder) {
  HuxRandom random(2);
  const BotPersonality first = BotPersonality::Draw(random);
  EXPECT_EQ(first.Type, "Aggressive");
  EXPECT_EQ((std::array{first.LightAttackSkill, first.HeavyAttackSkill, first.GearAttackSkill}),
            (std::array{63, 71, 50}));
  EXPECT_EQ((std::array{first.FriendStopFollowTimer, first.FriendStartFollowTimer, first.ChatStopFollowTimer,
                        first.LikenessToAvoidStorm, first.HeavyAttackAimTimeTarget}),
            (std::array{150, 309, 176, 68, 16}));
  EXPECT_EQ(first.SkillScore, 184);
  EXPECT_EQ(Priority(first.Priority.begin(), first.Priority.begin() + 5), (Priority{17, 2, 0, 3, 19}));
  EXPECT_EQ(random.GetCurrentValue(), 32696);

  HuxRandom other(3);
  const BotPersonality second = BotPersonality::Draw(other);
  EXPECT_EQ(second.Type, "Defensive");
  EXPECT_EQ((std::array{second.LightAttackSkill, second.HeavyAttackSkill, second.GearAttackSkill}),
            (std::array{53, 80, 64}));
  EXPECT_EQ(
      (std::array{second.FriendStopFollowTimer, second.FriendStartFollowTimer, second.ChatStopFollowTimer,
                  second.LikenessToAvoidStorm, second.HeavyAttackAimTimeTarget}),
      (std::array{328, 69, 369, 68, 6}));
}

// Made again for a first game, a bot keeps what only its first self had switched on.
TEST(BotPersonality, OfFirstGameBots) {
  HuxRandom random(2);
  BotPersonality bot = BotPersonality::Draw(random);
  ASSERT_EQ(bot.Type, "Aggressive");
  bot.BecomeFirstGameBot(random, 5, 2);
  EXPECT_EQ(bot.Type, "Aggressive");
  EXPECT_TRUE(bot.WillAttackMobs);
  EXPECT_TRUE(bot.WaitsBetweenLightAttacks);
  EXPECT_EQ(bot.HeavyAttackSkill + bot.GearAttackSkill, 0);
  EXPECT_EQ(bot.SkillScore, bot.LightAttackSkill);
  EXPECT_EQ(Priority(bot.Priority.begin(), bot.Priority.begin() + 4), (Priority{0, 21, 1, 2}));

  // The new player's team mates are chosen by their ids.
  bot.BecomeFirstGameBot(random, 1, 0);
  EXPECT_EQ(bot.Type, "FirstGame");
  EXPECT_EQ(bot.FriendStartFollowTimer, 30);
  EXPECT_EQ(bot.SkillScore, 300);
}

// A match that some of its players play by themselves. Nothing else happens in it.
struct BotMatch : tests::TestMatch {
  explicit BotMatch(const std::vector<int>& teams, std::optional<HuxTileContainer> map = {})
      : TestMatch(teams, Peaceful(std::move(map))) {}

  VornBot& MakeBot(int player, double x, double y) {
    Place(player, x, y);
    Hold(player, {});
    Player(player).SetControlledByBot();
    return *Player(player).GetBotController();
  }
  void RunWithPaths(int frames) {
    for (; frames > 0; --frames) {
      Session->GetPathRequests().Answer(2);
      Run();
    }
  }

  static std::shared_ptr<const VornConfig> Peaceful(std::optional<HuxTileContainer> map) {
    auto rules = std::make_shared<VornConfig>(tests::RawTestRules());
    rules->CountDownFrames = 0;
    rules->StormFramesToFirstAnnouncement = 1000000;
    rules->Levels[0].LootNodes = {};
    rules->Levels[0].PointsOfInterests = {};
    if (map) rules->Levels[0].LevelTiles = std::move(*map);
    rules->Init(true);
    return rules;
  }
};

HuxTileContainer OpenGround(int size) {
  const std::vector<PaintedTile> ground(static_cast<std::size_t>(size * size),
                                        {HuxTileCollision::None, VornTileType::Ground});
  return GenerateCollisionMap(size, size, ground, std::vector<PaintedTile>(ground.size()));
}

// A bot looks around every 45 frames, beginning by its id, and looks for something to do 5, 15, 25 and 35
// frames later. The first frame in which it may ask for a path is the 30th.
TEST(VornBot, AsksForAPathInItsTurnAndGetsItsOwn) {
  BotMatch match(std::vector<int>(21, 0), OpenGround(200));
  const VornBotProbe seventh{match.MakeBot(7, -60, 30)}, twentieth{match.MakeBot(20, 60, 30)};
  std::vector<int> asked;
  for (int frame = 1; frame <= 60; ++frame) {
    match.Run();
    if (match.Session->GetPathRequests().Answer(10) > 0) asked.push_back(frame);
    EXPECT_EQ(seventh.Path().has_value(), frame >= 42) << frame;
    EXPECT_EQ(twentieth.Path().has_value(), frame >= 51) << frame;
  }
  ASSERT_GE(asked.size(), 2u);
  EXPECT_EQ(asked[0], 32);
  EXPECT_EQ(asked[1], 36);
}

// Of ten points the sixth is behind a wall and the last in sight: the bot cuts the corner, and keeps half of
// the path should the end get out of sight.
TEST(VornBot, SkipsPointsOfItsPath) {
  BotMatch match({0}, tests::TileMap({"............", "............", "......####..", "............",
                                      "............", "............"}));
  const VornBotProbe bot{match.MakeBot(0, -2.5, -2.5)};
  bot.Path().emplace();
  for (int i = 0; i < 10; ++i)
    bot.Path()->push_back(i < 9 ? Vector2D::Tiles(i - 3, 2) : Vector2D::Tiles(3, -2));

  HuxRandom expected = match.Session->GetBotRandom();
  for (int i = 0; i < 4; ++i) expected.NextInt(3);
  EXPECT_EQ(bot.GetNextWaypoint(), Vector2D::Tiles(3, -2));
  EXPECT_EQ(bot.Path()->size(), 6u);
  EXPECT_EQ(match.Session->GetBotRandom().GetCurrentValue(), expected.GetCurrentValue());
}

// Between two cliffs a run at one of them need not start a jump.
TEST(VornBot, JumpsOutOfCornersOfCliffs) {
  for (const auto& [x, y] : {std::pair(-2, 0), {1, 0}, {-2, -1}, {1, -1}}) {
    for (const bool sideways : {false, true}) {
      BotMatch match({0}, tests::TileMap({"..........", "..........", "..CCCCCC..", "..CEEEEC..",
                                          "..CEEEEC..", "..CCCCCC..", "..........", ".........."}));
      const VornBotProbe bot{match.MakeBot(0, x + 0.5, y + 0.5)};
      bot.Path() = {sideways ? Vector2D::Tiles(x < 0 ? -5 : 4, y) : Vector2D::Tiles(x, y < 0 ? -4 : 3)};
      match.RunWithPaths(100);
      EXPECT_NE(match.Player(0).StandingOnTile(match.State(0)), VornTileType::CliffEdge)
          << x << "," << y << (sideways ? " to the side" : "");
    }
  }
}

// On the test map, whose bush lies left of the middle.
TEST(VornBot, SeesEnemiesOnItsScreenThatDoNotHide) {
  struct Case {
    const char* Name;
    Vector2D Bot, Enemy;
    bool Seen;
  };
  const Case cases[] = {
      {"18 to the side", Vector2D::Tiles(-10, -8), Vector2D::Tiles(8, -8), true},
      {"12 above", Vector2D::Tiles(-10, -8), Vector2D::Tiles(7, 4), false},
      {"in a bush", Vector2D::Tiles(0, -4), Vector2D::Tiles(-8, -4), false},
      {"in the bot's own bush", Vector2D::Tiles(-9, -5), Vector2D::Tiles(-8, -4), true},
  };
  for (const Case& sight : cases) {
    BotMatch match({0, 1});
    const VornBotProbe bot{match.MakeBot(0, 0, 0)};
    match.State(0).Position = sight.Bot;
    match.State(1).Position = sight.Enemy;
    match.Run();
    EXPECT_EQ(bot.ClosestEnemy(), sight.Seen ? &match.Player(1) : nullptr) << sight.Name;
  }
}

TEST(VornBot, GoesOnlyForUsefulLoot) {
  BotMatch match({0});
  match.State(0).PrimaryWeapon = VornLootType::Spear;   // rarity 2
  match.State(0).SecondaryWeapon = VornLootType::Bomb;  // rarity 1
  match.State(0).SecondaryWeaponAmmo = 1;
  const std::pair<int, bool> items[] = {
      {VornLootType::Sword, false},       {VornLootType::Spear, false},
      {VornLootType::Mace, true},         {VornLootType::Bow, false},
      {VornLootType::Magnet, true},       {VornLootType::HeartPotion, false},
      {VornLootType::ShieldPotion, true}, {VornLootType::LightningRune, true},
      {VornLootType::EventKey, true}};
  for (const auto& [item, useful] : items) {
    VornLoot& loot = match.Drop(item, 1, 5, 0);
    match.Run();
    EXPECT_EQ(VornBot::CheckForCloseLoot(match.Player(0), nullptr, 0), useful ? &loot : nullptr) << item;
    loot.DeleteEntity();
  }
}

// A better weapon is left to the human of the team, who is told once and has 320 frames to come.
TEST(VornBot, LeavesLootToAHumanMate) {
  BotMatch match({0, 0, 0}, OpenGround(100));
  for (int player : {0, 1, 2}) match.State(player).PrimaryWeapon = VornLootType::Sword;
  match.MakeBot(2, 8, 0).SetFirstGameBot(0, false, 0);  // a skilled, defensive one
  match.Drop(VornLootType::Mace, 1, 8, 0);

  std::vector<int> shouted;
  while (match.State(2).PrimaryWeapon == VornLootType::Sword && match.Session->GetFrameCounter() < 1000) {
    match.Run();
    const VornInput& input = match.Player(2).GetLastInput();
    if (input.Chat == VornChatType::PICK_UP) shouted.push_back(input.ChatParameter);
  }
  EXPECT_EQ(shouted, std::vector<int>{VornLootType::Mace});
  // It looks around in its 2nd frame. Its press acts 5 frames later, when it has been released.
  EXPECT_EQ(match.Session->GetFrameCounter(), 2 + 320 + 5 + 1);
}

// The sword that it drops for the mace lies where the mace lay.
TEST(VornBot, KeepsTheBetterWeapon) {
  BotMatch match({0}, OpenGround(100));
  match.State(0).PrimaryWeapon = VornLootType::Sword;
  match.MakeBot(0, 0, 0);
  match.Drop(VornLootType::Mace, 1, 1, 0);
  match.Run(20);
  for (int frame = 20; frame < 200; ++frame, match.Run()) {
    ASSERT_EQ(match.State(0).PrimaryWeapon, VornLootType::Mace) << frame;
  }
}

// A weapon that is picked up in the middle of an attack leaves one behind.
TEST(VornBot, AttacksInSpiteOfALeftoverTargetLock) {
  BotMatch match({0, 1}, OpenGround(100));
  match.MakeBot(0, 0, 0).SetFirstGameBot(0, false, 2);  // knows quick attacks only
  match.Place(1, 1, 0);
  match.State(0).TargetLockCounter = 5;
  const int health = match.State(1).Health;
  match.Run(150);
  EXPECT_LT(match.State(1).Health, health);
}

// Most of what lies around its clearing can't be walked on.
TEST(VornBot, StrollsOnceItFindsWhereTo) {
  constexpr int size = 160, half = 15;
  std::vector<PaintedTile> ground(size * size, {HuxTileCollision::Fill, VornTileType::Ground});
  for (int y = size / 2 - half; y < size / 2 + half; ++y) {
    for (int x = size / 2 - half; x < size / 2 + half; ++x) ground[y * size + x].Collision = {};
  }
  BotMatch match({0}, GenerateCollisionMap(size, size, ground, std::vector<PaintedTile>(ground.size())));
  match.MakeBot(0, 0, 0);
  match.RunWithPaths(900);
  EXPECT_GT(match.State(0).Position.Magnitude(), 0);
}

// Away from the middle of the map, where it would stroll by itself.
TEST(VornBot, ComesWhenItIsCalled) {
  BotMatch match({0, 0, 0}, OpenGround(200));
  match.Place(0, 80, 0);
  match.MakeBot(2, 50, 0).SetFirstGameBot(0, false, 0);
  VornInput call;
  call.Chat = VornChatType::FOLLOW_ME;
  match.Hold(0, call);
  match.Run();
  match.Hold(0, VornInput());
  match.RunWithPaths(300);
  EXPECT_LT(match.State(2).Position.Distance(Vector2D::Tiles(80, 0)), 5 * FixedMath::One);
}

// A human stands on one of the shrine's two pads, and the team has the keys. Without them nobody comes. A bot
// that is on the human's pad already has to go on to the other.
TEST(VornBot, HelpsAHumanToOpenAShrine) {
  const struct {
    int Keys;
    double X, Y;
    bool Opens;
  } cases[] = {{4, 0, 10, true}, {3, 0, 10, false}, {4, -7.3, -1.5, true}};
  for (const auto& test : cases) {
    BotMatch match({0, 0, 0}, OpenGround(100));
    match.Place(0, -8.5, -1.5);
    match.State(0).EventKeys = test.Keys;
    match.MakeBot(1, test.X, test.Y);
    match.Place(2, 0, 12);
    match.RunWithPaths(900);
    EXPECT_EQ(match.Events<ShrineLootDropEvent>().size(), test.Opens ? 1u : 0u) << test.X;
  }
}

// Whoever the new player hasn't come near to by then ends itself, so that the match gets on.
TEST(VornBot, WaitsForTheNewPlayer) {
  BotMatch match({0, 1}, OpenGround(100));
  match.MakeBot(1, 30, 0).SetFirstGameBot(90, true, 1);
  match.Run(89);
  EXPECT_TRUE(VornPlayer::IsAlive(match.State(1)));
  EXPECT_EQ(match.Player(1).InputBufferSize(), 0);
  match.Run();
  EXPECT_FALSE(VornPlayer::IsAlive(match.State(1)));
}

TEST(VornBot, CanBeMadeOfAChosenType) {
  BotMatch match({0});
  VornBot& bot = match.MakeBot(0, 0, 0);
  bot.CreateBotType(2, 70, 20, 10);
  bot.CreateBotType(4, 1, 1, 1);
  EXPECT_EQ(bot.GetPersonality().Type, "Aggressive");
  EXPECT_EQ(bot.GetSkillLevel(), 100);
}

// A whole match. Its outcome is the same on every machine; after a change that is meant to alter matches, the
// new hash is as good as the old.
TEST(VornBot, PlaysMatches) {
  auto rules = std::make_shared<VornConfig>(tests::RawTestRules());
  rules->Init(true);
  tests::TestMatch match({0, 1, 2, 3, 4, 5, 6, 7, 8, 9}, rules, tests::TestMatch::Server,
                         VornConfig::GameModeVornSolo);
  match.Session->SetupServerSidedEntities();
  for (int i = 0; i < 10; ++i) {
    match.State(i).Position = rules->Levels[0].RegularGameSpawnPoints[static_cast<std::size_t>(i)].Get(0);
    match.Hold(i, {});
    match.Player(i).SetControlledByBot();
  }
  std::size_t allocations = 0;
  while (match.Session->ShouldUpdateSession() && match.Session->GetFrameCounter() < 10000) {
    match.Session->GetPathRequests().Answer(2);
    const std::size_t before = tests::Allocations();
    match.Run();
    if (match.Session->GetFrameCounter() > 30) allocations += tests::Allocations() - before;
  }
  EXPECT_EQ(allocations, 0u) << "after the first second";
  EXPECT_FALSE(match.Session->ShouldUpdateSession());
  EXPECT_GT(match.Events<PickupEvent>().size(), 4u);
  const auto deaths = match.Events<VornPlayerKilledEvent>();
  EXPECT_GT(
      std::count_if(deaths.begin(), deaths.end(), [](const auto& death) { return death.KillerId >= 0; }), 4);
  EXPECT_EQ(match.Session->GetStateHash(), 18028978250209007665u);
}

}  // namespace
}  // namespace nimbrel::vexmoorcore
