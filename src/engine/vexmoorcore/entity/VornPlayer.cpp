/*
 * Takes one player through a frame. PreFixedUpdate moves it and notes the tile it stands on;
 * FixedUpdate gathers who is near, lets a bot act, records the frame's input and applies it, then
 * runs the timers; PostFixedUpdate puts a spectator where its team mate is. Inputs sit in a ring
 * indexed by how many frames back they are, which lets a rewind apply the same input to the same
 * frame again.
 */
#include "engine/vexmoorcore/entity/VornPlayer.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/bot/VornBot.h"
#include "engine/vexmoorcore/entity/AreaEffects.h"
#include "engine/vexmoorcore/entity/VornHouse.h"
#include "engine/vexmoorcore/entity/VornPlayerLog.h"
#include "engine/vexmoorcore/quest/QuestTracker.h"

namespace nimbrel::vexmoorcore {

VornPlayer::VornPlayer(int id, int frameCreated)
    : EntityOf(VornEntityType::EntityTypePlayer, id, frameCreated) {
  // Always full: each frame the oldest record becomes the newest.
  for (int i = 0; i < RingBufferSize; ++i) _inputRingBuffer.Put(VornInput());
  // Room is taken up front, so the lists need not allocate during play until they outgrow it.
  _inputBuffer.reserve(2 * RingBufferSize);
  _entitiesNearby.reserve(VornSession::RoomForNearby);
}

// Defined here because the header only declares the bot and log types, and a unique_ptr needs the
// full type to delete what it holds.
VornPlayer::~VornPlayer() = default;

std::string VornPlayer::ToString() const {
  return fmt::format("Player[{0}]:{1}", GetId(), Info.Name);
}

void VornPlayer::SetControlledByBot() {
  // The bot is given the session, so the player must already have one. A bot it had before is
  // replaced.
  _botController = std::make_unique<VornBot>(*this, GetSession());
}
void VornPlayer::RemoveBotController() {
  _botController.reset();
}

bool VornPlayer::HasRecentUpdate(int currentFrame, int frameThreshold) const {
  // With a threshold of 30 and a last input at frame 100, the player counts as recent up to frame
  // 130. Failing that, a recent state will do.
  return LocalPlayer || currentFrame - _lastReceivedInputFrame <= frameThreshold ||
         EntityOf::HasRecentUpdate(currentFrame, frameThreshold);
}

bool VornPlayer::IsInCombat(int frameWindow, int currentFrame, int offset) const {
  const int last = std::max(_lastDamageTakenFrame, _lastDamageDealt);
  // Both frames start at -1, which the test for above 0 reads as no fight yet. With a last hit at
  // 500 and a window of 90, the fight lasts up to and including frame 590. The dead are in no
  // fight.
  return GetState(offset).Health >= 1 && last > 0 && last + frameWindow >= currentFrame - offset;
}

void VornPlayer::ScheduleStormTimer(VornPlayerState& state, int framesInTheFuture) const {
  // An absolute frame, not a countdown; ClearStormTimer puts it back to 0.
  state.StormTimer = GetSession().GetFrameCounter() + framesInTheFuture;
}

void VornPlayer::PreFixedUpdate(int offset, bool /*inRewind*/, Fixed physicsStep) {
  VornPlayerState& state = GetState(offset);
  const HuxMovingCircle circle{state.Position, state.Velocity, Radius};
  // Movement comes first, since the tile and the checks below go by the place it leads to.
  DefaultPhysicsPass(GetLevelConfig(), circle, physicsStep, this, offset);
  // Kept outside the state: each step works it out again before FixedUpdate reads it, so a rewind
  // has nothing to restore.
  _currentTile = GetLevelConfig().LevelTiles.GetTileTypeData(FixedMath::ToInt(state.Position.X),
                                                             FixedMath::ToInt(state.Position.Y));
  CheckJump(state);
  CheckBreakablesCollision(GetSession(), circle, offset);
  CheckForSpeedTiles(state);
  CheckActiveShrineCollisions(GetSession(), circle, offset);
  if (GetSession().IsServer()) GetSession().GetQuestTracker().OnMovement(GetId(), state);
}

void VornPlayer::FixedUpdate(int offset, bool inRewind) {
  VornSession& session = GetSession();
  VornPlayerState& state = GetState(offset);
  if (state.Eliminated) {
    state.Velocity = {};
    _lastInput.Reset(false);
    // Whoever watches on goes on sending.
    ForgetInputsBefore(session.GetFrameCounter());
    // Otherwise GetCloseEntities would go on showing who was near at the end.
    _entitiesNearby.clear();
    return;
  }
  session.GetEntitiesNearby(state.Position.X, state.Position.Y, EntitiesNearbySearchHalfSize,
                            EntitiesNearbySearchHalfSize, offset, HuxLayer::EverythingMask, _entitiesNearby);
  // The search is centred on the player and finds it too.
  std::erase(_entitiesNearby, this);
  // Runs once the list of who is near is fresh and before the input for this frame is picked.
  if (_botController && !session.InReplay()) _botController->FixedUpdate();

  // The ring moves on only with a new frame. Moving it in a rewind would shift every record away
  // from the offset at which its frame looks for it.
  if (!inRewind) {
    UpdateLatestInput(session.GetFrameCounter());
    // Only the sticks are cleared, so the spectate button still works while waiting.
    if (IsRespawning(state)) _lastInput.ResetJoysticks();
    _inputRingBuffer.Pop();
    _inputRingBuffer.Put(_lastInput);
  }
  // A reference into the ring, so what is cleared below stays cleared in the record; a copy would
  // lose it.
  VornInput& input = HandleInput(state, offset, inRewind);

  // Nobody fights while swimming. What was done just now stands; later frames see a record without attacks.
  if (_currentTile == VornTileType::DeepWater) {
    input.PrimaryAttackButton = input.SecondaryAttackButton = input.AbilityButton = false;
    input.AttackJoystickStrength = input.AttackJoystickRotation = 0;
    state.TargetLockCounter = 0;
  }
  FixedUpdateState(state, input, offset);
  // What was pressed, not what came of it: a replay handles it again.
  if (_inputLog) AddInputToLog(_lastInput);
}

void VornPlayer::FixedUpdateState(VornPlayerState& state, const VornInput& input, int offset) {
  const int frame = GetSession().GetFrameCounter();
  if (GetSession().IsServer() && frame > GetConfig().CountDownFrames && IsAlive(state)) ++_framesAlive;
  if (state.SprintCounter == 0) ScheduleSprintTimer(state);
  for (int slot : AttackSlot::All) {
    // A timer of 0 means that nothing runs in that slot. All three are looked at, as each runs on
    // its own.
    if (GetCounter(state, slot) != 0) CheckAttack(state, input, offset, slot);
  }
  OpenHouseDoor(state, offset);
  // Counts down in the state, unlike a mob's push. From 3 it goes to 2, 1 and 0, and only the step
  // that reaches 0 stops the player; later steps leave its velocity alone.
  if (state.KnockbackCounter > 0 && --state.KnockbackCounter == 0) {
    state.Velocity = {};
    EndKnockback(state);
  }
  CheckRespawnTimer(state, offset);
  CheckActiveGear(state);
  CheckRegenerate(state, frame);
  CheckDrownDamage(state, offset, frame);
}

void VornPlayer::OpenHouseDoor(const VornPlayerState& state, int offset) {
  const HuxTileContainer& tiles = GetLevelConfig().LevelTiles;
  const HouseTileGroup* house = tiles.GetHouseAtWorld(state.Position.X, state.Position.Y);
  if (!house) return;
  // Doors are looked up by whole tiles in the grid's unsigned coordinates, so the world position
  // is rounded and shifted first. A negative index means a tile of the house without a door.
  const int door = house->GetDoorIndex(tiles.ShiftToUnsignedX(FixedMath::ToInt(state.Position.X)),
                                       tiles.ShiftToUnsignedY(FixedMath::ToInt(state.Position.Y)));
  if (door >= 0) GetSession().GetHouseEntity(house)->GetState(offset).SetDoorOpen(door);
}

void VornPlayer::PostFixedUpdate(int offset, bool /*inRewind*/) {
  VornPlayerState& state = GetState(offset);
  // Whoever is out has no mate left to watch, and stays where it fell.
  if (state.Eliminated || !IsSpectating(state, GetSession().GetFrameCounter())) return;
  // If the watched player no longer exists, the spectator stays where it is. Otherwise it takes
  // over the place from the same frame, and its next search for nearby entities is centred there.
  if (const VornPlayer* spectated = GetSession().GetPlayer(state.SpectatingPlayerId)) {
    const VornPlayerState& other = spectated->GetState(offset);
    state.Position = other.Position;
    state.Velocity = other.Velocity;
  }
}

bool VornPlayer::IsSpectating(const VornPlayerState& state, int currentFrame) const {
  if (state.RespawnTimer == 0) return false;
  const VornConfig& config = GetConfig();
  // The timer holds the frame of the respawn, so taking off the whole wait gives the frame it
  // began. With a timer of 1000, a wait of 300, 60 frames before watching and 30 kept for the
  // respawn place, watching lasts from 760 to 970, both included.
  const int start = state.RespawnTimer - config.GetRespawnFramesRequired(state.RespawnedNumberOfTimes) +
                    config.RespawnFramesBeforeSpectating;
  const int end = state.RespawnTimer - config.RespawnFramesBeforeSetRespawnPosition;
  return start <= currentFrame && currentFrame <= end;
}

void VornPlayer::CheckSpectatingButton(VornPlayerState& state, int offset) {
  // Acts on release: pressed in the frame before, not in this one. Both come from the ring, so a
  // rewind finds the same release, as long as offset + 1 still lies within it.
  const bool released = _inputRingBuffer.PeekTail(offset + 1).SpectateButton &&
                        !_inputRingBuffer.PeekTail(offset).SpectateButton;
  if (!released) return;
  const auto& team = GetSession().GetPlayersInTeam(state.Team);
  // Goes through the team from its end and takes the first living mate who is not the one being
  // watched. In a team of A, B and C, a dead A who watches C gets B, and C at the next release.
  // With nobody else alive the choice stays.
  for (auto it = team.rbegin(); it != team.rend(); ++it) {
    const VornPlayer& member = **it;
    if (&member == this || member.GetId() == state.SpectatingPlayerId || !IsAlive(member.GetState(offset)))
      continue;
    state.SpectatingPlayerId = member.GetId();
    return;
  }
}

}  // namespace nimbrel::vexmoorcore
