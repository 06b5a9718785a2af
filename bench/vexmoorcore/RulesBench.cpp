#include <benchmark/benchmark.h>

#include "support/TestRules.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoorcore;

// What a frame asks about a player's running attack.
void AttackLookups(benchmark::State& bench) {
  const auto rules = tests::TestRules();
  int weapon = VornLootType::Sword;
  for (auto _ : bench) {
    benchmark::DoNotOptimize(weapon);
    int sum = rules->GetAttackChargeFrames(weapon, 2) + rules->GetAttackFrames(weapon, 2);
    sum += rules->GetAttackCooldownFrames(weapon, true, 2) + rules->GetAttackDamage(weapon, 2);
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(AttackLookups);

void DrawFromPool(benchmark::State& bench) {
  const auto rules = tests::TestRules();
  HuxRandom random(1);
  for (auto _ : bench)
    benchmark::DoNotOptimize(rules->GameModeConfigs[1]._commonCrate.GetRandomItemId(random));
}
BENCHMARK(DrawFromPool);

}  // namespace
