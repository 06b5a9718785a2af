/*
 * Plays matches of thousands of frames in which bombs are thrown without end, and checks that
 * memory and entity counts stop growing. Each test first lets the match run in, takes its
 * measurements, then goes on and compares. Health is refilled on the server before each frame, so
 * the throwing doesn't die down.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/VornLoot.h"
#include "support/Allocations.h"
#include "support/ClientAndServer.h"

// A match goes on for many thousand frames on a phone, and a server holds many of them.
namespace {

using namespace nimbrel::vexmoorcore;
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
  // Each player holds the button for 12 frames of every 40, shifted by 7 per player so that the
  // throws overlap.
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
  // The first 2000 frames let pools and lists reach their full size. Measured earlier, ordinary
  // growth would look like a leak.
  run(2000);
  const std::size_t blocks = LiveBlocks();
  const std::size_t serverMemory = match.Server->GetMemory()->GetSize();
  const std::size_t clientMemory = match.Client->GetMemory()->GetSize();
  const std::size_t onServer = match.Server->GetAllEntities().size();
  const std::size_t onClient = match.Client->GetAllEntities().size();
  run(2000);
  // Live blocks and entities vary with the bombs in flight and get some slack, while the session
  // memory must stay exactly the same.
  EXPECT_LT(LiveBlocks(), blocks + 20);
  EXPECT_EQ(match.Server->GetMemory()->GetSize(), serverMemory);
  EXPECT_EQ(match.Client->GetMemory()->GetSize(), clientMemory);
  EXPECT_LT(match.Server->GetAllEntities().size(), onServer + 10);
  EXPECT_LT(match.Client->GetAllEntities().size(), onClient + 10);
  LootState loot;
  // New ids keep rising, so a high one proves that entities really were created and removed.
  EXPECT_GT(match.Server->CreateLoot(loot, 0, 0, true)->GetId(), 300)
      << "so many entities have come, and gone";
}

TEST(LongMatch, AsksForNoMemoryAfterItsFirstSecond) {
  ClientAndServer match(ThrowBombs, 6, BombsForever());
  match.Run(30);
  // Whatever was allocated in the first 30 frames is written off here; from now on a single
  // allocation fails the test.
  match.AllocationsSoFar = nimbrel::tests::Allocations;
  for (int i = 0; i < 3000; ++i) {
    HealAll(*match.Server);
    match.Run(1);
  }
  EXPECT_EQ(match.GetAllocations(), 0u);
  EXPECT_GT(match.GetRewinds(), 0);
}

}  // namespace
