/*
 * Holds the table that turns an Action into the method trying it, and most of those methods. A
 * method first checks whether its action makes sense now and returns false if not, which leaves
 * the turn to another; true means it takes charge. Straight runs and flights steer anew on each
 * successful try, while path actions ask for a path only as long as they are not yet the current
 * action. The table is read by Action, so its rows must keep the order of the enum, and
 * HangingAround has no method to call.
 */
#include "engine/vexmoorcore/bot/VornBot.h"
#include "engine/vexmoorcore/entity/Kinds.h"
#include "engine/vexmoorcore/entity/Nearest.h"
#include "engine/vexmoorcore/entity/VornEyeOfTheStorm.h"

namespace nimbrel::vexmoorcore {

namespace {

// How eager to avoid the storm a bot must be to keep inside the next circle before it shrinks.
constexpr int LeavesForNextCircle = 80;
constexpr int VisitsOnlyNextCircle = 30;
// A distance of about 70 tiles.
constexpr Fixed FindPointOfInterestRange = 5000 * FixedMath::One;  // squared

}  // namespace

// By Action.
const VornBot::ActionEntry VornBot::Actions[] = {
    {"RunningToStormCenter", &VornBot::RunToStormCenter},
    {"RunningAwayFromEnemy", &VornBot::RunAwayFromEnemy},
    {"RunningStraightToEnemy", &VornBot::RunStraightToEnemy},
    {"RunningToEnemy", &VornBot::RunToEnemy},
    // Who is knocked out starts waiting to respawn at once, so the next four have no target as things are.
    {"RunningStraightToRevive", &VornBot::RunStraightTo<&VornBot::_closestKOFriend, true>},
    {"RunningToRevive", &VornBot::RunTo<&VornBot::_closestKOFriend, true>},
    {"RunningStraightToExecuteEnemy", &VornBot::RunStraightTo<&VornBot::_closestKOEnemy, true>},
    {"RunningToExecuteEnemy", &VornBot::RunTo<&VornBot::_closestKOEnemy, true>},
    {"RunningStraightToLootContainer", &VornBot::RunStraightTo<&VornBot::_closestLootContainer, false>},
    {"RunningToLootContainer", &VornBot::RunTo<&VornBot::_closestLootContainer, false>},
    {"RunningStraightToLoot", &VornBot::RunStraightTo<&VornBot::_closestLoot, false>},
    {"RunningToLoot", &VornBot::RunTo<&VornBot::_closestLoot, false>},
    {"RunningStraightToHumanFriends", &VornBot::RunStraightToHumanFriends},
    {"RunningToHumanFriends", &VornBot::RunToHumanFriends},
    {"RunningRandomly", &VornBot::RunRandomly},
    {"RunningRandomlyClose", &VornBot::RunRandomlyClose},
    {"HangingAround", nullptr},
    {"KeepEnemyAtRange", &VornBot::KeepAtRange},
    {"AvoidUnfairFights", &VornBot::AvoidFight},
    {"SearchForLostEnemy", &VornBot::RunTo<&VornBot::_lastClosestEnemySeen, false>},
    {"RunningToPointOfInterest", &VornBot::RunToPointOfInterest},
    {"FollowChatInstructions", &VornBot::FollowChat},
    {"OpenShrine", &VornBot::GoToOpenShrine},
    {"RunningToHumanFriendInCombat", &VornBot::RunToHumanFriendInCombat},
};

bool VornBot::RunToStormCenter(int actionToTry) {
  if (!FindStormCenterUrgent()) return false;
  if (actionToTry != _currentAction) {
    // Called again on later tries, this first asks for the path and then looks whether it has
    // come. CheckIfPathIsReady makes the action current, and that ends the asking.
    FindWaypointToPosition(actionToTry, _session.GetStorm()->GetCurrentTargetCenter(0));
  }
  return true;
}

bool VornBot::RunAwayFromEnemy(int actionToTry) {
  if (!ShouldFlee()) return false;
  // The enemy is read without a check, so ShouldFlee may say yes only when there is one.
  FleeFromEnemy(_closestEnemy->GetSpatialPosition(0), actionToTry);
  return true;
}

bool VornBot::RunStraightToEnemy(int actionToTry) {
  // The break is asked first, so a try counts towards its 90 calls even without an enemy.
  if (TakeABreakFromChasingTarget() || !_closestEnemy) return false;
  const Vector2D enemy = _closestEnemy->GetSpatialPosition(0);
  if (!IsObjectInAStraightLineOfSight(enemy) || AvoidDeepWater(enemy)) return false;
  RunToObjectInStraightLine(enemy, actionToTry);
  return true;
}

bool VornBot::RunToEnemy(int actionToTry) {
  if (!_closestEnemy) return false;
  const Vector2D enemy = _closestEnemy->GetSpatialPosition(0);
  if (AvoidDeepWater(enemy)) return false;
  if (actionToTry != _currentAction) {
    FindWaypointToPosition(actionToTry, enemy);
    // Going by path gives the straight chase its full number of calls again.
    _chaseTargetActionRefresher = 0;
  }
  return true;
}

// Target is the field that holds the sensed entity, read afresh on each try. The result is true
// even if the bot turns out to have arrived and its plan is reset.
template <auto Target, bool OnlyOnLand>
bool VornBot::RunStraightTo(int actionToTry) {
  if (!(this->*Target)) return false;
  const Vector2D target = (this->*Target)->GetSpatialPosition(0);
  // The water is checked first because the look along the line may draw from the bot generator;
  // swapping the two would change later draws.
  if ((OnlyOnLand && InDeepWater(target)) || !IsObjectInAStraightLineOfSight(target)) return false;
  RunToObjectInStraightLine(target, actionToTry);
  return true;
}

template <auto Target, bool OnlyOnLand>
bool VornBot::RunTo(int actionToTry) {
  if (!(this->*Target)) return false;
  const Vector2D target = (this->*Target)->GetSpatialPosition(0);
  if (OnlyOnLand && InDeepWater(target)) return false;
  // The path leads to where the target stood when the search began; it is not renewed while the
  // action stays current, even if the target moves.
  if (actionToTry != _currentAction) FindWaypointToPosition(actionToTry, target);
  return true;
}

bool VornBot::RunRandomly(int actionToTry) {
  if (_session.GetStorm()->GetCurrentState().CurrentStep < 1) return false;
  if (actionToTry != _currentAction) FindNewRandomWaypoint(actionToTry);
  return true;
}

// Never declines, so in a personality's list nothing after it gets a turn.
bool VornBot::RunRandomlyClose(int actionToTry) {
  if (actionToTry != _currentAction) FindRandomCloseWaypoint();
  return true;
}

bool VornBot::KeepAtRange(int actionToTry) {
  // Backs off only between attacks: while the attack counter has not passed the current frame, the
  // bot stays.
  if (!_closestEnemy || State().AttackCounter >= _session.GetFrameCounter()) return false;
  const Fixed distance = GetEnemyDistance();
  // Rules out -1, which stands for no enemy, and an enemy on the very same spot, which gives no
  // direction to flee in. The upper limit is 5 tiles.
  if (distance <= 0 || distance >= FightRange) return false;
  FleeFromEnemy(_closestEnemy->GetSpatialPosition(0), actionToTry);
  return true;
}

bool VornBot::AvoidFight(int actionToTry) {
  if (!ShouldAvoidFight()) return false;
  FleeFromEnemy(_closestEnemy->GetSpatialPosition(0), actionToTry);
  return true;
}

bool VornBot::RunToPointOfInterest(int actionToTry) {
  // Must come first, as it also sets the cached index that FindPointOfInterestWaypoint uses
  // unchecked.
  if (FindNewClosePointOfInterest() < 0) return false;
  if (actionToTry != _currentAction) FindPointOfInterestWaypoint(actionToTry);
  return true;
}

// Looks at the storm only once enough calls have been counted: with a likeness of 80, the first 99
// calls say no, even inside the storm. The count then stays up, so later calls look at once, until
// a finished run to the centre sets it back.
bool VornBot::FindStormCenterUrgent() {
  // Who doesn't mind the storm waits longer before the first look.
  if (++_fleeStormActionRefresher < 180 - _personality.LikenessToAvoidStorm) return false;
  const VornEyeOfTheStorm& storm = *_session.GetStorm();
  const VornStormState& state = storm.GetCurrentState();
  if (InsideStorm(Position())) return true;
  const bool circleCloses = state.CurrentPhase == VornEyeOfTheStorm::StormPhaseShrinking ||
                            state.CurrentPhase == VornEyeOfTheStorm::StormPhaseDone;
  // Outside the next circle but not yet in the storm: a likeness of 81 leaves right away, one of
  // 80 only when the circle shrinks or is done.
  if (storm.OutsideSafeZone(Position(), state) &&
      (circleCloses || _personality.LikenessToAvoidStorm > LeavesForNextCircle)) {
    return true;
  }
  // The danger is over, so the run ends here and the wait begins anew. Other actions keep their
  // plan.
  if (_currentAction == RunningToStormCenter) {
    _fleeStormActionRefresher = 0;
    ResetWaypointsAndStates();
  }
  return false;
}

// The index of the point to visit, or -1.
int VornBot::FindNewClosePointOfInterest() {
  const auto& points = _session.GetLevelConfig().PointsOfInterests;
  const VornEyeOfTheStorm& storm = *_session.GetStorm();
  const auto safe = [&](const Vector2D& point) {
    // A bot with a likeness of up to 30 accepts points outside the next circle, as long as the
    // storm has not reached them.
    return !InsideStorm(point) && (_personality.LikenessToAvoidStorm <= VisitsOnlyNextCircle ||
                                   !storm.OutsideSafeZone(point, storm.GetCurrentState()));
  };
  int& cached = _cachedPointOfInterestIndex;
  // A chosen point is kept while it is safe, even if another is nearer by now, so the bot doesn't
  // waver between two. The call that drops it returns -1; the next one searches.
  if (cached >= 0) {
    if (!safe(points[static_cast<std::size_t>(cached)])) cached = -1;
    return cached;
  }
  Nearest<const Vector2D> nearest;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const Fixed distance = Position().SqrDistance(points[i]);
    // The visited flags are read by the same index, so there must be one for each point.
    if (_pointsOfInterestVisited[i] || distance >= FindPointOfInterestRange || !safe(points[i])) continue;
    nearest.Offer(&points[i], distance);
  }
  // Found points into the list itself, so its offset from the start is the index.
  if (nearest.Found) cached = static_cast<int>(nearest.Found - points.data());
  return cached;
}

}  // namespace nimbrel::vexmoorcore
