#include <benchmark/benchmark.h>

#include "gameplay/match/GameController.h"
#include "model/Storage.h"
#include "platform/describe/Resources.h"
#include "platform/describe/SceneFiles.h"
#include "platform/device/Device.h"
#include "platform/draw/Drawing.h"
#include "platform/scene/Engine.h"
#include "platform/scene/Scenes.h"
#include "platform/scene/Time.h"
#include "practice/PracticeMatch.h"
#include "scenes/Components.h"
#include "support/Allocations.h"
#include "support/Brawl.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::platform;
using nimbrel::vexmoor::practice::PracticeMatch;

constexpr double Frame = 1.0 / 30;

PracticeMatch& EnterMatch(const char* level, int mode) {
  Engine::Reset();
  Drawing::AlwaysPaints = true;
  Resources::SetFolder(tests::SourcePath("data"));
  vexmoor::scenes::RegisterClient();
  Device::UtcClock = [] {
    return Device::Moment(std::chrono::seconds(1'766'491'200)) +
           std::chrono::duration_cast<Device::Moment::duration>(
               std::chrono::duration<double>(Time::RealSinceStart()));
  };
  SceneFiles::Template("Match/Camera")->Copy().KeepAlive();
  vexmoor::model::Storage::Instance().PlayerAccount->SetIdentity("me", "token");
  PracticeMatch& match =
      PracticeMatch::Begin({.Level = level, .GameMode = mode, .Seed = 11, .IsWatched = true});
  while (!match.IsReady()) Engine::Tick(Frame);
  return match;
}

// A frame of the game in a running match, without the host's share and without the rasteriser.
void PlayFrame(benchmark::State& state) {
  PracticeMatch& match = EnterMatch(state.range(0) ? "Canyon_team" : "Farm_team", 1);
  const bool areAllInOnePlace = state.range(1) != 0;
  Scenes::Load("ingame", LoadMode::Single);
  for (int i = 0; i < 30 * 45; ++i) {
    if (areAllInOnePlace) tests::KeepFighting(*match.GetHostSession());
    Engine::Tick(Frame);
  }
  double draws = 0, quads = 0, longest = 0;
  for (auto _ : state) {
    if (areAllInOnePlace) tests::KeepFighting(*match.GetHostSession());
    const auto host = match.GetHostTime();
    const auto begin = std::chrono::steady_clock::now();
    Engine::Tick(Frame);
    const auto own = std::chrono::steady_clock::now() - begin - (match.GetHostTime() - host);
    const double seconds = std::chrono::duration<double>(own).count();
    state.SetIterationTime(seconds);
    longest = std::max(longest, seconds);
    draws += static_cast<double>(Drawing::LastFrame().Draws);
    quads += static_cast<double>(Drawing::LastFrame().Quads);
  }
  const auto frames = static_cast<double>(state.iterations());
  state.counters["Draws"] = draws / frames;
  state.counters["Quads"] = quads / frames;
  state.counters["LongestMs"] = longest * 1000;
  // Of the game alone, which goes on for a while when the host is silent.
  match.SetEnabled(false);
  const std::size_t allocations = tests::Allocations();
  for (int i = 0; i < 30; ++i) Engine::Tick(Frame);
  state.counters["Allocations"] = static_cast<double>(tests::Allocations() - allocations) / 30;
  Engine::Reset();
}
BENCHMARK(PlayFrame)
    ->ArgNames({"map", "fight of twelve"})
    ->ArgsProduct({{0, 1}, {0, 1}})
    ->UseManualTime()
    ->Iterations(1200)
    ->Unit(benchmark::kMillisecond);

// From the start message to the first frame.
void EnterScene(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    EnterMatch("Farm_team", 1);
    state.ResumeTiming();
    Scenes::Load("ingame", LoadMode::Single);
    Engine::Tick(Frame);
    Engine::Tick(Frame);
  }
  Engine::Reset();
}
BENCHMARK(EnterScene)->Unit(benchmark::kMillisecond);

}  // namespace
