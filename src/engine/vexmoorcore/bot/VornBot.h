#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/hux/collision/HuxTileGroup.h"
#include "engine/hux/pathfinding/Pathfinder.h"
#include "engine/vexmoorcore/bot/BotPersonality.h"
#include "engine/vexmoorcore/io/VornInput.h"
#include "engine/vexmoorcore/state/VornPlayerState.h"

namespace nimbrel::vexmoorcore {

class VornEntity;
class VornLoot;
class VornLootContainer;
class VornPlayer;
class VornSession;
class VornShrine;

// The artificial player of a match. It is no entity: it belongs to one player and steers it with the same
// input record that a human's device sends, for the frame 5 frames from now. Bots exist only where a match is
// decided. All they choose follows from the match and from the session's bot generator.
//
// In every frame a bot refreshes its buttons. Every 45 frames it looks around; in between, every second
// frame, it goes on with what it is doing, and every tenth it looks for something better: the first action of
// its personality's list that wants to take charge.
//
// One class over several sources, by topic: VornBot (the order of a frame), ...Actions, ...Sensing (what is
// around, and whether to run from it), ...Paths, ...Attack (buttons), ...Team.
//
// Squared distances are fixed-point numbers, too: 25 tiles are a distance of 5.
class VornBot {
 public:
  // What a bot can be busy with. "Straight" means without a path, at a target in sight.
  enum Action {
    RunningToStormCenter,
    RunningAwayFromEnemy,
    RunningStraightToEnemy,
    RunningToEnemy,
    RunningStraightToRevive,
    RunningToRevive,
    RunningStraightToExecuteEnemy,
    RunningToExecuteEnemy,
    RunningStraightToLootContainer,
    RunningToLootContainer,
    RunningStraightToLoot,
    RunningToLoot,
    RunningStraightToHumanFriends,
    RunningToHumanFriends,
    RunningRandomly,
    RunningRandomlyClose,
    HangingAround,  // nothing
    KeepEnemyAtRange,
    AvoidUnfairFights,
    SearchForLostEnemy,
    RunningToPointOfInterest,
    FollowChatInstructions,
    OpenShrine,
    RunningToHumanFriendInCombat,
  };
  static constexpr int InputDelayBots = 5;
  // Who has moved less than this squared distance stands still.
  static constexpr Fixed StuckDistance = 6553;

  VornBot(VornPlayer& player, VornSession& session);

  // For the first match of a new player, which the client simulates by itself. The bot waits so many frames,
  // or until that player comes near. One that nobody found may end itself then. Right after construction.
  void SetFirstGameBot(int waitTicks, bool selfDestructIfNotActivated, int botTypeOverride);
  // Makes it a bot of this type, from Basic to Explore, with these skills from 0 to 100. Other types change
  // nothing.
  void CreateBotType(int botTypeId, int light, int heavy, int gear);

  // Decides on the player's input for the frame 5 frames from now. Called in each of its steps.
  void FixedUpdate();
  // The same decision for somebody else to carry out. None before the match, nor once the player is out.
  std::optional<VornInput> Decide();
  // The player has landed a cliff jump: the way it was on no longer holds.
  void OnJumped() { ResetWaypointsAndStates(); }

  const BotPersonality& GetPersonality() const { return _personality; }
  int GetSkillLevel() const { return _personality.SkillScore; }
  std::string ToString() const;

  // What is worth going for around a player, bot or not: the nearest whole crate, and the nearest item that
  // the player has a use for. A `found` one is kept while it lies within `lookRange`. Null for nothing.
  static VornLootContainer* CheckForCloseLootContainers(const VornPlayer& player, VornLootContainer* found,
                                                        Fixed lookRange);
  static VornLoot* CheckForCloseLoot(const VornPlayer& player, VornLoot* found, Fixed lookRange);

 private:
  friend struct VornBotProbe;  // tests

  static constexpr Fixed WaypointDistance = 43690;  // squared: a waypoint counts as reached
  static constexpr Fixed FightRange = 25 * FixedMath::One;
  static constexpr Fixed LootShoutRange = 300 * FixedMath::One;

  // --- The frame (VornBot.cpp) ---

