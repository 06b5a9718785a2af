/*
 * Times the dressing of characters in three settings: a new outfit on one character, a portrait
 * copied from its template, and whole frames with twelve running figures. Each run resets the
 * engine and registers what the templates need, then goes through the outfits before the clock
 * starts, so that first-time work is not measured.
 */
#include <benchmark/benchmark.h>

#include "gameplay/Components.h"
#include "gameplay/avatar/MeshToImage.h"
#include "gameplay/avatar/MeshToTexture.h"
#include "platform/device/Resources.h"
#include "platform/draw/Camera.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/Drawing.h"
#include "platform/loading/SceneFiles.h"
#include "platform/loop/Engine.h"
#include "support/Allocations.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::gameplay;

void Prepare() {
  Engine::Reset();
  Drawing::AlwaysPaints = true;
  Resources::SetFolder(nimbrel::tests::SourcePath("data"));
  RegisterMappers();
  RegisterAvatar();
}

// Each part has its own remainder, so two neighbouring numbers differ in every part, and the row
// repeats after 30. For i = 7 the parts are 1007, 2002, 3003, 4002 and 5003.
CharacterParts Dressed(int i) {
  CharacterParts parts(1000 + i % 10);
  parts.Hat = 2001 + i % 6;
  parts.Glasses = 3001 + i % 5;
  parts.Chest = 4001 + i % 6;
  parts.Feet = 5001 + i % 5;
  return parts;
}

// Another outfit for a character, everything on it new.
void ChangeOutfit(benchmark::State& state) {
  Prepare();
  auto& character = *SceneFiles::Template("Avatar/Character")->Copy().Get<PlayerMesh>();
  for (int i = 0; i < 60; ++i) character.SetupPlayer(Dressed(i));
  int i = 0;
  for (auto _ : state) character.SetupPlayer(Dressed(++i));
  Engine::Reset();
}
BENCHMARK(ChangeOutfit)->Unit(benchmark::kMicrosecond);

// The whole portrait, from its template on.
void MakePortrait(benchmark::State& state) {
  Prepare();
  Node& canvas = Node::Make("Canvas");
  canvas.Add<Canvas>();
  int i = 0;
  const auto make = [&] {
    Node& portrait = SceneFiles::Template("Avatar/Portrait")->Copy(&canvas);
    portrait.Get<MeshToImage>()->SetupRenderImage(Dressed(++i));
    return &portrait;
  };
  // Sixty portraits are two full rounds of the 30 outfits.
  for (int k = 0; k < 60; ++k) make()->Destroy();
  for (auto _ : state) {
    Node* const made = make();
    // Removal and the tick after it run with the clock stopped; only the copy and its setup count.
    state.PauseTiming();
    made->Destroy();
    Engine::Tick(0.01);
    state.ResumeTiming();
  }
  Engine::Reset();
}
BENCHMARK(MakePortrait)->Unit(benchmark::kMicrosecond);

// A frame with 12 players that run, each drawn into its sprite.
void FrameOfPlayers(benchmark::State& state) {
  Prepare();
  Node& eye = Node::Make("Camera");
  eye.Tag = "MainCamera";
  eye.SetPosition(Vector3(0, 0, -100));
  eye.Add<Camera>().OrthographicSize = 10;
  for (int i = 0; i < 12; ++i) {
    Node& node = SceneFiles::Template("Avatar/Figure")->Copy();
    // Four columns at x = -6, -2, 2, 6 and three rows at y = -4, 0, 4; figure 5 stands at (-2, 0).
    node.SetPosition(Vector3(i % 4 * 4 - 6, i / 4 * 4 - 4, 0));
    auto& character = *node.GetBelow<PlayerMesh>();
    character.SetupPlayer(Dressed(i));
    character.PlayAnimation("FistRun");
    node.Get<MeshToTexture>()->SetCharacter(character);
  }
  for (int i = 0; i < 300; ++i) Engine::Tick(1.0 / 30);
  const std::size_t before = nimbrel::tests::Allocations();
  for (auto _ : state) Engine::Tick(1.0 / 30);
  // This is the sum over all measured frames, whereas the draws below are those of the last frame
  // alone.
  state.counters["allocations"] = double(nimbrel::tests::Allocations() - before);
  state.counters["draws"] = double(Drawing::LastFrame().Draws);
  Engine::Reset();
}
BENCHMARK(FrameOfPlayers)->Unit(benchmark::kMicrosecond);

}  // namespace
