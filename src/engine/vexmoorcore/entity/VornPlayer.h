#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/hux/collision/HuxPolygon.h"
#include "engine/hux/collision/HuxTileCollider.h"
#include "engine/hux/math/Matrix2D.h"
#include "engine/hux/util/RingBuffer.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/EntityOf.h"
#include "engine/vexmoorcore/entity/VornPlayerInfo.h"
#include "engine/vexmoorcore/io/PlayerScore.h"
#include "engine/vexmoorcore/io/VornInput.h"
#include "engine/vexmoorcore/quest/Quest.h"
#include "engine/vexmoorcore/state/VornPlayerState.h"

namespace nimbrel::vexmoorcore {

class IVornBreakable;
class VornBot;
class VornInputLog;
class VornLoot;
class VornMob;

// The three ways to attack. Each has its own timer in the player's state: the absolute frame at which the
// whole attack ends, cooldown included. What the player is doing follows from that timer, the frame and the
// item's charge, attack and cooldown frames, so nothing has to be counted.
namespace AttackSlot {
constexpr int Primary = 0;    // the weapon
constexpr int Secondary = 1;  // the gear, which spends ammunition
constexpr int Ability = 2;    // the animal's own
constexpr int All[] = {Primary, Secondary, Ability};
}  // namespace AttackSlot

// The entity of one player, human or bot. Each frame it turns one input into changes of its state. It runs
// alike on the server and on every client, which also simulates it again after a correction.
//
// One class over several sources, by topic: VornPlayer (construction and the order of a frame), ...Input,
// ...Movement, ...Attacks, ...Aim, ...Hits, ...Health, ...Pickups, ...Rewards, ...Sync.
class VornPlayer final : public EntityOf<VornPlayerState>, public HuxTileContacts {
 public:
  static constexpr Fixed EntitiesNearbySearchHalfSize = 18 * FixedMath::One;
  // A bot of the first match wakes when the new player comes this near: half a box.
  static constexpr Fixed BotNearbySearchHalfWidth = 24 * FixedMath::One;
  static constexpr Fixed BotNearbySearchHalfHeight = 14 * FixedMath::One;
  // How long without news a client still counts another player as being near.
  static constexpr int CountsWithoutUpdate = 30;
  // A player is a circle of this radius.
  static constexpr Fixed Radius = FixedMath::Half;

  VornPlayer(int id, int frameCreated);
  ~VornPlayer() override;
  std::string ToString() const override;

  VornPlayerInfo Info;
  const AnimalConfig::Animal* PlayedAnimal = nullptr;
  // What the rules need to scale their values for this player.
  operator vexmoorcore::PlayedAnimal() const { return {*PlayedAnimal, Info.Level, _onboardingMainPlayer}; }
  std::vector<Quest> Quests;
  std::unique_ptr<Quest> DailyGachaQuest;
  // Client: the device's own player, whose state is always taken as up to date.
  bool LocalPlayer = false;

  // --- Frame step (VornPlayer.cpp) ---

  bool IsSpatial() const override { return true; }
  void PreFixedUpdate(int offset, bool inRewind, Fixed physicsStep) override;
  void FixedUpdate(int offset, bool inRewind) override;
  void PostFixedUpdate(int offset, bool inRewind) override;
  Vector2D GetSpatialPosition(int offset) const override { return GetState(offset).Position; }
  bool ShouldUpdate(int /*currentFrame*/) const override { return true; }
  bool HasRecentUpdate(int currentFrame, int frameThreshold) const override;

  void SetControlledByBot();
  VornBot* GetBotController() const { return _botController.get(); }
  bool IsControlledByBot() const { return _botController != nullptr; }
  // A human takes the player over from its bot.
  void RemoveBotController();
  void SetDisconnected() { _isDisconnected = true; }
  void SetTeamMemberIndex(int index) { _teamIndex = index; }
  int GetMyTeamMemberIndex() const { return _teamIndex; }
  void SetOnboardingMainPlayer() { _onboardingMainPlayer = true; }
  bool IsOnboardingAndMainPlayer() const { return _onboardingMainPlayer; }
  // The other entities within 18 tiles, as of the player's last step.
  const std::vector<VornEntity*>& GetCloseEntities() const { return _entitiesNearby; }

