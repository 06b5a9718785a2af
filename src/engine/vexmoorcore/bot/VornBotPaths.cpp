#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/bot/VornBot.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

namespace {

constexpr int FramesBetweenSearches = 30;
constexpr Fixed LineOfSight = 120 * FixedMath::One;  // squared

// Whole tiles from -half up to, but without, half. X is drawn before Y.
Vector2D DrawOffset(HuxRandom& random, int range, int half) {
  const int x = random.NextInt(range) - half;
  const int y = random.NextInt(range) - half;
  return Vector2D::Tiles(x, y);
}

}  // namespace

// --- Where to go ---

template <class Target>
void VornBot::FindWaypoint(int action, Target target) {
  if (_waitingForPathfinderId) {
    CheckIfPathIsReady(action);
  } else {
    SearchForWaypoint(action, target());
  }
}

void VornBot::FindWaypointToPosition(int action, const Vector2D& target) {
  FindWaypoint(action, [&] { return target; });
}

void VornBot::FindOtherPlayerWaypoint(int action, const VornEntity& entity) {
  FindWaypoint(action,
               [&] { return entity.GetSpatialPosition(0) + DrawOffset(_session.GetBotRandom(), 5, 2); });
}

void VornBot::FindPointOfInterestWaypoint(int action) {
  const auto& points = _session.GetLevelConfig().PointsOfInterests;
  FindWaypoint(action, [&] {
    return points[static_cast<std::size_t>(_cachedPointOfInterestIndex)] +
           DrawOffset(_session.GetBotRandom(), 20, 10);
  });
}

// About 30 tiles towards the middle of the storm, give or take 35.
void VornBot::FindRandomCloseWaypoint() {
  FindWaypoint(RunningRandomlyClose, [&] {
    const VornStormState& storm = _session.GetStorm()->GetCurrentState();
    Vector2D direction = Vector2D(storm.CenterX, storm.CenterY) - Position();
    direction.Normalize();  // stays nothing at the centre itself
    return Position() + direction * 30 + DrawOffset(_session.GetBotRandom(), 70, 35);
  });
}

// Anywhere in a square of 4/3 of the next circle's radius around its centre.
void VornBot::FindNewRandomWaypoint(int action) {
  FindWaypoint(action, [&] {
    const VornEyeOfTheStorm& storm = *_session.GetStorm();
    const Fixed radius = storm.GetCurrentTargetRadius(0);
    const int range = FixedMath::ToInt(4 * radius / 3);
    const Fixed corner = 4 * radius / -6;
    return storm.GetCurrentTargetCenter(0) + Vector2D(corner, corner) +
           DrawOffset(_session.GetBotRandom(), range, 0);
  });
}

// --- Asking for paths ---

void VornBot::SearchForWaypoint(int action, const Vector2D& target) {
  if (_pathFinderRefresher < FramesBetweenSearches) return;
  _pathFinderRefresher = 0;
  if (!IsValidPositionForPathfinding(target)) {
    AvoidCurrentActionAndRunRandomly(action);
    return;
  }
  _waitingForPathfinderId = _session.GetPathRequests().Search(Position(), target);
  _searchingForWaypointState = action;
}

void VornBot::CheckIfPathIsReady(int action) {
  if (_searchingForWaypointState != action) ClearSearchState();
  auto result = TakePath();
  if (!result) return;
  _shortWaypoints.clear();
  _stuckCounter = _pathLineOfSightLostCounter = 0;
  _waypoints = std::move(result->PathCalculated);
  // Who only strolls about without a path stands still until there is something better to do.
  if (!_waypoints && action != RunningRandomlyClose) {
    AvoidCurrentActionAndRunRandomly(action);
    return;
  }
  _currentAction = action;
  if (action == RunningToStormCenter) _lastFailedAction = HangingAround;
}

std::optional<PathfinderRequest> VornBot::TakePath() {
  if (!_waitingForPathfinderId) return std::nullopt;
  auto result = _session.GetPathRequests().TakeResult(*_waitingForPathfinderId);
  if (result) _waitingForPathfinderId.reset();
  return result;
}

void VornBot::AvoidCurrentActionAndRunRandomly(int action) {
  ResetWaypointsAndStates();
  // A stroll is what is left when nothing else can be done: it tries somewhere else the next time.
  if (action != RunningRandomlyClose) _lastFailedAction = action;
  FindRandomCloseWaypoint();
}

