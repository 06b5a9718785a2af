#pragma once
#include "engine/vexmoorcore/entity/EntityOf.h"
#include "engine/vexmoorcore/state/WorldStates.h"

namespace nimbrel::vexmoorcore {

// An item lying in the world. It can be picked up 30 frames after it appeared, until its count is 0.
class VornLoot final : public EntityOf<LootState> {
 public:
  static constexpr int SpawnTimeRequired = 30;
  // The server repeats itself this many frames later to who hasn't confirmed.
  static constexpr int ResendAfterFrames = 15;

  VornLoot(int id, int frameCreated) : EntityOf(VornEntityType::EntityTypeLoot, id, frameCreated) {}
  std::string ToString() const override;

  Vector2D GetSpatialPosition(int offset) const override { return GetState(offset).Position; }
  void FixedUpdate(int offset, bool inRewind) override;
  bool IncludeEntity(const VornPlayer& forPlayer, int lastConfirmedFrame) override;
  void PickedUp(int offset, int pickUpCount, int pickedUpByPlayer);
};

}  // namespace nimbrel::vexmoorcore