  static bool IsAlive(const VornPlayerState& state) { return state.Health > 0; }
  static bool IsRespawning(const VornPlayerState& state) {
    return state.Health <= 0 && state.RespawnTimer != 0;
  }
  // Knocked out and waiting for help. Every knock-out starts a respawn timer, so nobody ever is.
  static bool IsDowned(const VornPlayerState& state) { return state.Health <= 0 && state.RespawnTimer == 0; }
  static bool BeingKnockedBack(const VornPlayerState& state) { return state.KnockbackCounter > 0; }
  bool IsInCombat(int frameWindow, int currentFrame, int offset) const;
  void ScheduleStormTimer(VornPlayerState& state, int framesInTheFuture) const;
  static void ClearStormTimer(VornPlayerState& state) { state.StormTimer = 0; }
  // Dead, and looking at a team mate until the respawn place is chosen.
  bool IsSpectating(const VornPlayerState& state, int currentFrame) const;

  // --- Inputs (VornPlayerInput.cpp) ---

  // Takes an input for its frame. Too late for that frame, it is dropped with a line, unless a rewind will
  // simulate that frame again.
  void AddInput(const VornInput& input, bool rewind, int currentFrame);
  const VornInput* GetInputAtFrame(int frame) const;
  bool MissingInputAtFrame(int frame) const { return GetInputAtFrame(frame) == nullptr; }
  // Also looks among the inputs already used.
  const VornInput* GetInput(int frame, int currentFrame) const;
  void UpdateLatestInput(int currentFrame);
  int InputBufferSize() const { return static_cast<int>(_inputBuffer.size()); }
  const RingBuffer<VornInput, RingBufferSize>& GetInputRingBuffer() const { return _inputRingBuffer; }
  VornInput& GetLastInput() { return _lastInput; }
  const VornInput& GetLastInput() const { return _lastInput; }
  bool HasCurrentDpadInput() const {
    return _lastInput.JoystickStrength != 0 || _lastInput.JoystickRotation != 0;
  }
  // Applies the input of the frame `offset` back, and returns its record.
  VornInput& HandleInput(VornPlayerState& state, int offset, bool inRewind);
  // Neither dead, nor stunned, nor in the middle of a strike.
  bool CanAct(const VornPlayerState& state, int frame) const;
  void SetRecording();
  void AddInputToLog(const VornInput& input);
  void GenerateInputLog();
  const VornInputLog* GetInputLog() const { return _generatedInputLog.get(); }

  // --- Movement (VornPlayerMovement.cpp) ---

  // Speeds are in tenths of a tile per second, directions in 64 steps of a full turn.
  static Fixed GetVelocityX(int strength, int direction);
  static Fixed GetVelocityY(int strength, int direction);
  static void ChangeVelocity(VornPlayerState& state, Fixed targetX, Fixed targetY, Fixed maxDelta);
  void SetVelocityBasedOnInput(VornPlayerState& state, const VornInput& input, int offset, bool inRewind);
  void ScheduleSprintTimer(VornPlayerState& state) const;
  bool IsSprinting(const VornPlayerState& state) const;
  int GetMovementSpeed(const VornPlayerState& state, VornTileType tile, const VornInput& input) const;
  void CheckForSpeedTiles(VornPlayerState& state);
  void CheckJump(VornPlayerState& state);
  void SetLastCollidedWith(int tileX, int tileY, VornTileType tileType, int offset) override;
  void ClearLastCollidedWith(int offset) override;
  VornTileType StandingOnTile(const VornPlayerState& state) const;
  // Where the inputs that have arrived will take the player.
  void GetFuturePositionFromInput(const VornPlayerState& state, int framesInTheFuture,
                                  VornPlayerState& futureState) const;

