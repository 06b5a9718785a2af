#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "describe/Fields.h"
#include "engine/hux/collision/HuxPolygon.h"
#include "engine/hux/core/HuxConfig.h"
#include "engine/hux/math/HuxRandom.h"
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/session/rules/AnimalConfig.h"
#include "engine/vexmoorcore/session/rules/GameModeConfig.h"
#include "engine/vexmoorcore/session/rules/LevelConfig.h"
#include "engine/vexmoorcore/session/rules/LootConfig.h"
#include "engine/vexmoorcore/session/rules/MobConfig.h"
#include "engine/vexmoorcore/state/WorldStates.h"

namespace nimbrel::vexmoorcore {

// One step of the storm: announced, shrinking to the target radius, resting.
struct VornStormStepConfig {
  int DelayFramesAfterAnnouncement = 0;
  int FramesToReachTargetRadius = 0;
  int TargetRadius = 0;  // whole tiles
  int FramesBeforeNextAnnouncement = 0;

  static constexpr auto Fields() {
    using describe::Field;
    return describe::List(
        Field("DelayFramesAfterAnnouncement", &VornStormStepConfig::DelayFramesAfterAnnouncement),
        Field("FramesToReachTargetRadius", &VornStormStepConfig::FramesToReachTargetRadius),
        Field("TargetRadius", &VornStormStepConfig::TargetRadius),
        Field("FramesBeforeNextAnnouncement", &VornStormStepConfig::FramesBeforeNextAnnouncement));
  }
};

// The match rules: every number a match can be tuned with, the items, the animals, the game modes and the
// maps. Server and clients compute from the same rules.
//
// Filled from the rules file (netplay/GameData.h) or in code, then Init() once. From then on nothing changes
// any more: all matches of a process, on whatever threads, share one const VornConfig, and pointers into it
// hold as long as it lives.
//
// Speeds are tenths of a tile per second, times are frames (30 a second) unless they say otherwise, health
// and damage count points. Frame numbers travel in 15 bits: a match must end before frame 32768.
//
// A look-up that misses writes a line and answers 0, false or null; the match goes on with that.
struct VornConfig : HuxConfig {
  static constexpr int GameModeVornSolo = 0;
  static constexpr int GameModeVornTeam = 1;

  static constexpr int RarityCommon = 0;
  static constexpr int RarityUncommon = 1;
  static constexpr int RarityRare = 2;
  static constexpr int RarityEpic = 3;
  static constexpr int RarityLegendary = 4;

  // A player's attack slots: the weapon, the gear, the animal's ability.
  static constexpr int AttackTypePrimary = 0;
  static constexpr int AttackTypeSecondary = 1;
  static constexpr int AttackTypeAbility = 2;

  // Before the match, in milliseconds
  int MatchmakingTime = 10000;
  int VotingTime = 9000;
  int ResolveVotingTime = 6000;

  std::vector<GameModeConfig> GameModeConfigs;  // solo, team
  int CountDownFrames = 240;
  int GameTimeFrames = 54000;  // length of a match without storm

  std::vector<LootConfig> Loots;

  // Movement
  int SpeedCooldown = 20;
  int SpeedTargetLock = 3;  // while aiming
  int SpeedSprint = 65;
  int SpeedRun = 40;
  int SpeedWade = 30;
  int SpeedSwim = 20;
  int SpeedGrass = 30;
  int SpeedTile = 250;
  int SpeedTileDurationFrames = 25;
  int FramesToSprint = 90;
  int FramesToStartJump = 10;
  int FramesToCompleteJump = 20;

  // Death and respawn
  int DeathAnimationFrames = 30;
  std::vector<int> RespawnFramesRequired;  // by the number of deaths; the last entry serves all later ones
  int RespawnFramesBeforeSpectating = 0;
  int RespawnFramesBeforeSetRespawnPosition = 0;
  int RespawnInvulnerableFrames = 0;
  int ReviveFramesRequired = 90;

  // Health
  int MaxHealth = 6;
  int MaxShield = 4;
  int ReviveStartHealth = 1;
  int InvulnerableFramesAfterDamage = 45;
  int RegenerateFramesToActivate = 0;
  int RegenerateIntervalFrames = 0;
  int RegenerateHealthPercentagePerInterval = 0;
  int OnboardingMaxHealthForMainPlayer = 10;
  int Damage = 100;   // added to an item's damage before the animal and its level scale it
  int Healing = 100;  // the same for healing

