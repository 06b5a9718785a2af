#include <benchmark/benchmark.h>

#include "netplay/GameData.h"
#include "support/OnlineGame.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel;
using namespace std::chrono_literals;

// What a frame of a match costs the host, with all it says to its clients, but without the network. Bots play
// for who is missing of twelve. The cost grows with the match: the first argument is the minute, of which
// every frame is measured, the second the number of clients.
void HostFrame(benchmark::State& bench) {
  core::Loggers::NetworkGame.Level = core::LogLevel::Warn;
  tests::OnlineGame game(netplay::LoadVornConfig(tests::SourceText("data/config/vornGameConfig.json"), true),
                         {.OneWayLatency = 50ms, .Jitter = 10ms, .PacketLossRate = 0.01}, {.Seed = 1});
  for (int i = 0; i < bench.range(1); ++i) game.Join(std::to_string(i));
  const auto hasPlayed = [&](int frames) {
    const auto& matches = game.Server.GetMatches();
    return !matches.empty() && matches[0]->GetMatch() &&
           matches[0]->GetMatch()->GetSession().GetFrameCounter() >= frames;
  };
  int frame = static_cast<int>(bench.range(0)) * 1800;
  if (!game.PlayUntil([&] { return hasPlayed(frame); })) bench.SkipWithError("The match is over.");
  for (auto _ : bench) {
    game.ServerTook = {};
    game.PlayUntil([&] { return hasPlayed(frame + 1); }, 1s);
    ++frame;
    bench.SetIterationTime(std::chrono::duration<double>(game.ServerTook).count());
  }
  if (game.Match().IsOver()) bench.SkipWithError("The match is over.");
}
BENCHMARK(HostFrame)
    ->ArgsProduct({{1, 3}, {12, 1}})
    ->UseManualTime()
    ->Unit(benchmark::kMicrosecond)
    ->Iterations(1800);

}  // namespace
