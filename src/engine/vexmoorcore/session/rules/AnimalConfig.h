#pragma once
#include <vector>

#include "describe/Fields.h"
#include "engine/hux/math/FixedMath.h"
#include "engine/vexmoorcore/Common.h"

namespace nimbrel::vexmoorcore {

struct PlayedAnimal;

// The playable animals, and how an animal and its level change the rules' base values.
struct AnimalConfig {
  // Each modifier m makes a base value (1 + m) times as large.
  struct Animal {
    int Id = 0;  // the player's avatar
    int Rarity = 0;
    int Ability = 0;  // item id, 0 or less for none
    Fixed SpeedSprint = 0;
    Fixed SpeedRun = 0;
    Fixed SpeedWade = 0;
    Fixed SpeedSwim = 0;
    Fixed SpeedGrass = 0;
    Fixed SpeedTargetLock = 0;
    Fixed FramesToSprint = 0;
    Fixed MaxHealth = 0;
    Fixed MaxShield = 0;
    Fixed Damage = 0;
    Fixed Healing = 0;
    // Above 0.16 the parts of a match's reward no longer fit their bits in the game-over event.
    Fixed Crowns = 0;
    // A player of level L has health, damage and healing scaled by the first L of these as well.
    std::vector<Fixed> LevelModifiers;

    static constexpr auto Fields() {
      using S = Animal;
      using describe::Field;
      // clang-format off
      return describe::List(
          Field("Id",              &S::Id),
          Field("Rarity",          &S::Rarity),
          Field("Ability",         &S::Ability),
          Field("SpeedSprint",     &S::SpeedSprint),
          Field("SpeedRun",        &S::SpeedRun),
          Field("SpeedWade",       &S::SpeedWade),
          Field("SpeedSwim",       &S::SpeedSwim),
          Field("SpeedGrass",      &S::SpeedGrass),
          Field("SpeedTargetLock", &S::SpeedTargetLock),
          Field("FramesToSprint",  &S::FramesToSprint),
          Field("MaxHealth",       &S::MaxHealth),
          Field("MaxShield",       &S::MaxShield),
          Field("Damage",          &S::Damage),
          Field("Healing",         &S::Healing),
          Field("Crowns",          &S::Crowns),
          Field("LevelModifiers",  &S::LevelModifiers));
      // clang-format on
    }
  };

  std::vector<Animal> Animals;
  int RequiredLevelForAbility = 2;

  const Animal* GetAnimal(int avatarId) const;  // null when there is none
  const Animal* GetDefaultAnimal() const { return GetAnimal(0); }

  // baseStat * (1 + baseModifier) * the first `level` level modifiers, rounded (halves down).
  static int GetAdjustedBaseStat(const Animal& animal, int baseStat, Fixed baseModifier, int level);
  static int GetAdjustedValue_Long(const Animal& animal, Fixed value, int level);
  // A base value with its animal's modifier and an item's percentage, not yet rounded.
  static Fixed CalculateShiftedBaseStat(int baseStat, Fixed baseModifier, int percentageShift);

  static int GetMaxHealth(int baseStat, const PlayedAnimal& player);
  static int GetDamage(int baseStat, int damage, const PlayedAnimal& player);
  static int GetHealing(int baseStat, int healing, const PlayedAnimal& player);
  // The rest doesn't grow with the level.
  static int GetMaxShield(int baseStat, const PlayedAnimal& player);
  static int GetSpeedGrass(int baseStat, const PlayedAnimal& player);
  static int GetSpeedWade(int baseStat, const PlayedAnimal& player);
  static int GetSpeedSwim(int baseStat, const PlayedAnimal& player);
  static int GetSpeedTargetLock(int baseStat, const PlayedAnimal& player);
  static int GetSpeedRun(int baseStat, const PlayedAnimal& player);
  static int GetSpeedSprint(int baseStat, int percentageShift, const PlayedAnimal& player);
  static int GetFramesToSprint(int baseStat, const PlayedAnimal& player);
  static int GetCrowns(int crowns, const PlayedAnimal& player);

  static constexpr auto Fields() {
    return describe::List(describe::Field("Animals", &AnimalConfig::Animals),
                          describe::Field("RequiredLevelForAbility", &AnimalConfig::RequiredLevelForAbility));
  }
};

// What the rules must know of a player. A player entity converts to it, so that it can be passed as it is;
// screens build it from an animal and a level.
struct PlayedAnimal {
  const AnimalConfig::Animal& Animal;
  int Level = 0;
  bool IsOnboardingAndMainPlayer = false;  // has a maximum health of its own
};

inline int AnimalConfig::GetMaxHealth(int baseStat, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, baseStat, player.Animal.MaxHealth, player.Level);
}
inline int AnimalConfig::GetDamage(int baseStat, int damage, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, baseStat + damage, player.Animal.Damage, player.Level);
}
inline int AnimalConfig::GetHealing(int baseStat, int healing, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, baseStat + healing, player.Animal.Healing, player.Level);
}
inline int AnimalConfig::GetMaxShield(int baseStat, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, baseStat, player.Animal.MaxShield, 0);
}
inline int AnimalConfig::GetSpeedGrass(int baseStat, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, baseStat, player.Animal.SpeedGrass, 0);
}
inline int AnimalConfig::GetSpeedWade(int baseStat, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, baseStat, player.Animal.SpeedWade, 0);
}
inline int AnimalConfig::GetSpeedSwim(int baseStat, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, baseStat, player.Animal.SpeedSwim, 0);
}
inline int AnimalConfig::GetSpeedTargetLock(int baseStat, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, baseStat, player.Animal.SpeedTargetLock, 0);
}
inline int AnimalConfig::GetSpeedRun(int baseStat, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, baseStat, player.Animal.SpeedRun, 0);
}
inline int AnimalConfig::GetSpeedSprint(int baseStat, int percentageShift, const PlayedAnimal& player) {
  return FixedMath::RoundToInt(
      CalculateShiftedBaseStat(baseStat, player.Animal.SpeedSprint, percentageShift));
}
inline int AnimalConfig::GetFramesToSprint(int baseStat, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, baseStat, player.Animal.FramesToSprint, 0);
}
inline int AnimalConfig::GetCrowns(int crowns, const PlayedAnimal& player) {
  return GetAdjustedBaseStat(player.Animal, crowns, player.Animal.Crowns, 0);
}

}  // namespace nimbrel::vexmoorcore
