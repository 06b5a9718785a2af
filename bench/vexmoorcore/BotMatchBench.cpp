#include <benchmark/benchmark.h>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "support/TestRules.h"

namespace nimbrel::vexmoorcore {
namespace {

// Whole matches of twelve bots, path searches included. The map is so small that everybody always sees
// everybody. "realtime" says how many such matches one core could run at the usual speed.
void PlayMatchOfBots(benchmark::State& bench) {
  VornConfig rules = tests::RawTestRules();
  rules.CountDownFrames = 0;
  rules.EyeOfTheStormSteps.back().TargetRadius = 0;  // nobody outlasts it
  rules.Init(true);
  const LevelConfig* level = rules.GetLevelConfig(1);
  const QuestConfig quests;
  std::int64_t frames = 0, seed = 0;
  for (auto _ : bench) {
    const auto session =
        VornSession::CreateSession(++seed, true, rules, level, VornConfig::GameModeVornTeam, quests);
    for (int i = 0; i < 12; ++i) {
      VornPlayerInfo info;
      info.Team = i / 3;
      info.SpawnPosition = level->RegularGameSpawnPoints[static_cast<std::size_t>(info.Team * 2)].Get(i % 3);
      session->CreatePlayer({info}).SetControlledByBot();
    }
    session->SetupWorld();
    session->SetupServerSidedEntities();
    while (session->ShouldUpdateSession()) {
      session->GetPathRequests().Answer(2);
      session->FixedUpdate(0, false);
      session->FlushAllEvents();
      session->ClearAllServerEvents();
    }
    frames += session->GetFrameCounter();
  }
  bench.SetItemsProcessed(frames);
  bench.counters["realtime"] =
      benchmark::Counter(static_cast<double>(frames) / 30, benchmark::Counter::kIsRate);
}
BENCHMARK(PlayMatchOfBots)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace nimbrel::vexmoorcore
