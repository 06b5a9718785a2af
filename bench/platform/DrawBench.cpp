/*
 * Times whole frames of three heavy scenes: a match with many sprites, particles and labels,
 * characters drawn into textures, and a long scrolling list. Each run resets the engine, builds
 * its scene and then repeats one step that changes something and ticks by a thirtieth of a second.
 * The first two run 60 such steps before they count allocations. The counters have to be read
 * before the closing reset, which clears the scene.
 */
#include <benchmark/benchmark.h>

#include "platform/device/Resources.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/CommandBuffer.h"
#include "platform/draw/Drawing.h"
#include "platform/draw/Particles.h"
#include "platform/loading/SceneFiles.h"
#include "platform/loop/Engine.h"
#include "platform/motion/Animator.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Layout.h"
#include "support/Allocations.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel::platform;

// What a busy match shows, all of it moving: the time of a whole frame without the graphics processor's part.
void FrameOfAMatch(benchmark::State& state) {
  Engine::Reset();
  Drawing::AlwaysPaints = true;
  Resources::SetFolder(nimbrel::tests::SourcePath("data"));
  Node& eye = Node::Make("Camera");
  eye.SetPosition(Vector3(0, 0, -100));
  eye.Add<Camera>().OrthographicSize = 10;
  std::vector<Node*> sprites;
  for (int i = 0; i < 300; ++i) {
    Node& node = Node::Make("Sprite");
    auto& sprite = node.Add<SpriteRenderer>();
    sprite.Sprite = Resources::Load<Sprite>(i % 2 ? "Images/ui/coin" : "Images/ui/gem");
    // Seven and 40 share no factor, so the orders spread over all of 0 to 39 and neighbours lie
    // far apart: sprite 5 gets 35, sprite 6 gets 2. Together with the changing images and layers
    // this keeps the creation order from being the drawing order.
    sprite.SortingOrder = i * 7 % 40;
    sprite.SortingLayer = i % 3 ? SortingLayer::Player : SortingLayer::PropsFront;
    sprites.push_back(&node);
  }
  for (int i = 0; i < 10; ++i) {
    Node& node = Node::Make("Particles");
    node.SetPosition(Vector3(i - 5, 0, 0));
    auto& particles = node.Add<ParticleSystem>();
    particles.Sprite = Resources::Load<Sprite>("Images/fx/star");
    particles.Rate = 50;
    particles.Spin = Vector2(-90, 90);
  }
  Node& canvas = Node::Make("Canvas");
  canvas.Add<Canvas>();
  std::vector<RichLabel*> labels;
  for (int i = 0; i < 50; ++i) {
    Node& node = Node::Make("Label", &canvas);
    node.Rect = RectLayout{Vector2(0), Vector2(0), Vector2(0), Vector2(300, 60)};
    labels.push_back(&node.Add<RichLabel>());
    labels.back()->Text = "Player <color=#FF8000>number</color> " + std::to_string(i);
    labels.back()->Material = Resources::Load<Material>("Materials/Text/Button");
  }

  int frame = 0;
  const auto tick = [&] {
    // Everything is moved before the tick, so that the frame is made from the new places.
    ++frame;
    for (int i = 0; i < 300; ++i) {
      // Each sprite circles at radius 8, one radian ahead of the one before it.
      const float angle = 0.01f * float(frame) + float(i);
      sprites[i]->SetPosition(Vector3(std::cos(angle) * 8, std::sin(angle) * 8, 0));
    }
    // Five labels a row, with a small climb that starts again every ten frames: label 7 in frame
    // 23 is at (700, 103).
    for (int i = 0; i < 50; ++i)
      labels[i]->Owner().SetAnchoredPosition(Vector3(i % 5 * 350, i / 5 * 100 + frame % 10, 0));
    Engine::Tick(1.0 / 30);
  };
  for (int i = 0; i < 60; ++i) tick();
  const std::size_t before = nimbrel::tests::Allocations();
  for (auto _ : state) tick();
  // A sum over all measured frames, which grows with their number; quads and draws are those of
  // the last frame.
  state.counters["allocations"] = double(nimbrel::tests::Allocations() - before);
  state.counters["quads"] = double(Drawing::LastFrame().Quads);
  state.counters["draws"] = double(Drawing::LastFrame().Draws);
  Engine::Reset();
}
BENCHMARK(FrameOfAMatch)->Unit(benchmark::kMicrosecond);

