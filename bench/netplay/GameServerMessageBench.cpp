/*
 * Times the serializer in both directions on a small input message and a state message of 1024
 * bytes. One loop for each direction serves both, as the function that makes the message is passed
 * in.
 */
#include <benchmark/benchmark.h>

#include "netplay/messages/GameNetworkingSerializer.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::netplay::gameserver;

// What a client sends every frame, and what a server sends every frame to every client.
GameServerMessage Input() {
  GameServerMessage message;
  message.controlData = core::Bytes(12, 0xA5);
  return message;
}
GameServerMessage State() {
  GameServerMessage message;
  message.type = MessageType::SERVER_STATE;
  message.stateData = core::Bytes(1024, 0xA5);
  return message;
}

void Encode(benchmark::State& state, GameServerMessage (*make)()) {
  const GameServerMessage message = make();
  // Kept outside the loop, so that room gained in one round can serve the next.
  core::Bytes out;
  for (auto _ : state) {
    GameNetworkingSerializer::Serialize(message, out);
    benchmark::DoNotOptimize(out.data());
  }
}
void Decode(benchmark::State& state, GameServerMessage (*make)()) {
  const core::Bytes bytes = GameNetworkingSerializer::Serialize(make());
  // Only reading is timed; the bytes are made once beforehand.
  for (auto _ : state) benchmark::DoNotOptimize(GameNetworkingSerializer::Deserialize(bytes));
}
BENCHMARK_CAPTURE(Encode, Input, Input);
BENCHMARK_CAPTURE(Encode, State1KB, State);
BENCHMARK_CAPTURE(Decode, Input, Input);
BENCHMARK_CAPTURE(Decode, State1KB, State);

}  // namespace
