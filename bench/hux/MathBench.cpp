/*
 * Times the length of a vector and the making of a rotation; each input passes through
 * DoNotOptimize in every round, so that the compiler cannot compute the result beforehand.
 */
#include <benchmark/benchmark.h>

#include "engine/hux/math/Vector2D.h"

namespace nimbrel::hux {
namespace {

void Distance(benchmark::State& run) {
  Vector2D v = Vector2D::FromDoubles(12.3, -45.6);
  for (auto _ : run) {
    benchmark::DoNotOptimize(v);
    benchmark::DoNotOptimize(v.Magnitude());
  }
}
BENCHMARK(Distance);

void Rotation(benchmark::State& run) {
  Fixed angle = 100000;
  for (auto _ : run) {
    benchmark::DoNotOptimize(angle);
    benchmark::DoNotOptimize(Vector2D::CreateRotation(angle));
  }
}
BENCHMARK(Rotation);

}  // namespace
}  // namespace nimbrel::hux
