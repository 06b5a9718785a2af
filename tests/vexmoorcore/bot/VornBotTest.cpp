#include "engine/vexmoorcore/bot/VornBot.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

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
  explicit Match(int players, const std::function<void(VornConfig&)>& change = {}) {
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
      info.Team = i;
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

}  // namespace
}  // namespace nimbrel::vexmoorcore
