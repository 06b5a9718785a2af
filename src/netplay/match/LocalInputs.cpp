/*
 * Makes the local player's input for a frame slightly ahead, gives it to the session, remembers it
 * and packs it into the message for the server. The same message carries, at intervals, which
 * server states have come in. SubmitInput and ConfirmStates both return a pointer to the one
 * _message, so it has to be sent before either is called again.
 */
#include "netplay/match/LocalInputs.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "netplay/match/InputRequests.h"
#include "netplay/match/MatchPackets.h"

namespace nimbrel::netplay {

using namespace vexmoorcore;

const VornInput* LocalInputs::GetSubmittedLocalPlayerInput(int frame) const {
  // Unused slots hold frame 0, which must not pass for an input, and a negative frame would give
  // no valid index.
  if (frame < 1) return nullptr;
  const Submitted& submitted = _submitted[static_cast<std::size_t>(frame % KeptInputs)];
  // Frames 5 and 69 share slot 5, so the stored frame tells whether the older one has been
  // replaced.
  return submitted.Frame == frame ? &submitted.Input : nullptr;
}

const gameserver::GameServerMessage* LocalInputs::SubmitInput(int delay, const ReadControls& readControls) {
  const int frame = _session.GetFrameCounter() + delay;
  if (GetSubmittedLocalPlayerInput(frame)) return nullptr;
  VornInput input;
  input.Frame = static_cast<std::int16_t>(frame);
  readControls(input);
  // Runs after the controls, so nothing they set gets past it. What counts is the frame in which
  // the input acts: with a countdown of 90, frame 88 and a delay of 3 it is 91, and the input is
  // free.
  if (frame < _session.GetConfig().CountDownFrames) LimitToCountdown(input);
  _session.GetClientMainPlayer()->AddInput(input, false, _session.GetFrameCounter());
  // Has to be stored before WriteInputs, which looks up this input as well as the earlier ones by
  // frame.
  _submitted[static_cast<std::size_t>(frame % KeptInputs)] = {frame, input};

  WriteInputs(frame);
  AddConfirmedFrames();
  return &_message;
}

const gameserver::GameServerMessage* LocalInputs::ConfirmStates() {
  // The message is reused, and without this the last inputs would go out again.
  _message.controlData.reset();
  AddConfirmedFrames();
  return _message.confirmedStates ? &_message : nullptr;
}

// Packs the newest input first with up to three before it: 20, 19, 18, 17. Three lost datagrams in
// a row therefore cost no input. The first gap ends the list, so its frames are consecutive.
void LocalInputs::WriteInputs(int frame) {
  InputPacket packet;
  for (int i = 0; i <= MaxExtraInputPackets; ++i) {
    const VornInput* input = GetSubmittedLocalPlayerInput(frame - i);
    if (!input) break;
    packet.Inputs.push_back(*input);
  }
  _stream.Reset();
  packet.Write(_stream, frame);
  if (!_message.controlData) _message.controlData.emplace();
  _stream.ToByteArray(*_message.controlData);
}

void LocalInputs::AddConfirmedFrames() {
  // Saves the old buffer for reuse and clears the field before the early return, so that the
  // frames between two confirmations don't repeat the last one.
  if (_message.confirmedStates) _spare = std::move(*_message.confirmedStates);
  _message.confirmedStates.reset();
  if (_session.GetFrameCounter() % ConfirmEveryFrames != 0) return;
  _toConfirm.clear();
  for (VornEntity* entity : _session.GetAllEntities()) {
    const VornPlayer* player = AsPlayer(entity);
    if (!entity->HasFrameToConfirm() && !(player && player->HasInputFrameToConfirm())) continue;
    // What doesn't fit is not marked as confirmed below.
    if (_toConfirm.size() == ConfirmedStates::MaxEntities) {
      core::Loggers::NetworkUdp.Info("Not enough space to send update for more objects now");
      break;
    }
    // The newest first; those of one frame stay in their order.
    const auto isNewer = [](const VornEntity* a, const VornEntity* b) {
      return a->GetLastReceivedUpdateFrame() > b->GetLastReceivedUpdateFrame();
    };
    // An entity of frame 7 goes behind the others of 7 in 9, 7, 7, 4, and before the 4.
    _toConfirm.insert(std::upper_bound(_toConfirm.begin(), _toConfirm.end(), entity, isNewer), entity);
  }
  _entitiesConfirmed = _toConfirm.size();
  if (_toConfirm.empty()) return;

  _confirmed.Entities.clear();
  for (VornEntity* entity : _toConfirm) {
    VornPlayer* player = AsPlayer(entity);
    auto& entry = _confirmed.Entities.emplace_back();
    entry.Id = entity->GetId();
    entry.IsPlayer = player != nullptr;
    // State and input frames are confirmed independently; a player may have one without the other.
    if (entity->HasFrameToConfirm()) {
      entry.StateFrame = entity->GetLastReceivedUpdateFrame();
      entity->SetLastConfirmedFrame(*entry.StateFrame);
    }
    if (player && player->HasInputFrameToConfirm()) {
      entry.InputFrame = player->GetLastReceivedInputFrame();
      player->SetLastConfirmedInputFrame(*entry.InputFrame);
    }
  }
  // The inputs have already been taken out of this stream, so it can be used again.
  _stream.Reset();
  _confirmed.Write(_stream);
  _stream.ToByteArray(_message.confirmedStates.emplace(std::move(_spare)));
}

}  // namespace nimbrel::netplay
