/*
 * Times what the server side does with one client: taking in an input datagram up to the queue of
 * the connection, and sending a state of 1024 bytes. A callback that keeps the last datagram
 * stands for the network, and a fixed address for the client.
 */
#include <benchmark/benchmark.h>

#include "netplay/GameServerClients.h"
#include "netplay/messages/GameNetworkingSerializer.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::netplay::gameserver;

// A server with one client, without a network.
struct OneClient {
  // Clock and Sent must be declared before Server, which is built with the one and writes to the
  // other.
  core::ManualClock Clock;
  core::Endpoint Address = core::Endpoint::FromText("10.0.0.1", 1);
  core::Bytes Sent;
  GameServerClients Server{Clock, core::Loggers::NetworkUdp, 1,
                           [this](const core::Endpoint&, core::ByteView datagram) {
                             Sent.assign(datagram.begin(), datagram.end());
                           }};
  std::shared_ptr<GameServerConnection> Connection;

  OneClient() {
    GameServerMessage connect;
    connect.type = MessageType::CONNECT;
    connect.sequenceNumber = 3;
    connect.connectionRequest.emplace();
    Server.OnReceiveDatagram(Address, GameNetworkingSerializer::Serialize(connect));
    // The client's answer is the server's own datagram sent back. It is copied first, since a
    // reply during this call would overwrite Sent while it is being read.
    Server.OnReceiveDatagram(Address, core::Bytes(Sent));
    Connection = Server.Accept();
    Connection->RemoveNextMessageInQueue();
  }
};

// From the socket to the match, and back: what each client costs a server in every frame.
void ReceiveInput(benchmark::State& state) {
  OneClient client;
  GameServerMessage input;
  input.controlData = core::Bytes(12, 0xA5);
  const core::Bytes datagram = GameNetworkingSerializer::Serialize(input);
  for (auto _ : state) {
    client.Server.OnReceiveDatagram(client.Address, datagram);
    benchmark::DoNotOptimize(client.Connection->RemoveNextMessageInQueue());
  }
}
void SendState1KB(benchmark::State& state) {
  OneClient client;
  const core::Bytes data(1024, 0xA5);
  for (auto _ : state) {
    GameServerMessage frame;
    frame.type = MessageType::SERVER_STATE;
    frame.stateData = data;
    // Send takes the message over, so each round has to build a new one, and copying the 1024
    // bytes is part of the time.
    client.Connection->Send(std::move(frame));
  }
}
BENCHMARK(ReceiveInput);
BENCHMARK(SendState1KB);

}  // namespace
