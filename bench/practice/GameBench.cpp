#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <malloc.h>

#include <algorithm>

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

// What a cheap phone can take. Times are those of one core of an ordinary desktop. Only the line to the host
// in the same program asks for memory.
namespace most {
constexpr double FrameMs = 4, SceneMs = 1000, Megabytes = 100, Draws = 250, Quads = 12000, Allocations = 3;
}  // namespace most

void Limit(benchmark::State& state, const char* what, double measured, double limit) {
  state.counters[what] = measured;
  if (measured > limit) state.SkipWithError(fmt::format("{}: {:.1f} of {}", what, measured, limit).c_str());
}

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
  double draws = 0, quads = 0, longest = 0, sum = 0;
  for (auto _ : state) {
    if (areAllInOnePlace) tests::KeepFighting(*match.GetHostSession());
    const auto host = match.GetHostTime();
    const auto begin = std::chrono::steady_clock::now();
    Engine::Tick(Frame);
    const auto own = std::chrono::steady_clock::now() - begin - (match.GetHostTime() - host);
    const double seconds = std::chrono::duration<double>(own).count();
    state.SetIterationTime(seconds);
    longest = std::max(longest, seconds);
    sum += seconds;
    draws += static_cast<double>(Drawing::LastFrame().Draws);
    quads += static_cast<double>(Drawing::LastFrame().Quads);
  }
  const auto frames = static_cast<double>(state.iterations());
  Limit(state, "MeanMs", sum / frames * 1000, most::FrameMs);
  Limit(state, "Draws", draws / frames, most::Draws);
  Limit(state, "Quads", quads / frames, most::Quads);
  state.counters["LongestMs"] = longest * 1000;
  // Of the game alone, which goes on for a while when the host is silent.
  match.SetEnabled(false);
  const std::size_t allocations = tests::Allocations();
  for (int i = 0; i < 30; ++i) Engine::Tick(Frame);
  Limit(state, "Allocations", static_cast<double>(tests::Allocations() - allocations) / 30,
        most::Allocations);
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
  double slowest = 0;
  for (auto _ : state) {
    EnterMatch("Farm_team", 1);
    const auto begin = std::chrono::steady_clock::now();
    Scenes::Load("ingame", LoadMode::Single);
    Engine::Tick(Frame);
    Engine::Tick(Frame);
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - begin;
    state.SetIterationTime(taken.count());
    slowest = std::max(slowest, taken.count());
  }
  Limit(state, "SlowestMs", slowest * 1000, most::SceneMs);
  Engine::Reset();
}
BENCHMARK(EnterScene)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);

// More than the empty program, with the host of the match in it. What the graphics processor and its driver
// hold comes on top.
void HoldMatch(benchmark::State& state) {
  const auto held = [] {
    const struct mallinfo2 info = mallinfo2();
    return static_cast<double>(info.uordblks + info.hblkhd) / 1e6;
  };
  for (auto _ : state) {
    Engine::Reset();
    Drawing::AlwaysPaints = true;
    Engine::Tick(Frame);
    const double empty = held();
    EnterMatch("Farm_team", 1);
    Scenes::Load("ingame", LoadMode::Single);
    for (int i = 0; i < 30 * 20; ++i) Engine::Tick(Frame);
    Limit(state, "Megabytes", held() - empty, most::Megabytes);
  }
  Engine::Reset();
}
BENCHMARK(HoldMatch)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