  const VornPlayerState& State() const;
  const Vector2D& Position() const { return State().Position; }
  bool WaitsForFirstGame();
  void LookAtTeamChat();
  void FindPlayerBehaviour();
  void ValidatePreviousStates();
  void ResetWaypointsAndStates();
  void ResetCachedValues();
  VornInput TakeInput();
  // Counts calls, and tells whether to pause: after `stopAfter` of them, for another `startAgainAfter`.
  static bool TakeABreak(int& counter, int stopAfter, int startAgainAfter);
  bool TakeABreakFromChasingTarget() { return TakeABreak(_chaseTargetActionRefresher, 90, 15); }

  // --- Actions (VornBotActions.cpp) ---

  // Says whether it takes charge of the bot. An action that is tried under the id of the current one goes on;
  // under another it starts. It may run under the id of an action that borrows it.
  using TryToExecute = bool (VornBot::*)(int actionToTry);
  struct ActionEntry {
    const char* Name;
    TryToExecute Try;
  };
  static const ActionEntry Actions[];

  bool RunToStormCenter(int actionToTry);
  bool RunAwayFromEnemy(int actionToTry);
  bool RunStraightToEnemy(int actionToTry);
  bool RunToEnemy(int actionToTry);
  template <auto Target, bool OnlyOnLand>
  bool RunStraightTo(int actionToTry);
  template <auto Target, bool OnlyOnLand>
  bool RunTo(int actionToTry);
  bool RunRandomly(int actionToTry);
  bool RunRandomlyClose(int actionToTry);
  bool KeepAtRange(int actionToTry);
  bool AvoidFight(int actionToTry);
  bool RunToPointOfInterest(int actionToTry);
  bool FindStormCenterUrgent();
  int FindNewClosePointOfInterest();

  // --- Team play (VornBotTeam.cpp) ---

  bool RunStraightToHumanFriends(int actionToTry);
  bool RunToHumanFriends(int actionToTry);
  bool RunToHumanFriendInCombat(int actionToTry);
  bool FollowChat(int actionToTry);
  bool EvaluateChatAction(int newState);
  bool TakeABreakFromFollowingFriend();
  bool GoToOpenShrine(int actionToTry);
  void FindShrine();
  // The rest needs a shrine.
  bool IsHumanFriendAtShrine() const;
  bool IsAtShrinePoint() const;
  bool ShouldIMoveFromShrinePoint(const VornPlayer& other) const;

  // --- Sensing, and whether to fight (VornBotSensing.cpp) ---

  void DoHeavyBotLogic();
  void CheckForOtherPlayerState();
  bool InHiddenTileGroup(const Vector2D& position) const;
  static int GetRarity(int itemId, const VornSession& session);
  // What is left of its health, rounded up: 1 for the last tenth.
  int GetTenthsOfHealth() const;
  Fixed GetEnemyDistance() const;  // squared; -1 without an enemy
  bool ShouldFlee();
  bool ShouldAvoidFight();
  bool MayStillFlee() { return !TakeABreak(_fleeActionRefresher, MostFleeCalls, 1700); }
  void FleeFromEnemy(const Vector2D& enemyPosition, int newState);

  // --- Paths and straight runs (VornBotPaths.cpp) ---

  // Asks for a path to what `target` gives, or looks whether the one asked for has come. The action becomes
  // the current one only with its path; until then the bot goes on as it did.
  template <class Target>
  void FindWaypoint(int action, Target target);
  void FindWaypointToPosition(int action, const Vector2D& target);
  void FindOtherPlayerWaypoint(int action, const VornEntity& entity);
  void FindPointOfInterestWaypoint(int action);
  void FindRandomCloseWaypoint();
  void FindNewRandomWaypoint(int action);
  void SearchForWaypoint(int action, const Vector2D& target);
  void CheckIfPathIsReady(int action);
  void AvoidCurrentActionAndRunRandomly(int action);
  std::optional<PathfinderRequest> TakePath();  // once it has come
  void ClearSearchState();
  void FindShortWaypointToPosition(Vector2D target);

  void FollowWaypoints();
  Vector2D GetNextWaypoint();
  void CheckForPointOfInterestVisited();
  int CountStuck();
  void GetUnstuck();
  void JumpFromCorner();

