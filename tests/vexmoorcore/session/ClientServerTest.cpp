/*
 * Runs a server and a client of the same match side by side and checks that the client's
 * predictions agree with what the server decides. A script gives each player's input by frame, and
 * Run moves both sides on. Tests that set up a position do so on both sides, while a change made
 * on one side alone stands for something the client can't know. Desyncs and rewinds then count the
 * corrections, and states are compared directly where entities matter. As the client runs ahead,
 * values that depend on time are compared with that lead taken into account. The last two tests
 * drive TestMatch by hand to check that frames simulated again come out the same.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "support/ClientAndServer.h"
#include "support/TestMatch.h"

namespace {

using namespace nimbrel::vexmoorcore;
using nimbrel::tests::ClientAndServer;

// Walks about and strikes at nothing now and then.
VornInput Wander(int /*player*/, int frame) {
  // A full turn has 64 steps. The direction moves on by 11 of them every 25 frames and wraps, so
  // frame 150 gives 66 % 64 = 2. The stick rests for 10 frames of every 50, which makes starts and
  // stops part of what is predicted.
  VornInput input;
  input.JoystickStrength = frame % 50 < 40 ? 7 : 0;
  input.JoystickRotation = static_cast<std::uint8_t>(frame / 25 * 11 % 64);
  input.PrimaryAttackButton = frame % 90 < 15;
  return input;
}

TEST(ClientServer, WhoWalksAloneIsNeverCorrected) {
  ClientAndServer match(Wander, 1);
  match.Run(1800);
  EXPECT_EQ(match.GetRewinds(), 0);
  EXPECT_EQ(match.Client->GetMainPlayerDesyncs(), 0);
  // No desyncs would also be counted if nothing were ever compared, hence the check that nearly
  // all of the 1800 frames were.
  EXPECT_GT(match.Client->GetPredictionCount(VornEntityType::EntityTypePlayer).Matches, 1700);
}

// Frame 11 takes off, frame 31 lands.
TEST(ClientServer, AJumpIsForeseenAlsoWhenTheStickIsReleasedInTheAir) {
  // The countdown, the storm, loot and shrines are taken out of the way, so that nothing but the
  // jump decides where the player ends up.
  const auto rules = nimbrel::tests::TestRules([](VornConfig& rules) {
    rules.CountDownFrames = 0;
    rules.StormFramesToFirstAnnouncement = 30000;
    rules.Levels[0].LevelTiles =
        nimbrel::tests::TileMap({"......", "......", "CCCCCC", "EEEEEE", "......", "......"});
    rules.Levels[0].LootNodes = {};
    rules.Levels[0].KeyShrineConfigs.clear();
  });
  const auto script = [](int /*player*/, int frame) {
    // The stick is let go from frame 20 on, between take-off and landing. Direction 16 is a
    // quarter turn, which leads along Y.
    return VornInput{.JoystickStrength = static_cast<std::uint8_t>(frame < 20 ? 7 : 0),
                     .JoystickRotation = 16};
  };
  ClientAndServer match(script, 1, rules);
  // Both copies of the player have to be moved. Moving one alone would itself count as a desync.
  for (VornPlayer* player : {&match.Me(), &match.MeOnServer()}) {
    player->GetCurrentState().Position = Vector2D::FromDoubles(0.5, -0.5);
  }
  match.Run(60);
  // Exact equality is meant: the jump carries the player two tiles along Y without any drift along
  // X.
  EXPECT_EQ(match.Me().GetCurrentState().Position, Vector2D::FromDoubles(0.5, 1.5));
  EXPECT_EQ(match.Client->GetMainPlayerDesyncs(), 0);
}

TEST(ClientServer, ANudgeOnTheServerIsCorrectedOnce) {
  ClientAndServer match(Wander, 1);
  match.Run(300);
  // Only the server's player is moved by a tile, which no prediction can foresee.
  match.MeOnServer().GetCurrentState().Position.X += FixedMath::One;
  match.Run(60);
  EXPECT_EQ(match.GetRewinds(), 1);
  EXPECT_EQ(match.Client->GetMainPlayerDesyncs(), 1);
  // The correction must settle the matter. If the client kept any trace of its old place, later
  // frames would differ again and the count would rise.
  match.Run(300);
  EXPECT_EQ(match.GetRewinds(), 1);
}