  // --- Attacks (VornPlayerAttacks.cpp) ---

  // One slot's part of the state, so that the three are handled by one piece of code.
  struct SlotFields {
    int VornPlayerState::*Counter;
    bool VornPlayerState::*OnlyCooldown;
    int VornPlayerState::*ComboIndex;
  };
  static constexpr SlotFields Slots[] = {
      {&VornPlayerState::AttackCounter, &VornPlayerState::AttackCounterIsOnlyCooldown,
       &VornPlayerState::ComboIndex},
      {&VornPlayerState::SecondaryAttackCounter, &VornPlayerState::SecondaryAttackCounterIsOnlyCooldown,
       &VornPlayerState::SecondaryComboIndex},
      {&VornPlayerState::AbilityAttackCounter, &VornPlayerState::AbilityAttackCounterIsOnlyCooldown,
       &VornPlayerState::AbilityComboIndex}};
  static int GetCounter(const VornPlayerState& state, int slot) { return state.*Slots[slot].Counter; }
  // The item that the slot uses; 0 for none.
  int GetSlotItem(const VornPlayerState& state, int slot) const;

  void CheckAttackButtons(VornPlayerState& state, const VornInput& input, const VornInput& previous,
                          int offset);
  // What a running attack does in this frame.
  void CheckAttack(VornPlayerState& state, const VornInput& input, int offset, int slot);
  bool CanAttack(const VornPlayerState& state, int slot, int frame) const;
  bool IsAttacking(const VornPlayerState& state, int slot, int frame) const;
  bool IsChargingAttack(const VornPlayerState& state, int slot, int frame) const;
  bool IsMidAttack(const VornPlayerState& state, int slot, int frame) const;
  bool FirstMidAttackFrame(const VornPlayerState& state, int slot, int frame) const;
  // Any of the three timers is in its cooldown, judged by the cooldown of this slot's item.
  bool InCooldownAttack(const VornPlayerState& state, int slot, int frame) const;
  // This one timer is.
  bool InCooldownAttack(const VornPlayerState& state, int slot, int frame, int timer) const;
  struct AttackTimes {
    int Charge = 0;
    int Attack = 0;
    int Cooldown = 0;
    int Total = 0;
  };
  AttackTimes GetAttackTimes(const VornPlayerState& state, int slot) const;
  // How far charge and cooldown have come, 0 to 1.0, for the display. The timer of the charge may be one that
  // the display expects; so many frames are added before it.
  Fixed GetChargingAttackPercent(const VornPlayerState& state, int slot, int frame, int timer,
                                 int extraFrames) const;
  Fixed GetCooldownAttackPercent(const VornPlayerState& state, int slot, int frame) const;
  bool IsPrimaryAttackMostRecent(const VornPlayerState& state) const;
  static Fixed CurrentRotationToRadian(int rotation, bool inverse);
  static Matrix2D CurrentRotationToMatrix(int rotation, bool inverse);
  // A knock-back turns a running attack into a cooldown and has charges start over.
  void SetAttackCounterToFixedCooldownIfActive(VornPlayerState& state, int knockbackFrames);
  void CheckAttackReschedule(VornPlayerState& state) const;
  // Blocking is no part of a match. These tell whether a player could: holding a weapon made for it, at the
  // right moment of an attack, and looking at the attacker.
  bool HasWeaponThatCanBlock(const VornPlayerState& state) const;
  bool InParryState(const VornPlayerState& state, int slot, int frame) const;
  static bool IsFacing(const VornPlayerState& defender, const VornPlayerState& attacker);

  // --- Aim (VornPlayerAim.cpp) ---