void VornBot::ClearSearchState() {
  // One that has been answered already would be kept for good.
  if (!TakePath() && _waitingForPathfinderId) _session.GetPathRequests().Cancel(*_waitingForPathfinderId);
  _waitingForPathfinderId.reset();
  _searchingForWaypointState = HangingAround;
}

// A detour, for who is stuck. It may use the answer to another question.
void VornBot::FindShortWaypointToPosition(Vector2D target) {
  if (!_waitingForPathfinderId) {
    if (IsValidPositionForPathfinding(Position())) {
      _waitingForPathfinderId = _session.GetPathRequests().Search(Position(), target);
    } else {
      ResetWaypointsAndStates();
      ClearSearchState();
    }
    return;
  }
  auto result = TakePath();
  if (!result) return;
  if (result->PathCalculated && !result->PathCalculated->empty()) {
    _shortWaypoints = std::move(*result->PathCalculated);
    return;
  }
  ResetWaypointsAndStates();
  ClearSearchState();
  Console::Line("Failed to find short path for bot id {0} ", _player.GetId());
}

// --- Walking along them ---

void VornBot::FollowWaypoints() {
  constexpr int MostStuckCalls = 20;
  constexpr int MostCallsWithoutSight = 10;
  if (_waypoints->empty()) {
    CheckForPointOfInterestVisited();
    ResetWaypointsAndStates();
    return;
  }
  bool mayBeStuck = true;
  if (!_shortWaypoints.empty() && _shortWaypoints.size() <= 3 &&
      IsObjectInAStraightLineOfSight(_waypoints->front(), true)) {
    _shortWaypoints.clear();
    _stuckCounter = _pathLineOfSightLostCounter = 0;
    mayBeStuck = false;
  }
  const bool onDetour = !_shortWaypoints.empty();
  const Vector2D target = onDetour ? _shortWaypoints.front() : GetNextWaypoint();
  const Fixed distance = Position().SqrDistance(target);

  if (_useShortcut && !onDetour && distance > 4 * WaypointDistance) {
    if (IsObjectInAStraightLineOfSight(target, true)) {
      _pathLineOfSightLostCounter = 0;
    } else if (++_pathLineOfSightLostCounter > MostCallsWithoutSight) {
      _joystick = {};
      FindShortWaypointToPosition(target);
      return;
    }
  }

  // Points are corners of tiles; the way leads through their middle.
  _joystick = target + Vector2D(FixedMath::Half, FixedMath::Half) - Position();
  _joystick.Normalize();
  if (distance <= WaypointDistance) {
    auto& path = onDetour ? _shortWaypoints : *_waypoints;
    path.erase(std::find(path.begin(), path.end(), target));
  } else if (mayBeStuck && CountStuck() > MostStuckCalls) {
    FindShortWaypointToPosition(_waypoints->front());
  }
}

// Skips points when a later one is in sight.
Vector2D VornBot::GetNextWaypoint() {
  constexpr int FarPoint = 5;
  std::vector<Vector2D>& path = *_waypoints;
  _useShortcut = path.size() > FarPoint + 1;
  if (_useShortcut && IsObjectInAStraightLineOfSight(path[FarPoint], true)) {
    path.erase(path.begin(), path.begin() + FarPoint);
    return path.front();
  }
  if (path.size() > 1 && IsObjectInAStraightLineOfSight(path.back(), true)) {
    _useShortcut = true;
    // The later half stays, should the end get out of sight.
    path.erase(path.begin(), path.begin() + static_cast<std::ptrdiff_t>((path.size() - 1) / 2));
    return path.back();
  }
  return path.front();
}

void VornBot::CheckForPointOfInterestVisited() {
  if (_currentAction != RunningToPointOfInterest || _cachedPointOfInterestIndex < 0) return;
  _pointsOfInterestVisited[static_cast<std::size_t>(_cachedPointOfInterestIndex)] = true;
  _cachedPointOfInterestIndex = -1;
}

// The calls since the bot last got ahead.
int VornBot::CountStuck() {
  if (_myOldPosition.SqrDistance(Position()) < StuckDistance) return ++_stuckCounter;
  _myOldPosition = Position();
  return _stuckCounter = 0;
}

