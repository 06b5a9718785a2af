#pragma once
#include <optional>

#include "netplay/match/LocalInputs.h"
#include "netplay/match/MatchClock.h"
#include "netplay/match/ServerStates.h"

namespace nimbrel::netplay {

// What a match asks of whoever plays it: the device's screen, or a program that plays by itself.
class MatchOwner {
 public:
  virtual ~MatchOwner() = default;

  // The match's time by the server's clock, and what a message takes one way, in milliseconds.
  virtual std::int64_t GetStopWatchTime() const = 0;
  virtual std::int64_t GetHalfRTT() const = 0;
  // Whether the match's time may be moved by when the server says our inputs come in.
  virtual bool MayShiftClock() const = 0;

  // Hands every message that has come in to ClientMatch::OnMessage.
  virtual void ReceiveMessages() = 0;
  virtual void Send(const gameserver::GameServerMessage& message) = 0;
  // Fills the input for the frame that it names. What is asked for once, such as a tap that is over or a
  // call, waits for a frame that is shown: the server is past most of those that are made up for between two
  // pictures, so that they only say what is held.
  virtual void ReadControls(vexmoorcore::VornInput& input, bool isShown) = 0;

  virtual void HandleServerEvent(const vexmoorcore::VornEvent& event, int frame) = 0;
  // An entity appeared or went in the frame that was just simulated.
  virtual void HandleEvent(const hux::HuxEvent<vexmoorcore::VornEntity>& event) = 0;
};

// A match as a client plays it: its session, kept a little ahead of the server by the clock, with the
// player's inputs on their way out and the server's word on its way in.
//
//   ClientMatch match(session, owner);          // players, main player and world are set up
//   match.Clock.AdjustInputBuffer(...);
//   each fixed step:
//     if (match.Step()) ...                    // show the new frame
class ClientMatch {
 public:
  // All of them must outlive this.
  ClientMatch(vexmoorcore::VornSession& session, MatchOwner& owner);

  void OnMessage(const gameserver::GameServerMessage& message) { States.OnMessage(message); }

  // Simulates what is due: nothing, one frame, or the backlog at once. Says whether there is something new to
  // show. Once the match is over, only messages and events are still taken in. The clock isn't judged by a
  // step that follows a long frame.
  bool Step(bool afterLongFrame = false);

  // The end of the match for the player's team, once the server has said so. No more inputs from then on.
  const std::optional<vexmoorcore::GameOverEvent>& GetGameOver() const { return _gameOver; }

  // The answer to leaving a match. One that can't be read still is one.
  static vexmoorcore::GameOverEvent ReadExitResult(const gameserver::GameServerMessage& message);

  MatchClock Clock;
  ServerStates States;
  LocalInputs Inputs;

 private:
  void FastForward(int frames);
  // A frame that is shown is the last of so many that this step simulates; 0 for those before it.
  void CoreStep(int frames, bool adjustClock);
  void PreStep(bool allowRewind, bool adjustClock);
  void HandleServerEvent(const vexmoorcore::VornEvent& event, int frame);

  vexmoorcore::VornSession& _session;
  MatchOwner& _owner;
  std::optional<vexmoorcore::GameOverEvent> _gameOver;
};

}  // namespace nimbrel::netplay