  // Attacks and pickups
  int TargetLockFramesRequired = 10;
  Fixed TargetLockRange = 262144;
  int AutoAimHelper = 5;
  bool KnockbackCancelsAttacks = true;
  Fixed PickupLootRange = 131072;
  Fixed ExecuteRange = 131072;
  Fixed ReviveRange = 131072;
  Fixed MassInertiaFactor = 32768;
  Fixed MassInertiaFactorIce = 32768;
  int StartPrimaryWeapon = 0;  // given again after each death; Fists are never dropped
  int StartSecondaryWeapon = 0;
  int StartSecondaryAmmo = 0;
  bool InfiniteSecondaryAmmo = false;
  int FinalDeathFramesRequired = 450;
  int ExecutionFramesRequired = 90;
  int NextComboFrameTimeout = 30;
  int FixedCooldownAttackInterrupted = 10;

  std::vector<MobSpawnPoint> MobSpawnPoints;
  std::vector<MobSpawnPoint> MobSecondWaveSpawnPoints;

  // Shrines
  std::vector<std::string> LandmarkNameKeys;
  int ShrineActivatesAtFrame = 2990;
  int ShrineAnnouncedAtFrame = 2390;
  int ShrineActivationTimeInFrames = 300;
  int KeyShrineActivationTimeInFrames = 150;

  // Storm
  bool EnableEyeOfTheStorm = true;
  bool MovingEye = true;
  int StormFramesToFirstAnnouncement = 300;
  Vector2D HalfStartSize;
  std::vector<VornStormStepConfig> EyeOfTheStormSteps;

  MobConfig Mobs;
  int MobInitialGroupsToSpawn = 20;
  int MobSecondWaveFrame = 3400;
  int MobSecondWaveMinimumGroupCount = 15;

  std::vector<LevelConfig> Levels;

  // Experience
  std::vector<int> ExperienceFinishPosition;
  std::vector<int> ExperienceStayingAliveRequirements;  // seconds
  std::vector<int> ExperienceStayingAliveReward;
  int ExperienceStayingAliveMaxReward = 0;
  int ExperiencePerKill = 0;
  int ExperiencePerExecution = 0;
  int ExperiencePerRevive = 0;

  vexmoorcore::AnimalConfig AnimalConfig;

  HuxPolygon Box;  // derived: a breakable tile, as attacks hit it

  // Derives everything that isn't in the file: statistics, shapes, loot pools, prepared maps. Each level's
  // LevelTiles must have been read before. Throws RulesError when no match could be played with these rules;
  // the object is useless then.
  void Init(bool generatePathfinding = false);

  // --- Items ---

  static constexpr bool IsWeapon(int type) { return VornLootType::IsWeapon(type); }
  static constexpr bool IsGear(int type) { return VornLootType::IsGear(type); }
  static constexpr bool IsHealingPotion(int type) {
    return type == VornLootType::HeartPotion || type == VornLootType::SuperHeartPotion;
  }
  static constexpr bool IsShieldPotion(int type) {
    return type == VornLootType::ShieldPotion || type == VornLootType::SuperShieldPotion;
  }
  static constexpr bool IsRune(int type) { return type >= 11000 && type < 12000; }
  static constexpr int GetLootSlotForType(int type) {
    return IsWeapon(type) ? ItemSlot::Weapon : IsGear(type) ? ItemSlot::Gear : ItemSlot::None;
  }

  const LootConfig* GetLootConfig(int weaponId) const;

  // An item's statistic, whether or not the rules know the item: item ids come from the network.
  int Stat(int itemId, ItemStateType key) const;
  // The same for a statistic that the item may lack: no line, just 0.
  int StatSafeDefaultZero(int itemId, ItemStateType key) const;

  // A weapon's attack. The forms without a combo index serve gear and abilities, which have one kind of
  // attack, and read the item's own statistics.
  int GetAttackSpeed(int weaponId, int comboIndex) const;
  int GetAttackChargeFrames(int weaponId) const;
  int GetAttackChargeFrames(int weaponId, int comboIndex) const;
  int GetAttackFrames(int weaponId) const;
  int GetAttackFrames(int weaponId, int comboIndex) const;
  int GetAttackCooldownFrames(int weaponId, bool hit) const;
  int GetAttackCooldownFrames(int weaponId, bool hit, int comboIndex) const;
  int GetAttackCooldownReductionForHit(int weaponId, int comboIndex) const;
  int GetKnockbackSpeed(int weaponId, int comboIndex) const;
  int GetKnockbackDurationFrames(int weaponId, int comboIndex) const;
  int GetAttackDamage(int weaponId, int comboIndex) const;
  Fixed GetAttackCooldownInertia(int weaponId, int comboIndex) const;
  bool CanBlock(int weaponId) const;
  const ComboSequence* GetWeaponComboSequence(int weaponId, int comboIndex) const;
  const HuxPolygon* GetWeaponPolygon(int weaponId, int comboIndex) const;

  int GetMaxGearAmmo(int itemType) const;  // no limit for item 0

