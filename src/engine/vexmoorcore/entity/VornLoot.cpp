#include "engine/vexmoorcore/entity/VornLoot.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

std::string VornLoot::ToString() const {
  return fmt::format("Loot[{0}]", GetId());
}

void VornLoot::FixedUpdate(int offset, bool /*inRewind*/) {
  if (SkipLocalClientUpdate(GetSession().GetFrameCounter())) return;
  LootState& state = GetState(offset);
  if (state.Count >= 1 && state.SpawnTime < SpawnTimeRequired) ++state.SpawnTime;
}

bool VornLoot::IncludeEntity(const VornPlayer& forPlayer, int lastConfirmedFrame) {
  if (HasRecentlySentState(forPlayer.GetRecentlySentEntityStates(), ResendAfterFrames)) return false;
  if (lastConfirmedFrame >= 0) {
    const LootState* known = GetStoredState(lastConfirmedFrame);
    if (!known) {
      Console::Line("ERROR, state confirmed is null at frame {0} target loot {1}, checking player {2}",
                    lastConfirmedFrame, ToString(), forPlayer.ToString());
    } else if (known->Count < 1) {
      return false;  // who knows that it is gone need not hear it again
    }
  }
  return true;
}

void VornLoot::PickedUp(int offset, int pickUpCount, int pickedUpByPlayer) {
  LootState& state = GetState(offset);
  state.Count = std::max(state.Count - pickUpCount, 0);
  // A client may find out while it simulates again, and then without the loot, whose newer frames would keep
  // what is gone. The server says no more of it to who had that right.
  for (int newer = offset - 1; newer >= 0; --newer) {
    GetState(newer).Count = std::min(GetState(newer).Count, state.Count);
  }
  if (GetSession().IsServer()) {
    GetSession().AddVornEvent(PickupEvent{.PlayerId = pickedUpByPlayer,
                                          .PickupType = state.LootType,
                                          .X = state.Position.X,
                                          .Y = state.Position.Y});
  }
}

}  // namespace nimbrel::vexmoorcore
