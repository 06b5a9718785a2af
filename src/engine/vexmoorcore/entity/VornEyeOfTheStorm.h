#pragma once
#include <string_view>

#include "engine/vexmoorcore/entity/EntityOf.h"
#include "engine/vexmoorcore/state/WorldStates.h"

namespace nimbrel::vexmoorcore {

// The shrinking circle outside which everybody is hurt. Every side computes it from the match's seed and
// rules; it is never sent. Each step of the storm is announced, shrinks to its target and rests.
class VornEyeOfTheStorm final : public EntityOf<VornStormState> {
 public:
  static constexpr int StormPhaseIdle = 0;
  static constexpr int StormPhaseAnnounced = 1;
  static constexpr int StormPhaseShrinking = 2;
  static constexpr int StormPhaseCooldown = 3;
  static constexpr int StormPhaseDone = 4;

  explicit VornEyeOfTheStorm(int id);
  std::string ToString() const override { return "Storm"; }

  // One centre for each step. These are a match's first random draws.
  static std::vector<Vector2D> GenerateEyeCenterPositions(HuxRandom& random, const VornConfig& config,
                                                          const LevelConfig& level);

  void SetSessionAndConfig(VornSession& session) override;
  void FixedUpdate(int offset, bool inRewind) override;
  Vector2D GetSpatialPosition(int /*offset*/) const override { return {}; }
  bool HasSpatialPosition() const override { return false; }
  bool ShouldUpdate(int /*currentFrame*/) const override { return true; }
  bool IncludeEntity(const VornPlayer&, int) override { return false; }

  // Strictly outside the circle as it is now, and outside the circle that this step shrinks to.
  static bool InStorm(const Vector2D& position, const VornStormState& state);
  bool OutsideSafeZone(const Vector2D& position, const VornStormState& state) const;
  const Vector2D& GetCurrentTargetCenter(int offset) const;
  Fixed GetCurrentTargetRadius(int offset) const;
  bool IsActive(int offset) const;
  static bool ShowTargetCircle(const VornStormState& state) {
    return state.CurrentPhase == StormPhaseAnnounced || state.CurrentPhase == StormPhaseShrinking;
  }
  int GetFramesLeftOfThisPhase(const VornStormState& state) const;
  static std::string_view GetPhaseName(int phase);
  Fixed StartRadius(int step) const;
  Fixed TargetRadius(int step) const;
  const Vector2D& StartCenter(int step) const;
  const Vector2D& TargetCenter(int step) const;

 private:
  int GetFramesForPhase(int phase, int step) const;
  void CheckPlayersOutsideStorm(const VornStormState& state, int offset);
};

}  // namespace nimbrel::vexmoorcore
