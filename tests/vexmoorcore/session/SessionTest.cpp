/*
 * Plays short matches and checks the session from outside: how it makes its world, when it stops
 * stepping, how it places teams, and how loot and other entities come and go. Many tests use a
 * TestMatch, which takes one team number per player; they set player state directly, step frames
 * with Run or Through and then look at the session. The others call CreateSession themselves and
 * add players before SetupWorld, since ids and random draws follow the order of those calls. Rules
 * are changed in the callback given to TestRules, and a ConsoleLines is held where the session is
 * expected to complain.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "support/ConsoleLines.h"
#include "support/TestMatch.h"
#include "vexmoorcore/Bits.h"

namespace {

using namespace nimbrel::vexmoorcore;
using namespace nimbrel::tests;

const QuestConfig NoQuests;

// --- The beginning ---

TEST(Session, MakesTheWorldInOrder) {
  // High.Min and High.Max are both 3, so the number of crates is fixed and the ids expected below
  // don't hang on a draw. The crate that is pushed gets its own position, so that crates in
  // different places can be compared with the nodes they came from.
  const auto rules = TestRules([](VornConfig& rules) {
    LevelConfig& level = rules.Levels[0];
    level.LevelTiles = TileMap({"..........", ".HD.......", "..........", "..........", "..........",
                                "..........", "..........", "..........", "........x.", ".........."});
    LootNodes::Node crate = level.LootNodes.High.Nodes[0][0];
    crate.Position = Vector2D::FromDoubles(1.5, 1.5);
    level.LootNodes.High.Nodes.push_back({crate});
    level.LootNodes.High.Max = level.LootNodes.High.Min = 3;
  });
  const LevelConfig& level = rules->Levels[0];
  const auto session = VornSession::CreateSession(3, true, *rules, &level, 1, NoQuests);
  session->CreatePlayer({VornPlayerInfo()});
  session->CreatePlayer({VornPlayerInfo()});
  // A copy, taken after the players were created and before the world is. The test repeats the
  // session's draws on it, one by one and in the same order.
  HuxRandom random = session->GetRandom();
  session->SetupWorld();

  using TypeAndId = std::pair<int, int>;
  std::vector<TypeAndId> created;
  for (const auto& event : session->GetEventsToFlush())
    created.emplace_back(event.EntityType, event.EntityId);
  // Players, crates, the obstacle, the house, and the storm, which nobody finds by its id. Shrines aren't
  // told.
  EXPECT_EQ(created,
            (std::vector<TypeAndId>{{1, 0}, {1, 1}, {3, 2}, {3, 3}, {3, 4}, {7, 5}, {5, 6}, {6, 0}}));
  // The event named the storm by 0, yet it has used up id 7. That is why the shrine made after it
  // has 8.
  EXPECT_EQ(session->GetStorm()->GetId(), 7);
  EXPECT_EQ(session->GetEntityWithId(7), nullptr);
  const Vector2D center = level.KeyShrineConfigs[0].ShrineCenter;
  EXPECT_EQ(session->GetShrineAt(center.X, center.Y)->GetId(), 8);
  EXPECT_EQ(session->GetActiveShrines(), std::vector{session->GetShrineAt(center.X, center.Y)});

  // First which crates there are, then what is in them, from the last to the first.
  const auto nodes = level.LootNodes.Get(random);
  EXPECT_EQ(nodes, session->GetActiveLootNodes());
  // Ids 0 and 1 went to the players, so node i became crate 2 + i: crate 4 draws its contents
  // first, then 3, then 2. The loot count is drawn after each item and its result is dropped here;
  // without that call, the next item would come from the wrong place in the sequence.
  for (int i = 2; i >= 0; --i) {
    const LootNodes::Node& node = *nodes[static_cast<std::size_t>(i)];
    const int item = VornConfig::GetRandomLootType(static_cast<VornTileType>(node.LootType), random,
                                                   rules->GameModeConfigs[1], node);
    EXPECT_EQ(session->GetLootConfiguration().Get(2 + i).LootType, item);
    EXPECT_EQ(session->GetLootConfiguration().Get(2 + i).Position, node.Position);
    rules->GetRandomLootCount(item, random);
  }
  // The shrine draws last. Comparing the generators afterwards shows that SetupWorld made no draw
  // beyond those repeated here, which the items alone wouldn't tell.
  rules->CreateShrineLoots(level.KeyShrineConfigs[0], random, true, rules->GameModeConfigs[1]);
  EXPECT_EQ(session->GetRandom().GetCurrentValue(), random.GetCurrentValue());
}

TEST(Session, BeginsAlikeOnBothSides) {
  // Nothing passes between the two matches, so equal teams and rules have to be enough for equal
  // hashes.
  TestMatch server({0, 0, 1}), client({0, 0, 1}, TestRules(), TestMatch::Client);
  EXPECT_EQ(server.Session->GetStateHash(), client.Session->GetStateHash());
}

TEST(Session, RefusesAMatchThatTheRulesDontKnow) {
  const auto rules = TestRules();
  const ConsoleLines lines;
  EXPECT_EQ(VornSession::CreateSession(1, false, *rules, rules->GetLevelConfig(77), 0, NoQuests), nullptr);
  // Modes 0 and 1 are used elsewhere in these tests; -1 and 2 lie just outside them. A refusal is
  // a null session, so callers have to check the result.
  for (const int mode : {-1, 2}) {
    EXPECT_EQ(VornSession::CreateSession(1, false, *rules, &rules->Levels[0], mode, NoQuests), nullptr);
  }
}

// Draws of any other would come out below 0. A client has its seed from the network.
TEST(Session, BeginsOnlyFromSeedsThatCanBeDrawnFrom) {
  const auto rules = TestRules();
  const ConsoleLines lines;
  const auto create = [&](std::int64_t seed) {
    return VornSession::CreateSession(seed, false, *rules, &rules->Levels[0], 1, NoQuests);
  };
  // The accepted range is 0 up to LargestSeed - 1. LargestSeed itself is already refused, and the
  // loop below takes both ends of the range that remains.
  for (const std::int64_t seed : {std::int64_t{-1}, std::numeric_limits<std::int64_t>::min(),
                                  HuxRandom::LargestSeed, std::numeric_limits<std::int64_t>::max()}) {
    EXPECT_EQ(create(seed), nullptr) << seed;
  }
  for (const std::int64_t seed : {std::int64_t{0}, HuxRandom::LargestSeed - 1}) {
    const auto session = create(seed);
    ASSERT_TRUE(session) << seed;
    // Bots draw from a generator of their own, so a seed has to suit both of them.
    for (HuxRandom* random : {&session->GetRandom(), &session->GetBotRandom()}) {
      EXPECT_GE(random->NextInt(HuxRandom::LargestMax), 0) << seed;
    }
  }
}

TEST(Session, FirstMatchFollowsTheLevelsOwnStorm) {
  const auto rules = TestRules([](VornConfig& rules) {
    rules.Levels[1].CustomStorm = {Vector2D::Tiles(3, 4), Vector2D::Tiles(5, 6)};  // one short
  });
  const ConsoleLines lines;
  const auto session = VornSession::CreateSession(1, true, *rules, &rules->Levels[1], 0, NoQuests);
  // Read before the level's centres are set: the level has only two for the three places, so the
  // third must keep what it had.
  const Vector2D drawn = session->GetEyeCenterPositions()[2];
  session->SetFirstGameEyeOfTheStorm();
  EXPECT_EQ(session->GetEyeCenterPositions(),
            (std::vector<Vector2D>{Vector2D::Tiles(3, 4), Vector2D::Tiles(5, 6), drawn}));
  session->CreatePlayer({VornPlayerInfo()});
  session->SetupWorld();
  session->SetupServerSidedEntities();
  EXPECT_TRUE(session->GetMobs().empty());
}

// --- The frame ---

TEST(Session, EndsWhenTheTimeIsUp) {
  TestMatch match({0}, TestRules([](VornConfig& rules) {
                    rules.EnableEyeOfTheStorm = false;
                    rules.GameTimeFrames = 50;
                  }));
  // Of the 50 frames allowed, 49 leave the match running and the next one ends it.
  match.Run(49);
  EXPECT_TRUE(match.Session->ShouldUpdateSession());
  match.Run();
  EXPECT_FALSE(match.Session->ShouldUpdateSession());
  const ConsoleLines lines;
  // A step after the end is refused with a line on the console, and the frame counter stays at 50.
  match.Session->FixedUpdate(0, false);
  EXPECT_EQ(lines, std::vector<std::string>{"Game is over, not updating game state"});
  EXPECT_EQ(match.Session->GetFrameCounter(), 50);
}

TEST(Session, OnlyCountsWhileAClientHasNoPlayer) {
  const auto rules = TestRules();
  // No CreatePlayer follows, so FixedUpdate has to manage without a main player and still count
  // its frames.
  const auto session = VornSession::CreateSession(1, false, *rules, &rules->Levels[0], 1, NoQuests);
  session->SetupWorld();
  for (int i = 0; i < 5; ++i) session->FixedUpdate(0, false);
  EXPECT_EQ(session->GetFrameCounter(), 5);
}

// Arrows are created and removed while the lists that hold them are walked.
TEST(Session, StepsEverybodyWhileEntitiesComeAndGo) {
  TestMatch match({0, 1, 2},
                  TestRules([](VornConfig& rules) { rules.StartSecondaryWeapon = VornLootType::Bow; }));
  for (int i = 0; i < 3; ++i) {
    match.State(i).SecondaryWeaponAmmo = 3;
    match.State(i).Rotation = 16;  // up, past each other
    match.Hold(i, VornInput{.SecondaryAttackButton = true});
  }
  match.Run();
  // The button is let go after a single frame, so each player shoots one arrow although the ammo
  // would do for three.
  for (int i = 0; i < 3; ++i) match.Hold(i, VornInput());
  const auto arrows = [&] {
    std::vector<const VornEntity*> found;
    for (const VornEntity* entity : match.Session->GetAllEntities()) {
      if (entity->GetEntityType() == VornEntityType::EntityTypeGear) found.push_back(entity);
    }
    return found;
  };
  while (arrows().empty() && match.Session->GetFrameCounter() < 30) match.Run();
  // The wait gives up at frame 30, so a shot that never comes fails the count below instead of
  // looping without end.
  const auto shot = arrows();
  ASSERT_EQ(shot.size(), 3U) << "all in the same frame";
  for (const VornEntity* arrow : shot) {
    // An arrow bears the frame in which it was made, and the counter has moved on by one since. It
    // flies up, so an equal Y shows that it wasn't stepped in the frame of its creation.
    EXPECT_EQ(arrow->GetFrameCreated(), match.Session->GetFrameCounter() - 1);
    EXPECT_EQ(arrow->GetSpatialPosition(0).Y, match.State(0).Position.Y) << "steps from the next frame on";
  }
  int frames = 0;
  for (; !arrows().empty(); ++frames) {
    // If removing an arrow made the walk skip its neighbour, that one would last a frame longer
    // and the count would pass through 2 or 1.
    ASSERT_EQ(arrows().size(), 3U) << "and gone in the same frame";
    match.Run();
  }
  EXPECT_LE(frames, 30);
}

// --- Who wins ---

TEST(Session, PlacesTeamsAsTheyGo) {
  // Declared before the session that holds a pointer to it, so it is destroyed after the session.
  struct Finish : PlayerFinishHandler {
    void OnPlayerFinish(VornPlayer& player) override { Finished.push_back(player.GetId()); }
    std::vector<int> Finished;
  } finish;
  const auto rules = TestRules([](VornConfig& rules) { rules.GameModeConfigs[0].NumberOfTeams = 4; });
  const auto session = VornSession::CreateSession(1, true, *rules, &rules->Levels[0], 0, NoQuests, &finish);
  for (int team = 0; team < 4; ++team) {
    VornPlayerInfo info;
    info.Team = team;
    VornPlayer& player = session->CreatePlayer({info});
    // Each team gets different numbers, so a mixed-up score shows: team 1 has 10 + 1 = 11 hearts
    // damaged, which is looked up again at the end.
    player.GetScore() = {.HeartsDamaged = 10 + team, .Kills = team};
  }
  session->SetupWorld();
  session->GetPlayer(2)->SetControlledByBot();
  // All healths are set before the one call to OnPlayerFinalDeath, so these players go together.
  // Events are cleared after that call, so what is returned was raised by the FixedUpdate that
  // follows.
  const auto die = [&](std::initializer_list<int> players) {
    for (const int player : players) session->GetPlayer(player)->GetCurrentState().Health = 0;
    session->OnPlayerFinalDeath();
    session->ClearAllServerEvents();
    session->FixedUpdate(0, false);
    std::vector<std::vector<int>> events;
    for (const VornEvent& event : session->GetAllServerEvents()) {
      if (const auto* over = std::get_if<GameOverEvent>(&event)) {
        events.push_back({over->ForTeam, over->TeamPlacement, over->WinningTeam, over->TeamsLeft});
      }
    }
    return events;
  };
  using Events = std::vector<std::vector<int>>;
  // Placements count from 0 for the winner. Teams 1 and 2 share the last place, 3, and both events
  // speak of three teams left, although two are active afterwards. A winning team of -1 means that
  // there is none yet.
  EXPECT_EQ(die({1, 2}), (Events{{2, 3, -1, 3}, {1, 3, -1, 3}})) << "together";
  EXPECT_TRUE(session->GetPlayer(1)->GetCurrentState().Eliminated);
  EXPECT_EQ(session->GetTeamsActiveCount(), 2);
  EXPECT_EQ(session->GetState(), VornSession::SessionState::Active);
  // Team 0 falls next and gets place 1, which leaves place 2 to nobody, as two teams shared place
  // 3. Team 3 is told in the same frame that it has won.
  EXPECT_EQ(die({0}), (Events{{0, 1, -1, 1}, {3, 0, 3, 1}}));
  EXPECT_EQ(session->GetState(), VornSession::SessionState::Completed);
  EXPECT_FALSE(session->ShouldUpdateSession());
  EXPECT_FALSE(session->GetPlayer(3)->GetCurrentState().Eliminated);

  // Entry 0 is for team -1, so the index is team + 1. Teams that don't exist, -1 and 4, have
  // placement -1, and the score of such a team is null.
  const int placements[] = {-1, 1, 3, 3, 0, -1};
  for (int team = -1; team <= 4; ++team) EXPECT_EQ(session->GetTeamPlacement(team), placements[team + 1]);
  EXPECT_EQ(session->GetTeamScore(1)->HeartsDamaged, 11);
  EXPECT_EQ(session->GetTeamScore(4), nullptr);
  EXPECT_EQ(finish.Finished, (std::vector<int>{1, 0, 3})) << "nobody waits for a bot's result";
}

TEST(Session, HasNoWinnerWhenTheLastGoTogether) {
  TestMatch match({0, 1, 2, 3});
  for (int i = 0; i < 4; ++i) match.State(i).Health = 0;
  match.Session->OnPlayerFinalDeath();
  match.Run();
  // The rule for teams that go together holds for all four here: nobody gets place 0, but the
  // session must complete all the same.
  for (int team = 0; team < 4; ++team) EXPECT_EQ(match.Session->GetTeamPlacement(team), 3);
  EXPECT_EQ(match.Session->GetState(), VornSession::SessionState::Completed);
}

// --- Coming and going ---

TEST(Session, FindsRoomForLoot) {
  // Each row gives the loot already lying there, where new loot meant for the origin ends up, and
  // how many draws the search takes. A neighbour at 1.25 has a squared distance of 1.5625, above
  // the 1.5 needed, so the new loot stays put without a draw. One on the very same spot drives it
  // away, after 8 draws.
  const struct {
    std::vector<Vector2D> Others;
    Vector2D Position;
    int Draws;
  } cases[] = {
      {{}, Vector2D(), 0},
      {{Vector2D::FromDoubles(1.25, 0)}, Vector2D(), 0},  // a squared distance of 1.5 is enough
      {{Vector2D()}, Raw(13106, -91742), 8},
  };
  for (const auto& test : cases) {
    TestMatch match({0});
    for (const Vector2D& place : test.Others) {
      match.Drop(VornLootType::Sword, 1, 0, 0).GetCurrentState().Position = place;
      match.Run();
    }
    // Seeded again after the drops and frames above, so only the draws of the CreateLoot below are
    // compared.
    HuxRandom expected(7);
    match.Session->GetRandom() = expected;
    LootState loot(Vector2D(), VornLootType::Bow, 1);
    // CreateLoot writes the place it found back into the state it is given, which is why the
    // position can be read from there.
    match.Session->CreateLoot(loot, 0, 0, true);
    EXPECT_EQ(loot.Position, test.Position);
    for (int i = 0; i < test.Draws; ++i) expected.NextInt(2);
    EXPECT_EQ(match.Session->GetRandom().GetCurrentValue(), expected.GetCurrentValue());
  }
}

TEST(Session, DropsQueuedLootWhenItIsTime) {
  TestMatch match({0});
  match.Run(10);
  const std::size_t before = match.Session->GetAllEntities().size();
  const LootState loot(Vector2D::Tiles(0, 5), VornLootType::Bow, 1);
  DeathLoot one, two;
  one.push_back(loot);
  two = one;
  two.push_back(loot);
  // Queued at frame 10 with a delay of 30, so both pieces are due in frame 40. Together with the
  // late one, that makes three.
  match.Session->QueueLoot(two, 30, 0);
  match.Session->QueueLoot(one, -1, 0);  // too late, but not lost
  match.Run();
  EXPECT_EQ(match.Session->GetAllEntities().size(), before + 1);
  match.Through(39);
  EXPECT_EQ(match.Session->GetAllEntities().size(), before + 1);
  match.Through(40);
  EXPECT_EQ(match.Session->GetAllEntities().size(), before + 3);
}

TEST(Session, RemovesAtOnceOnTheServerAndLaterOnAClient) {
  TestMatch server({0});
  VornLoot& loot = server.Drop(VornLootType::Bow, 1, 0, 5);
  server.Session->FlushAllEvents();
  loot.DeleteEntity();
  loot.DeleteEntity();
  ASSERT_EQ(server.Session->GetEventsToFlush().size(), 1U) << "once only";
  EXPECT_EQ(server.Session->GetEventsToFlush()[0].EventType, HuxEventType::DestroyObject);
  EXPECT_EQ(server.Session->GetEntityWithId(loot.GetId()), nullptr);
  EXPECT_TRUE(server.Session
                  ->GetDynamicEntitiesNearby(0, FixedMath::Create(5), FixedMath::One, FixedMath::One, 0,
                                             HuxLayer::LootMask)
                  .empty());
  server.Run(500);
  EXPECT_EQ(loot.GetCurrentState().LootType, VornLootType::Bow) << "who still looks at it may";
  for (int i = 0; i < 100; ++i) {
    server.Session->SkipSeeingFrame();
    server.Run();
  }
  // The loot has now been gone for 500 + 340 = 840 seen frames, too few for its memory to be used
  // again. With the 100 skipped ones it would be 940. Another 100 seen frames do bring it to 940,
  // and then the next drop gets the same address.
  server.Run(340);
  EXPECT_NE(&server.Drop(VornLootType::Bow, 1, 0, 5), &loot) << "frames that nobody saw don't count";
  server.Run(100);
  EXPECT_EQ(&server.Drop(VornLootType::Bow, 1, 0, 5), &loot) << "its memory serves again";

  TestMatch client({0}, TestRules(), TestMatch::Client);
  client.Run(100);
  LootState state(Vector2D::Tiles(0, 5), VornLootType::Bow, 1);
  VornLoot& predicted = *client.Session->CreateLoot(state, 0, 500, true);
  // On a client the first call only marks the loot, so CancelDeletion can still take it back.
  // Marked again at frame 100, it is updated through frame 129 and no longer from 130 on, which is
  // 30 frames.
  predicted.DeleteEntity();
  predicted.CancelDeletion();
  EXPECT_FALSE(predicted.IsMarkedForDeletion());
  predicted.DeleteEntity();
  EXPECT_TRUE(predicted.ShouldUpdate(129));
  EXPECT_FALSE(predicted.ShouldUpdate(130));
  client.Through(128);
  // Asking again completes the removal only when those 30 frames are over: after frame 128 the
  // loot is still found by its id, after frame 129 it isn't.
  predicted.DeleteEntity();
  EXPECT_EQ(client.Session->GetEntityWithId(500), &predicted);
  client.Through(129);
  predicted.DeleteEntity();
  EXPECT_EQ(client.Session->GetEntityWithId(500), nullptr);
}

TEST(Session, AClientSimulatesUnheardThingsOnItsScreenOnly) {
  TestMatch match({0}, TestRules(), TestMatch::Client);
  const Vector2D here = Vector2D::Tiles(0, 5);
  LootState state(here, VornLootType::Bow, 1);
  const VornLoot& loot = *match.Session->CreateLoot(state, 0, 500, true);
  match.Run(100);
  // Near and far take turns, so each call has to switch updates off as well as on. The loot has
  // had no news for 100 frames, so the distance alone decides.
  for (const int tilesAway : {0, 40, 5, 40}) {
    match.Session->EnableUpdatesForEntitiesCloseToMainPlayer(here + Vector2D::Tiles(tilesAway, 0));
    EXPECT_EQ(loot.ShouldUpdate(100), tilesAway < 40) << tilesAway << " tiles away";
  }
}

TEST(Session, ForgetsWhereUnheardPlayersAre) {
  TestMatch match({0, 0, 1}, TestRules(), TestMatch::Client);
  const auto nearby = [&] {
    std::vector<int> ids;
    for (const VornEntity* player : match.Session->GetDynamicEntitiesNearby(
             0, 0, FixedMath::Create(10), FixedMath::Create(10), 0, HuxLayer::PlayerMask)) {
      ids.push_back(player->GetId());
    }
    // Sorted because the order in which the lookup finds players is not part of what is tested.
    std::sort(ids.begin(), ids.end());
    return ids;
  };
  match.Through(60);
  EXPECT_EQ(nearby(), (std::vector<int>{0, 1, 2}));
  // Players 1 and 2 have had no update since the match began. One frame after the last in which
  // they were found, the lookup returns only the client's own player.
  match.Through(61);
  EXPECT_EQ(nearby(), std::vector<int>{0});
  const auto& simulated = match.Session->ClientEntitiesOnScreen();
  // Out of the lookup doesn't mean out of the simulation: player 1 is still in this list, as is
  // the storm. The casts are needed because the elements of the braced list must have one common
  // type.
  for (const VornEntity* always : {static_cast<const VornEntity*>(match.Session->GetStorm()),
                                   static_cast<const VornEntity*>(&match.Player(1))}) {
    EXPECT_NE(std::find(simulated.begin(), simulated.end(), always), simulated.end());
  }
}

}  // namespace