  static bool IsTargetLocking(const VornPlayerState& state, const VornConfig& config);
  // The best target in reach, or -1.
  int GetTargetId(const VornPlayerState& state, int offset) const;
  std::optional<Vector2D> GetTargetLockPosition(int targetId, int offset) const;
  static int GetTargetLockRotation(const Vector2D& position, const std::optional<Vector2D>& target,
                                   int currentRotation);
  // By how many steps the player would have to turn for its attack to hit something; 0 when it does, or when
  // nothing is near. A help for players that no match gives them.
  int GetAttackAutoAimOffset(const VornPlayerState& state, int offset) const;

  // --- Hits (VornPlayerHits.cpp) ---

  void CheckIfAttackHitAnything(VornPlayerState& state, int offset);
  // What a rune in the attacker's weapon does to the victim, or for the attacker. False when it does nothing.
  // Legendary weapons strike with lightning; the other runes are in no weapon.
  bool HitEntityWithRune(VornPlayerState& state, VornEntity& victim, int offset, int runeType);
  // Whether `victim` may be hurt by this player; team mates and oneself only when asked for.
  bool CanDamageOtherPlayer(const VornPlayerState& state, const VornPlayer& victim,
                            const VornPlayerState& victimState, bool teamDamage, bool selfDamage) const;
  // Neither invulnerable, nor dead, nor in mid-jump.
  bool CanDamage(const VornPlayerState& state) const;

  // --- Health (VornPlayerHealth.cpp) ---

  // `damagedBy` is an item or a source such as the storm; `damagerState` is the attacking player's, or null.
  void Damage(VornPlayerState& state, int damage, int damagerId, int damagedBy,
              const Vector2D& damagerPosition, const VornPlayerState* damagerState, int offset);
  void Heal(VornPlayerState& state, int toHeal, int healSource, int gearType);
  bool CanBeHealed(const VornPlayerState& state) const;
  void Stun(VornPlayerState& state, int sourceId, int duration);
  // A positive strength pulls towards `from`, a negative one pushes away.
  void KnockBack(VornPlayerState& state, const Vector2D& from, int strength, int knockbackFrames,
                 bool clearSprintTimer = true);
  void KnockBack(VornPlayerState& state, Fixed velocityX, Fixed velocityY, int rotation, int knockbackFrames);
  void KnockBackFromMagnet(VornPlayerState& state, const Vector2D& from, int strength, int knockbackFrames);
  bool IsInvulnerable(const VornPlayerState& state) const;
  void ScheduleInvulnerableTimer(VornPlayerState& state, int framesToBeInvulnerable) const;
  // Neither in the storm or in deep water, nor near an enemy.
  bool CanPlaceRespawnMarker(const VornPlayerState& state, int offset) const;

  // --- Pickups and gear (VornPlayerPickups.cpp) ---

  void CheckPickupButtons(VornPlayerState& state, const VornInput& input, const VornInput& previous,
                          int offset);
  void AutoPickup(VornPlayerState& state, int offset);
  // The nearest loot in reach for one of ItemSlot. What the player has no use for comes last: a potion may
  // lie behind one that a full player leaves.
  VornLoot* GetPickUpNearby(const VornPlayerState& state, int offset, int itemSlot) const;
  bool CanPickup(const VornPlayerState& state, const LootState& loot, int itemSlot) const;
  int GetTeamKeys(int offset) const;
  // A client hears only of those enemies who are near, so it can't tell what their team holds.
  bool AreTeamKeysKnown() const;
  void DeductTeamKeys(int toDeduct, int offset);
  // Uses the item of the secondary slot or the ability: a new entity, a timed effect, a pulse or a blink.
  void CreateGear(VornPlayerState& state, const VornInput& input, int itemId, int offset);
  void CheckActiveGear(VornPlayerState& state);

  // --- Scores and rewards (VornPlayerRewards.cpp) ---

