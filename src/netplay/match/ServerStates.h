#pragma once
#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "core/Bytes.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "netplay/match/MatchClock.h"
#include "netplay/messages/GameServerMessage.h"

namespace nimbrel::netplay {

enum class ConsumeServerStateResult {
  RemoveDontApply = 0,         // nothing to correct
  RemoveApply = 1,             // the prediction was wrong: rewind
  DontRemoveDontApply = 2,     // the match hasn't come that far
  NoServerStatesAvailable = 3  // never given
};

// Takes in what the server says of a running match. States wait until the client's own simulation has reached
// their frame; where it turns out to have been wrong, everything around the player is simulated again from
// there to the present. Events are handed on in the order in which their messages are taken.
//
// Nothing that arrives can break the match: what can't be read is dropped with a line, and so is an event
// whose presentation fails.
class ServerStates {
 public:
  using HandleServerEvent = std::function<void(const vexmoorcore::VornEvent& event, int frame)>;

  ServerStates(vexmoorcore::VornSession& session, MatchClock& clock, HandleServerEvent handleServerEvent)
      : _session(session), _clock(clock), _handleServerEvent(std::move(handleServerEvent)) {
    _shownHits.reserve(ShownHits);
  }

  // Keeps SERVER_STATE and RELIABLE_SERVER_STATE for their time, and passes over all others.
  void OnMessage(const gameserver::GameServerMessage& message);

  // Before each frame, in this order.
  void ParseReliableServerEvents();
  // Of its own simulation a client shows only what never travels, and once, though it may simulate it again
  // after a rewind; the rest it hears from the server.
  void PresentOwnEvents();
  // Without leave to rewind, what was wrong is corrected only where an update says so. The rewind is owed
  // then: the next frame with leave makes up for it, or any frame just before the states are gone that it
  // needs.
  void ApplyServerState(bool allowRewind);

  int GetBufferedStates() const { return static_cast<int>(_jitterBuffer.size()); }
  int GetMaxServerFrameReceived() const { return _maxServerFrameReceived; }
  int GetPacketsOutOfOrder() const { return _packetsOutOfOrder; }
  // How many states disagreed with the prediction, and how often that led to a rewind.
  int GetConsumedServerStates() const { return _consumedServerStates; }
  int GetRewinds() const { return _rewinds; }
  double GetAvgStateUpdates() const;

 private:
  struct ServerStateUpdate {
    int Frame;
    core::Bytes Data;
    std::optional<core::Bytes> Events;
  };

  // An older state is of no use any more.
  static constexpr int OldestFrame = 27;
  static constexpr std::size_t ShownHits = 32;

  ConsumeServerStateResult TryConsumeServerState(const ServerStateUpdate& update);
  bool WasShown(const vexmoorcore::WeaponHitEvent& hit);
  void RewindTo(int depth);
  // Sets aside what the last states changed, for a later rewind.
  void OweRewind();
  void HandleServerEvents(const std::vector<vexmoorcore::VornEvent>& events, int frame);

  vexmoorcore::VornSession& _session;
  MatchClock& _clock;
  const HandleServerEvent _handleServerEvent;

  std::vector<ServerStateUpdate> _jitterBuffer;
  std::vector<core::Bytes> _reliableEvents;  // in the order of their arrival
  hux::HuxBitStream _stream;
  std::vector<vexmoorcore::VornEvent> _decodedEvents;
  std::vector<vexmoorcore::WeaponHitEvent> _shownHits;  // the last ones
  // The frame that was read last of those that share a slot. Only the newest 28 can come up again.
  std::array<int, OldestFrame + 1> _consumedServerFrames = [] {
    std::array<int, OldestFrame + 1> none;
    none.fill(-1);
    return none;
  }();

  struct OwedRewind {
    int Frame;  // the oldest with a wrong prediction
    std::vector<int> Entities;
  };
  std::optional<OwedRewind> _owedRewind;

  int _maxServerFrameReceived = -1;
  int _packetsOutOfOrder = 0;
  int _consumedServerStates = 0;
  int _rewinds = 0;
  std::vector<int> _stateUpdates;  // the entities in each of the last 10 states
};

}  // namespace nimbrel::netplay
