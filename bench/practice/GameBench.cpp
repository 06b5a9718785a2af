#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <malloc.h>

#include <algorithm>
#include <set>

#include "core/time/Clock.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "model/Storage.h"
#include "platform/device/Device.h"
#include "platform/device/Resources.h"
#include "platform/draw/DrawList.h"
#include "platform/draw/Drawing.h"
#include "platform/draw/Mesh.h"
#include "platform/loading/Scenes.h"
#include "platform/loop/Engine.h"
#include "platform/objects/Time.h"
#include "practice/PracticeMatch.h"
#include "scenes/GameStart.h"
#include "support/Allocations.h"
#include "support/Brawl.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::platform;
using nimbrel::vexmoor::practice::PracticeMatch;

constexpr double Frame = 1.0 / 30;

// What a cheap phone can take. Times are those of one core of an ordinary desktop, whatever else it does.
// Memory is asked for only where something new appears.
namespace most {
constexpr double FrameMs = 0.5, SceneMs = 600, Megabytes = 100, Draws = 250, Quads = 12000, Allocations = 1.5,
                 TextureMegabytes = 96, DrawnOfScreen = 6;
}  // namespace most

void Limit(benchmark::State& state, const char* what, double measured, double limit) {
  state.counters[what] = measured;
  if (measured > limit) state.SkipWithError(fmt::format("{}: {:.1f} of {}", what, measured, limit).c_str());
}

