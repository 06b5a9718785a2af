/*
 * Answers questions about items, players and levels from the loaded config. Weapon getters mostly
 * pass a stat key to GlobalStat or ComboStat, which find the item through GetLootConfig. A missing
 * item or level doesn't throw: callers get a fallback such as 0 or a null pointer, often with a
 * line on the console. Returned pointers lead into the config's own data, so they must not outlive
 * it or a change to the lists they point into.
 */
#include <algorithm>
#include <limits>

#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"

namespace nimbrel::vexmoorcore {

using Stats = ItemStateType;

// --- Items ---

const LootConfig* VornConfig::GetLootConfig(int weaponId) const {
  // Null on a miss, after logging it, so callers have to test the result.
  const LootConfig* item = FindLoot(weaponId);
  if (!item) {
    Console::Line("[ERROR] Could not find weapon with id {0}, size of loot dictionary {1}", weaponId,
                  Loots.size());
  }
  return item;
}

int VornConfig::Stat(int itemId, ItemStateType key) const {
  const LootConfig* item = GetLootConfig(itemId);
  // An unknown item gives 0, which a caller can't tell from a stat that really is 0.
  return item ? item->GetGlobalStat(key) : 0;
}

int VornConfig::StatSafeDefaultZero(int itemId, ItemStateType key) const {
  const LootConfig* item = GetLootConfig(itemId);
  return item ? item->GetGlobalStatSafeDefaultZero(key) : 0;
}

void VornConfig::MissesWeapon(int weaponId, std::string_view wanted) const {
  Console::Line("[ERROR] Could not find {0} with id {1}, size of config {2}", wanted, weaponId, Loots.size());
}

int VornConfig::GlobalStat(int weaponId, ItemStateType key, std::string_view wanted) const {
  const LootConfig* weapon = GetLootConfig(weaponId);
  // GetLootConfig has already logged the id by now; this second line adds which value was wanted.
  if (!weapon) MissesWeapon(weaponId, wanted);
  return weapon ? weapon->GetGlobalStat(key) : 0;
}

int VornConfig::ComboStat(int weaponId, int comboIndex, ItemStateType key, std::string_view wanted) const {
  const LootConfig* weapon = GetLootConfig(weaponId);
  if (!weapon) MissesWeapon(weaponId, wanted);
  return weapon ? weapon->GetComboStat(comboIndex, key) : 0;
}

int VornConfig::GetAttackSpeed(int weaponId, int comboIndex) const {
  return ComboStat(weaponId, comboIndex, Stats::AttackSpeed, "weapon attack speed");
}
int VornConfig::GetAttackChargeFrames(int weaponId) const {
  return GlobalStat(weaponId, Stats::FrameCountCharge, "FrameCountCharge");
}
int VornConfig::GetAttackChargeFrames(int weaponId, int comboIndex) const {
  return ComboStat(weaponId, comboIndex, Stats::FrameCountCharge, "FrameCountCharge");
}
int VornConfig::GetAttackFrames(int weaponId) const {
  return GlobalStat(weaponId, Stats::FrameCountAttack, "FrameCountAttack");
}
int VornConfig::GetAttackFrames(int weaponId, int comboIndex) const {
  return ComboStat(weaponId, comboIndex, Stats::FrameCountAttack, "FrameCountAttack");
}
int VornConfig::GetAttackCooldownFrames(int weaponId, bool hit) const {
  return GlobalStat(weaponId, hit ? Stats::FrameCountCooldownHit : Stats::FrameCountCooldownMiss,
                    "FrameCountCooldown");
}
int VornConfig::GetAttackCooldownFrames(int weaponId, bool hit, int comboIndex) const {
  return ComboStat(weaponId, comboIndex, hit ? Stats::FrameCountCooldownHit : Stats::FrameCountCooldownMiss,
                   "FrameCountCooldown");
}
int VornConfig::GetAttackCooldownReductionForHit(int weaponId, int comboIndex) const {
  const LootConfig* weapon = GetLootConfig(weaponId);
  // What a hit saves over a miss: with 20 frames after a miss and 12 after a hit, the result is 8.
  // It turns negative if the cooldown after a hit is the longer one.
  return weapon ? weapon->GetComboStat(comboIndex, Stats::FrameCountCooldownMiss) -
                      weapon->GetComboStat(comboIndex, Stats::FrameCountCooldownHit)
                : 0;
}
int VornConfig::GetKnockbackSpeed(int weaponId, int comboIndex) const {
  return ComboStat(weaponId, comboIndex, Stats::KnockbackSpeed, "KnockbackSpeed");
}
int VornConfig::GetKnockbackDurationFrames(int weaponId, int comboIndex) const {
  return ComboStat(weaponId, comboIndex, Stats::FrameCountKnockback, "FrameCountKnockback");
}
int VornConfig::GetAttackDamage(int weaponId, int comboIndex) const {
  const ComboSequence* combo = GetWeaponComboSequence(weaponId, comboIndex);
  if (!combo) MissesWeapon(weaponId, "weapon damage");
  return combo ? combo->GetStat(Stats::Damage, weaponId) : 0;
}
bool VornConfig::CanBlock(int weaponId) const {
  // Only a stat of exactly 1 counts. An unknown weapon yields 0 and so can't block.
  return GlobalStat(weaponId, Stats::CanBlock, "CanBlock") == 1;
}

Fixed VornConfig::GetAttackCooldownInertia(int weaponId, int comboIndex) const {
  const LootConfig* weapon = GetLootConfig(weaponId);
  // Without a weapon, or without a value of its own for this combo, the general MassInertiaFactor
  // applies.
  if (!weapon || !weapon->HasComboStat(comboIndex, Stats::CooldownInertia)) return MassInertiaFactor;
  // The stat is in tenths: 7 becomes 0.7. One factor is a plain integer, so an ordinary product
  // keeps the fixed-point scale and needs no FixedMath::Mul.
  return weapon->GetComboStat(comboIndex, Stats::CooldownInertia) * FixedMath::OneTenth;
}

const ComboSequence* VornConfig::GetWeaponComboSequence(int weaponId, int comboIndex) const {
  if (const LootConfig* weapon = FindLoot(weaponId)) return &weapon->GetCombo(comboIndex);
  Console::Line("[ERROR] Could not find weapon combo sequence with id {0}, size of loot dictionary {1}",
                weaponId, Loots.size());
  return nullptr;
}

const HuxPolygon* VornConfig::GetWeaponPolygon(int weaponId, int comboIndex) const {
  const ComboSequence* combo = GetWeaponComboSequence(weaponId, comboIndex);
  if (!combo) MissesWeapon(weaponId, "weapon polygon");
  // Null has two meanings here: the weapon is unknown, which is logged, or its combo simply has no
  // polygon, which isn't.
  return combo && combo->Polygon ? &*combo->Polygon : nullptr;
}

int VornConfig::GetMaxGearAmmo(int itemType) const {
  // Type 0 has no limit and is answered before the lookup, so nothing is logged. Adding to this
  // result would overflow an int.
  if (itemType == 0) return std::numeric_limits<int>::max();
  const LootConfig* gear = GetLootConfig(itemType);
  if (gear) return gear->GetGlobalStat(Stats::MaxAmmo);
  Console::Line("Missing config for {0}", itemType);
  return 6;
}

// --- Players ---

int VornConfig::GetMaxHealth(const PlayedAnimal& player) const {
  // Only the base differs for the main player during onboarding; the animal's modifiers are
  // applied to either base in the same way.
  const int base = player.IsOnboardingAndMainPlayer ? OnboardingMaxHealthForMainPlayer : MaxHealth;
  return vexmoorcore::AnimalConfig::GetMaxHealth(base, player);
}
int VornConfig::GetMaxShield(const PlayedAnimal& player) const {
  return vexmoorcore::AnimalConfig::GetMaxShield(MaxShield, player);
}
int VornConfig::GetPercentageDamage(int percentage, const PlayedAnimal& player) const {
  // A share of the full health after the animal's modifiers, not of the health left: 25 percent of
  // 200 is 50.
  return FixedMath::RoundToInt(GetMaxHealth(player) * FixedMath::Create(percentage, 100));
}
int VornConfig::GetPercentageHeal(int percentage, const PlayedAnimal& player) const {
  return GetPercentageDamage(percentage, player);
}

int VornConfig::GetRespawnFramesRequired(int respawnedNumberOfTimes) const {
  // Counts start at 1. A 0 would wrap around in the unsigned index below, as would an empty list,
  // hence both early returns.
  if (respawnedNumberOfTimes < 1) {
    Console::Line("Error: tried to get respawn time, but has not died yet? {0}", respawnedNumberOfTimes);
    return 0;
  }
  if (RespawnFramesRequired.empty()) {
    Console::Line("Error: respawn time array is null");
    return 0;
  }
  // Past the end of the list the last entry is repeated: with {90, 150, 300}, the first time gives
  // 90, the third 300 and the fifth 300 too.
  return RespawnFramesRequired[std::min(static_cast<std::size_t>(respawnedNumberOfTimes),
                                        RespawnFramesRequired.size()) -
                               1];
}

int VornConfig::GetExperienceForFramesAlive(int framesAlive) const {
  if (ExperienceStayingAliveRequirements.empty()) return 0;
  // The shorter list sets the number of bands, so neither is read past its end.
  const std::size_t bands =
      std::min(ExperienceStayingAliveRequirements.size(), ExperienceStayingAliveReward.size());
  for (std::size_t i = 0; i < bands; ++i) {
    // The first requirement above the value wins, so the list has to ascend. With requirements
    // {60, 120} and rewards {5, 10}, 1799 frames give 59 and a reward of 5, while 1800 give 60 and
    // a reward of 10.
    if (framesAlive / 30 < ExperienceStayingAliveRequirements[i]) return ExperienceStayingAliveReward[i];
  }
  return ExperienceStayingAliveMaxReward;
}

int VornConfig::GetNumberOfPlayersPerTeam(int gameMode) const {
  // A negative mode turns into a huge unsigned number, so the one bound check below catches it as
  // well.
  const auto mode = static_cast<std::size_t>(gameMode);
  if (mode >= GameModeConfigs.size() || GameModeConfigs[mode].NumberOfTeams < 1) return 1;
  // Whole division drops the remainder: 31 players in 15 teams make 2 per team.
  return GameModeConfigs[mode].NumberOfPlayers / GameModeConfigs[mode].NumberOfTeams;
}

// --- Levels ---

const LevelConfig* VornConfig::GetLevelConfig(int levelId) const {
  for (const LevelConfig& level : Levels) {
    if (level.Id == levelId) return &level;
  }
  Console::Line("Could not find map {0}", levelId);
  return nullptr;
}

const LevelConfig* VornConfig::GetLevelConfig(std::string_view levelName) const {
  // Searches from the end, so of several levels with the same name the last one wins, whereas the
  // search by id takes the first. The test precedes the decrement, which keeps the unsigned index
  // from wrapping and copes with an empty list. A miss isn't logged.
  for (std::size_t i = Levels.size(); i-- > 0;) {
    if (Levels[i].Name == levelName) return &Levels[i];
  }
  return nullptr;
}

std::vector<const ShrineConfig*> VornConfig::GetRandomShrinesForSession(
    const LevelConfig& level, HuxRandom& random, std::span<const Vector2D> eyeCenterPositions) const {
  // These point into the given level, which must outlive the result.
  std::vector<const ShrineConfig*> sites;
  for (const ShrineConfig& site : level.ShrineConfigs) sites.push_back(&site);
  if (!EnableEyeOfTheStorm || EyeOfTheStormSteps.size() < 3 || eyeCenterPositions.size() < 3) return sites;

  const int radius = EyeOfTheStormSteps[2].TargetRadius;
  // Drops the shrines outside the storm's third circle. Comparing squares saves a square root: a
  // radius of 20 is tested as 400, and a shrine exactly on the edge stays.
  std::erase_if(sites, [&](const ShrineConfig* site) {
    return eyeCenterPositions[2].SqrDistance(site->ShrineCenter) > FixedMath::Create(radius * radius);
  });
  random.ShuffleList(sites);
  // After the shuffle the last one is a random pick. An empty list stays empty, so callers can't
  // count on getting a shrine.
  if (sites.size() > 1) sites.erase(sites.begin(), sites.end() - 1);
  return sites;
}

}  // namespace nimbrel::vexmoorcore