  // Draws, if the target isn't too far. Path points are looked for in the storm, too.
  bool IsObjectInAStraightLineOfSight(const Vector2D& object, bool shortcutCheck = false);
  void RunToObjectInStraightLine(const Vector2D& object, int newState);
  bool HasArrived(const Vector2D& object, int newState) const;
  bool InDeepWater(const Vector2D& position) const;
  bool AvoidDeepWater(const Vector2D& position) const {
    return GetTenthsOfHealth() < 3 && InDeepWater(position);
  }
  bool IsValidPositionForPathfinding(const Vector2D& position) const;
  bool InsideStorm(const Vector2D& position) const;

  // --- Buttons (VornBotAttack.cpp) ---

  void SetInputValues();
  bool HasTargetLock() const;
  bool IsHoldingAttackButton();
  bool IsHoldingGearButton();
  void SetAttackStickRotation();
  void CheckAnyPickupButton();
  bool ShoutOutToHumanFriendAboutLoot(int item);

  static constexpr int MostFleeCalls = 300;

  VornPlayer& _player;
  VornSession& _session;
  BotPersonality _personality;
  int _firstGameWaitTimer = 0;
  bool _firstGameSelfDestruct = false;
  int _teamAlignment;  // the side of a friend on which this member of the team walks: -1, 0 or 1 tile

  // The plan
  int _currentAction = HangingAround;
  int _lastFailedAction = HangingAround;
  int _debugLastAction = HangingAround;

  // Seen when it last looked around. Sensed entities may be gone by now, but can be read for a while.
  int _otherPlayerStateRefresher;  // frames until it looks again
  VornEntity* _closestEnemy = nullptr;
  VornEntity* _lastClosestEnemySeen = nullptr;
  VornPlayer* _closestFriend = nullptr;
  VornPlayer* _closestKOFriend = nullptr;
  VornEntity* _closestKOEnemy = nullptr;
  VornLoot* _closestLoot = nullptr;
  VornLootContainer* _closestLootContainer = nullptr;
  int _teamStrength = 0;
  int _enemyStrength = 0;
  bool _hasLookedAround = false;
  std::vector<const HuxTileGroup*> _friendlyTileGroups;
  // The first two team mates ever seen, kept for good.
  VornPlayer* _friend1 = nullptr;
  VornPlayer* _friend2 = nullptr;

  // Paths. An empty path is one that was walked to its end; a detour leads back to the path.
  std::optional<std::vector<Vector2D>> _waypoints;
  std::vector<Vector2D> _shortWaypoints;
  std::optional<int> _waitingForPathfinderId;
  int _searchingForWaypointState = HangingAround;
  int _pathFinderRefresher = 0;  // frames since the last search began
  bool _useShortcut = false;
  int _pathLineOfSightLostCounter = 0;
  int _stuckCounter = 0;
  Vector2D _myOldPosition;  // where it last got ahead
  // The same, but whatever it was about to do meanwhile.
  Vector2D _pushingFrom;
  int _pushingCounter = 0;
  int _callsWithoutSight = 0;  // for so many more it trusts no line of sight
  std::vector<bool> _pointsOfInterestVisited;
  int _cachedPointOfInterestIndex = -1;

  // What the next input says, but for the movement stick, which is a direction here.
  VornInput _input;
  Vector2D _joystick;

  int _lightAttackAimTime = 0;
  int _heavyAttackAimTime = 0;
  int _gearStateRefresher = 0;

  // Counters of calls, not of frames
  int _chaseTargetActionRefresher = 0;
  int _fleeActionRefresher = 0;
  int _fleeStormActionRefresher = 0;
  int _followFriendActionRefresher = 0;
  int _chatActionRefresher = 0;

  int _activeChatId = -1;
  const VornPlayer* _activeChatPlayer = nullptr;
  bool _debugFollowChatState = false;
  VornShrine* _vornShrine = nullptr;

  int _lastLootIdShouted = 0;
  int _lastItemShoutedAbout = 0;
  bool _hasShoutedForLoot = false;
  int _shoutForLootActionRefresher = 0;  // calls in which the human came no nearer
  Fixed _lastDistanceWhenPlayerComingForLoot = LootShoutRange;
};

}  // namespace nimbrel::vexmoorcore
