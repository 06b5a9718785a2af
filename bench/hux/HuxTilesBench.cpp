/*
 * Times work on a tile map: moving a circle against walls, tracing a line of tiles, finding the
 * house at a place and decoding a serialized level. All four use the same generated town, built
 * before the clock starts; its random numbers have a fixed seed, so the runs can be compared.
 */
#include <benchmark/benchmark.h>

#include "engine/hux/collision/HuxTileCollider.h"

namespace nimbrel::hux {
namespace {

constexpr Fixed Step = 1966;

// A street two tiles wide between walls, right across a map of 300 x 300 tiles, with houses, bushes and a few
// corners elsewhere.
HuxTileContainer Town() {
  constexpr int Size = 300;
  HuxRandom random(1);
  std::vector<HuxTileCollision> collision;
  std::vector<VornTileType> types, special;
  for (int row = 0; row < Size; ++row) {
    for (int column = 0; column < Size; ++column) {
      // Rows 148 and 151 are the walls, which leaves 149 and 150 as the street.
      const bool wall = row == Size / 2 - 2 || row == Size / 2 + 1;
      // Houses take rows 0 to 4 of every twelve and bushes rows 8 to 11, so the two never claim
      // the same tile.
      const bool house = row % 12 < 5 && column % 15 < 6, bush = row % 12 > 7 && column % 9 < 3;
      collision.push_back(
          wall ? HuxTileCollision::Fill
               : static_cast<HuxTileCollision>(random.NextInt(40) == 0 ? random.NextInt(6) : 0));
      types.push_back(house ? VornTileType::House : bush ? VornTileType::Bush : VornTileType::Ground);
      special.push_back(house && row % 12 == 0 && column % 15 == 3 ? VornTileType::HouseDoor
                                                                   : VornTileType::DeepWater);
    }
  }
  return {Size, Size, std::move(collision), std::move(types), std::move(special)};
}

// A frame of a circle that runs along the street and into its walls, at that speed in tiles a second.
void MoveCircle(benchmark::State& state) {
  const HuxTileContainer map = Town();
  const HuxTileCollider collider(map);
  Vector2D position, velocity;
  for (auto _ : state) {
    // Only x goes back to the middle, one tile before the edge of the map; y stays as the walls
    // have left it.
    if (FixedMath::AbsMoreThan(position.X, map.HalfWidthFP - FixedMath::One)) position.X = 0;
    // Set anew in each round, so that every frame heads for the wall at full speed whatever the
    // last one did.
    velocity = {FixedMath::Create(state.range(0)), FixedMath::One};
    position.Add(Vector2D::Mul(velocity, Step));
    collider.NaiveCircleResolver({position, velocity, FixedMath::Half}, Step);
    benchmark::DoNotOptimize(position);
  }
}
BENCHMARK(MoveCircle)->Arg(7)->Arg(25);

void LineOfSight(benchmark::State& state) {
  const HuxTileContainer map = Town();
  int x = 0;
  for (auto _ : state) {
    // The line starts at x from 0 to 99 and always spans ten tiles across and four up.
    x = (x + 1) % 100;
    benchmark::DoNotOptimize(HuxTileCollider::GetCollisionTilesAlongBresenhamLine(x, 10, x + 10, 14, map));
  }
}
BENCHMARK(LineOfSight);

void HouseAtWorld(benchmark::State& state) {
  const HuxTileContainer map = Town();
  Fixed x = 0;
  for (auto _ : state) {
    // The mask takes x back to low values once it passes 0x7FFFFF, so the walk along the diagonal
    // can go on without end.
    x = (x + FixedMath::One) & 0x7FFFFF;
    benchmark::DoNotOptimize(map.GetHouseAtWorld(x, x));
  }
}
BENCHMARK(HouseAtWorld);

void DecodeLevel(benchmark::State& state) {
  const std::vector<std::uint8_t> bytes = Town().Serialize();
  for (auto _ : state) benchmark::DoNotOptimize(HuxTileContainer::Deserialize(bytes));
}
BENCHMARK(DecodeLevel)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace nimbrel::hux
