/*
 * Times a full reload of the configuration and, separately, lookups by id in the one already
 * loaded. Both set the resource and file folders first through one helper.
 */
#include "config/Config.h"

#include <benchmark/benchmark.h>

#include "platform/device/Files.h"
#include "platform/device/Resources.h"
#include "support/Allocations.h"
#include "support/Paths.h"

namespace {
using nimbrel::vexmoor::config::Config;

void UseShippedFiles() {
  nimbrel::platform::Resources::SetFolder(nimbrel::tests::SourcePath("data"));
  nimbrel::platform::Files::SetFolder("/nowhere");
}

// All that start-up reads and checks.
void Reload(benchmark::State& state) {
  UseShippedFiles();
  for (auto _ : state) Config::Reload();
}
BENCHMARK(Reload)->Unit(benchmark::kMillisecond);

void LookUpById(benchmark::State& state) {
  UseShippedFiles();
  Config::Instance();
  // Taken after the first Instance(), so that what this call allocates stays out of the counter.
  const std::size_t before = nimbrel::tests::Allocations();
  int id = 1000;
  for (auto _ : state) {
    const auto config = Config::Instance();
    benchmark::DoNotOptimize(config->StoreConfiguration->GetProduct(id));
    benchmark::DoNotOptimize(config->AwardConfig->GetDailyChallengeData(id % 8));
    benchmark::DoNotOptimize(config->IconConfig->HasConfig(id % 32));
    // Product ids go from 1000 to 6000 and start again, while the remainders above keep to 0 to 7
    // and 0 to 31.
    id = id == 6000 ? 1000 : id + 1;
  }
  state.counters["allocations"] =
      benchmark::Counter(static_cast<double>(nimbrel::tests::Allocations() - before));
}
BENCHMARK(LookUpById);

}  // namespace
