#pragma once
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/gear/PlacedGear.h"
#include "engine/vexmoorcore/entity/gear/ProjectileGear.h"

namespace nimbrel::vexmoorcore {

template <class Gear>
struct GearKind {
  using Type = Gear;
};

// Calls visit(GearKind<Class>{}) with the class that a gear item's entities have. False for an item that
// leaves none.
template <class Visit>
bool VisitGearKind(int gearType, Visit&& visit) {
  switch (gearType) {
    case VornLootType::Bow:
      visit(GearKind<VornBow>{});
      return true;
    case VornLootType::Bomb:
      visit(GearKind<VornBomb>{});
      return true;
    case VornLootType::Sawbow:
      visit(GearKind<VornSawBow>{});
      return true;
    case VornLootType::BearTrap:
      visit(GearKind<VornBearTrap>{});
      return true;
    case VornLootType::Magnet:
      visit(GearKind<VornMagnet>{});
      return true;
    case VornLootType::SyrupGun:
      visit(GearKind<VornNetBow>{});
      return true;
    case VornLootType::HealingTotem:
      visit(GearKind<VornHealingTotem>{});
      return true;
    default:
      return false;
  }
}

// 0 for an entity that isn't gear.
inline int GetGearTypeOf(const VornEntity& entity) {
  return entity.GetEntityType() == VornEntityType::EntityTypeGear
             ? static_cast<const VornGear&>(entity).GetGearType()
             : 0;
}

}  // namespace nimbrel::vexmoorcore
