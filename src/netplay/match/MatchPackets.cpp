/*
 * Packs and unpacks input packets, state confirmations and the header in front of state data as
 * bit fields of a HuxBitStream. The stream carries no field names, so each read has to take the
 * same fields, in the same order and width, as its write puts down. Counts are checked before any
 * entry is read, and a bad one throws StreamError.
 */
#include "netplay/match/MatchPackets.h"

namespace nimbrel::netplay {

using hux::HuxBitStream;
using hux::StreamError;

namespace {
constexpr int FrameHeaderBits = 6;
constexpr int CountHeaderBits = 5;
constexpr int InputLeadBits = 6;
}  // namespace

void InputPacket::Write(HuxBitStream& stream, int frame) const {
  stream.WriteInt(frame, FrameHeaderBits, false);
  stream.WriteInt(Inputs.size(), CountHeaderBits, false);
  // Each input gets the next newer one as its reference, the newest gets none. Read has to pair
  // them the same way.
  for (int i = 0; i < Inputs.size(); ++i) Inputs[i].EncodeInput(stream, i == 0 ? nullptr : &Inputs[i - 1]);
}

InputPacket InputPacket::Read(HuxBitStream& stream) {
  InputPacket packet;
  const int frame = stream.ReadInt(FrameHeaderBits, false);
  const int count = stream.ReadInt(CountHeaderBits, false);
  if (count < 1 || count > MaxInputs) throw StreamError("not an input packet");
  for (int i = 0; i < count; ++i) {
    vexmoorcore::VornInput input;
    input.DecodeInput(stream, i == 0 ? nullptr : &packet.Inputs[i - 1]);
    // Only the newest frame is sent: with frame 50 and three inputs they get 50, 49 and 48.
    input.Frame = static_cast<std::int16_t>(frame - i);
    packet.Inputs.push_back(input);
  }
  return packet;
}

void ConfirmedStates::Write(HuxBitStream& stream) const {
  stream.WriteUInt16(static_cast<int>(Entities.size()));
  for (const Entity& entity : Entities) {
    stream.WriteUInt16(entity.Id);
    for (const auto& frame : {entity.StateFrame, entity.InputFrame}) {
      // Only players have these bits. For anything else ReadEntity expects a state frame and no
      // input frame, so the entity has to be filled that way.
      if (entity.IsPlayer) stream.WriteBit(frame.has_value());
      if (frame) stream.WriteInt(*frame, FrameHeaderBits, false);
    }
  }
}

int ConfirmedStates::ReadCount(HuxBitStream& stream) {
  const int count = stream.ReadUInt16();
  if (count > MaxEntities) throw StreamError("not a confirmation");
  return count;
}

ConfirmedStates::Entity ConfirmedStates::ReadEntity(HuxBitStream& stream, int id, bool isPlayer) {
  Entity entity{id, isPlayer};
  if (!isPlayer || stream.ReadBit()) entity.StateFrame = stream.ReadInt(FrameHeaderBits, false);
  if (isPlayer && stream.ReadBit()) entity.InputFrame = stream.ReadInt(FrameHeaderBits, false);
  return entity;
}

void StateHeader::Write(HuxBitStream& stream) const {
  stream.WriteUInt16(Frame);
  stream.WriteBit(InputLead.has_value());
  if (InputLead) stream.WriteIntFixedBits(*InputLead, InputLeadBits, true);
}

StateHeader StateHeader::Read(HuxBitStream& stream) {
  StateHeader header;
  header.Frame = stream.ReadUInt16();
  if (stream.ReadBit()) header.InputLead = stream.ReadIntFixedBits(InputLeadBits, true);
  return header;
}

}  // namespace nimbrel::netplay
