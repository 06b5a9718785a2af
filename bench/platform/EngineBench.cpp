/*
 * Times the engine on scenes of many objects: a menu where nothing changes, finding what lies
 * under a point, copying one cell and a thousand moving objects. The first three share a menu
 * built from a template that is given as text. Every run ends with a reset, so that its objects do
 * not burden the next.
 */
#include <benchmark/benchmark.h>

#include "platform/device/Resources.h"
#include "platform/draw/Canvas.h"
#include "platform/input/Input.h"
#include "platform/loading/SceneFiles.h"
#include "platform/loop/Engine.h"
#include "platform/objects/Node.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Layout.h"

namespace {
using namespace nimbrel::platform;

// A list of cells, as a shop or a friends screen has it: ten objects a cell.
Node& MakeMenu(int cells) {
  Engine::Reset();
  // Provided under the path by which the template "Cell" is later looked up, so no file is needed
  // for it. It has to come after the reset and before the first copy.
  Resources::Provide("templates/Cell.json",
                     R"json({"Name": "Cell", "Rect": {"Size": [400, 100]}, "Image": {}, "Button": {},
    "LayoutElement": {"MinHeight": 100}, "Children": [
      {"Name": "A", "Image": {}, "Rect": "Fill", "Children": [{"Name": "B", "RichLabel": {"Text": "text"}, "Rect": "Fill"}]},
      {"Name": "C", "Image": {}, "Rect": "Fill", "Children": [{"Name": "D", "RichLabel": {}, "Rect": "Fill"}]},
      {"Name": "E", "CanvasGroup": {}, "Rect": "Fill", "Children": [{"Name": "F", "Image": {}, "Rect": "Fill"}]},
      {"Name": "G", "Image": {}, "Rect": "Fill", "Children": [{"Name": "H", "Image": {}, "Rect": "Fill"}]},
      {"Name": "I", "Outline": {}, "Rect": "Fill"}]})json");
  Node& canvas = Node::Make("Canvas");
  canvas.Add<Canvas>();
  Node& list = Node::Make("List", &canvas);
  list.Rect = RectLayout{Vector2(0), Vector2(1), Vector2(0.5f), Vector2(0)};
  list.Add<Image>();
  list.Add<LayoutGroup>();
  for (int i = 0; i < cells; ++i) SceneFiles::Template("Cell")->Copy(&list);
  // One frame before the menu is handed out, so that the first work on new objects is not timed.
  Engine::Tick(1.0 / 30);
  return list;
}

void IdleMenu(benchmark::State& state) {
  MakeMenu(200);
  for (auto _ : state) Engine::Tick(1.0 / 30);
  Engine::Reset();
}
BENCHMARK(IdleMenu)->Unit(benchmark::kMicrosecond);

void TapOnMenu(benchmark::State& state) {
  MakeMenu(200);
  // Nothing ticks in this loop, so each round searches the same menu at the same point.
  for (auto _ : state) benchmark::DoNotOptimize(Input::HitAt({400, 500}));
  Engine::Reset();
}
BENCHMARK(TapOnMenu)->Unit(benchmark::kMicrosecond);

void CopyOfACell(benchmark::State& state) {
  Node& list = MakeMenu(1);
  for (auto _ : state) {
    SceneFiles::Template("Cell")->Copy(&list).Destroy();
    state.PauseTiming();
    // The tick after each removal is not timed and lets no time pass; without it the loop would
    // never give the engine a frame between copies.
    Engine::Tick(0);
    state.ResumeTiming();
  }
  Engine::Reset();
}
BENCHMARK(CopyOfACell)->Unit(benchmark::kMicrosecond);

class Mover : public Component {
 public:
  // Starts from the current place, so the object has really moved in every frame and none can be
  // skipped as unchanged.
  void OnFrame() override { Owner().SetLocalPosition(Owner().LocalPosition() + Vector3(0.01f)); }
};

// Visuals of a match that each do a little in every frame.
void MovingObjects(benchmark::State& state) {
  Engine::Reset();
  for (int i = 0; i < 1000; ++i) Node::Make("mover").Add<Mover>();
  // There is no frame ahead of the loop, so the first one with the new objects is timed as well.
  for (auto _ : state) Engine::Tick(1.0 / 30);
  Engine::Reset();
}
BENCHMARK(MovingObjects)->Unit(benchmark::kMicrosecond);

}  // namespace
