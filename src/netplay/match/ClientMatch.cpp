/*
 * Drives a client's match: Step works out how many frames are due, simulates the backlog unseen
 * and then the one to show. A simulated frame first takes in messages and server states, then
 * sends the player's input or confirmations, then updates the session and passes its events to the
 * owner. Events from the server come in through HandleServerEvent, which changes the session
 * before the owner hears of them. Once _gameOver is set there, no more inputs are made.
 */
#include "netplay/match/ClientMatch.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/entity/VornShrine.h"

namespace nimbrel::netplay {

using namespace vexmoorcore;

// So many milliseconds a frame may be early or late, rather than that a step shows none, or two at once.
constexpr std::int64_t Slack = 8;

// A player whose pictures take long sends as many datagrams as the others, against losses.
constexpr int MostCopies = 3;

// Clock is declared before States and so exists when States receives it. The callback uses _owner,
// which is set last, so it must not run during construction.
ClientMatch::ClientMatch(VornSession& session, MatchOwner& owner)
    : States(session, Clock, [this](const VornEvent& event, int frame) { HandleServerEvent(event, frame); }),
      Inputs(session),
      _session(session),
      _owner(owner) {}

bool ClientMatch::Step(bool afterLongFrame) {
  const auto getDue = [this](std::int64_t later) {
    return Clock.GetTargetFrame(_owner.GetStopWatchTime() + later, _owner.GetHalfRTT()) -
           _session.GetFrameCounter();
  };
  int due = getDue(0);
  // At a total time of 95 ms the target is frame 2; if that is already done, 8 ms more give 103 ms
  // and frame 3, so one is due.
  if (due == 0) due = getDue(Slack);
  // The other way round, at 101 ms with frame 1 done two are due; 8 ms less give 93 ms and frame
  // 2, so one is left and the other waits for the next step.
  if (due == 2) due = getDue(-Slack);
  if (due < 1) return false;
  FastForward(due - 1);
  // Asked after the backlog, since the session may have stopped updating during it.
  const bool plays = _session.ShouldUpdateSession();
  plays ? CoreStep(due, !afterLongFrame) : PreStep(true, !afterLongFrame);
  return plays;
}

void ClientMatch::FastForward(int frames) {
  if (frames < 1) return;
  core::Loggers::Game.Debug("Fast Forward {0} Frames, {1} server states in buffer", frames,
                            States.GetBufferedStates());
  for (; frames > 0 && _session.ShouldUpdateSession(); --frames) {
    _session.SkipSeeingFrame();
    // With 0 frames the step counts as unseen: no rewind is allowed, and the clock is left alone.
    CoreStep(0, false);
  }
}

// The number of frames also sets how often the message goes out: 2 due frames send it twice, 5
// send it three times. An unseen frame sends nothing unless it carries confirmed states, and then
// once.
void ClientMatch::CoreStep(int frames, bool adjustClock) {
  const bool isShown = frames > 0;
  // Comes before the player's state is read below, so that a server state or an elimination that
  // has just come in already counts for this frame.
  PreStep(isShown, adjustClock);
  if (const VornPlayer* player = _session.GetClientMainPlayer()) {
    const VornPlayerState& state = player->GetCurrentState();
    _session.EnableUpdatesForEntitiesCloseToMainPlayer(state.Position);
    const bool isOut = state.Eliminated || _gameOver;
    const auto* message = isOut ? Inputs.ConfirmStates()
                                : Inputs.SubmitInput(Clock.GetInputFrameDelay(), [&](VornInput& input) {
                                    _owner.ReadControls(input, isShown);
                                  });
    // The inputs that the server can still use all travel with the one of the frame that is shown.
    int copies = message && (isShown || message->confirmedStates) ? std::clamp(frames, 1, MostCopies) : 0;
    while (copies-- > 0) _owner.Send(*message);
  }
  _session.FixedUpdate(0, false);
  // The events have to be handed on before FlushAllEvents.
  for (const auto& event : _session.GetEventsToFlush()) _owner.HandleEvent(event);
  _session.FlushAllEvents();
}

// The order matters: receiving fills States through OnMessage, and what has just come in can then
// be applied in the same step.
void ClientMatch::PreStep(bool allowRewind, bool adjustClock) {
  _owner.ReceiveMessages();
  States.ParseReliableServerEvents();
  States.PresentOwnEvents();
  States.ApplyServerState(allowRewind);
  if (adjustClock) Clock.AdjustTimescaleIfNecessary(_owner.GetHalfRTT(), _owner.MayShiftClock());
}

void ClientMatch::HandleServerEvent(const VornEvent& event, int frame) {
  if (const auto* over = std::get_if<GameOverEvent>(&event)) {
    const VornPlayer* player = _session.GetClientMainPlayer();
    const bool isOurs = player && player->Info.Team == over->ForTeam;
    if (isOurs) _gameOver = *over;
    // The whole team is marked as eliminated, whichever it is; inputs are reset for our own alone.
    for (VornPlayer* member : _session.GetPlayersInTeam(over->ForTeam)) {
      if (isOurs) member->GetLastInput().Reset(false);
      member->GetCurrentState().Eliminated = true;
    }
  } else if (const auto* drop = std::get_if<ShrineLootDropEvent>(&event)) {
    // The cast gives null for an entity of another kind, and the event then changes nothing here.
    if (auto* shrine = dynamic_cast<VornKeyShrine*>(_session.GetEntityWithId(drop->ShrineId))) {
      shrine->OnLootDropped();
    }
  }
  _owner.HandleServerEvent(event, frame);
}

// A missing result, an event of another kind and a stream error all end in a default
// GameOverEvent, so the caller gets an answer in each case.
GameOverEvent ClientMatch::ReadExitResult(const gameserver::GameServerMessage& message) {
  if (message.exitResponse && message.exitResponse->result) {
    try {
      hux::HuxBitStream stream(*message.exitResponse->result);
      const VornEvent event = DecodeEvent(stream);
      if (const auto* over = std::get_if<GameOverEvent>(&event)) return *over;
    } catch (const hux::StreamError& error) {
      core::Loggers::Game.Error("The answer to leaving can't be read: {0}", error.what());
    }
  }
  return {};
}

}  // namespace nimbrel::netplay
