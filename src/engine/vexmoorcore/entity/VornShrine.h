#pragma once
#include <vector>

#include "engine/vexmoorcore/entity/EntityOf.h"
#include "engine/vexmoorcore/state/WorldStates.h"

namespace nimbrel::vexmoorcore {

enum class ShrineActivationState { Inactive = 0, Active = 1, Charging = 2, Complete = 3 };

// A structure with pads on the ground. When living players stand on all of them at once it charges, and
// then pays out its loot: once, and nothing can interrupt the charge.
class VornShrine : public EntityOf<ShrineState> {
 public:
  VornShrine(int id, const ShrineConfig& config, std::vector<LootState> lootToCreate, int frameToStart);
  std::string ToString() const override;
  // A key shrine, which doesn't stand in anybody's way.
  virtual bool TakesKeys() const { return false; }
  // Whether the player's team has what it costs.
  virtual bool CanBeOpenedBy(const VornPlayer& /*player*/, int /*offset*/) const { return true; }

  const std::vector<Vector2D>& GetInteractionPoints() const { return _config.InteractionPoints; }
  ShrineActivationState GetActivationState(int offset) const;
  bool IsCurrentlyActive() const { return GetSession().GetFrameCounter() >= _frameToStart; }
  // Players in the box around all pads; shares the session's result list.
  std::vector<VornEntity*>& GetPlayersClose(int offset) const;
  bool IsStandingOnPoint(const Vector2D& pad, const Vector2D& position) const;
  bool IsStandingOnPoint(int index, int offset) const;
  bool IsStandingOnAnyPoints(const Vector2D& position) const;
  bool IsInteractionPointSatisfied(int index, int offset) const;
  // The pad whose whole-tile coordinates these are, or -1.
  int GetInteractionPointIndexAt(int x, int y) const;
  // A pad on which neither of the two stands, searched from the last; null when there is none.
  const Vector2D* GetAvailableSlot(const Vector2D* friend1, const Vector2D* friend2,
                                   bool avoidFirstFree) const;

  Vector2D GetSpatialPosition(int /*offset*/) const override { return _config.ShrineCenter; }
  void FixedUpdate(int offset, bool inRewind) override;
  bool ShouldUpdate(int /*currentFrame*/) const override { return true; }
  bool IncludeEntity(const VornPlayer& forPlayer, int lastConfirmedFrame) override;

 protected:
  void SetPadSize(Fixed halfWidth, Fixed halfHeight);
  void DropLoot(int offset);
  // The players on the pads, pad by pad; empty unless every pad has one.
  const std::vector<VornPlayer*>& GetSatisfyingPlayers(const std::vector<VornEntity*>& playersNearby,
                                                       int offset) const;
  virtual VornPlayer* GetSatisfyingPlayer(const Vector2D& pad, const std::vector<VornEntity*>& playersNearby,
                                          int offset) const;
  int GetFrameToStart() const { return _frameToStart; }

 private:
  const Vector2D& GetPad(int index) const {
    return _config.InteractionPoints[static_cast<std::size_t>(index)];
  }
  void AddPathfinderCollision();

  const ShrineConfig& _config;
  std::vector<LootState> _lootToCreate;
  Vector2D _boxCenter, _boxExtent;
  int _frameToStart;
  Fixed _padHalfWidth = FixedMath::One;
  Fixed _padHalfHeight = FixedMath::One;
  mutable std::vector<VornPlayer*> _interactingPlayers;
};

// Opened with a team's keys. Leaving a pad stops the charge; each charge that completes is paid for, and the
// shrine is ready again.
class VornKeyShrine final : public VornShrine {
 public:
  VornKeyShrine(int id, const ShrineConfig& config, std::vector<LootState> lootToCreate, int frameToStart);
  bool TakesKeys() const override { return true; }
  // On a client always true of enemies, who may have keys that it doesn't know of.
  bool CanBeOpenedBy(const VornPlayer& player, int offset) const override;
  void FixedUpdate(int offset, bool inRewind) override;
  // Client: the server says that somebody has paid. Of the own team that is known already.
  void OnLootDropped();

  // When the last charge ended that was paid for; 0 before.
  int LastPaidFrame = 0;

 protected:
  VornPlayer* GetSatisfyingPlayer(const Vector2D& pad, const std::vector<VornEntity*>& playersNearby,
                                  int offset) const override;

 private:
  // Whether it is known what all who are here can pay. A client otherwise takes the server's word.
  bool CanForesee(const std::vector<VornEntity*>& playersNearby, int offset) const;
};

}  // namespace nimbrel::vexmoorcore
