/*
 * Times path searches across a generated village, from one edge of the map to the other. The map,
 * the pathfinder and the empty-handed setup around them are made once per run, and the loop holds
 * nothing but the search. The argument chooses one of three pairs of start and goal.
 */
#include "engine/hux/pathfinding/Pathfinder.h"

#include <benchmark/benchmark.h>

#include "engine/hux/math/HuxRandom.h"
#include "engine/hux/util/Console.h"

namespace nimbrel::hux {
namespace {

constexpr int Size = 300;

// A map of 300 x 300 tiles with 150 walled houses of one door each and 60 ponds.
HuxTileContainer Village() {
  std::vector<HuxTileCollision> collision(Size * Size);
  std::vector<VornTileType> types(Size * Size, VornTileType::Ground);
  HuxRandom random(1);
  for (int i = 0; i < 210; i++) {
    // The first 60 shapes are ponds. Houses come later and overwrite what lies under them, even
    // the walls of earlier houses.
    const bool house = i >= 60;
    const int width = 8 + random.NextInt(house ? 6 : 20), height = 8 + random.NextInt(house ? 6 : 20);
    // The bounds keep each shape inside the map, so the tile index below stays in range.
    const int left = random.NextInt(Size - width), bottom = random.NextInt(Size - height);
    for (int y = 0; y < height; y++) {
      for (int x = 0; x < width; x++) {
        const int tile = left + x + (bottom + y) * Size;
        const bool wall = house && (x == 0 || y == 0 || x == width - 1 || y == height - 1);
        collision[tile] = wall ? HuxTileCollision::Fill : HuxTileCollision::None;
        types[tile] = house ? VornTileType::House : VornTileType::DeepWater;
      }
    }
    // The door is a gap in the bottom wall: with left 20, width 10 and bottom 5 it is tile 25 + 5
    // * 300 = 1525.
    if (house) collision[left + width / 2 + bottom * Size] = HuxTileCollision::None;
  }
  return {Size, Size, collision, types, std::vector<VornTileType>(Size * Size)};
}

void AcrossTheMap(benchmark::State& state) {
  // Drops console text, so that printing does not count.
  Console::SetSink([](std::string_view) {});
  const HuxTileContainer level = Village();
  const Pathfinder pathfinder(level, FixedMath::One);
  const HuxTilePoints<bool> crates(Size, Size);
  const Vector2D corners[] = {Vector2D::Tiles(-148, -148), Vector2D::Tiles(148, 148),
                              Vector2D::Tiles(-148, 148),  Vector2D::Tiles(148, -148),
                              Vector2D::Tiles(-148, 0),    Vector2D::Tiles(148, 0)};
  // Argument 1 takes entries 2 and 3, from (-148, 148) to (148, -148).
  const Vector2D from = corners[2 * state.range(0)], to = corners[2 * state.range(0) + 1];
  std::size_t length = 0;
  for (auto _ : state) {
    const auto path = pathfinder.FindPath(from, to, crates, pathfinder.GetStaticPenaltyTree(), 0);
    // A search without a path shows as 0 tiles.
    length = path ? path->size() : 0;
  }
  state.counters["tiles"] = static_cast<double>(length);
}
BENCHMARK(AcrossTheMap)->DenseRange(0, 2)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace nimbrel::hux
