/*
 * Holds inputs by frame until they are due and applies them to the player. AddInput fills the
 * buffer, UpdateLatestInput moves the input of the current frame into the last input, and
 * HandleInput reads the ring buffer and passes the input on to movement, attacks and pickups.
 * Recording is separate: SetRecording comes first, then AddInputToLog for each input, then
 * GenerateInputLog once.
 */
#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/entity/VornPlayerLog.h"

namespace nimbrel::vexmoorcore {

void VornPlayer::AddInput(const VornInput& input, bool rewind, int currentFrame) {
  if (input.Frame >= currentFrame || rewind) {
    _inputBuffer.push_back(input);
  } else {
    Console::Line("[WARN] Got input late {0} < {1} (current)", input.Frame, currentFrame);
  }
}

const VornInput* VornPlayer::GetInputAtFrame(int frame) const {
  // Searches from the back, so of two inputs for one frame the one added later is found. The
  // result points into the buffer and must not be kept across a change to it.
  const auto found = std::find_if(_inputBuffer.rbegin(), _inputBuffer.rend(),
                                  [&](const VornInput& input) { return input.Frame == frame; });
  return found == _inputBuffer.rend() ? nullptr : &*found;
}

const VornInput* VornPlayer::GetInput(int frame, int currentFrame) const {
  if (const VornInput* pending = GetInputAtFrame(frame)) return pending;
  // The tail of the ring buffer counts as the frame before the current one: at frame 100, frame 99
  // gives 0 and frame 97 gives 2. Frame 100 gives -1, thus null unless it is still pending.
  const int back = currentFrame - frame - 1;
  return back >= 0 && back < _inputRingBuffer.GetCapacity() ? &_inputRingBuffer.PeekTail(back) : nullptr;
}

void VornPlayer::UpdateLatestInput(int currentFrame) {
  // Stamped even when no new input is due, so that a repeated input carries the current frame.
  _lastInput.Frame = static_cast<std::int16_t>(currentFrame);
  if (GetSession().IsServer() && _inputBuffer.empty()) {
    // The last input goes on for a second, then the player stands still.
    if (--_repeatInputLeft > 0) return;
    _repeatInputLeft = RepeatInputFrames;
    _lastInput.Reset(false);
    return;
  }
  ForgetInputsBefore(currentFrame);
  const auto due = std::find_if(_inputBuffer.begin(), _inputBuffer.end(),
                                [&](const VornInput& input) { return input.Frame == currentFrame; });
  if (due == _inputBuffer.end()) return;
  due->CopyTo(_lastInput, false);
  _inputBuffer.erase(due);
  _repeatInputLeft = RepeatInputFrames;
}

void VornPlayer::ForgetInputsBefore(int frame) {
  std::erase_if(_inputBuffer, [&](const VornInput& input) { return input.Frame < frame; });
}

VornInput& VornPlayer::HandleInput(VornPlayerState& state, int offset, bool inRewind) {
  const int frame = GetSession().GetFrameCounter();
  VornInput& input = _inputRingBuffer.PeekTail(offset);
  const VornInput& previous = _inputRingBuffer.PeekTail(offset + 1);

  // A released attack stick keeps its aim until the attack that it started is over.
  if (previous.AttackJoystickStrength != 0 && input.AttackJoystickStrength == 0) {
    for (int slot : AttackSlot::All) {
      if (IsChargingAttack(state, slot, frame) || IsMidAttack(state, slot, frame)) {
        // The input lives in the ring buffer, so the aim written here is the previous one of the
        // next frame and carries on from frame to frame.
        input.AttackJoystickStrength = previous.AttackJoystickStrength;
        input.AttackJoystickRotation = previous.AttackJoystickRotation;
      }
    }
  }

  if (CanAct(state, frame)) {
    if (state.KnockbackCounter < 1) SetVelocityBasedOnInput(state, input, offset, inRewind);
    CheckAttackButtons(state, input, previous, offset);
    CheckPickupButtons(state, input, previous, offset);
    AutoPickup(state, offset);
  } else if (IsSpectating(state, frame)) {
    CheckSpectatingButton(state, offset);
  }
  return input;
}

bool VornPlayer::CanAct(const VornPlayerState& state, int frame) const {
  if (!IsAlive(state)) return false;
  // The first slot that is busy decides. An aimed charge of gear or an ability holds the player, too.
  for (int slot : AttackSlot::All) {
    // A slot that is merely cooling down ends the search without holding the player.
    if (GetCounter(state, slot) <= frame) continue;
    const bool aimed = slot != AttackSlot::Primary && state.*Slots[slot].ComboIndex == ComboAimed;
    if (IsMidAttack(state, slot, frame) || (aimed && IsChargingAttack(state, slot, frame))) return false;
    break;
  }
  return !state.HasActiveGear(VornLootType::Stun);
}

void VornPlayer::SetRecording() {
  _inputLog = std::make_unique<InputLog>();
}

void VornPlayer::AddInputToLog(const VornInput& input) {
  // Needs SetRecording before it, which creates the log.
  _inputLog->Add(input);
}

void VornPlayer::GenerateInputLog() {
  if (_generatedInputLog) {
    Console::Line("Already generated input log");
  } else if (_inputLog) {
    // Finish writes the count into the stream and rewinds it for decoding, so it may run only
    // once.
    _generatedInputLog = std::make_unique<VornInputLog>(_inputLog->Finish());
  }
}

}  // namespace nimbrel::vexmoorcore
