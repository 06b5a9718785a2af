#include <benchmark/benchmark.h>

#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/state/VornPlayerState.h"

namespace nimbrel::vexmoorcore {
namespace {

// A player in the middle of a fight.
VornPlayerState Fighting() {
  VornPlayerState state;
  state.Position = {Fixed{-655360}, Fixed{98304}};
  state.Velocity = {Fixed{-131072}, Fixed{5000}};
  state.Rotation = 40;
  state.Team = 3;
  state.Health = 4;
  state.Shield = 2;
  state.RegenerateTimer = 1100;
  state.PrimaryWeapon = VornLootType::Mace;
  state.SecondaryWeapon = VornLootType::Bomb;
  state.SecondaryWeaponAmmo = 4;
  state.AttackCounter = 940;
  state.ComboIndex = 2;
  state.AttackPlayerHits.Add(17);
  state.AddActiveGear(5, VornLootType::TeamSpeed, 45);
  return state;
}

// The same player a few frames later.
VornPlayerState Later() {
  VornPlayerState state = Fighting();
  state.Position.X += 9000;
  state.Position.Y -= 300;
  state.Rotation = 42;
  state.Health = 3;
  state.AttackCounter = 0;
  return state;
}

void WritePlayerState(benchmark::State& bench) {
  const VornPlayerState state = Fighting();
  HuxBitStream stream;
  for (auto _ : bench) {
    stream.Reset();
    state.Encode(stream);
    benchmark::ClobberMemory();
  }
}
BENCHMARK(WritePlayerState);

void ReadPlayerState(benchmark::State& bench) {
  HuxBitStream stream;
  Fighting().Encode(stream);
  VornPlayerState state;
  for (auto _ : bench) {
    stream.ResetBitIndex();
    state.Decode(stream);
    benchmark::ClobberMemory();
  }
}
BENCHMARK(ReadPlayerState);

void WritePlayerDelta(benchmark::State& bench) {
  const VornPlayerState reference = Fighting(), state = Later();
  HuxBitStream stream;
  for (auto _ : bench) {
    stream.Reset();
    state.EncodeDelta(stream, reference);
    benchmark::ClobberMemory();
  }
}
BENCHMARK(WritePlayerDelta);

void ReadPlayerDelta(benchmark::State& bench) {
  const VornPlayerState reference = Fighting();
  HuxBitStream stream;
  Later().EncodeDelta(stream, reference);
  VornPlayerState state;
  for (auto _ : bench) {
    stream.ResetBitIndex();
    state.DecodeDelta(stream, reference);
    benchmark::ClobberMemory();
  }
}
BENCHMARK(ReadPlayerDelta);

void ComparePlayerStates(benchmark::State& bench) {
  const VornPlayerState state = Fighting(), other = Fighting();
  for (auto _ : bench) {
    benchmark::ClobberMemory();
    benchmark::DoNotOptimize(state.StateEquals(other));
  }
}
BENCHMARK(ComparePlayerStates);

}  // namespace
}  // namespace nimbrel::vexmoorcore
