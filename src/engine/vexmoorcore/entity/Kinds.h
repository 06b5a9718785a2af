/*
 * Narrows a pointer to an entity by its type number and casts without a runtime check, so the
 * number must match the class. Null or another type gives null.
 */
#pragma once
#include "engine/hux/collision/HuxLayer.h"
#include "engine/vexmoorcore/entity/VornBreakables.h"
#include "engine/vexmoorcore/entity/VornLoot.h"
#include "engine/vexmoorcore/entity/VornMob.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

// Telling entities apart by their type number, which the inner loops do many times in a frame.
namespace nimbrel::vexmoorcore {

inline VornPlayer* AsPlayer(VornEntity* entity) {
  return entity && entity->GetEntityType() == VornEntityType::EntityTypePlayer
             ? static_cast<VornPlayer*>(entity)
             : nullptr;
}
inline VornMob* AsMob(VornEntity* entity) {
  return entity && entity->GetEntityType() == VornEntityType::EntityTypeMob ? static_cast<VornMob*>(entity)
                                                                            : nullptr;
}
inline VornLoot* AsLoot(VornEntity* entity) {
  return entity && entity->GetEntityType() == VornEntityType::EntityTypeLoot ? static_cast<VornLoot*>(entity)
                                                                             : nullptr;
}
// Crates and breakables alike.
inline IVornBreakable* AsBreakable(VornEntity* entity) {
  // A type's index is one bit, 1 << (type - 1): crates (3) give 4, breakables (7) give 64, so one
  // mask tests both. The cast holds only while the mask names nothing but IVornBreakable classes.
  return entity && (entity->GetEntityIndex() & HuxLayer::BreakablesMask)
             ? static_cast<IVornBreakable*>(entity)
             : nullptr;
}

}  // namespace nimbrel::vexmoorcore