// Twenty characters in view, each of them posed and drawn into a texture of its own.
void FrameOfCharacters(benchmark::State& state) {
  Engine::Reset();
  Drawing::AlwaysPaints = true;
  Resources::SetFolder(nimbrel::tests::SourcePath("data"));
  // The commands are recorded once here and only replayed in each frame.
  std::vector<CommandBuffer> pictures(20);
  for (CommandBuffer& picture : pictures) {
    Node& fox = SceneFiles::Template("Models/animals/fox")->Copy();
    auto& animator = fox.Add<Animator>();
    animator.Controller = Resources::Load<AnimatorController>("Models/Animal");
    animator.Play("FistRun");
    // Each picture gets a target of its own, so no two characters share a texture.
    picture.SetRenderTarget(std::make_shared<RenderTexture>(112, 112, true));
    picture.ClearRenderTarget(true, true, Color(0));
    for (const char* name : {"Body", "Ears", "Head"}) {
      auto* const part = fox.Find(name)->Get<Renderer>();
      picture.DrawRenderer(*part, part->Material);
    }
  }
  const auto tick = [&] {
    // The pictures are replayed before the tick, and thus show the pose that the tick before has
    // left.
    for (const CommandBuffer& picture : pictures) picture.Execute();
    Engine::Tick(1.0 / 30);
  };
  for (int i = 0; i < 60; ++i) tick();
  const std::size_t before = nimbrel::tests::Allocations();
  for (auto _ : state) tick();
  state.counters["allocations"] = double(nimbrel::tests::Allocations() - before);
  Engine::Reset();
}
BENCHMARK(FrameOfCharacters)->Unit(benchmark::kMicrosecond);

// A thousand rows of five objects, of which a few are in view.
void FrameOfALongList(benchmark::State& state) {
  Engine::Reset();
  Drawing::AlwaysPaints = true;
  Resources::SetFolder(nimbrel::tests::SourcePath("data"));
  // Makes a box of the given size below its parent, with every other value of its layout at one
  // half; the whole list is nested from these.
  const auto box = [](Node& parent, Vector2 size) -> Node& {
    Node& node = Node::Make("Box", &parent);
    node.Rect = RectLayout{Vector2(0.5f), Vector2(0.5f), Vector2(0.5f), size};
    return node;
  };
  Node& canvas = Node::Make("Canvas");
  canvas.Add<Canvas>();
  // At 100 a row, a height of 800 has room for only eight or nine of the thousand rows.
  Node& view = box(canvas, Vector2(600, 800));
  Node& list = box(view, Vector2(600, 100));
  auto& scroll = view.Add<ScrollView>();
  scroll.Content = &list;
  list.Add<LayoutGroup>().FitHeight = true;
  for (int i = 0; i < 1000; ++i) {
    Node& row = box(list, Vector2(600, 100));
    row.Add<Image>();
    for (int k = 0; k < 4; ++k) box(row, Vector2(140, 80)).Add<RichLabel>().Text = "text";
  }
  float at = 0;
  for (auto _ : state) {
    // The position grows by a thousandth each round and starts again from 0 once it has reached 1,
    // so about a thousand frames go from one end to the other.
    scroll.SetPosition(Vector2(0, at = at < 1 ? at + 0.001f : 0));
    Engine::Tick(1.0 / 30);
  }
  state.counters["quads"] = double(Drawing::LastFrame().Quads);
  Engine::Reset();
}
BENCHMARK(FrameOfALongList)->Unit(benchmark::kMicrosecond);

}  // namespace