// Whoever pushes at something without getting ahead was misled by what it saw, and would be again: what is in
// sight of a point need not be open to a body. So for a while it goes by path alone.
void VornBot::GetUnstuck() {
  constexpr int MostCalls = 15, WithoutSight = 60;
  if (_callsWithoutSight > 0) --_callsWithoutSight;
  if (_pushingFrom.SqrDistance(Position()) >= FixedMath::One) {
    _pushingFrom = Position();
    _pushingCounter = 0;
  } else if (_joystick.NotZero() && ++_pushingCounter > MostCalls) {
    if (_pushingCounter % MostCalls == 1) {
      if (_currentAction != RunningRandomlyClose) _lastFailedAction = _currentAction;
      ResetWaypointsAndStates();
      _callsWithoutSight = WithoutSight;
    }
    JumpFromCorner();
  }
}

// Between two cliffs a jump begins only from a run at both.
void VornBot::JumpFromCorner() {
  const HuxTileContainer& tiles = _session.GetLevelConfig().LevelTiles;
  const int x = FixedMath::ToInt(Position().X), y = FixedMath::ToInt(Position().Y);
  if (tiles.GetTileTypeData(x, y) != VornTileType::CliffEdge) return;
  const auto cliff = [&](int dx, int dy) {
    return tiles.GetTileTypeData(x + dx, y + dy) == VornTileType::Cliff ? 1 : 0;
  };
  const Vector2D corner = Vector2D::Tiles(cliff(1, 0) - cliff(-1, 0), cliff(0, 1) - cliff(0, -1));
  if (corner.X == 0 || corner.Y == 0) return;
  _joystick = corner;
  _joystick.Normalize();
}

// --- Straight on ---

bool VornBot::IsObjectInAStraightLineOfSight(const Vector2D& object, bool shortcutCheck) {
  if (_callsWithoutSight > 0 || (!shortcutCheck && InsideStorm(object))) return false;
  const Vector2D& position = Position();
  if (position.SqrDistance(object) >= LineOfSight) return false;
  // Looking from half a tile beside now and then keeps the bot from scraping along a corner for ever.
  HuxRandom& random = _session.GetBotRandom();
  const Fixed x = position.X + (random.NextLong(3) - 1) * FixedMath::Half;
  const Fixed y = position.Y + (random.NextLong(3) - 1) * FixedMath::Half;
  return HuxTileCollider::GetCollisionTilesAlongBresenhamLine(
             FixedMath::ToInt(x), FixedMath::ToInt(y), FixedMath::ToInt(object.X), FixedMath::ToInt(object.Y),
             _session.GetLevelConfig().LevelTiles) == 0;
}

void VornBot::RunToObjectInStraightLine(const Vector2D& object, int newState) {
  _stuckCounter = _pathLineOfSightLostCounter = 0;
  _waypoints.reset();
  _shortWaypoints.clear();
  const bool swimming = InDeepWater(Position());
  if (newState == RunningStraightToEnemy && InDeepWater(object)) {
    if (!swimming && _personality.GearAttackSkill > 40) {
      // Shoots from the shore.
      _joystick = {};
      _currentAction = newState;
      return;
    }
    if (swimming && GetTenthsOfHealth() <= 2) {
      ResetWaypointsAndStates();
      return;
    }
  }
  if (!swimming && HasArrived(object, newState)) {
    ResetWaypointsAndStates();
    return;
  }
  _joystick = object - Position();
  _joystick.Normalize();
  _currentAction = newState;
}

bool VornBot::HasArrived(const Vector2D& object, int newState) const {
  const Fixed distance = Position().SqrDistance(object);
  if (newState == RunningStraightToEnemy) {
    // Who is good at held attacks strikes from further away.
    const Fixed reach = _personality.HeavyAttackSkill > 40 ? 16 * FixedMath::One : 9 * FixedMath::One;
    if (distance < reach) return true;
  }
  if (newState == RunningStraightToHumanFriends && distance <= 7 * WaypointDistance) return true;
  return distance <= 2 * WaypointDistance;
}

bool VornBot::InDeepWater(const Vector2D& position) const {
  return _session.GetLevelConfig().LevelTiles.GetTileTypeAtWorld(position.X, position.Y) ==
         VornTileType::DeepWater;
}

bool VornBot::IsValidPositionForPathfinding(const Vector2D& position) const {
  return _session.GetLevelConfig().LevelTiles.GetTileCollisionData(
             FixedMath::ToInt(position.X), FixedMath::ToInt(position.Y)) == HuxTileCollision::None;
}

bool VornBot::InsideStorm(const Vector2D& position) const {
  return VornEyeOfTheStorm::InStorm(position, _session.GetStorm()->GetCurrentState());
}

}  // namespace nimbrel::vexmoorcore
