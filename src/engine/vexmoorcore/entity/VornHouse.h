/*
 * Joins the fixed tiles of a house with a state per frame that records its opened doors.
 * VornPlayer::OpenHouseDoor marks a door in that state and IsDoorOpen reads it back.
 */
#pragma once
#include "engine/vexmoorcore/entity/EntityOf.h"
#include "engine/vexmoorcore/state/WorldStates.h"

namespace nimbrel::vexmoorcore {

// A house and which of its doors have been opened. A player who stands in a doorway opens it for good.
class VornHouse final : public EntityOf<HouseState> {
 public:
  VornHouse(int id, int frameCreated, const HouseTileGroup& group, std::optional<Vector2D> averagePosition)
      : EntityOf(VornEntityType::EntityTypeHouse, id, frameCreated),
        _houseGroup(group),
        _averagePosition(averagePosition) {}
  std::string ToString() const override;

  const HouseTileGroup& GetTileGroup() const { return _houseGroup; }
  bool IsDoorOpen(int index, int offset) const { return GetState(offset).IsDoorOpen(index); }
  // Without an average position this is a default vector, so ask HasSpatialPosition first.
  Vector2D GetSpatialPosition(int /*offset*/) const override { return _averagePosition.value_or(Vector2D()); }
  bool HasSpatialPosition() const override { return _averagePosition.has_value(); }
  void FixedUpdate(int, bool) override {
    // A door that a client opened by prediction does not stay open on its word alone.
    if (GetSession().IsClient()) RevertToLastDecodedServerStateAfterFrames(PredictionLastsFrames);
  }
  bool IncludeEntity(const VornPlayer&, int lastConfirmedFrame) override {
    // Sent only while the receiver's last confirmed frame holds something different.
    return !SameStateSinceLastConfirmed(lastConfirmedFrame);
  }

 private:
  // Held by reference, so the tiles must outlive the house.
  const HouseTileGroup& _houseGroup;
  std::optional<Vector2D> _averagePosition;
};

}  // namespace nimbrel::vexmoorcore