// A dead player's place is that of the mate whom it watches, so both sides must know who that is.
TEST(ClientServer, WhoWaitsToComeBackIsNotCorrected) {
  constexpr int Death = 100;
  const auto walkToTheCorner = [](int player, int /*frame*/) {
    return VornInput{.JoystickStrength = static_cast<std::uint8_t>(player == 3 ? 0 : 7),
                     .JoystickRotation = 24};
  };
  ClientAndServer match(walkToTheCorner, 4);
  for (VornSession* side : {match.Server.get(), match.Client.get()}) {
    side->GetPlayer(3)->GetCurrentState().Position = Vector2D::FromDoubles(10.5, -8.5);  // the only enemy
  }
  match.Run(Death);
  VornPlayer& me = match.MeOnServer();
  // The blow far exceeds any health here and falls on the server alone. The client learns of it
  // from an update, which accounts for the one desync allowed below. The wait and the return must
  // add none.
  me.Damage(me.GetCurrentState(), 1000, -1, VornLootType::Storm, {}, nullptr, 0);
  match.Run(400);
  EXPECT_TRUE(VornPlayer::IsAlive(me.GetCurrentState()));
  EXPECT_EQ(match.Client->GetMainPlayerDesyncs(), 1) << "the death";
}

// Everybody fights everybody. Predictions go wrong all the time; what the server says holds in the end.
TEST(ClientServer, AfterABrawlBothSidesSeeTheSame) {
  constexpr int Brawl = 900;
  const auto script = [](int player, int frame) {
    VornInput input;
    // After the brawl everybody gets empty input, so the last corrections can arrive before the
    // states are compared.
    if (frame >= Brawl) return input;
    input.JoystickStrength = 7;
    input.JoystickRotation = static_cast<std::uint8_t>((frame / 20 * 13 + player * 17) % 64);
    input.PrimaryAttackButton = (frame + player * 5) % 25 < 12;
    input.SecondaryAttackButton = (frame + player * 7) % 70 < 12;
    return input;
  };
  const auto rules = nimbrel::tests::TestRules([](VornConfig& rules) {
    rules.CountDownFrames = 0;
    rules.StormFramesToFirstAnnouncement = 30000;
    rules.StartSecondaryWeapon = VornLootType::Bomb;
    rules.InfiniteSecondaryAmmo = true;
    rules.StartSecondaryAmmo = 3;
  });
  ClientAndServer match(script, 12, rules);
  match.Run(Brawl + 600);  // time for everybody to come back
  // Makes sure that the script did cause wrong predictions. Without them the comparison below
  // would prove little.
  EXPECT_GT(match.GetRewinds(), 10);

  // Nobody is told of enemies who are out or beyond the screen.
  const std::vector<VornEntity*> told = match.Server->GetEntitiesToWrite(match.MeOnServer(), match.Confirmed);
  for (const VornEntity* entity : match.Server->GetAllEntities()) {
    if (const VornPlayer* player = match.Server->GetPlayer(entity->GetId())) {
      const VornPlayerState& there = player->GetCurrentState();
      // The client's copy of a player whom the server doesn't write to it may be out of date, so
      // such players are passed over, like the dead.
      if (!VornPlayer::IsAlive(there) || std::find(told.begin(), told.end(), entity) == told.end()) continue;
      const VornPlayerState& here = match.Client->GetPlayer(player->GetId())->GetCurrentState();
      EXPECT_EQ(here.Position, there.Position) << player->GetId();
      EXPECT_EQ(here.PrimaryWeapon, there.PrimaryWeapon) << player->GetId();
      EXPECT_EQ(here.RespawnedNumberOfTimes, there.RespawnedNumberOfTimes) << player->GetId();
    } else if (const VornEntity* same = match.Client->GetEntityWithId(entity->GetId())) {
      // The client may lack an entity, but an id that both sides know must mean the same kind of
      // thing.
      EXPECT_EQ(same->GetEntityType(), entity->GetEntityType());
    }
  }
}

TEST(ClientServer, BrokenUpdatesChangeNothing) {
  ClientAndServer match(Wander, 1);
  match.Run(100);
  match.Confirmed.Clear();
  const std::vector<std::uint8_t> bytes = match.WriteUpdate();
  // The hash is taken once, before the first attempt, so a change left behind by any of the cut
  // updates shows in all later comparisons.
  const std::uint64_t before = match.Client->GetStateHash();
  StateSyncResult result;
  // An update can end before its first byte, after it or further inside. A read that fails midway
  // must not leave the part it had already read in the session.
  for (std::size_t length : {std::size_t{0}, std::size_t{1}, std::size_t{9}}) {
    HuxBitStream cut(std::span<const std::uint8_t>(bytes).first(length));
    match.Client->ReadStateData(cut, 4, result);
    EXPECT_EQ(match.Client->GetStateHash(), before) << length;
  }
  // This time the bytes are complete and only the second argument grows from 4 to 30, so the
  // update is turned down for its age and not for its length.
  HuxBitStream old(bytes);
  EXPECT_EQ(match.Client->ReadStateData(old, 30, result), 0) << "too old to be of use";
}