  PlayerScore& GetScore() { return _score; }
  const PlayerScore& GetScore() const { return _score; }
  const PlayerScore* GetTeamScore() const;
  const PlayerExperienceGains& GetExperienceGains() const { return _experienceGains; }
  void GenerateExperienceRewarded();
  int GetProgressionPathRatingCompletionRewarded() const;
  int GetProgressionPathRatingKillsRewarded() const;
  int GetProgressionPathRatingKillsRewarded(int kills) const;
  int GetProgressionPathRatingPlacementRewarded(int teamPlacement) const;
  int GetProgressionPathRatingRewarded(int teamPlacement) const;
  VornPlayer* GetClosestAlivePlayer(int offset, const Vector2D& position, int team, bool onSameTeam,
                                    Fixed range, bool reuseSharedCloseSearch) const;

  // --- State updates (VornPlayerSync.cpp) ---

  bool IncludeEntity(const VornPlayer& forPlayer, int lastConfirmedFrame) override;
  void EncodeCurrentState(HuxBitStream& stream, VornPlayer& sentTo) override;
  void EncodeCurrentStateDelta(HuxBitStream& stream, int referenceFrame, VornPlayer& sentTo) override;
  void DecodeToState(HuxBitStream& stream, int serverFrame, int offset, StateSyncResult& syncResult) override;
  void DecodeToStateDelta(HuxBitStream& stream, int serverFrame, int offset, int referenceFrame,
                          StateSyncResult& syncResult) override;
  void ForceSetState(const VornPlayerState& state, int offset) { GetState(offset) = state; }
  // As a receiver: when each entity's state was last written for this player.
  FramesById& GetRecentlySentEntityStates() { return _lastStateSentAt; }
  const FramesById& GetRecentlySentEntityStates() const { return _lastStateSentAt; }
  bool HasInputFrameToConfirm() const { return _lastConfirmedInputFrame < _lastReceivedInputFrame; }
  int GetLastReceivedInputFrame() const { return _lastReceivedInputFrame; }
  void SetLastConfirmedInputFrame(int frame) { _lastConfirmedInputFrame = frame; }

 private:
  static constexpr int MaxInputsPerRecord = 7;
  static constexpr int RepeatInputFrames = 30;
  static constexpr int StealthGear[] = {VornLootType::Stealth, VornLootType::TeamStealth,
                                        VornLootType::StealthAbility1};
  // The combo index of an attack in a chosen direction: it strikes with the item's second sequence.
  static constexpr int ComboAimed = 2;

  void FixedUpdateState(VornPlayerState& state, const VornInput& input, int offset);
  void OpenHouseDoor(const VornPlayerState& state, int offset);
  void CheckSpectatingButton(VornPlayerState& state, int offset);

  bool HasUseFor(const VornPlayerState& state, const LootState& loot, int itemSlot) const;

  static bool IsStealthy(const VornPlayerState& state);
  static void EndStealth(VornPlayerState& state);
  // Neither empty nor spent; a server complains of who tries it all the same.
  bool HasUseOf(const VornPlayerState& state, int slot) const;
  void StartAttack(VornPlayerState& state, const VornInput& input, int slot, int offset);
  void ScheduleAttackTimer(VornPlayerState& state, int slot) const;
  void ChargeAgain(VornPlayerState& state, int slot) const;
  std::optional<int> GetLungeSpeed(const VornPlayerState& state, int slot) const;
  void SetRotationBasedOnAttackType(VornPlayerState& state, const VornInput& input, int slot, int offset);
  void TurnToTarget(VornPlayerState& state, int offset) const;
  bool SensorCheckAttack(const VornPlayerState& state, int offset, int rotationOffset,
                         int framesToCheck) const;
  bool IsValidTargetPosition(const Vector2D& from, const Vector2D& target) const;

