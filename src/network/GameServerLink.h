#pragma once
#include <functional>
#include <memory>
#include <optional>

#include "core/net/MessageQueue.h"
#include "core/net/TarnixUdpClient.h"
#include "netplay/VexmoorReliableUdpManager.h"

namespace nimbrel::vexmoor::network {

// The way to a game server: over the network, or to one in the same program.
class GameServerLink {
 public:
  virtual ~GameServerLink() = default;

  // Once a frame: resends, and notices silence.
  virtual void Update() = 0;
  virtual void Disconnect() = 0;
  // It has begun to ask for a connection.
  virtual bool HasKnocked() const = 0;
  virtual bool IsUp() const = 0;
  virtual bool IsDisconnected() const = 0;
  // Numbered, and sent until it has arrived where its type asks for that; dropped while the link isn't up.
  virtual void Send(const core::IUdpMessage& message) = 0;
  // One datagram as it is.
  virtual void SendData(core::ByteView datagram) = 0;
  virtual std::optional<core::MessageReceived> Receive() = 0;
  virtual core::DataTransferMeter& In() = 0;
  virtual core::DataTransferMeter& Out() = 0;
  // What kept the main thread busy was no silence.
  virtual void Refresh() {}
};

class UdpGameServerLink final : public GameServerLink {
 public:
  UdpGameServerLink(core::IoThread& io, const core::Clock& clock, std::string address, std::uint16_t port,
                    const std::string& playerId);

  void Update() override { _client.Update(); }
  void Disconnect() override { _client.Disconnect(); }
  bool HasKnocked() const override { return _manager->LogConstructedSyn; }
  bool IsUp() const override { return _client.IsConnected(); }
  bool IsDisconnected() const override { return _client.IsDisconnected(); }
  void Send(const core::IUdpMessage& message) override { _client.SendMessageAndAddToPendingQueue(message); }
  void SendData(core::ByteView datagram) override { _client.SendData(datagram); }
  std::optional<core::MessageReceived> Receive() override { return _client.RemoveNextMessageInQueue(); }
  core::DataTransferMeter& In() override { return _client.In; }
  core::DataTransferMeter& Out() override { return _client.Out; }
  void Refresh() override { _client.ManuallyRefreshLastReadTimestampToNow(); }

 private:
  netplay::gameserver::VexmoorReliableUdpManager* const _manager;  // the client's
  core::TarnixUdpClient _client;
};

// Datagrams are handed over by whoever owns both sides, in whatever time it likes.
class LocalGameServerLink final : public GameServerLink {
 public:
  LocalGameServerLink(const core::Clock& clock, const std::string& playerId,
                      core::ReliableUdpManager::WriteDatagram write);

  void OnReceiveDatagram(core::ByteView datagram);

  void Update() override;
  void Disconnect() override { _isDisconnected = true; }
  bool HasKnocked() const override { return _hasKnocked; }
  bool IsUp() const override { return !_isDisconnected && _manager.HasTwoWayCommunication(); }
  bool IsDisconnected() const override { return _isDisconnected; }
  void Send(const core::IUdpMessage& message) override;
  void SendData(core::ByteView datagram) override { _write(datagram); }
  std::optional<core::MessageReceived> Receive() override { return _received.RemoveNextMessageInQueue(); }
  core::DataTransferMeter& In() override { return _in; }
  core::DataTransferMeter& Out() override { return _out; }

 private:
  const core::Clock& _clock;
  const core::ReliableUdpManager::WriteDatagram _write;
  netplay::gameserver::VexmoorReliableUdpManager _manager;
  core::MessageQueue _received;
  core::DataTransferMeter _in, _out;
  core::Time _lastReceived;
  bool _hasKnocked = false, _isDisconnected = false;
};

}  // namespace nimbrel::vexmoor::network
