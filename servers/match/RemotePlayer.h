#pragma once
#include <memory>
#include <vector>

#include "core/time/Clock.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "netplay/GameServerConnection.h"
#include "netplay/match/MatchPackets.h"

namespace nimbrel::servers {

// The server's end of one client in a running match: takes what its player does, and tells it what it may
// know. A bot plays while nothing comes in.
class RemotePlayer {
 public:
  // A client this silent has its player taken over; it gets it back with its next input.
  static constexpr std::chrono::seconds MostSilence{15};

  // The match began at `startTime`.
  RemotePlayer(vexmoorcore::VornSession& session, vexmoorcore::VornPlayer& player, core::Time startTime);

  // From the match's beginning, or again after a break: whoever comes back knows only how the match began.
  void Connect(std::shared_ptr<netplay::gameserver::GameServerConnection> connection, core::Time now);

  // Between the frames, and after the last one: everything that has come in. Whoever begins to listen now
  // hears what it has missed.
  void Receive(core::Time now);
  // After each frame, while its events are still there.
  void Send();

  // Has asked to leave, and won't come back.
  bool HasLeft() const { return _hasLeft; }
  // Of the team; while that plays, of somebody who gives up now.
  int GetPlacement() const;
  const vexmoorcore::FramesById& GetConfirmedFrames() const { return _confirmed; }

 private:
  void ReceiveInputs(const core::Bytes& controlData, core::Time receivedAt);
  void ReceiveConfirmation(const core::Bytes& confirmedStates);
  void Leave();
  void TellPlacements();
  void MeasureInputLead(const netplay::InputPacket& packet, core::Time receivedAt);
  void SetPace(int confirmedFrame);
  void SendState();
  void HoldBack(const std::vector<vexmoorcore::VornEvent>& events);
  void SendHeldBack();

  vexmoorcore::VornSession& _session;
  vexmoorcore::VornPlayer& _player;
  const core::Time _startTime;
  std::shared_ptr<netplay::gameserver::GameServerConnection> _connection;
  bool _hasLeft = false;

  vexmoorcore::FramesById _confirmed;
  core::Time _lastInput;
  int _lastConfirmation = 0;  // the frame in which it came
  double _shortestWay = 0;    // lately, of an update and its confirmation, in frames
  int _framesPerUpdate = 1;
  // Until its first word about the match a client isn't listening to the match yet: what must not be lost
  // waits.
  bool _isListening = false;
  std::vector<netplay::gameserver::GameServerMessage> _heldBack;

  int _newestInputFrame = 0;
  int _firstInputFrame = 0;
  std::vector<double> _leads;  // in frames, the last 10

  hux::HuxBitStream _stream;
};

}  // namespace nimbrel::servers
