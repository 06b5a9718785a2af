/*
 * Leaves the stream untouched for a storm: both full forms only print to the console, and the
 * delta forms go through them.
 */
#include "engine/vexmoorcore/state/WorldStates.h"

#include "engine/hux/util/Console.h"

namespace nimbrel::vexmoorcore {

void VornStormState::Encode(HuxBitStream&) const {
  Console::Line("Encoding Storm! Should not happen, it is deterministic and should not be synced!");
}
// The reference plays no part, since there is no difference to write.
void VornStormState::EncodeDelta(HuxBitStream& stream, const VornStormState&) const {
  Encode(stream);
}
void VornStormState::Decode(HuxBitStream&) {
  Console::Line("Decoding Storm! Should not happen, it is deterministic and should not be synced!");
}
void VornStormState::DecodeDelta(HuxBitStream& stream, const VornStormState&) {
  Decode(stream);
}

}  // namespace nimbrel::vexmoorcore