  // --- Players ---

  int GetMaxHealth(const PlayedAnimal& player) const;
  int GetMaxShield(const PlayedAnimal& player) const;
  // A percentage of the player's maximum health, rounded: it may be 0.
  int GetPercentageDamage(int percentage, const PlayedAnimal& player) const;
  int GetPercentageHeal(int percentage, const PlayedAnimal& player) const;
  int GetRespawnFramesRequired(int respawnedNumberOfTimes) const;
  int GetExperienceForFramesAlive(int framesAlive) const;
  int GetNumberOfPlayersPerTeam(int gameMode) const;

  // --- Levels ---

  const LevelConfig* GetLevelConfig(int levelId) const;
  const LevelConfig* GetLevelConfig(std::string_view levelName) const;  // of two the later one
  // The sites of the shrines that need no keys: all of the level's or, in a storm, one within its third step.
  std::vector<const ShrineConfig*> GetRandomShrinesForSession(
      const LevelConfig& level, HuxRandom& random, std::span<const Vector2D> eyeCenterPositions) const;
  // The frame at which the last storm step has run out; the storm's damage grows from there.
  std::int64_t GetFramesBeforeMultiplyingStormDamage() const { return _frameToStartMultiplyingStormDamage; }

  // --- Loot (VornLootTables.cpp) ---
  // All peers draw the same from the match's generator, so the order of the draws is binding.

  // What a crate of that kind holds, and how many of it.
  static int GetRandomLootType(VornTileType containerType, HuxRandom& random, const GameModeConfig& gameMode,
                               const LootNodes::Node& node);
  int GetRandomLootCount(int lootType, HuxRandom& random) const;
  std::vector<LootState> CreateShrineLoots(const ShrineConfig& config, HuxRandom& random, bool isKeyShrine,
                                           const GameModeConfig& gameMode) const;
  static Vector2D CreateShrineLootPosition(const ShrineConfig& config, bool isKeyShrine, HuxRandom& random);
  static DeathLoot CreateSmallMobLoot(const Vector2D& position, HuxRandom& random,
                                      const GameModeConfig& gameMode);