  // The weapon's shape, turned to where the player strikes.
  struct Strike {
    const HuxPolygon& Shape;
    Matrix2D Rotation;
  };
  bool HasLineOfSight(const Vector2D& from, const Vector2D& target) const;
  bool Reaches(const VornPlayerState& state, const Strike& strike, const Vector2D& target) const;
  void ShortenCooldownOnFirstHit(VornPlayerState& state) const;
  int GetStunOfWeapon(const VornPlayerState& state) const;
  bool CheckIfAttackDamagePlayer(VornPlayerState& state, int offset, const Strike& strike,
                                 VornPlayer& victim);
  void CheckIfAttackHitBreakable(VornPlayerState& state, int offset, const Strike& strike,
                                 IVornBreakable& breakable);
  bool CheckIfAttackHitMob(VornPlayerState& state, int offset, const Strike& strike, VornMob& mob);
  void StrikeWithLightning(const VornPlayerState& state, VornEntity& victim, int offset);
  void HurtWithRune(const VornPlayerState& state, VornEntity& victim, int offset, int runeType) const;

  void SetKnockbackState(VornPlayerState& state, int knockbackFrames, bool clearSprintTimer);
  static void EndKnockback(VornPlayerState& state);
  void Revive(VornPlayerState& state);
  void FinalDeath(VornPlayerState& state, VornPlayer* killer, int offset, int killedBy);
  DeathLoot GetLoot(const VornPlayerState& state, int offset);
  void CheckRespawnTimer(VornPlayerState& state, int offset);
  void CheckRegenerate(VornPlayerState& state, int frame);
  void CheckDrownDamage(VornPlayerState& state, int offset, int frame);

  void CheckPickup(int itemSlot, int offset, VornPlayerState& state, VornLoot* loot, bool slotInCooldown);
  void DropLoot(const VornPlayerState& state, int item, int count, int offset);
  void PickupWeapon(VornPlayerState& state, VornLoot& loot, int offset);
  void PickupGear(VornPlayerState& state, VornLoot& loot, int offset);
  void PickupLoot(VornPlayerState& state, VornLoot& loot, int offset);
  void LeaveGear(VornPlayerState& state, const VornInput& input, int itemId, int offset);
  void SpreadEffect(VornPlayerState& state, int itemId, int offset);
  void HealAround(VornPlayerState& state, int itemId, int offset);
  void BlinkAway(VornPlayerState& state, const VornInput& input, int itemId);

  void ForgetInputsBefore(int frame);
  void WriteInputs(HuxBitStream& stream, int frame) const;
  struct ReceivedInputs {
    int Count = 0;
    VornInput Inputs[MaxInputsPerRecord];
  };
  static ReceivedInputs ReadInputs(HuxBitStream& stream);
  bool ReadHasState(HuxBitStream& stream);
  void ForceSetInput(const ReceivedInputs& received, int baseFrame, int offset);

  int _teamIndex = 0;
  std::vector<VornInput> _inputBuffer;
  VornInput _lastInput;
  RingBuffer<VornInput, RingBufferSize> _inputRingBuffer;
  int _repeatInputLeft = RepeatInputFrames;
  std::unique_ptr<VornBot> _botController;
  std::vector<VornEntity*> _entitiesNearby;
  VornTileType _currentTile{};

  int _lastReceivedInputFrame = 0;
  int _lastConfirmedInputFrame = 0;
  FramesById _lastStateSentAt;

  struct InputLog;
  std::unique_ptr<InputLog> _inputLog;
  std::unique_ptr<VornInputLog> _generatedInputLog;

  // What only the server keeps, outside the state: who hurt whom last.
  int _lastDamageDealt = -1;
  int _lastDamageByPlayerId = -1;
  int _lastDamageByWeapon = -1;
  int _lastDamageTakenFrame = -1;
  Vector2D _lastDamagerPosition;
  bool _isDisconnected = false;
  bool _hasEverHadArmor = false;
  bool _onboardingMainPlayer = false;
  int _framesAlive = 0;
  PlayerScore _score;
  PlayerExperienceGains _experienceGains;
};

}  // namespace nimbrel::vexmoorcore
