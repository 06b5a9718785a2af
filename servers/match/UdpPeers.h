#pragma once
#include <atomic>
#include <thread>
#include <utility>
#include <vector>

#include "core/net/UdpSocket.h"
#include "servers/match/GameServer.h"
#include "servers/match/HeadlessClient.h"

// A game server and clients without a screen, each with a socket of its own.
namespace nimbrel::servers {

class UdpGameServer {
 public:
  // Port 0 finds a free one. Throws std::system_error when the port is taken.
  UdpGameServer(core::IoThread& io, const core::Clock& clock, GameData data, GameServer::Settings settings,
                const core::Endpoint& address)
      : _io(io),
        _server(clock, std::move(data), settings,
                [this](const core::Endpoint& to, core::ByteView datagram) { Send(to, datagram); }),
        _socket(io, core::Loggers::NetworkUdp) {
    _socket.Open(address, [this](const core::Endpoint& from, core::ByteView datagram) {
      _server.OnReceiveDatagram(from, datagram);
    });
  }

  void Update() {
    _playsOn = std::this_thread::get_id();
    _server.Update();
    SendWaiting();
  }
  // As GameServer's, and all have been told.
  void Close() {
    _playsOn = std::this_thread::get_id();
    _server.Close();
    SendWaiting();
    _io.Run([] {});
  }
  core::Endpoint GetAddress() const { return _socket.GetLocalEndpoint(); }
  const std::vector<std::unique_ptr<OnlineMatch>>& GetMatches() const { return _server.GetMatches(); }

 private:
  // Sending what matches say takes half as long as playing them, and is left to the I/O thread, some at a
  // time. What is answered there leaves at once.
  void Send(const core::Endpoint& to, core::ByteView datagram) {
    constexpr std::size_t Some = 50;
    if (std::this_thread::get_id() != _playsOn.load()) return _socket.SendTo(to, datagram);
    _waiting.emplace_back(to, core::Bytes(datagram.begin(), datagram.end()));
    if (_waiting.size() >= Some) SendWaiting();
  }
  void SendWaiting() {
    if (_waiting.empty()) return;
    _io.Post([this, datagrams = std::exchange(_waiting, {})] {
      for (const auto& [to, datagram] : datagrams) _socket.SendTo(to, datagram);
    });
  }

  core::IoThread& _io;
  std::atomic<std::thread::id> _playsOn{};
  std::vector<std::pair<core::Endpoint, core::Bytes>> _waiting;
  GameServer _server;
  core::UdpSocket _socket;  // goes first
};

class UdpHeadlessClient {
 public:
  UdpHeadlessClient(core::IoThread& io, const core::Clock& clock, GameData data,
                    HeadlessClient::Settings settings, const core::Endpoint& server)
      : _client(clock, std::move(data), std::move(settings),
                [this](core::ByteView datagram) { _socket.Send(datagram); }),
        _socket(io, core::Loggers::NetworkUdp) {
    _socket.Connect(server, [this](const core::Endpoint&, core::ByteView datagram) {
      _client.OnReceiveDatagram(datagram);
    });
  }

  HeadlessClient* operator->() { return &_client; }
  HeadlessClient& operator*() { return _client; }

 private:
  HeadlessClient _client;
  core::UdpSocket _socket;  // goes first
};

}  // namespace nimbrel::servers
