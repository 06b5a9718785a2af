#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "describe/Enums.h"
#include "describe/Fields.h"

namespace nimbrel::vexmoorcore {

// The statistics that items carry. What begins with FrameCount, and ProjectileLifetime, FuseLifetime,
// Duration, Debuff, StunDuration and ParryFrameCountInCharge count frames. Radius, ProjectileSpeed,
// AttackSpeed, KnockbackSpeed, Buff, ThrowRadius and CooldownInertia are tenths of a tile, but the Radius of
// VornLootType::Slime is whole tiles. Names that end in Percentage are percent; CanBlock, AutoAim and the
// three Target... statistics are 0 or 1.
enum class ItemStateType : int {
  Damage,
  AttackSpeed,
  FrameCountCharge,
  FrameCountAttack,
  FrameCountCooldownHit,
  FrameCountCooldownMiss,
  KnockbackSpeed,  // the victim turns towards the source: a negative speed pushes it away
  FrameCountKnockback,
  CanBlock,
  Rarity,  // 0 to 4
  SprintSpeedPercentage,
  ParryKnockbackSpeed,
  ProjectileSpeed,
  ProjectileLifetime,
  DropChance,  // weight in the loot pools of the team mode
  Heal,
  Radius,
  Shield,
  FuseLifetime,
  TargetTeam,
  Duration,
  TargetEnemies,
  TargetSelf,
  Buff,
  Debuff,
  Repeat,
  MaxAmmo,
  BreakingPower,
  CooldownInertia,
  DropCountBase,
  DropCountRandomExtra,
  ParryFrameCountInCharge,
  StunDuration,
  AutoAim,
  ThrowRadius,
  DropChanceSolo,  // weight in the loot pools of the solo mode
  DamagePercentage,
  HealPercentage,
};

// One statistic as the rules file lists it.
struct ItemState {
  ItemStateType Name{};
  int Value = 0;

  static constexpr auto Fields() {
    return describe::List(describe::Field("Name", &ItemState::Name),
                          describe::Field("Value", &ItemState::Value));
  }
};

// Statistics by name. The simulation asks for them many times in every frame, so a look-up is one read.
class StatTable {
 public:
  static constexpr int Size = static_cast<int>(ItemStateType::HealPercentage) + 1;

  static constexpr bool Knows(ItemStateType key) {
    return static_cast<int>(key) >= 0 && static_cast<int>(key) < Size;
  }

  bool Has(ItemStateType key) const { return (_present >> static_cast<int>(key) & 1) != 0; }
  int Get(ItemStateType key, int missing = 0) const {
    return Has(key) ? _values[static_cast<std::size_t>(key)] : missing;
  }
  void Set(ItemStateType key, int value) {
    _values[static_cast<std::size_t>(key)] = value;
    _present |= std::uint64_t{1} << static_cast<int>(key);
  }

 private:
  std::uint64_t _present = 0;
  std::array<int, Size> _values{};
};

}  // namespace nimbrel::vexmoorcore

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoorcore::ItemStateType> {
  using E = nimbrel::vexmoorcore::ItemStateType;
  static constexpr E Unknown{-1};
  static constexpr std::pair<std::string_view, E> Names[] = {
      {"Damage", E::Damage},
      {"AttackSpeed", E::AttackSpeed},
      {"FrameCountCharge", E::FrameCountCharge},
      {"FrameCountAttack", E::FrameCountAttack},
      {"FrameCountCooldownHit", E::FrameCountCooldownHit},
      {"FrameCountCooldownMiss", E::FrameCountCooldownMiss},
      {"KnockbackSpeed", E::KnockbackSpeed},
      {"FrameCountKnockback", E::FrameCountKnockback},
      {"CanBlock", E::CanBlock},
      {"Rarity", E::Rarity},
      {"SprintSpeedPercentage", E::SprintSpeedPercentage},
      {"ParryKnockbackSpeed", E::ParryKnockbackSpeed},
      {"ProjectileSpeed", E::ProjectileSpeed},
      {"ProjectileLifetime", E::ProjectileLifetime},
      {"DropChance", E::DropChance},
      {"Heal", E::Heal},
      {"Radius", E::Radius},
      {"Shield", E::Shield},
      {"FuseLifetime", E::FuseLifetime},
      {"TargetTeam", E::TargetTeam},
      {"Duration", E::Duration},
      {"TargetEnemies", E::TargetEnemies},
      {"TargetSelf", E::TargetSelf},
      {"Buff", E::Buff},
      {"Debuff", E::Debuff},
      {"Repeat", E::Repeat},
      {"MaxAmmo", E::MaxAmmo},
      {"BreakingPower", E::BreakingPower},
      {"CooldownInertia", E::CooldownInertia},
      {"DropCountBase", E::DropCountBase},
      {"DropCountRandomExtra", E::DropCountRandomExtra},
      {"ParryFrameCountInCharge", E::ParryFrameCountInCharge},
      {"StunDuration", E::StunDuration},
      {"AutoAim", E::AutoAim},
      {"ThrowRadius", E::ThrowRadius},
      {"DropChanceSolo", E::DropChanceSolo},
      {"DamagePercentage", E::DamagePercentage},
      {"HealPercentage", E::HealPercentage},
  };
};
