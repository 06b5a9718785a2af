/*
 * Runs the storm: a circle that shrinks step by step and hurts players outside it.
 * GenerateEyeCenterPositions draws a centre for each configured step, and the session supplies the
 * centres later by step number. FixedUpdate advances phase, step and circle in the state of the
 * simulated frame, then checks the players against that circle. Phase, step and counter live in
 * the state, so a rewind resumes from the values of that frame.
 */
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"

#include <algorithm>

#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

namespace {

constexpr int MostRedraws = 1000;
// Once every step has run out, the damage grows by its base value every five seconds.
constexpr int FramesPerDamageStep = 150;

// Somewhere within reach of the last centre, so that the new circle lies inside the old one.
Vector2D DrawCenter(HuxRandom& random, std::size_t step, const Vector2D& last, const VornConfig& config) {
  // The first circle is centred on the origin and takes no random number.
  if (step == 0) return {};
  if (!config.MovingEye) return last;
  const auto& steps = config.EyeOfTheStormSteps;
  // From radius 100 to 60 the distance is 40, half is 20, and r lies between 20 and 40. The centre
  // thus moves by at least half of the slack and never by more than all of it. This counts on
  // radii that don't grow from step to step.
  const int distance = steps[step - 1].TargetRadius - steps[step].TargetRadius;
  const int half = distance >> 1;
  const int r = half + random.NextInt(distance - half);
  const Fixed angle = FixedMathTrig::Deg2Rad(FixedMath::Create(random.NextInt(360)));
  // r is a plain whole number, so ordinary multiplication keeps the scale of the Fixed sine and
  // cosine.
  return last + Vector2D(r * FixedMathTrig::Sin(angle), r * FixedMathTrig::Cos(angle));
}

bool IsPointFreeOfObstaclesAndWater(const HuxTileContainer& tiles, const Vector2D& point) {
  const int x = FixedMath::ToInt(point.X), y = FixedMath::ToInt(point.Y);
  const VornTileType type = tiles.GetTileTypeData(x, y);
  return tiles.GetTileCollisionData(x, y) == HuxTileCollision::None && type != VornTileType::DeepWater &&
         type != VornTileType::ShallowWater;
}

}  // namespace

VornEyeOfTheStorm::VornEyeOfTheStorm(int id) : EntityOf(VornEntityType::EntityTypeEyeOfTheStorm, id, 0) {}

std::vector<Vector2D> VornEyeOfTheStorm::GenerateEyeCenterPositions(HuxRandom& random,
                                                                    const VornConfig& config,
                                                                    const LevelConfig& level) {
  std::vector<Vector2D> centers;
  for (std::size_t step = 0; step < config.EyeOfTheStormSteps.size(); ++step) {
    const Vector2D last = centers.empty() ? Vector2D() : centers.back();
    Vector2D center = DrawCenter(random, step, last, config);
    // After the last redraw the centre is taken even if it is blocked. Each redraw of a moving eye
    // uses up random numbers, so the centres depend on the level's tiles as well as on the seed.
    for (int i = 0; i < MostRedraws && !IsPointFreeOfObstaclesAndWater(level.LevelTiles, center); ++i) {
      center = DrawCenter(random, step, last, config);
    }
    centers.push_back(center);
  }
  return centers;
}

void VornEyeOfTheStorm::SetSessionAndConfig(VornSession& session) {
  // Has to come first: it makes the states and sets the configuration that the lines below read.
  // The session must already have its eye centres.
  EntityOf::SetSessionAndConfig(session);
  VornStormState& state = GetCurrentState();
  state.Radius = TargetRadius(0);
  state.CenterX = TargetCenter(0).X;
  state.CenterY = TargetCenter(0).Y;
}

void VornEyeOfTheStorm::FixedUpdate(int offset, bool /*inRewind*/) {
  if (!GetConfig().EnableEyeOfTheStorm) return;
  VornStormState& state = GetState(offset);
  const int lastStep = static_cast<int>(GetConfig().EyeOfTheStormSteps.size()) - 1;

  if (state.CurrentPhase != StormPhaseDone) {
    ++state.FrameCounter;
    const int length = state.CurrentPhase == StormPhaseIdle
                           ? GetConfig().StormFramesToFirstAnnouncement
                           : GetFramesForPhase(state.CurrentPhase, state.CurrentStep);
    // With a length of 100 the phase changes on its hundredth frame, and the counter starts again
    // from 0.
    if (state.FrameCounter >= length) {
      state.FrameCounter = 0;
      ++state.CurrentPhase;
      // Done is kept only after the last step. Before that, the end of a cooldown announces the
      // next step instead, so CurrentStep never passes the last index.
      if (state.CurrentPhase == StormPhaseDone && state.CurrentStep < lastStep) {
        state.CurrentPhase = StormPhaseAnnounced;
        ++state.CurrentStep;
      }
    } else if (state.CurrentPhase == StormPhaseShrinking) {
      const int step = state.CurrentStep;
      // The circle is worked out from the step's start and target, not from the frame before, so
      // rounding doesn't add up. At frame 25 of 100, t is 0.25, and a radius going from 100 to 60
      // stands at 90.
      const Fixed t = FixedMath::Div(FixedMath::Create(state.FrameCounter), FixedMath::Create(length));
      state.Radius = FixedMath::Lerp(StartRadius(step), TargetRadius(step), t);
      state.CenterX = FixedMath::Lerp(StartCenter(step).X, TargetCenter(step).X, t);
      state.CenterY = FixedMath::Lerp(StartCenter(step).Y, TargetCenter(step).Y, t);
    }
  }
  // Also runs in the Done phase, so the final circle goes on hurting those outside it.
  if (state.CurrentPhase != StormPhaseIdle) CheckPlayersOutsideStorm(state, offset);
}