// Open ground, on which everybody holds this gear and never runs out of it.
std::shared_ptr<const VornConfig> RulesWithGear(int item, bool withShrine = false) {
  return nimbrel::tests::TestRules([&](VornConfig& rules) {
    // The rows are wide enough for the tests that put players 60 or 70 tiles away, out of the
    // client's sight.
    const std::string row(160, '.');
    rules.CountDownFrames = 0;
    rules.MobSpawnPoints.clear();
    rules.StormFramesToFirstAnnouncement = 30000;
    rules.StartSecondaryWeapon = item;
    rules.StartSecondaryAmmo = 3;
    rules.InfiniteSecondaryAmmo = true;
    rules.Levels[0].LevelTiles = nimbrel::tests::TileMap({row, row, row, row, row, row, row, row});
    rules.Levels[0].LootNodes = {};
    if (!withShrine) rules.Levels[0].KeyShrineConfigs.clear();
  });
}

// The server tells of a piece of gear once. A player walks to and fro where another one uses it.
TEST(ClientServer, GearIsTheSameOnBothSides) {
  for (const int item : {VornLootType::Bow, VornLootType::Bomb, VornLootType::Sawbow, VornLootType::BearTrap,
                         VornLootType::Magnet, VornLootType::SyrupGun, VornLootType::HealingTotem}) {
    SCOPED_TRACE(item);
    const auto script = [](int player, int frame) {
      if (player == 3) {
        // Player 3 aims along direction 32, half a turn from 0 and so towards the others, who
        // stand at smaller X. The button is held for 3 frames of every 100, which lets a piece of
        // gear live on for a while before the next use.
        return VornInput{.AttackJoystickStrength = 31,
                         .AttackJoystickRotation = 32,
                         .SecondaryAttackButton = frame % 100 < 3};
      }
      return VornInput{.JoystickStrength = static_cast<std::uint8_t>(player == 0 ? 7 : 0),
                       .JoystickRotation = static_cast<std::uint8_t>(frame % 60 < 30 ? 0 : 32)};
    };
    ClientAndServer match(script, 4, RulesWithGear(item));
    for (VornSession* session : {match.Server.get(), match.Client.get()}) {
      for (VornPlayer* player : session->GetAllPlayers()) {
        player->GetCurrentState().Position = Vector2D::Tiles(player->GetId() * 2, 0);
      }
    }
    int compared = 0;
    for (int frame = 0; frame < 400; ++frame) {
      match.Run(1);
      // The client is some frames ahead, so its time-dependent values differ from the server's
      // even when both agree. Its lead is passed to StateToString on the client's side and 0 on
      // the server's.
      const int lead = match.Client->GetFrameCounter() - match.Server->GetFrameCounter();
      for (const VornEntity* there : match.Server->GetAllEntities()) {
        const VornEntity* here = match.Client->GetEntityWithId(there->GetId());
        // Gear that the client hasn't been told of yet, or no longer has, is skipped. The counter
        // afterwards makes sure that not everything was.
        if (there->GetEntityType() != VornEntityType::EntityTypeGear || !here) continue;
        ASSERT_EQ(here->StateToString(lead), there->StateToString(0)) << frame;
        ++compared;
      }
    }
    EXPECT_GT(compared, 0);
    EXPECT_EQ(match.Client->GetMainPlayerDesyncs(), 0);
  }
}

