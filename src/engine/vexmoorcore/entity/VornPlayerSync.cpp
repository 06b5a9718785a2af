#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

// A player's record holds its state and its inputs, so that everybody can predict it. Both are always sent;
// the bits before them say so.

bool VornPlayer::IncludeEntity(const VornPlayer& forPlayer, int lastConfirmedFrame) {
  if (lastConfirmedFrame < 0) return true;
  const VornPlayerState* known = GetStoredState(lastConfirmedFrame);
  if (!known) {
    Console::Line("ERROR, state confirmed is null at frame {0} target player {1}, checking player {2}",
                  lastConfirmedFrame, forPlayer.ToString(), ToString());
    return true;
  }
  if (known->Eliminated) return false;
  // An enemy who waits to come back is nobody's business.
  return Info.Team == forPlayer.Info.Team || !IsRespawning(GetCurrentState());
}

void VornPlayer::EncodeCurrentState(HuxBitStream& stream, VornPlayer& /*sentTo*/) {
  const int frame = GetSession().GetFrameCounter();
  WriteEntityHeader(stream, false);
  stream.WriteBit(true);
  GetCurrentState().Encode(stream);
  StoreCurrentState(frame);
  stream.WriteBit(true);
  WriteInputs(stream, frame);
}

void VornPlayer::EncodeCurrentStateDelta(HuxBitStream& stream, int referenceFrame, VornPlayer& sentTo) {
  const VornPlayerState& state = GetCurrentState();
  const VornPlayerState& reference = *GetStoredState(referenceFrame);
  if (!state.ChangeTellsAll(reference)) return EncodeCurrentState(stream, sentTo);
  const int frame = GetSession().GetFrameCounter();
  WriteEntityHeaderDelta(stream, frame - referenceFrame);
  stream.WriteBit(true);
  state.EncodeDelta(stream, reference);
  StoreCurrentState(frame);
  stream.WriteBit(true);
  WriteInputs(stream, frame);
}

// The input that the player acted on last, then those that have come in for the next frames without a gap.
void VornPlayer::WriteInputs(HuxBitStream& stream, int frame) const {
  const VornInput* inputs[MaxInputsPerRecord] = {&_inputRingBuffer.PeekTail(0)};
  int count = 1;
  while (count < MaxInputsPerRecord) {
    const VornInput* next = GetInputAtFrame(frame + count - 1);
    if (!next) break;
    inputs[count++] = next;
  }
  stream.WriteIntFixedBits(count, 3, false);
  for (int i = 0; i < count; ++i) inputs[i]->EncodeInput(stream, i == 0 ? nullptr : inputs[i - 1]);
}

VornPlayer::ReceivedInputs VornPlayer::ReadInputs(HuxBitStream& stream) {
  ReceivedInputs received;
  received.Count = stream.ReadIntFixedBits(3, false);
  for (int i = 0; i < received.Count; ++i) {
    received.Inputs[i].DecodeInput(stream, i == 0 ? nullptr : &received.Inputs[i - 1]);
  }
  return received;
}

bool VornPlayer::ReadHasState(HuxBitStream& stream) {
  const bool hasState = stream.ReadBit();
  if (NetworkMetric* metrics = GetSession().GetNetworkMetrics(); metrics && !hasState) {
    metrics->ColorOfEntry = StateMetric::OnlyInputs;
  }
  return hasState;
}

void VornPlayer::DecodeToState(HuxBitStream& stream, int serverFrame, int offset,
                               StateSyncResult& syncResult) {
  VornPlayerState decoded;
  const bool hasState = ReadHasState(stream);
  if (hasState) decoded.Decode(stream);
  const bool hasInputs = stream.ReadBit();
  const ReceivedInputs inputs = hasInputs ? ReadInputs(stream) : ReceivedInputs();

  if (hasState) AcceptServerState(decoded, serverFrame, offset, syncResult);
  if (hasInputs) ForceSetInput(inputs, serverFrame, offset);
  syncResult.AddEntityUpdated(*this);
}

void VornPlayer::DecodeToStateDelta(HuxBitStream& stream, int serverFrame, int offset, int referenceFrame,
                                    StateSyncResult& syncResult) {
  VornPlayerState decoded;
  const bool hasState = ReadHasState(stream);
  if (hasState) decoded.DecodeDelta(stream, *GetStoredState(referenceFrame));
  const bool hasInputs = stream.ReadBit();
  const ReceivedInputs inputs = hasInputs ? ReadInputs(stream) : ReceivedInputs();

  if (hasState) {
    if (LocalPlayer && !GetState(offset).StateEquals(decoded)) {
      GetSession().TrackMainPlayerDesync(GetState(offset).IsHardDesync(decoded));
    }
    AcceptServerState(decoded, serverFrame, offset, syncResult);
    ForgetOldBaselines(referenceFrame, serverFrame);
    // An item that the rules don't know counts as one without statistics.
    if (!GetConfig().GetLootConfig(decoded.PrimaryWeapon)) {
      Console::Line("Decoded invalid primary weapon id {0} ", decoded.PrimaryWeapon);
    }
    if (decoded.SecondaryWeapon != 0 && !GetConfig().GetLootConfig(decoded.SecondaryWeapon)) {
      Console::Line("Decoded invalid secondary weapon id {0} ", decoded.SecondaryWeapon);
    }
  }
  if (hasInputs) ForceSetInput(inputs, serverFrame, offset);
  if (inputs.Count > 0) _lastReceivedInputFrame = serverFrame + inputs.Count - 1;
  syncResult.AddEntityUpdated(*this);
}

// The first input belongs to the frame before the update's. Of other players, the last one is taken to go on
// until now, and those for frames to come wait for their turn. The own player's hands are known better here.
void VornPlayer::ForceSetInput(const ReceivedInputs& received, int baseFrame, int offset) {
  if (received.Count == 0) return Console::Line("Cannot set 0 inputs! for player {0}", GetId());
  const VornInput& last = received.Inputs[received.Count - 1];
  if (!LocalPlayer) last.CopyTo(_lastInput, false);
  for (int i = 0; i < std::max(offset + 1, received.Count); ++i) {
    const int back = offset - i;
    const bool known = i < received.Count;
    if (!known && LocalPlayer) return;
    VornInput input = known ? received.Inputs[i] : last;
    input.Frame = static_cast<std::int16_t>(baseFrame + i - 1);
    if (back >= 0) {
      _inputRingBuffer.PeekTail(back) = input;
    } else if (!LocalPlayer) {
      AddInput(input, true, GetSession().GetFrameCounter());
    }
  }
}

}  // namespace nimbrel::vexmoorcore
