#include "engine/vexmoorcore/bot/VornBot.h"

#include <gtest/gtest.h>

#include <map>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "support/TestRules.h"

namespace nimbrel::vexmoorcore {

// Looks into a bot, and puts it into a situation.
struct VornBotProbe {
  VornBot& Bot;

  std::optional<std::vector<Vector2D>>& Path() { return Bot._waypoints; }
  Vector2D GetNextWaypoint() { return Bot.GetNextWaypoint(); }
  const VornEntity* ClosestEnemy() const { return Bot._closestEnemy; }
};

namespace {

using tests::RawTestRules;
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

// A match without end, in which each player stands where it is put.
struct Match {
  explicit Match(int players, const std::function<void(VornConfig&)>& change = {}, int perTeam = 1) {
    Rules = RawTestRules();
    Rules.CountDownFrames = 0;
    Rules.StormFramesToFirstAnnouncement = 1000000;
    Rules.MobSpawnPoints.clear();
    Rules.Levels[0].LootNodes = {};
    if (change) change(Rules);
    Rules.Init(true);
    Session = VornSession::CreateSession(1, true, Rules, Rules.GetLevelConfig(1), 0, Quests);
    for (int i = 0; i < players; ++i) {
      VornPlayerInfo info;
      info.Team = i / perTeam;
      Session->CreatePlayer({info});
    }
    Session->SetupWorld();
  }
  VornPlayer& Player(int id) { return *Session->GetPlayer(id); }