PracticeMatch& EnterMatch(const char* level, int mode) {
  Engine::Reset();
  Drawing::AlwaysPaints = true;
  Resources::SetFolder(tests::SourcePath("data"));
  setenv("ALSOFT_DRIVERS", "null", 0);
  Device::UtcClock = [] {
    return Device::Moment(std::chrono::seconds(1'766'491'200)) +
           std::chrono::duration_cast<Device::Moment::duration>(
               std::chrono::duration<double>(Time::RealSinceStart()));
  };
  vexmoor::scenes::StartGame([] {});
  vexmoor::model::Storage::Instance().PlayerAccount->SetIdentity("me", "token");
  PracticeMatch& match =
      PracticeMatch::Begin({.Level = level, .GameMode = mode, .Seed = 11, .IsWatched = true});
  while (!match.IsReady()) Engine::Tick(Frame);
  return match;
}

// More than the empty program, with its sound and the host of the match in it. What the graphics processor
// and its driver hold comes on top. First of all, while nothing else has left anything.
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

// How often each pixel of the screen is drawn on average. What reaches beyond the screen counts as far as its
// edge.
double DrawnOfScreen(const DrawList& list) {
  const auto clip = [](const Matrix& toClip, Vector3 at) {
    const Color place = toClip * Color(at, 1);
    return glm::clamp(Vector2(place) / place.w, -1.0f, 1.0f);
  };
  const auto area = [](Vector2 a, Vector2 b, Vector2 c) {
    const Vector2 one = b - a, other = c - a;
    return std::abs(one.x * other.y - one.y * other.x) / 2;
  };
  double sum = 0;
  for (const DrawList::Pass& pass : list.Passes) {
    if (pass.Target) continue;
    for (std::uint32_t i = pass.FirstDraw; i < pass.FirstDraw + pass.DrawCount; ++i) {
      const DrawList::Draw& draw = list.Draws[i];
      const Matrix& toClip = list.Matrices[draw.ToClip];
      if (!draw.Mesh) {
        for (std::uint32_t quad = draw.First; quad < draw.First + draw.Count; ++quad) {
          Vector2 corners[4];
          for (std::uint32_t j = 0; j < 4; ++j)
            corners[j] = clip(toClip, list.Vertices[4 * std::size_t(quad) + j].Position);
          sum += area(corners[0], corners[1], corners[2]) + area(corners[0], corners[2], corners[3]);
        }
        continue;
      }
      const Matrix whole = toClip * list.Matrices[draw.ToWorld];
      const auto& corners = draw.Mesh->Triangles;
      for (std::size_t j = 0; j + 2 < corners.size(); j += 3) {
        const auto at = [&](std::size_t k) { return clip(whole, draw.Mesh->Vertices[corners[j + k]]); };
        sum += area(at(0), at(1), at(2));
      }
    }
  }
  return sum / 4;  // the screen reaches from -1 to 1
}

// Of all pictures that one frame shows, as the graphics processor holds them.
double TextureMegabytes(const DrawList& list) {
  std::set<const Texture*> textures;
  for (const DrawList::Draw& draw : list.Draws) {
    textures.insert(draw.Image);
    if (draw.Material) textures.insert(draw.Material->MainTexture().get());
  }
  for (const DrawList::Value& value : list.Values) textures.insert(value.Texture.get());
  textures.erase(nullptr);
  double bytes = 0;
  for (const Texture* texture : textures) {
    const double texels = static_cast<double>(texture->Width()) * texture->Height();
    bytes += texels * (texture->IsRedOnly() ? 1 : 4) * (texture->HasMipmaps ? 4.0 / 3 : 1);
  }
  return bytes / 1e6;
}

// Nobody falls, or the match might be over. In a fight all are in one place, and each second somebody bursts,
// so that all effects are awake.
void KeepGoing(PracticeMatch& match, bool isFight) {
  using namespace vexmoor::gameplay;
  vexmoorcore::VornSession& host = *match.GetHostSession();
  for (vexmoorcore::VornPlayer* player : host.GetAllPlayers())
    player->GetCurrentState().Health = host.GetConfig().MaxHealth;
  if (!isFight) return;
  tests::KeepFighting(host);
  const int frame = host.GetFrameCounter();
  if (frame % 30 != 0 || !ShownMatch::Get() || !ShownMatch::Get()->IsSetUp()) return;
  const auto* const visual = Entities().GetPlayerVisualizer(frame / 30 % 12);
  if (!visual) return;
  const Vector2 place(visual->Owner().Position());
  auto& effects = Effects();
  effects.CreateGibBoneEffect(place, {0, 1}, 30);
  effects.CreateGibJellyBlobEffect(place, {0, 1}, vexmoorcore::VornLootType::Greatsword);
}

// A frame of the game in a running match, without the host's share and without the rasteriser.
void PlayFrame(benchmark::State& state) {
  PracticeMatch& match = EnterMatch(state.range(0) ? "Canyon_team" : "Farm_team", 1);
  const bool isFight = state.range(1) != 0;
  Scenes::Load("ingame", LoadMode::Single);
  for (int i = 0; i < 30 * 45; ++i) {
    KeepGoing(match, isFight);
    Engine::Tick(Frame);
  }
  double draws = 0, quads = 0, longest = 0, sum = 0;
  for (auto _ : state) {
    KeepGoing(match, isFight);
    const auto host = match.GetHostTime();
    const auto begin = core::GetThreadTime();
    Engine::Tick(Frame);
    const auto own = core::GetThreadTime() - begin - (match.GetHostTime() - host);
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
  Limit(state, "TextureMegabytes", TextureMegabytes(Drawing::Last()), most::TextureMegabytes);
  Limit(state, "DrawnOfScreen", DrawnOfScreen(Drawing::Last()), most::DrawnOfScreen);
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
    const auto begin = core::GetThreadTime();
    Scenes::Load("ingame", LoadMode::Single);
    Engine::Tick(Frame);
    Engine::Tick(Frame);
    const std::chrono::duration<double> taken = core::GetThreadTime() - begin;
    state.SetIterationTime(taken.count());
    slowest = std::max(slowest, taken.count());
  }
  Limit(state, "SlowestMs", slowest * 1000, most::SceneMs);
  Engine::Reset();
}
BENCHMARK(EnterScene)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace
