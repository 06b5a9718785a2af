/*
 * Times writing, reading and counting the bits of one small state, and passing whole byte arrays
 * through the stream. Writing and counting share one template, so both go through the same fields;
 * reading has to follow the same order and the same widths, because the reader is told each width
 * by its caller.
 */
#include <benchmark/benchmark.h>

#include <array>

#include "engine/hux/util/BitCounter.h"

namespace nimbrel::hux {
namespace {

// About the shape of a player's state: 50 small fields of all kinds.
struct State {
  std::array<int, 10> Flags, Fixed, Counters, Timers, Signed;
};

// The values fit the widths used below: Fixed ends at 45, below the 64 values of six bits, and
// Signed runs from 5 down to -4.
State MakeState() {
  State state;
  for (int i = 0; i < 10; ++i) {
    state.Flags[i] = i & 1;
    state.Fixed[i] = i * 5;
    state.Counters[i] = i * i;
    state.Timers[i] = i * 1000;
    state.Signed[i] = 5 - i;
  }
  return state;
}

template <class Writer>
void Encode(const State& state, Writer& to) {
  for (int i = 0; i < 10; ++i) {
    to.WriteBit(state.Flags[i] != 0);
    to.WriteIntFixedBits(state.Fixed[i], 6, false);
    to.WriteInt(state.Counters[i], 3, false);
    to.WriteInt(state.Timers[i], 4, false);
    to.WriteIntFixedBits(state.Signed[i], 5, true);
  }
}

void Decode(State& state, HuxBitStream& from) {
  for (int i = 0; i < 10; ++i) {
    state.Flags[i] = from.ReadBit();
    state.Fixed[i] = from.ReadIntFixedBits(6, false);
    state.Counters[i] = from.ReadInt(3, false);
    state.Timers[i] = from.ReadInt(4, false);
    state.Signed[i] = from.ReadIntFixedBits(5, true);
  }
}

void WriteState(benchmark::State& run) {
  const State state = MakeState();
  HuxBitStream stream;
  for (auto _ : run) {
    stream.Reset();
    Encode(state, stream);
    benchmark::DoNotOptimize(stream.GetBitIndex());
  }
}
BENCHMARK(WriteState);

void ReadState(benchmark::State& run) {
  State state = MakeState();
  HuxBitStream stream;
  Encode(state, stream);
  for (auto _ : run) {
    // Back to the first bit, or the second round would read on behind the encoded state.
    stream.ResetBitIndex();
    Decode(state, stream);
    benchmark::DoNotOptimize(state);
  }
}
BENCHMARK(ReadState);

void CountState(benchmark::State& run) {
  State state = MakeState();
  for (auto _ : run) {
    // Makes the compiler treat the state as changed, so that it cannot work out the count once and
    // reuse it.
    benchmark::DoNotOptimize(state);
    BitCounter counter;
    Encode(state, counter);
    benchmark::DoNotOptimize(counter.GetBitIndex());
  }
}
BENCHMARK(CountState);

// What it costs that the words lie the other way round than the bytes.
void TakeAndGiveBytes(benchmark::State& run) {
  std::vector<std::uint8_t> bytes(run.range(0), 0x5A);
  HuxBitStream stream;
  for (auto _ : run) {
    stream.ResetWith(bytes);
    // The vector taken in is also the one handed over here, which saves a second buffer in the
    // loop.
    stream.ToByteArray(bytes);
    benchmark::DoNotOptimize(bytes.data());
  }
}
BENCHMARK(TakeAndGiveBytes)->Arg(100)->Arg(1000);

}  // namespace
}  // namespace nimbrel::hux
