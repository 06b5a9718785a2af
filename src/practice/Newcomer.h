#pragma once
#include <memory>
#include <optional>

#include "engine/hux/pathfinding/Pathfinder.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/onboarding/OnboardingInGameController.h"

namespace nimbrel::vexmoor::practice {

// Somebody's very first match: does what the hints say and nothing before, goes where the arrow points,
// strikes at what stands there and at whom comes near, and keeps out of the storm.
class Newcomer {
 public:
  using State = gameplay::OnboardingInGameController::FirstGameState;

  Newcomer() {
    gameplay::MatchControls::Autopilot = [this](auto& session, auto& input) { Play(session, input); };
  }
  ~Newcomer() { gameplay::MatchControls::Autopilot = nullptr; }

 private:
  using Vector2D = hux::Vector2D;

  void Play(vexmoorcore::VornSession& session, vexmoorcore::VornInput& input) {
    const auto* const tutorial = platform::Node::FindComponent<gameplay::OnboardingInGameController>();
    const auto* const player = session.GetClientMainPlayer();
    if (!tutorial || !player || session.GetFrameCounter() < session.GetConfig().CountDownFrames) return;
    const Vector2D here = player->GetCurrentState().Position;
    // A thumb taps, again and again.
    const bool isDown = session.GetFrameCounter() % 8 < 4;
    if (tutorial->GetState() == State::ShowingMovePlayer) Go(input, Vector2D::Tiles(0, 1));
    if (tutorial->GetState() == State::ShowingAttackMovement) input.PrimaryAttackButton = isDown;
    if (tutorial->GetState() != State::ShowEverything) return;

    const auto enemy = FindEnemy(session, *player);
    const auto& target = tutorial->GetTarget();
    // Half of the bar gone, the arrow counts for more than a fight.
    const bool isHurt = 2 * player->GetCurrentState().Health <= session.GetConfig().GetMaxHealth(*player);
    if (const auto shelter = FindShelter(session, here)) {
      Walk(session, input, here, *shelter);
    } else if (enemy && !(isHurt && target)) {
      Walk(session, input, here, *enemy);
    } else if (target) {
      Walk(session, input, here, *target);
    }
    const auto isClose = [&](const std::optional<Vector2D>& place) {
      return place && here.Distance(*place) < 2 * hux::FixedMath::One;
    };
    input.PrimaryAttackButton = isDown && (isClose(enemy) || isClose(target));
    // What lies there is offered by buttons.
    input.SwapPrimaryWeapon = input.SwapSecondaryWeapon = !isDown && isClose(target);
  }

  static void Go(vexmoorcore::VornInput& input, const Vector2D& way) {
    if (way.EqualsZero()) return;
    input.JoystickStrength = vexmoorcore::VornInput::MaxStrengthNumber;
    input.JoystickRotation = static_cast<std::uint8_t>(vexmoorcore::VornInput::GetRotation(way));
  }

  // Around what stands in the way, as anybody would.
  void Walk(vexmoorcore::VornSession& session, vexmoorcore::VornInput& input, const Vector2D& here,
            const Vector2D& target) {
    if (!_ways)
      _ways = std::make_unique<hux::Pathfinder>(session.GetLevelConfig().LevelTiles, hux::FixedMath::One);
    if (session.GetFrameCounter() >= _nextLook) {
      _nextLook = session.GetFrameCounter() + 15;
      _path = _ways->FindPath(here, target, session.GetPathRequests().GetBlockedPoints(),
                              _ways->GetStaticPenaltyTree(), 0);
    }
    Vector2D next = target;
    if (_path) {
      const Vector2D middle(hux::FixedMath::Half, hux::FixedMath::Half);
      while (_path->size() > 1 && here.Distance(_path->front() + middle) < hux::FixedMath::One)
        _path->erase(_path->begin());
      if (_path->size() > 1) next = _path->front() + middle;
    }
    Go(input, next - here);
  }

  static std::optional<Vector2D> FindEnemy(const vexmoorcore::VornSession& session,
                                           const vexmoorcore::VornPlayer& player) {
    std::optional<Vector2D> nearest;
    const Vector2D here = player.GetCurrentState().Position;
    for (const vexmoorcore::VornPlayer* other : session.GetAllPlayers()) {
      const auto& state = other->GetCurrentState();
      if (state.Team == player.GetCurrentState().Team || state.Health < 1 || state.Eliminated) continue;
      // Nobody can strike in deep water, or stay there for long.
      if (IsDeepWater(session, state.Position)) continue;
      if (!other->HasRecentUpdate(session.GetFrameCounter(), 30)) continue;
      const auto distance = here.Distance(state.Position);
      if (distance < 5 * hux::FixedMath::One && (!nearest || distance < here.Distance(*nearest)))
        nearest = state.Position;
    }
    return nearest;
  }

  static bool IsDeepWater(const vexmoorcore::VornSession& session, const Vector2D& place) {
    return session.GetLevelConfig().LevelTiles.GetTileTypeAtWorld(place.X, place.Y) ==
           hux::VornTileType::DeepWater;
  }

  // The circle that the storm leaves is on the ground and on the map. A bar shows who is about to drown.
  static std::optional<Vector2D> FindShelter(const vexmoorcore::VornSession& session, const Vector2D& here) {
    const auto* const storm = session.GetStorm();
    if (!storm) return std::nullopt;
    const auto& state = storm->GetCurrentState();
    const bool isComing = vexmoorcore::VornEyeOfTheStorm::ShowTargetCircle(state);
    const Vector2D center =
        isComing ? storm->GetCurrentTargetCenter(0) : Vector2D(state.CenterX, state.CenterY);
    const hux::Fixed radius = isComing ? storm->GetCurrentTargetRadius(0) : state.Radius;
    const bool isSafe =
        here.Distance(center) + 4 * hux::FixedMath::One < radius && !IsDeepWater(session, here);
    return isSafe ? std::nullopt : std::optional(center);
  }

  std::unique_ptr<hux::Pathfinder> _ways;
  std::optional<std::vector<Vector2D>> _path;
  int _nextLook = 0;
};

}  // namespace nimbrel::vexmoor::practice
