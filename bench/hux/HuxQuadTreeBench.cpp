#include "engine/hux/collision/HuxQuadTree.h"

#include <benchmark/benchmark.h>

#include "engine/hux/collision/HuxLayer.h"
#include "engine/hux/math/HuxRandom.h"

namespace nimbrel::hux {
namespace {

// Virtual like the entities of a match.
struct Thing {
  virtual ~Thing() = default;
  virtual Vector2D GetSpatialPosition(int) const { return Position; }
  std::int32_t GetEntityIndex() const { return HuxLayer::PlayerMask; }
  Vector2D Position;
};

// One frame of a match: 100 moving entities on a map of 300 x 300 tiles are entered anew, 20 of them look
// around. Most looks are as wide as an attack or a pickup (state.range(0) tiles to each side).
void RebuildAndAsk(benchmark::State& state) {
  HuxRandom random(1);
  std::vector<Thing> things(100);
  for (Thing& thing : things) {
    thing.Position.X = random.NextInt(300) * FixedMath::One - 150 * FixedMath::One;
    thing.Position.Y = random.NextInt(300) * FixedMath::One - 150 * FixedMath::One;
  }
  HuxQuadTree<Thing> tree(4, Vector2D::Tiles(150, 150), Vector2D());
  std::vector<Thing*> found;
  const Fixed half = state.range(0) * FixedMath::One;
  for (auto _ : state) {
    tree.Clear();
    for (Thing& thing : things) {
      tree.AddEntity(&thing, thing.Position.X, thing.Position.Y, FixedMath::Half, FixedMath::Half);
    }
    for (int i = 0; i < 20; i++) {
      found.clear();
      tree.GetEntities(things[i].Position.X, things[i].Position.Y, half, half, found, 0,
                       HuxLayer::EverythingMask);
      benchmark::DoNotOptimize(found.data());
    }
  }
}
BENCHMARK(RebuildAndAsk)->Arg(4)->Arg(24);

}  // namespace
}  // namespace nimbrel::hux