void VornEyeOfTheStorm::CheckPlayersOutsideStorm(const VornStormState& state, int offset) {
  const int frame = GetSession().GetFrameCounter();
  const std::int64_t multiplyFrom = GetConfig().GetFramesBeforeMultiplyingStormDamage();
  // If multiplying starts at frame 9000, the factor is 1 up to 9149, 2 from 9150 and 3 from 9300.
  const int multiplier =
      frame <= multiplyFrom ? 1 : 1 + static_cast<int>((frame - multiplyFrom) / FramesPerDamageStep);
  const int charge = GetConfig().Stat(VornLootType::Storm, ItemStateType::FrameCountCharge);

  const auto& players = GetSession().GetAllPlayers();
  for (auto it = players.rbegin(); it != players.rend(); ++it) {
    VornPlayer& player = **it;
    VornPlayerState& playerState = player.GetState(offset);
    if (playerState.Health <= 0) continue;
    if (!InStorm(playerState.Position, state)) {
      // Back inside, the wait is forgotten, so a player who steps out again gets the full charge
      // time.
      VornPlayer::ClearStormTimer(playerState);
    } else if (playerState.StormTimer == 0) {
      player.ScheduleStormTimer(playerState, charge);
    } else if (frame >= playerState.StormTimer) {
      // The factor scales the percentage before it is turned into damage: 5 percent at factor 3 is
      // 15 percent.
      const int percentage = GetConfig().Stat(VornLootType::Storm, ItemStateType::DamagePercentage);
      player.Damage(playerState, GetConfig().GetPercentageDamage(multiplier * percentage, player), GetId(),
                    VornLootType::Storm, playerState.Position, nullptr, offset);
      // With the timer cleared, the next frame outside schedules a new one, which spaces the hits
      // by the charge time.
      VornPlayer::ClearStormTimer(playerState);
    }
  }
}

bool VornEyeOfTheStorm::InStorm(const Vector2D& position, const VornStormState& state) {
  // Comparing squares saves a root. A player exactly on the edge is not in the storm.
  return position.SqrDistance(state.CenterX, state.CenterY) > FixedMath::Mul(state.Radius, state.Radius);
}

// Measures against the circle that the current step is heading for, not the one that hurts now. A
// player can be outside the safe zone and still unharmed until the circle shrinks.
bool VornEyeOfTheStorm::OutsideSafeZone(const Vector2D& position, const VornStormState& state) const {
  const Fixed radius = TargetRadius(state.CurrentStep);
  return position.SqrDistance(TargetCenter(state.CurrentStep)) > FixedMath::Mul(radius, radius);
}

const Vector2D& VornEyeOfTheStorm::GetCurrentTargetCenter(int offset) const {
  return TargetCenter(GetState(offset).CurrentStep);
}

Fixed VornEyeOfTheStorm::GetCurrentTargetRadius(int offset) const {
  return TargetRadius(GetState(offset).CurrentStep);
}

bool VornEyeOfTheStorm::IsActive(int offset) const {
  return GetConfig().EnableEyeOfTheStorm && GetState(offset).CurrentPhase != StormPhaseIdle;
}

int VornEyeOfTheStorm::GetFramesForPhase(int phase, int step) const {
  const VornStormStepConfig& config = GetConfig().EyeOfTheStormSteps[static_cast<std::size_t>(step)];
  switch (phase) {
    case StormPhaseAnnounced:
      return config.DelayFramesAfterAnnouncement;
    case StormPhaseShrinking:
      return config.FramesToReachTargetRadius;
    default:
      return config.FramesBeforeNextAnnouncement;
  }
}

int VornEyeOfTheStorm::GetFramesLeftOfThisPhase(const VornStormState& state) const {
  return GetFramesForPhase(state.CurrentPhase, state.CurrentStep) - state.FrameCounter;
}

std::string_view VornEyeOfTheStorm::GetPhaseName(int phase) {
  // The order must follow the phase numbers, which index it unchecked; only 0 to 4 are allowed.
  static constexpr std::string_view names[] = {"Idle", "Announced", "Shrinking", "Cooldown", "Done"};
  return names[phase];
}

// Step 0 has no predecessor and starts at its own target, so the circle keeps its size during the
// first shrinking.
Fixed VornEyeOfTheStorm::StartRadius(int step) const {
  return TargetRadius(std::max(step - 1, 0));
}
Fixed VornEyeOfTheStorm::TargetRadius(int step) const {
  return FixedMath::Create(GetConfig().EyeOfTheStormSteps[static_cast<std::size_t>(step)].TargetRadius);
}
const Vector2D& VornEyeOfTheStorm::StartCenter(int step) const {
  return TargetCenter(std::max(step - 1, 0));
}
const Vector2D& VornEyeOfTheStorm::TargetCenter(int step) const {
  return GetSession().GetEyeCenterPositions()[static_cast<std::size_t>(step)];
}

}  // namespace nimbrel::vexmoorcore