  static constexpr auto Fields() {
    using S = VornConfig;
    using describe::Field;
    // clang-format off
    return describe::Extend<HuxConfig>(
        Field("MatchmakingTime",                       &S::MatchmakingTime),
        Field("VotingTime",                            &S::VotingTime),
        Field("ResolveVotingTime",                     &S::ResolveVotingTime),
        Field("GameModeConfigs",                       &S::GameModeConfigs),
        Field("CountDownFrames",                       &S::CountDownFrames),
        Field("GameTimeFrames",                        &S::GameTimeFrames),
        Field("Loots",                                 &S::Loots),
        Field("SpeedCooldown",                         &S::SpeedCooldown),
        Field("SpeedTargetLock",                       &S::SpeedTargetLock),
        Field("SpeedSprint",                           &S::SpeedSprint),
        Field("SpeedRun",                              &S::SpeedRun),
        Field("SpeedWade",                             &S::SpeedWade),
        Field("SpeedSwim",                             &S::SpeedSwim),
        Field("SpeedGrass",                            &S::SpeedGrass),
        Field("SpeedTile",                             &S::SpeedTile),
        Field("SpeedTileDurationFrames",               &S::SpeedTileDurationFrames),
        Field("FramesToSprint",                        &S::FramesToSprint),
        Field("FramesToStartJump",                     &S::FramesToStartJump),
        Field("FramesToCompleteJump",                  &S::FramesToCompleteJump),
        Field("DeathAnimationFrames",                  &S::DeathAnimationFrames),
        Field("RespawnFramesRequired",                 &S::RespawnFramesRequired),
        Field("RespawnFramesBeforeSpectating",         &S::RespawnFramesBeforeSpectating),
        Field("RespawnFramesBeforeSetRespawnPosition", &S::RespawnFramesBeforeSetRespawnPosition),
        Field("RespawnInvulnerableFrames",             &S::RespawnInvulnerableFrames),
        Field("ReviveFramesRequired",                  &S::ReviveFramesRequired),
        Field("MaxHealth",                             &S::MaxHealth),
        Field("MaxShield",                             &S::MaxShield),
        Field("ReviveStartHealth",                     &S::ReviveStartHealth),
        Field("InvulnerableFramesAfterDamage",         &S::InvulnerableFramesAfterDamage),
        Field("RegenerateFramesToActivate",            &S::RegenerateFramesToActivate),
        Field("RegenerateIntervalFrames",              &S::RegenerateIntervalFrames),
        Field("RegenerateHealthPercentagePerInterval", &S::RegenerateHealthPercentagePerInterval),
        Field("OnboardingMaxHealthForMainPlayer",      &S::OnboardingMaxHealthForMainPlayer),
        Field("Damage",                                &S::Damage),
        Field("Healing",                               &S::Healing),
        Field("TargetLockFramesRequired",              &S::TargetLockFramesRequired),
        Field("TargetLockRange",                       &S::TargetLockRange),
        Field("AutoAimHelper",                         &S::AutoAimHelper),
        Field("KnockbackCancelsAttacks",               &S::KnockbackCancelsAttacks),
        Field("PickupLootRange",                       &S::PickupLootRange),
        Field("ExecuteRange",                          &S::ExecuteRange),
        Field("ReviveRange",                           &S::ReviveRange),
        Field("MassInertiaFactor",                     &S::MassInertiaFactor),
        Field("MassInertiaFactorIce",                  &S::MassInertiaFactorIce),
        Field("StartPrimaryWeapon",                    &S::StartPrimaryWeapon),
        Field("StartSecondaryWeapon",                  &S::StartSecondaryWeapon),
        Field("StartSecondaryAmmo",                    &S::StartSecondaryAmmo),
        Field("InfiniteSecondaryAmmo",                 &S::InfiniteSecondaryAmmo),
        Field("FinalDeathFramesRequired",              &S::FinalDeathFramesRequired),
        Field("ExecutionFramesRequired",               &S::ExecutionFramesRequired),
        Field("NextComboFrameTimeout",                 &S::NextComboFrameTimeout),
        Field("FixedCooldownAttackInterrupted",        &S::FixedCooldownAttackInterrupted),
        Field("MobSpawnPoints",                        &S::MobSpawnPoints),
        Field("MobSecondWaveSpawnPoints",              &S::MobSecondWaveSpawnPoints),
        Field("LandmarkNameKeys",                      &S::LandmarkNameKeys),
        Field("ShrineActivatesAtFrame",                &S::ShrineActivatesAtFrame),
        Field("ShrineAnnouncedAtFrame",                &S::ShrineAnnouncedAtFrame),
        Field("ShrineActivationTimeInFrames",          &S::ShrineActivationTimeInFrames),
        Field("KeyShrineActivationTimeInFrames",       &S::KeyShrineActivationTimeInFrames),
        Field("EnableEyeOfTheStorm",                   &S::EnableEyeOfTheStorm),
        Field("MovingEye",                             &S::MovingEye),
        Field("StormFramesToFirstAnnouncement",        &S::StormFramesToFirstAnnouncement),
        Field("HalfStartSize",                         &S::HalfStartSize),
        Field("EyeOfTheStormSteps",                    &S::EyeOfTheStormSteps),
        Field("Mobs",                                  &S::Mobs),
        Field("MobInitialGroupsToSpawn",               &S::MobInitialGroupsToSpawn),
        Field("MobSecondWaveFrame",                    &S::MobSecondWaveFrame),
        Field("MobSecondWaveMinimumGroupCount",        &S::MobSecondWaveMinimumGroupCount),
        Field("Levels",                                &S::Levels),
        Field("ExperienceFinishPosition",              &S::ExperienceFinishPosition),
        Field("ExperienceStayingAliveRequirements",    &S::ExperienceStayingAliveRequirements),
        Field("ExperienceStayingAliveReward",          &S::ExperienceStayingAliveReward),
        Field("ExperienceStayingAliveMaxReward",       &S::ExperienceStayingAliveMaxReward),
        Field("ExperiencePerKill",                     &S::ExperiencePerKill),
        Field("ExperiencePerExecution",                &S::ExperiencePerExecution),
        Field("ExperiencePerRevive",                   &S::ExperiencePerRevive),
        Field("AnimalConfig",                          &S::AnimalConfig));
    // clang-format on
  }

 private:
  // Throws RulesError for numbers and references that no match could be played with.
  void RequirePlayable() const;
  void CreateRandomLootDroppers(int gameMode);
  const LootConfig* FindLoot(int id) const {
    const auto index = static_cast<std::size_t>(id - _firstLootId);
    return index < _lootMap.size() ? _lootMap[index] : nullptr;
  }
  // `wanted` is what the line says could not be found when the rules don't know the weapon.
  void MissesWeapon(int weaponId, std::string_view wanted) const;
  int GlobalStat(int weaponId, ItemStateType key, std::string_view wanted) const;
  int ComboStat(int weaponId, int comboIndex, ItemStateType key, std::string_view wanted) const;

  int _firstLootId = 0;
  std::vector<const LootConfig*> _lootMap;  // by id, from _firstLootId on
  std::int64_t _frameToStartMultiplyingStormDamage = 0;
};

}  // namespace nimbrel::vexmoorcore
