#include <benchmark/benchmark.h>

#include "support/Network.h"

namespace {
using namespace nimbrel::core;
using namespace nimbrel::tests;

// From one manager through the other into the queue of the main thread and out of it, with the
// acknowledgement back. The payload is copied twice: into the datagram and out of it.
void SendAndRead(benchmark::State& state) {
  const auto type = static_cast<UdpSequenceType>(state.range(0));
  const PlainUdpMessage message(type, std::string(static_cast<std::size_t>(state.range(1)), 'x'));
  const SystemClock clock;
  PlainReliableUdp client(clock, Loggers::NetworkUdp), server(clock, Loggers::NetworkUdp);
  MessageQueue queue;
  client.Setup([&](ByteView datagram) { server.OnReceiveDatagram(datagram, {}); }, {});
  server.Setup([&](ByteView datagram) { client.OnReceiveDatagram(datagram, {}); },
               [&](MessageReceived received) { queue.Add(std::move(received)); });
  for (auto _ : state) {
    client.SendMessage(message);
    benchmark::DoNotOptimize(queue.RemoveNextMessageInQueue()->Bytes.data());
  }
  state.SetBytesProcessed(state.iterations() * state.range(1));
}
BENCHMARK(SendAndRead)->ArgNames({"type", "size"})->ArgsProduct({{0, 3}, {60, 400, 2000}});

// There and back over two sockets and the I/O thread.
void RoundTripOverSockets(benchmark::State& state) {
  IoThread io;
  UdpSocket server(io, Loggers::NetworkUdp), client(io, Loggers::NetworkUdp);
  std::atomic<int> answers = 0;
  server.Open(Endpoint::FromText("127.0.0.1", 0),
              [&](const Endpoint& from, ByteView datagram) { server.SendTo(from, datagram); });
  client.Connect(server.GetLocalEndpoint(), [&](const Endpoint&, ByteView) {
    ++answers;
    answers.notify_one();
  });
  const Bytes datagram(400);
  for (auto _ : state) {
    const int before = answers;
    client.Send(datagram);
    answers.wait(before);
  }
}
BENCHMARK(RoundTripOverSockets)->UseRealTime();

}  // namespace
