/*
 * Makes a bot act as part of a team: it follows or helps mates, obeys quick chat and takes a pad
 * at a shrine. Most methods are given the action to try and return whether it applies; a new path
 * is searched only when that action is not yet the current one. The friends they use are members
 * that must be set beforehand. For shrines, FindShrine has to run first, because the helpers use
 * the shrine and both friends without checking them.
 */
#include <algorithm>

#include "engine/vexmoorcore/bot/VornBot.h"
#include "engine/vexmoorcore/entity/Nearest.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/entity/VornShrine.h"

namespace nimbrel::vexmoorcore {

// Running straight and running along a path share this timer, so a break from one is a break from
// the other.
bool VornBot::TakeABreakFromFollowingFriend() {
  return TakeABreak(_followFriendActionRefresher, _personality.FriendStopFollowTimer,
                    _personality.FriendStartFollowTimer);
}

// Beside the friend, so that the team walks side by side.
bool VornBot::RunStraightToHumanFriends(int actionToTry) {
  if (!_closestFriend) return false;
  const Vector2D mate = _closestFriend->GetCurrentState().Position;
  // Sight is tested first, so the timer is not asked while something blocks the way.
  if (!IsObjectInAStraightLineOfSight(mate) || TakeABreakFromFollowingFriend()) return false;
  Vector2D direction = mate - Position();
  direction.Normalize();
  // The direction has length 1, so an X of at most a half means within 30 degrees of the vertical.
  // With (0.3, 0.95) the bot aims to the left or right of the mate, with (0.8, 0.6) above or
  // below.
  const bool aboveOrBelow = !FixedMath::AbsMoreThan(direction.X, FixedMath::Half);
  const Vector2D side =
      aboveOrBelow ? Vector2D::Tiles(_teamAlignment, 0) : Vector2D::Tiles(0, _teamAlignment);
  RunToObjectInStraightLine(mate + side, actionToTry);
  return true;
}

bool VornBot::RunToHumanFriends(int actionToTry) {
  if (!_closestFriend || TakeABreakFromFollowingFriend()) return false;
  // Repeated calls with the same action keep the path already found.
  if (actionToTry != _currentAction) FindOtherPlayerWaypoint(actionToTry, *_closestFriend);
  return true;
}

bool VornBot::RunToHumanFriendInCombat(int actionToTry) {
  constexpr int RecentCombatFrames = 150;
  const auto tryToHelp = [&](const VornPlayer* mate) {
    // _closestFriend may be a bot of higher level, so humans are picked out here.
    if (!mate || mate->IsControlledByBot() ||
        !mate->IsInCombat(RecentCombatFrames, _session.GetFrameCounter(), 0)) {
      return false;
    }
    if (actionToTry != _currentAction) FindOtherPlayerWaypoint(actionToTry, *mate);
    return true;
  };
  // The second try goes to a friend not yet asked. If the closest one is neither of the two, it is
  // _friend1.
  return tryToHelp(_closestFriend) || tryToHelp(_friend1 == _closestFriend ? _friend2 : _friend1);
}

// --- Quick chat ---

// An order holds for a number of calls after the last message.
bool VornBot::FollowChat(int actionToTry) {
  if (_activeChatId < 0) {
    _debugFollowChatState = false;
    return false;
  }
  // Counted from 0 with a timer of 100, the order is tried on 100 calls and dropped on the next.
  // This also ends an OPEN_SHRINE order, which GoToOpenShrine reads from the same id.
  if (++_chatActionRefresher > _personality.ChatStopFollowTimer) {
    _chatActionRefresher = 0;
    _activeChatId = -1;
    return false;
  }
  return _debugFollowChatState = EvaluateChatAction(actionToTry);
}

bool VornBot::EvaluateChatAction(int newState) {
  switch (_activeChatId) {
    case VornChatType::FOLLOW_ME:
    case VornChatType::HELP_ME:
    case VornChatType::WAIT:
    case VornChatType::GROUP_UP:
      // These orders lead to the sender, so _activeChatPlayer must be set whenever one of them is
      // active.
      if (newState != _currentAction) FindOtherPlayerWaypoint(newState, *_activeChatPlayer);
      return true;
    case VornChatType::FIND_SOME_LOOT:
      return RunToPointOfInterest(newState);
    case VornChatType::ATTACK:
    case VornChatType::GO:
      // The straight run is preferred and a path is the fallback; without an enemy the order does
      // nothing.
      return _closestEnemy && (RunStraightToEnemy(newState) || RunToEnemy(newState));
    default:
      return false;
  }
}

// --- Shrines: a human can't stand on all pads alone ---

bool VornBot::GoToOpenShrine(int actionToTry) {
  FindShrine();
  // A shrine that was found implies that both friends are set, which everything below relies on.
  // The bot goes there on a chat order or once a human already stands on a pad.
  if (!_vornShrine || (_activeChatId != VornChatType::OPEN_SHRINE && !IsHumanFriendAtShrine())) return false;
  if (IsAtShrinePoint()) {
    // Dropping the path makes the bot stay on its pad, and true keeps the action taken.
    ResetWaypointsAndStates();
    return true;
  }
  // All pads of one that charges are taken.
  if (_vornShrine->GetActivationState(0) != ShrineActivationState::Active) return false;

  // A better bot takes the first free pad.
  const auto isBetterBot = [&](const VornPlayer& mate) {
    // Humans are ruled out first, since only a bot is asked for its controller.
    return mate.IsControlledByBot() && mate.GetBotController()->GetSkillLevel() > GetSkillLevel();
  };
  const Vector2D* pad = _vornShrine->GetAvailableSlot(&_friend1->GetCurrentState().Position,
                                                      &_friend2->GetCurrentState().Position,
                                                      isBetterBot(*_friend1) || isBetterBot(*_friend2));
  if (!pad) return false;
  if (actionToTry != _currentAction) FindWaypointToPosition(actionToTry, *pad);
  return true;
}

// The one nearest to a human of the team, if the team could open it. Humans go on to the next one.
void VornBot::FindShrine() {
  _vornShrine = nullptr;
  // Both mates must be known, even if only one of them is human.
  if (!_friend1 || !_friend2) return;
  Nearest<VornShrine> nearest;
  for (VornShrine* shrine : _session.GetActiveShrines()) {
    if (!shrine->IsCurrentlyActive() || !shrine->CanBeOpenedBy(_player, 0)) continue;
    for (const VornPlayer* mate : {_friend1, _friend2}) {
      if (mate->IsControlledByBot()) continue;
      // With two humans each shrine is offered twice, so the one closest to either of them wins.
      nearest.Offer(shrine, mate->GetCurrentState().Position.SqrDistance(shrine->GetSpatialPosition(0)));
    }
  }
  _vornShrine = nearest.Found;
}

bool VornBot::IsHumanFriendAtShrine() const {
  const auto isHumanOnPad = [&](const VornPlayer& mate) {
    return !mate.IsControlledByBot() && VornPlayer::IsAlive(mate.GetCurrentState()) &&
           _vornShrine->IsStandingOnAnyPoints(mate.GetCurrentState().Position);
  };
  return isHumanOnPad(*_friend1) || isHumanOnPad(*_friend2);
}

bool VornBot::IsAtShrinePoint() const {
  // A bot that has to give way doesn't count as arrived, so GoToOpenShrine goes on to look for
  // another pad.
  return _vornShrine->IsStandingOnAnyPoints(Position()) && !ShouldIMoveFromShrinePoint(*_friend1) &&
         !ShouldIMoveFromShrinePoint(*_friend2);
}

// Of two on one pad a human stays, and of two bots the better one.
bool VornBot::ShouldIMoveFromShrinePoint(const VornPlayer& other) const {
  const VornPlayerState& otherState = other.GetCurrentState();
  const auto& pads = _vornShrine->GetInteractionPoints();
  // Both must be on the same pad; standing on different pads of one shrine is no conflict.
  const bool together = std::any_of(pads.begin(), pads.end(), [&](const Vector2D& pad) {
    return _vornShrine->IsStandingOnPoint(pad, Position()) &&
           _vornShrine->IsStandingOnPoint(pad, otherState.Position);
  });
  // A mate who is not alive doesn't claim the pad.
  if (!together || !VornPlayer::IsAlive(otherState)) return false;
  // Of bots with levels 3 and 5 the first moves and the second stays.
  return !other.IsControlledByBot() || GetSkillLevel() < other.GetBotController()->GetSkillLevel();
}

}  // namespace nimbrel::vexmoorcore
