#include <benchmark/benchmark.h>

#include "engine/hux/util/Console.h"
#include "support/ClientAndServer.h"

namespace {
using namespace nimbrel::vexmoorcore;
using nimbrel::tests::ClientAndServer;

// A map of 200 x 200 tiles with houses, bushes, walls and 200 crates. All twelve players start in its middle.
std::shared_ptr<const VornConfig> LargeMap() {
  return nimbrel::tests::TestRules([](VornConfig& rules) {
    rules.CountDownFrames = 0;
    rules.EnableEyeOfTheStorm = false;
    rules.GameTimeFrames = 2'000'000'000;
    rules.MobSpawnPoints = {{3, 3, 5, Vector2D::Tiles(12, 12)}, {3, 3, 5, Vector2D::Tiles(-12, 12)}};
    rules.MobInitialGroupsToSpawn = 2;
    rules.StartSecondaryWeapon = VornLootType::Bomb;
    rules.StartSecondaryAmmo = 3;
    rules.InfiniteSecondaryAmmo = true;

    constexpr int Size = 200, Repeat = 20;
    const auto is = [](int x, int y, int x0, int y0, int size) {
      return x >= x0 && x < x0 + size && y >= y0 && y < y0 + size;
    };
    std::vector<PaintedTile> ground, special;
    for (int i = 0; i < Size * Size; ++i) {
      const int x = i % Size % Repeat, y = i / Size % Repeat;
      const VornTileType type = is(x, y, 12, 12, 5)  ? VornTileType::House
                                : is(x, y, 2, 14, 3) ? VornTileType::Bush
                                                     : VornTileType::Ground;
      ground.push_back({is(x, y, 15, 4, 2) ? HuxTileCollision::Fill : HuxTileCollision::None, type});
      special.push_back(x == 14 && y == 12  ? PaintedTile{HuxTileCollision::None, VornTileType::HouseDoor}
                        : x == 8 && y == 16 ? PaintedTile{HuxTileCollision::None, VornTileType::Breakable}
                                            : PaintedTile());
    }
    LevelConfig& level = rules.Levels[0];
    level.LevelTiles = GenerateCollisionMap(Size, Size, ground, special);
    level.LootNodes = {};
    for (int i = 0; i < 200; ++i) {
      LootNodes::Node crate;
      crate.LootType = static_cast<int>(VornTileType::CrateRandom);
      crate.Position = Vector2D::FromDoubles(i % 20 * 10 - 91.5, i / 20 * 20 - 91.5);
      level.LootNodes.High.Nodes.push_back({crate});
    }
    level.LootNodes.High.Chance = 100;
    level.LootNodes.High.Max = level.LootNodes.High.Min = 200;
    for (std::size_t team = 0; team < level.RegularGameSpawnPoints.size(); ++team) {
      auto& points = level.RegularGameSpawnPoints[team].Points;
      for (std::size_t i = 0; i < points.size(); ++i)
        points[i] = Vector2D::Tiles(static_cast<int>(i) * 2, static_cast<int>(team) * 2);
    }
  });
}

// Nobody may die, or there would soon be little left to measure.
void HealAll(VornSession& session) {
  for (VornPlayer* player : session.GetAllPlayers()) player->GetCurrentState().Health = 10;
}

VornInput StandStill(int, int) {
  return {};
}

// Everybody runs about the same place and strikes and throws at whoever is there.
VornInput Brawl(int player, int frame) {
  VornInput input;
  input.JoystickStrength = 7;
  input.JoystickRotation = static_cast<std::uint8_t>((frame / 12 * 13 + player * 17) % 64);
  input.PrimaryAttackButton = (frame + player * 5) % 25 < 12;
  input.SecondaryAttackButton = (frame + player * 7) % 70 < 12;
  return input;
}

void RunBrawl(ClientAndServer& match) {
  for (int i = 0; i < 200; ++i) {
    HealAll(*match.Server);
    match.Run(1);
  }
}

// One frame of a server, with what it takes to give it the players' inputs.
void ServerFrame(benchmark::State& bench, VornInput (*script)(int, int)) {
  const auto rules = LargeMap();
  ClientAndServer match(script, 12, rules);
  match.Run(60);
  VornSession& server = *match.Server;
  for (auto _ : bench) {
    const int frame = server.GetFrameCounter();
    for (VornPlayer* player : server.GetAllPlayers()) {
      VornInput input = script(player->GetId(), frame);
      input.Frame = static_cast<std::int16_t>(frame);
      player->AddInput(input, false, frame);
    }
    HealAll(server);
    server.FixedUpdate(0, false);
    server.FlushAllEvents();
    server.ClearAllServerEvents();
  }
}
BENCHMARK_CAPTURE(ServerFrame, Idle, StandStill)->Iterations(20000);
BENCHMARK_CAPTURE(ServerFrame, Brawl, Brawl)->Iterations(20000);

// The updates of one frame for all twelve players of a brawl, each having confirmed the states of a fifth of
// a second ago.
void UpdatesForAll(benchmark::State& bench) {
  ClientAndServer match(Brawl, 12, LargeMap());
  RunBrawl(match);
  std::size_t bits = 0;
  for (auto _ : bench) {
    bits = 0;
    for (VornPlayer* player : match.Server->GetAllPlayers()) {
      player->GetRecentlySentEntityStates().Clear();
      HuxBitStream stream;
      match.Server->WriteStateDataForPlayer(*player, stream, match.Confirmed,
                                            match.Server->GetEntitiesToWrite(*player, match.Confirmed));
      bits += static_cast<std::size_t>(stream.GetBitIndex());
    }
  }
  bench.counters["bytes each"] = static_cast<double>(bits / 8 / 12);
}
BENCHMARK(UpdatesForAll);

// What a client on a bad line does in one frame: takes back 29 frames and simulates them again.
void ClientRewind(benchmark::State& bench) {
  Console::SetSink([](std::string_view) {});  // players say when they look back further than 30 frames
  ClientAndServer match(Brawl, 12, LargeMap());
  RunBrawl(match);
  const std::vector<VornEntity*> entities = match.GetEntitiesToRewind(29);
  for (auto _ : bench) {
    HealAll(*match.Client);
    match.Client->Rewind(29);
    match.Client->FastForward(29, entities);
    match.Client->FlushAllEvents();
    match.Client->ClearAllServerEvents();
  }
  Console::SetSink({});
  bench.counters["entities"] = static_cast<double>(entities.size());
}
BENCHMARK(ClientRewind)->Unit(benchmark::kMillisecond);

void ClientFrame(benchmark::State& bench) {
  ClientAndServer match(Brawl, 12, LargeMap());
  RunBrawl(match);
  for (auto _ : bench) {
    HealAll(*match.Client);
    match.Client->EnableUpdatesForEntitiesCloseToMainPlayer(match.Me().GetCurrentState().Position);
    match.Client->FixedUpdate(0, false);
    match.Client->FlushAllEvents();
    match.Client->ClearAllServerEvents();
  }
}
BENCHMARK(ClientFrame)->Iterations(20000);  // frame numbers end at 32767

}  // namespace
