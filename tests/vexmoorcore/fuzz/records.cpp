// Every record of a match is read from bytes that anybody may have sent. Whatever was read must also be
// possible to write.
#include <cstddef>
#include <cstdint>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornPlayerInfo.h"
#include "engine/vexmoorcore/events/VornEvent.h"
#include "engine/vexmoorcore/io/VornInput.h"
#include "engine/vexmoorcore/state/GearStates.h"
#include "engine/vexmoorcore/state/MobStates.h"
#include "engine/vexmoorcore/state/VornPlayerState.h"
#include "engine/vexmoorcore/state/WorldStates.h"

namespace {
using namespace nimbrel::vexmoorcore;

// Takes a full state and then a change against it from the same bytes, and writes both forms
// again. The change is written against the same base that it was read with.
template <class S>
void ReadState(HuxBitStream& in, HuxBitStream& out) {
  S full, changed;
  full.Decode(in);
  changed.DecodeDelta(in, full);
  changed.Encode(out);
  changed.EncodeDelta(out, full);
}

struct Nobody : EventReceiver {
  int GetId() const override { return 0; }
  int GetTeam() const override { return 0; }
  const Vector2D* GetPositionOf(int) const override { return nullptr; }
  Result GetResult(int) const override { return {}; }
};

void ReadEvents(HuxBitStream& in, HuxBitStream& out) {
  std::vector<VornEvent> events;
  DecodeAllEvents(in, events);
  // Both passes are needed, since an event is written in just one of the two blocks.
  for (const bool reliable : {true, false}) EncodeAllEvents(out, events, Nobody(), reliable);
}

void ReadInputs(HuxBitStream& in, HuxBitStream& out) {
  VornInput first, second;
  first.DecodeInput(in, nullptr);
  // The second input is a change against the first, so writing it needs the same predecessor.
  second.DecodeInput(in, &first);
  second.EncodeInput(out, &first);
}

void ReadInfo(HuxBitStream& in, HuxBitStream& out) {
  VornPlayerInfo::Decode(in).Encode(out);
}

// The position in this table is what the first byte of the data selects. Moving an entry gives
// saved inputs another reader, so new ones belong at the end.
constexpr void (*Readers[])(HuxBitStream&, HuxBitStream&) = {
    ReadState<VornPlayerState>,
    ReadState<LootState>,
    ReadState<BreakableState>,
    ReadState<HouseState>,
    ReadState<ShrineState>,
    ReadState<VornSmallMobState>,
    ReadState<VornSawBowState>,
    ReadState<VornThrownProjectileState>,
    ReadState<VornBearTrapState>,
    ReadState<VornHealingTotemState>,
    ReadEvents,
    ReadInputs,
    ReadInfo,
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  // Without a first byte there is nothing to select with, and size - 1 would wrap around.
  if (size == 0) return 0;
  Console::SetSink([](std::string_view) {});
  HuxBitStream in({data + 1, size - 1}), out;
  try {
    // With 13 readers, a first byte of 23 selects entry 10, ReadEvents. A StreamError is the
    // expected answer to bad bytes; other exceptions leave the function and end the run.
    Readers[data[0] % std::size(Readers)](in, out);
  } catch (const StreamError&) {
  }
  return 0;
}
