#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/VornLoot.h"
#include "support/Allocations.h"
#include "support/ClientAndServer.h"

// A match goes on for many thousand frames on a phone, and a server holds many of them.
namespace {

using namespace nimbrel::vexmoorcore;
using nimbrel::tests::Allocations;
using nimbrel::tests::ClientAndServer;
using nimbrel::tests::LiveBlocks;

// Somebody always throws a bomb.
std::shared_ptr<const VornConfig> BombsForever() {
  return nimbrel::tests::TestRules([](VornConfig& rules) {
    rules.CountDownFrames = 0;
    rules.EnableEyeOfTheStorm = false;
    rules.MobSpawnPoints.clear();
    rules.StartSecondaryWeapon = VornLootType::Bomb;
    rules.StartSecondaryAmmo = 3;
    rules.InfiniteSecondaryAmmo = true;
  });
}

VornInput ThrowBombs(int player, int frame) {
  VornInput input;
  input.SecondaryAttackButton = (frame + player * 7) % 40 < 12;
  return input;
}

void HealAll(VornSession& session) {
  for (VornPlayer* player : session.GetAllPlayers()) player->GetCurrentState().Health = 10;
}

TEST(LongMatch, HoldsNoMoreThanItNeeds) {
  ClientAndServer match(ThrowBombs, 4, BombsForever());
  const auto run = [&](int frames) {
    for (int i = 0; i < frames; ++i) {
      HealAll(*match.Server);
      match.Run(1);
    }
  };
  run(2000);
  const std::size_t blocks = LiveBlocks();
  const std::size_t onServer = match.Server->GetAllEntities().size();
  const std::size_t onClient = match.Client->GetAllEntities().size();
  run(2000);
  EXPECT_LT(LiveBlocks(), blocks + 20);
  EXPECT_LT(match.Server->GetAllEntities().size(), onServer + 10);
  EXPECT_LT(match.Client->GetAllEntities().size(), onClient + 10);
  LootState loot;
  EXPECT_GT(match.Server->CreateLoot(loot, 0, 0, true)->GetId(), 300)
      << "so many entities have come, and gone";
}

TEST(LongMatch, RarelyAsksForMemoryInAFrame) {
  ClientAndServer match(ThrowBombs, 6, BombsForever());
  match.Run(60);
  const auto framesThatAsk = [&](VornSession& session) {
    int frames = 0;
    for (int i = 0; i < 1000; ++i) {
      const int frame = session.GetFrameCounter();
      for (VornPlayer* player : session.GetAllPlayers()) {
        VornInput input = ThrowBombs(player->GetId(), frame);
        input.Frame = static_cast<std::int16_t>(frame);
        player->AddInput(input, false, frame);
      }
      HealAll(session);
      const std::size_t before = Allocations();
      session.FixedUpdate(0, false);
      frames += Allocations() != before;
      session.FlushAllEvents();
      session.ClearAllServerEvents();
    }
    return frames;
  };
  EXPECT_LT(framesThatAsk(*match.Server), 40) << "lists and input logs that grow";
  EXPECT_LT(framesThatAsk(*match.Client), 5);
}

}  // namespace