  VornConfig Rules;
  QuestConfig Quests;
  std::unique_ptr<VornSession> Session;
};

HuxTileContainer OpenGround(int size) {
  const std::vector<PaintedTile> ground(static_cast<std::size_t>(size * size),
                                        {HuxTileCollision::None, VornTileType::Ground});
  return GenerateCollisionMap(size, size, ground, std::vector<PaintedTile>(ground.size()));
}

// A bot looks around every 45 frames, starting by its id, and looks for something to do 5, 15, 25 and 35
// frames later. The first frame in which it may ask for a path is the 30th.
TEST(VornBot, AsksForAPathInItsTurnAndGetsItsOwn) {
  Match match(21, [](VornConfig& rules) { rules.Levels[0].LevelTiles = OpenGround(200); });
  for (int id : {7, 20}) {
    match.Player(id).SetControlledByBot();
    match.Player(id).GetCurrentState().Position = Vector2D::Tiles(id - 13, 30);
  }
  const auto hasPath = [&](int id) {
    return VornBotProbe{*match.Player(id).GetBotController()}.Path().has_value();
  };
  PathRequests& requests = match.Session->GetPathRequests();
  std::map<int, int> asked;
  for (int frame = 1; frame <= 60; ++frame) {
    match.Session->FixedUpdate(0, false);
    if (requests.Answer(10) > 0) ++asked[frame];
    EXPECT_EQ(hasPath(7), frame >= 42) << frame;
    EXPECT_EQ(hasPath(20), frame >= 51) << frame;
  }
  EXPECT_EQ(asked.begin()->first, 32);
  EXPECT_EQ(std::next(asked.begin())->first, 36);
}

// Of ten points the sixth is behind a wall and the last in sight: the bot cuts the corner, and keeps half of
// the path should the end get out of sight.
TEST(VornBot, SkipsPointsOfItsPath) {
  Match match(2, [](VornConfig& rules) {
    rules.Levels[0].LevelTiles = tests::TileMap(
        {"............", "............", "......####..", "............", "............", "............"});
  });
  VornPlayer& player = match.Player(0);
  player.GetCurrentState().Position = Vector2D::FromDoubles(-2.5, -2.5);
  player.SetControlledByBot();
  VornBotProbe bot{*player.GetBotController()};
  bot.Path().emplace();
  for (int i = 0; i < 10; ++i)
    bot.Path()->push_back(i < 9 ? Vector2D::Tiles(i - 3, 2) : Vector2D::Tiles(3, -2));

  HuxRandom expected = match.Session->GetBotRandom();
  for (int i = 0; i < 4; ++i) expected.NextInt(3);
  EXPECT_EQ(bot.GetNextWaypoint(), Vector2D::Tiles(3, -2));
  EXPECT_EQ(bot.Path()->size(), 6u);
  EXPECT_EQ(match.Session->GetBotRandom().GetCurrentValue(), expected.GetCurrentValue());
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
    Match match(2);
    match.Player(0).SetControlledByBot();
    match.Player(0).GetCurrentState().Position = sight.Bot;
    match.Player(1).GetCurrentState().Position = sight.Enemy;
    match.Session->FixedUpdate(0, false);
    const VornEntity* expected = sight.Seen ? &match.Player(1) : nullptr;
    EXPECT_EQ(VornBotProbe{*match.Player(0).GetBotController()}.ClosestEnemy(), expected) << sight.Name;
  }
}

TEST(VornBot, GoesOnlyForUsefulLoot) {
  Match match(1);
  VornPlayerState& state = match.Player(0).GetCurrentState();
  state.PrimaryWeapon = VornLootType::Spear;  // rarity 2
  state.SecondaryWeapon = VornLootType::Bomb;  // rarity 1
  state.SecondaryWeaponAmmo = 1;
  const std::pair<int, bool> items[] = {
      {VornLootType::Sword, false},     {VornLootType::Spear, false},        {VornLootType::Mace, true},
      {VornLootType::Bow, false},       {VornLootType::Magnet, true},        {VornLootType::HeartPotion, false},
      {VornLootType::ShieldPotion, true}, {VornLootType::LightningRune, true}, {VornLootType::EventKey, true}};
  for (const auto& [item, useful] : items) {
    LootState start(Vector2D::Tiles(5, 0), item, 1);
    VornLoot* loot = match.Session->CreateLoot(start, 0, 0, true);
    match.Session->FixedUpdate(0, false);
    EXPECT_EQ(VornBot::CheckForCloseLoot(match.Player(0), nullptr, 0), useful ? loot : nullptr) << item;
    loot->DeleteEntity();
  }
}

// A better weapon is left to the human of the team, who is told once and has 320 frames
// to come.
TEST(VornBot, LeavesLootToAHumanMate) {
  Match match(3, [](VornConfig& rules) { rules.Levels[0].LevelTiles = OpenGround(100); }, 3);
  for (VornPlayer* player : match.Session->GetAllPlayers()) {
    player->GetCurrentState().Position = Vector2D::Tiles(player->GetId() * 4, 0);
    player->GetCurrentState().PrimaryWeapon = VornLootType::Sword;
  }
  VornPlayer& bot = match.Player(2);
  bot.SetControlledByBot();
  bot.GetBotController()->SetFirstGameBot(0, false, 0);  // a skilled, defensive one
  LootState start(bot.GetCurrentState().Position, VornLootType::Mace, 1);
  match.Session->CreateLoot(start, 0, 0, true);

  std::vector<int> shouted;
  int frame = 0;
  for (; frame < 1000 && bot.GetCurrentState().PrimaryWeapon == VornLootType::Sword; ++frame) {
    match.Session->FixedUpdate(0, false);
    if (bot.GetLastInput().Chat == VornChatType::PICK_UP) shouted.push_back(bot.GetLastInput().ChatParameter);
  }
  EXPECT_EQ(shouted, std::vector<int>{VornLootType::Mace});
  // Looks around in frame 2; its press acts 5 frames later, when it has been released.
  EXPECT_EQ(frame, 2 + 320 + 5 + 1);
}

// Away from the middle of the map, where it would stroll by itself.
TEST(VornBot, ComesWhenItIsCalled) {
  Match match(3, [](VornConfig& rules) { rules.Levels[0].LevelTiles = OpenGround(200); }, 3);
  match.Player(0).GetCurrentState().Position = Vector2D::Tiles(80, 0);
  VornPlayer& bot = match.Player(2);
  bot.GetCurrentState().Position = Vector2D::Tiles(50, 0);
  bot.SetControlledByBot();
  bot.GetBotController()->SetFirstGameBot(0, false, 0);
  VornInput call;
  call.Chat = VornChatType::FOLLOW_ME;
  match.Player(0).AddInput(call, false, 0);
  for (int frame = 0; frame < 300; ++frame) {
    match.Session->GetPathRequests().Answer(1);
    match.Session->FixedUpdate(0, false);
  }
  EXPECT_LT(bot.GetCurrentState().Position.Distance(Vector2D::Tiles(80, 0)), 5 * FixedMath::One);
}

// Who is out of the new player's sight to the end of its wait ends itself, so that the match gets on.
TEST(VornBot, WaitsForTheNewPlayer) {
  Match match(2, [](VornConfig& rules) { rules.Levels[0].LevelTiles = OpenGround(100); });
  VornPlayer& player = match.Player(1);
  player.GetCurrentState().Position = Vector2D::Tiles(30, 0);
  player.SetControlledByBot();
  player.GetBotController()->SetFirstGameBot(90, true, 1);
  for (int frame = 0; frame < 89; ++frame) match.Session->FixedUpdate(0, false);
  EXPECT_TRUE(VornPlayer::IsAlive(player.GetCurrentState()));
  EXPECT_EQ(player.InputBufferSize(), 0);
  match.Session->FixedUpdate(0, false);
  EXPECT_FALSE(VornPlayer::IsAlive(player.GetCurrentState()));
}

// A whole match. Its outcome is the same on every machine; after a change that is meant to alter matches, the
// new hash is as good as the old.
TEST(VornBot, PlaysMatches) {
  Match match(10, [](VornConfig& rules) {
    const VornConfig usual = RawTestRules();
    rules.StormFramesToFirstAnnouncement = usual.StormFramesToFirstAnnouncement;
    rules.MobSpawnPoints = usual.MobSpawnPoints;
    rules.Levels[0].LootNodes = usual.Levels[0].LootNodes;
  });
  match.Session->SetupServerSidedEntities();
  for (VornPlayer* player : match.Session->GetAllPlayers()) {
    const auto& starts = match.Rules.Levels[0].RegularGameSpawnPoints;
    player->GetCurrentState().Position = starts[static_cast<std::size_t>(player->GetId())].Get(0);
    player->SetControlledByBot();
  }
  int kills = 0, pickups = 0;
  while (match.Session->ShouldUpdateSession() && match.Session->GetFrameCounter() < 10000) {
    match.Session->GetPathRequests().Answer(2);
    match.Session->FixedUpdate(0, false);
    for (const VornEvent& event : match.Session->GetAllServerEvents()) {
      pickups += std::holds_alternative<PickupEvent>(event);
      const auto* killed = std::get_if<VornPlayerKilledEvent>(&event);
      kills += killed && killed->KillerId >= 0;
    }
    match.Session->ClearAllServerEvents();
    match.Session->FlushAllEvents();
  }
  EXPECT_FALSE(match.Session->ShouldUpdateSession());
  EXPECT_GT(kills, 4);
  EXPECT_GT(pickups, 4);
  EXPECT_EQ(match.Session->GetStateHash(), 8450885137269941160u);
}

}  // namespace
}  // namespace nimbrel::vexmoorcore
