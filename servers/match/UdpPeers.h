#pragma once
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
      : _server(clock, std::move(data), settings,
                [this](const core::Endpoint& to, core::ByteView datagram) { _socket.SendTo(to, datagram); }),
        _socket(io, core::Loggers::NetworkUdp) {
    _socket.Open(address, [this](const core::Endpoint& from, core::ByteView datagram) {
      _server.OnReceiveDatagram(from, datagram);
    });
  }

  void Update() { _server.Update(); }
  core::Endpoint GetAddress() const { return _socket.GetLocalEndpoint(); }
  const std::vector<std::unique_ptr<OnlineMatch>>& GetMatches() const { return _server.GetMatches(); }

 private:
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