// Two enemies stand on its pads. A mate of theirs, who is far away, has the keys to open it once more than
// those know who saw it last, or has lost them.
TEST(ClientServer, AShrineOfEnemiesIsSeenAsItIs) {
  constexpr int Mate = 3, First = 4, Second = 5;
  for (const bool canPay : {true, false}) {
    SCOPED_TRACE(canPay);
    ClientAndServer match([](int, int) { return VornInput(); }, 6, RulesWithGear(VornLootType::Bow, true));
    const auto place = [&](int player, double x, double y) {
      for (VornSession* session : {match.Server.get(), match.Client.get()}) {
        session->GetPlayer(player)->GetCurrentState().Position = Vector2D::FromDoubles(x, y);
      }
    };
    const auto find = [](const VornSession& session) {
      // The shrine's centre is (-6.5, 0.5). The two enemies are put at (-8.5, -1.5) and (-4.5,
      // -1.5), two tiles to either side of it and two below.
      return static_cast<const VornKeyShrine*>(
          session.GetShrineAt(FixedMath::Create(-65, 10), FixedMath::Half));
    };
    const VornKeyShrine &here = *find(*match.Client), &there = *find(*match.Server);
    place(0, 0, 2);
    place(Mate, 70, 0);
    // The two sides are given opposite ideas of the mate's keys, 4 and 0. The mate stands 70 tiles
    // off, so the client keeps its wrong number and would decide wrongly if it worked out from it
    // whether the shrine opens.
    match.Server->GetPlayer(Mate)->GetCurrentState().EventKeys = canPay ? 4 : 0;
    match.Client->GetPlayer(Mate)->GetCurrentState().EventKeys = canPay ? 0 : 4;
    place(First, -8.5, -1.5);
    place(Second, -4.5, -1.5);
    match.Run(20);
    int charged = 0;
    for (int frame = 0; frame < 200; ++frame, match.Run(1)) {
      const int end = there.GetCurrentState().ActivatedAtFrame;
      charged += end != 0;
      // An end of 0 means that nothing is charging. The client reaches the end before the server
      // does: with an end at 120 it must still show 120 in its frame 120, but 0 in frame 121,
      // while the server goes on showing 120.
      ASSERT_EQ(here.GetCurrentState().ActivatedAtFrame, match.Client->GetFrameCounter() > end ? 0 : end)
          << frame;
      EXPECT_TRUE(here.IsInteractionPointSatisfied(0, 0)) << "nobody tells them off";
    }
    // When the keys suffice, the shrine has to charge for more than half of the 200 frames.
    // Otherwise it must not, so the loop can't pass by watching an idle shrine in both cases.
    EXPECT_EQ(charged > 100, canPay);
  }
}

// An enemy stands on a key that its team has no room for. Its mates, who hold the others, are far away.
TEST(ClientServer, WhatAnEnemyLeavesOnTheGroundStaysInSight) {
  constexpr int Enemy = 3, Mate = 4;
  ClientAndServer match([](int, int) { return VornInput(); }, 6, RulesWithGear(VornLootType::Bow));
  const auto place = [&](int player, int x) {
    for (VornSession* session : {match.Server.get(), match.Client.get()}) {
      session->GetPlayer(player)->GetCurrentState().Position = Vector2D::Tiles(x, 0);
    }
  };
  match.Run(10);
  place(0, 0);
  place(Enemy, 10);
  place(Mate, 70);
  match.Run(30);
  // 15 keys fill the team. This is set on the server alone, so to the client there still seems to
  // be room, and it must not let the key vanish on that belief.
  match.Server->GetPlayer(Mate)->GetCurrentState().EventKeys = 15;
  LootState key(Vector2D::Tiles(10, 0), VornLootType::EventKey, 1);
  // The key counts as having lain there long enough, so it could be picked up at once and only the
  // lack of room prevents it.
  key.SpawnTime = VornLoot::SpawnTimeRequired;
  const int id = match.Server->CreateLoot(key, 0, 0, true)->GetId();
  match.Run(10);
  for (int frame = 0; frame < 60; ++frame, match.Run(1)) {
    const VornLoot* seen = AsLoot(match.Client->GetEntityWithId(id));
    ASSERT_TRUE(seen);
    ASSERT_EQ(seen->GetCurrentState().Count, 1) << frame;
  }
  // One key fewer makes room for exactly this one. The loot entity remains on the client after the
  // pick-up, with a count of 0.
  match.Server->GetPlayer(Mate)->GetCurrentState().EventKeys = 14;
  match.Run(20);
  EXPECT_EQ(AsLoot(match.Client->GetEntityWithId(id))->GetCurrentState().Count, 0) << "now there is room";
}

