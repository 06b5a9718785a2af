/*
 * Keeps a player's gear effects in order of age, the newest last, and judges how far two states of
 * a player lie apart.
 */
#include "engine/vexmoorcore/state/VornPlayerState.h"

#include "engine/hux/math/FixedMath.h"

namespace nimbrel::vexmoorcore {

void VornPlayerState::AddActiveGear(int ownerId, int gearType, int framesToLive) {
  if (ActiveGear.full()) ActiveGear.erase(0);
  ActiveGear.push_back({ownerId, gearType, framesToLive});
}

void VornPlayerState::RemoveActiveGearOfType(int gearType) {
  // From the back, so that an erase moves only entries that have been looked at already.
  for (int i = ActiveGear.size() - 1; i >= 0; --i) {
    if (ActiveGear[i].GearType == gearType) ActiveGear.erase(i);
  }
}

int VornPlayerState::GetActiveGearIndexForType(int gearType) const {
  for (int i = ActiveGear.size() - 1; i >= 0; --i) {
    if (ActiveGear[i].GearType == gearType) return i;
  }
  return -1;
}

bool VornPlayerState::IsHardDesync(const VornPlayerState& other) const {
  // Two whole units, on either axis alone; a distance of exactly 2 still passes.
  constexpr Fixed Visible = 2 * FixedMath::One;
  return FixedMath::Abs(Position.X - other.Position.X) > Visible ||
         FixedMath::Abs(Position.Y - other.Position.Y) > Visible || PrimaryWeapon != other.PrimaryWeapon ||
         SecondaryWeapon != other.SecondaryWeapon;
}

}  // namespace nimbrel::vexmoorcore
