#pragma once
#include "netplay/match/ClientMatch.h"
#include "network/GameServerModule.h"

namespace nimbrel::vexmoor::gameplay {

class GameController;

// The match's side of the simulation: where it gets its time, its messages and the player's wishes, and whom
// it tells what happened.
class MatchLoop final : public netplay::MatchOwner {
 public:
  MatchLoop(const GameController& match, network::GameServerModule& server);

  netplay::ClientMatch Match;

  // For each frame that is shown, once the match has begun.
  void MeasureConnection();
  // For five seconds in all.
  bool WasConnectionBad() const { return _slowFrames >= 150; }

  // The connection ends before the match's scene does.
  bool IsConnected() const { return static_cast<bool>(_server); }
  std::int64_t GetStopWatchTime() const override { return _server->Talk().GetMatchTime(); }
  std::int64_t GetHalfRTT() const override { return _server->Talk().GetServerClock().GetHalfRTT(); }
  bool MayShiftClock() const override;
  void ReceiveMessages() override { _server->FlushIncomingUdpMessageQueue(); }
  void Send(const netplay::gameserver::GameServerMessage& message) override { _server->Send(message); }

  void ReadControls(vexmoorcore::VornInput& input, bool isShown) override;
  void HandleServerEvent(const vexmoorcore::VornEvent& event, int) override;
  void HandleEvent(const hux::HuxEvent<vexmoorcore::VornEntity>& event) override;

 private:
  const GameController& _controller;
  Handle<network::GameServerModule> _server;
  int _slowFrames = 0;
};

}  // namespace nimbrel::vexmoor::gameplay
