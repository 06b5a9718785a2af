#include <benchmark/benchmark.h>

#include "support/TestFight.h"

namespace {

using namespace nimbrel::tests;

// A frame of 12 players in one fight, on the server. Beyond frame 32767 no input would arrive.
void FightFrame(benchmark::State& bench) {
  TestFight fight;
  for (auto _ : bench) fight.Run();
}
BENCHMARK(FightFrame)->Unit(benchmark::kMicrosecond)->Iterations(30000);

}  // namespace