// A client simulates only what is near its player.
TEST(ClientServer, GearAgesWhileThePlayerIsElsewhere) {
  // The trap is still there after 100 frames and over after 300, the totem is over after 100.
  // FramesAway has to stay on the right side of those lifetimes.
  const struct {
    int Item, FramesAway;
    bool Over;
  } cases[] = {{VornLootType::BearTrap, 100, false},
               {VornLootType::BearTrap, 300, true},
               {VornLootType::HealingTotem, 100, true}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Item);
    const auto script = [](int /*player*/, int frame) {
      return VornInput{.SecondaryAttackButton = frame >= 10 && frame < 12};
    };
    ClientAndServer match(script, 1, RulesWithGear(test.Item));
    const auto place = [&](int x) {
      for (VornPlayer* player : {&match.Me(), &match.MeOnServer()}) {
        player->GetCurrentState().Position = Vector2D::Tiles(x, 0);
      }
    };
    place(0);
    match.Run(30);
    // The piece of gear just used is the newest entity and so the last in the server's list. The
    // assertion below confirms that it is gear.
    const VornEntity& there = *match.Server->GetAllEntities().back();
    const VornEntity* here = match.Client->GetEntityWithId(there.GetId());
    ASSERT_TRUE(here && here->GetEntityType() == VornEntityType::EntityTypeGear);
    // From here the client no longer simulates the gear. On the return its age must include the
    // frames spent away, not go on from where it stopped.
    place(60);
    match.Run(test.FramesAway);
    place(0);
    match.Run(10);
    EXPECT_EQ(here->IsMarkedForDeletion(), test.Over);
    if (test.Over) continue;
    const int lead = match.Client->GetFrameCounter() - match.Server->GetFrameCounter();
    EXPECT_EQ(here->StateToString(lead), there.StateToString(0));
  }
}

// Two who strike each other in turn. In the frame of a hit it matters whose turn comes first, also when it is
// simulated again.
TEST(ClientServer, AClientThatKnowsAllInputsDecidesLikeTheServer) {
  using nimbrel::tests::TestMatch;
  TestMatch server({0, 1}), client({0, 1}, nimbrel::tests::TestRules(), TestMatch::Client);
  int hits = 0;
  for (int frame = 0; frame < 60; ++frame) {
    for (TestMatch* match : {&server, &client}) {
      // Every 25 frames the two are put a tile apart again, since the push of the last hit has
      // separated them. Player 0 strikes in the first round, player 1 in the second.
      if (frame % 25 == 0) {
        match->Place(0, 0, 0);
        match->Place(1, 1, 0);
      }
      match->Hold(0, VornInput{.PrimaryAttackButton = frame < 3});
      match->Hold(1, VornInput{.PrimaryAttackButton = frame >= 25 && frame < 28});
      match->Run();
    }
    for (const bool reversed : {false, true}) {
      // Placing is not part of the simulation and wouldn't be repeated. At step 20 of a round a
      // rewind by 18 repeats steps 3 to 20, so it never reaches back to the placing at step 0.
      if (frame % 25 < 20) continue;
      std::vector<VornEntity*> players{&client.Player(0), &client.Player(1)};
      // The list is handed over in both orders, and neither may change who is served first in the
      // frame of a hit.
      if (reversed) std::swap(players[0], players[1]);
      client.Session->Rewind(18);
      client.Session->FastForward(18, players);
    }
    for (int player : {0, 1}) {
      hits += server.State(player).KnockbackCounter > 0;
      ASSERT_TRUE(client.State(player).StateEquals(server.State(player), true)) << player << " in " << frame;
    }
  }
  EXPECT_GT(hits, 8) << "two pushes of five frames";
}

// Whoever comes first among those near may be the one who is struck.
TEST(ClientServer, AFrameSimulatedAgainFindsEverybodyInTheSameOrder) {
  using nimbrel::tests::TestMatch;
  TestMatch client({0, 1, 1}, nimbrel::tests::TestRules(), TestMatch::Client);
  client.Run();  // frame 0 begins as the match did, wherever players are put then
  client.Place(1, 2, 2);
  client.Place(2, -2, 0);
  client.Hold(1, VornInput{.JoystickStrength = 7, .JoystickRotation = 32});
  client.Hold(2, VornInput{.JoystickStrength = 7, .JoystickRotation = 0});
  // The two walk past each other near player 0, so who is close changes during the 50 frames. The
  // list of all entities is taken once, as nobody joins or leaves.
  const std::vector<VornEntity*> all = client.Session->GetAllEntities();
  for (int frame = 0; frame < 50; ++frame) {
    client.Run();
    // This is a copy, taken before the rewind. Comparing vectors compares their order too, which
    // is the point here.
    const std::vector<VornEntity*> found = client.Player(0).GetCloseEntities();
    client.Session->Rewind(1);
    client.Session->FastForward(1, all);
    ASSERT_EQ(client.Player(0).GetCloseEntities(), found) << frame;
  }
}

}  // namespace
