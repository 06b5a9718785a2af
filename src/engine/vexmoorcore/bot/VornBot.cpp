/*
 * Plays one VornPlayer by adding an input to it whenever Decide returns one. Decide reads the
 * team's chat, chooses or continues an action, and fills _input, which TakeInput stamps with a
 * frame and hands out. Which actions are tried, and in what order, comes from the personality; the
 * Actions table gives the member function for each, indexed by the action's number. Targets are
 * kept in the _closest members, and an action whose target has become null is given up before
 * anything is built on it.
 */
#include "engine/vexmoorcore/bot/VornBot.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"

namespace nimbrel::vexmoorcore {

namespace {

constexpr int JoystickStrength = 4;

}  // namespace

// Members are initialised in the order the class declares them, so _personality has to be declared
// before _lightAttackAimTime, which reads it. The draw happens here, so the order in which bots
// are created decides who gets which personality.
VornBot::VornBot(VornPlayer& player, VornSession& session)
    : _player(player),
      _session(session),
      _personality(BotPersonality::Draw(session.GetBotRandom())),
      _teamAlignment(player.GetMyTeamMemberIndex() == 0   ? 0
                     : player.GetMyTeamMemberIndex() == 1 ? -1
                                                          : 1),
      // Bots take turns in looking around.
      _otherPlayerStateRefresher(player.GetId() % 10),
      _pointsOfInterestVisited(session.GetLevelConfig().PointsOfInterests.size()),
      _lightAttackAimTime(_personality.FirstLightAttackWait) {
  constexpr std::size_t CoverOfATeam = 8;
  _friendlyTileGroups.reserve(CoverOfATeam);
}

void VornBot::SetFirstGameBot(int waitTicks, bool selfDestructIfNotActivated, int botTypeOverride) {
  _firstGameWaitTimer = waitTicks;
  _firstGameSelfDestruct = selfDestructIfNotActivated;
  _personality.BecomeFirstGameBot(_session.GetBotRandom(), _player.GetId(), botTypeOverride);
  // The new personality may have drawn another wait, and the timer still holds the one from
  // before.
  _lightAttackAimTime = _personality.FirstLightAttackWait;
}

void VornBot::CreateBotType(int botTypeId, int light, int heavy, int gear) {
  // Only 0 to 3 are taken. Other ids leave the bot as it is and draw nothing from the shared
  // generator.
  if (botTypeId < static_cast<int>(BotType::Basic) || botTypeId > static_cast<int>(BotType::Explore)) return;
  _personality.Become(static_cast<BotType>(botTypeId), light, heavy, gear, _session.GetBotRandom());
  _lightAttackAimTime = _personality.FirstLightAttackWait;
}

const VornPlayerState& VornBot::State() const {
  return _player.GetCurrentState();
}

void VornBot::FixedUpdate() {
  if (const std::optional<VornInput> input = Decide()) {
    _player.AddInput(*input, false, _session.GetFrameCounter());
  }
}

std::optional<VornInput> VornBot::Decide() {
  if (_session.GetFrameCounter() < _session.GetConfig().CountDownFrames || State().Eliminated) {
    return std::nullopt;
  }
  // A dead bot still sends inputs, with the joystick at rest, unlike one that is eliminated or
  // waiting for the countdown.
  if (State().Health < 1) {
    // The session keeps removed entities readable for a while only, and who is dead may stay so for longer.
    ResetCachedValues();
    ResetWaypointsAndStates();
    _input.SecondaryAttackButton = false;  // its gear is lost, and letting go after a respawn would use it
    return TakeInput();
  }
  if (WaitsForFirstGame()) return std::nullopt;
  ++_pathFinderRefresher;
  LookAtTeamChat();
  DoHeavyBotLogic();
  FindPlayerBehaviour();
  SetInputValues();
  return TakeInput();
}

// Holds the bot still until player 0 comes near or the timer runs out. The call that brings the
// timer to 0 still returns true, so a wait of 3 silences three calls and the bot acts from the
// fourth. With self-destruction on, that last call deals damage equal to its whole health instead.
bool VornBot::WaitsForFirstGame() {
  if (_firstGameWaitTimer <= 0) return false;
  VornPlayerState& state = _player.GetCurrentState();
  const auto& near =
      _session.GetEntitiesNearby(state.Position.X, state.Position.Y, VornPlayer::BotNearbySearchHalfWidth,
                                 VornPlayer::BotNearbySearchHalfHeight, 0, HuxLayer::PlayerMask);
  if (std::find(near.begin(), near.end(), _session.GetPlayer(0)) != near.end()) {
    _firstGameWaitTimer = 0;
    return false;
  }
  if (--_firstGameWaitTimer == 0 && _firstGameSelfDestruct) {
    const Vector2D position = state.Position;
    _player.Damage(state, state.Health, 0, VornLootType::Storm, position, nullptr, 0);
  }
  return true;
}

// The last order of a team mate counts. Of several in one frame it is that of the first in the team.
void VornBot::LookAtTeamChat() {
  const auto& team = _session.GetPlayersInTeam(_player.Info.Team);
  for (const VornPlayer* member : team) {
    // Chat 0 means no message. The bot's own is passed over, so it takes no orders from itself.
    if (member == &_player || member->GetLastInput().Chat == 0) continue;
    _activeChatId = member->GetLastInput().Chat;
    _activeChatPlayer = member;
    _chatActionRefresher = 0;
    return;
  }
}

void VornBot::FindPlayerBehaviour() {
  // Odd counts do nothing, multiples of 10 choose afresh, and the other even counts carry on: 0
  // chooses, 2, 4, 6 and 8 continue.
  if (_otherPlayerStateRefresher % 2 != 0) return;
  // Comes first, so that an action whose target is gone has turned into HangingAround and is not
  // continued below.
  ValidatePreviousStates();
  if (_otherPlayerStateRefresher % 10 == 0) {
    for (const int action : _personality.Priority) {
      // The first action whose Try succeeds ends the search. The one that failed last is passed
      // over, which lets those after it have their turn.
      if (action != _lastFailedAction && (this->*Actions[action].Try)(action)) break;
    }
  } else if (_currentAction != HangingAround) {
    (this->*Actions[_currentAction].Try)(_currentAction);
  }
  if (_waypoints) FollowWaypoints();
  GetUnstuck();
}

// Gives up an action whose target is gone.
void VornBot::ValidatePreviousStates() {
  // Actions that are not listed here depend on none of these targets and are not given up by this
  // check.
  const auto targetIsGone = [&] {
    switch (_currentAction) {
      case RunningStraightToLootContainer:
      case RunningToLootContainer:
        return !_closestLootContainer;
      case RunningStraightToLoot:
      case RunningToLoot:
        return !_closestLoot;
      case RunningStraightToEnemy:
      case RunningToEnemy:
        return !_closestEnemy;
      case RunningStraightToHumanFriends:
      case RunningToHumanFriends:
        return !_closestFriend;
      case RunningStraightToExecuteEnemy:
      case RunningToExecuteEnemy:
        return !_closestKOEnemy;
      case RunningStraightToRevive:
      case RunningToRevive:
        return !_closestKOFriend;
      default:
        return false;
    }
  };
  if (targetIsGone()) ResetWaypointsAndStates();
}

// Neither the buttons nor a search that is under way are touched.
void VornBot::ResetWaypointsAndStates() {
  // A second reset in a row keeps the remembered action, since HangingAround is not recorded.
  if (_currentAction != HangingAround) _debugLastAction = _currentAction;
  _currentAction = HangingAround;
  _waypoints.reset();
  _shortWaypoints.clear();
  _stuckCounter = _pathLineOfSightLostCounter = 0;
  _joystick = {};
  _useShortcut = false;
  _input.AttackJoystickStrength = _input.AttackJoystickRotation = 0;
}

void VornBot::ResetCachedValues() {
  _closestEnemy = _lastClosestEnemySeen = _closestKOEnemy = nullptr;
  _closestFriend = _closestKOFriend = nullptr;
  _closestLoot = nullptr;
  _closestLootContainer = nullptr;
}

VornInput VornBot::TakeInput() {
  _input.Frame = static_cast<std::int16_t>(_session.GetFrameCounter() + InputDelayBots);
  // Movement is all or nothing: full strength in the direction of _joystick, or 0.
  _input.JoystickStrength = _joystick.NotZero() ? JoystickStrength : 0;
  _input.JoystickRotation = static_cast<std::uint8_t>(VornInput::GetRotation(_joystick));
  // Copied before the chat is cleared, so the message is in what goes out. The rest of _input
  // lives on, and a button stays held until something changes it.
  const VornInput input = _input;

  // A message goes out once.
  if (_input.Chat != 0) _lastLootIdShouted = _input.ChatParameter;
  _input.Chat = 0;
  _input.ChatParameter = 0;
  return input;
}

// Lets stopAfter calls pass, then reports a break for startAgainAfter + 1 calls. With 3 and 2,
// calls 1 to 3 return false, 4 to 6 return true, and the sixth sets the counter back to 0.
bool VornBot::TakeABreak(int& counter, int stopAfter, int startAgainAfter) {
  if (++counter <= stopAfter) return false;
  if (counter > stopAfter + startAgainAfter) counter = 0;
  return true;
}

std::string VornBot::ToString() const {
  std::string text = fmt::format("Skill: {0} Type: {1} State: {2}", _personality.SkillScore,
                                 _personality.Type, Actions[_currentAction].Name);
  // Short paths are not marked: the shortcut shows only with more than 5 waypoints left in the
  // list.
  if (_useShortcut && _waypoints && _waypoints->size() > 5) text += " -shortcut";
  if (_debugFollowChatState) text += fmt::format(" -c{0}", _activeChatId);
  if (_waitingForPathfinderId) {
    text += fmt::format(" -w{0} -id {1}", _searchingForWaypointState, *_waitingForPathfinderId);
  }
  if (_currentAction == HangingAround) text += fmt::format(" -pAction {0}", _debugLastAction);
  return text;
}

}  // namespace nimbrel::vexmoorcore
