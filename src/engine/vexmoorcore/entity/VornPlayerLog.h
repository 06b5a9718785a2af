#pragma once
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornReplay.h"

namespace nimbrel::vexmoorcore {

// Every input of a match, each packed as a change against the one before it.
struct VornPlayer::InputLog {
  // Seven minutes take about 9 KB.
  InputLog() { Stream.Reserve(16 << 10); }

  void Add(const VornInput& input) {
    input.EncodeInput(Stream, Count == 0 ? nullptr : &Last);
    Last = input;
    ++Count;
  }
  VornInputLog Finish() {
    Stream.WriteInt32AtStart(Count);
    Stream.ResetBitIndex();
    return VornInputLog::Decode(Stream);
  }

  HuxBitStream Stream;
  VornInput Last;
  int Count = 0;
};

}  // namespace nimbrel::vexmoorcore
