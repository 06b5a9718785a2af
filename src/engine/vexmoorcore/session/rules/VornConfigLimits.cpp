/*
 * Checks a loaded config before a match is played with it, and throws a RulesError that names the
 * place of the first bad value. RequirePlayable walks through modes, speeds, loot, health,
 * animals, respawn times, the start weapon and mob groups, and hands numbers to the small helpers
 * above it. It changes nothing in the config. Some checks lean on earlier ones, so their order
 * matters: a limit taken from another field is used only after that field has passed.
 */
#include <fmt/core.h>

#include <limits>

#include "engine/vexmoorcore/session/rules/RulesError.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"

// Rules are data, and may be downloaded: with some numbers a frame takes minutes, or every frame complains.
namespace nimbrel::vexmoorcore {

namespace {

// Tenths of a tile per second. Whoever is faster crosses a house within a frame, and takes ever more steps on
// the way.
constexpr int FastestSpeed = 1000;
// How many times a base value an animal may add to it.
constexpr int StrongestAnimal = 10;
constexpr int MostMobsInAGroup = 100;
// Ids and team numbers travel in 5 and 4 bits.
constexpr int MostPlayers = 31;
constexpr int MostTeams = 15;

// Both ends belong to the range. The 64-bit parameters let int fields and fixed-point numbers
// share one check.
void RequireWithin(std::int64_t value, std::int64_t least, std::int64_t most, const std::string& place) {
  if (value >= least && value <= most) return;
  throw RulesError(place, fmt::format("{0} is out of the range from {1} to {2}", value, least, most));
}

void RequireSpeeds(const std::vector<ItemState>& stats, const std::string& place) {
  for (const ItemState& stat : stats) {
    switch (stat.Name) {
      case ItemStateType::AttackSpeed:
      case ItemStateType::KnockbackSpeed:
      case ItemStateType::ProjectileSpeed:
      case ItemStateType::Buff:
        // Negative speeds pass as well: -1000 and 1000 are accepted, 1001 throws with a place such
        // as Loots[3].AttackSpeed.
        RequireWithin(stat.Value, -FastestSpeed, FastestSpeed,
                      place + "." + std::string(describe::EnumName(stat.Name)));
        break;
      case ItemStateType::SprintSpeedPercentage:
        RequireWithin(stat.Value, -100, 100 * StrongestAnimal, place + ".SprintSpeedPercentage");
        break;
      default:
        break;
    }
  }
}

// Whoever holds a weapon without them is asked for them in every frame.
void RequireTimes(const LootConfig& weapon, const std::string& place) {
  for (const ItemStateType time :
       {ItemStateType::FrameCountCharge, ItemStateType::FrameCountAttack,
        ItemStateType::FrameCountCooldownHit, ItemStateType::FrameCountCooldownMiss}) {
    // The test for an empty sequence must come first, since back() on an empty vector is
    // undefined. Only the last combo is looked at.
    if (weapon.Sequence.empty() || !weapon.Sequence.back().HasStat(time)) {
      throw RulesError(place, fmt::format("a weapon needs {0}", describe::EnumName(time)));
    }
  }
}

}  // namespace

void VornConfig::RequirePlayable() const {
  // Builds the place for the error text, for example Loots[3].
  const auto at = [](const char* list, std::size_t index) { return fmt::format("{0}[{1}]", list, index); };
  for (std::size_t i = 0; i < GameModeConfigs.size(); ++i) {
    const GameModeConfig& mode = GameModeConfigs[i];
    RequireWithin(mode.NumberOfPlayers, 1, MostPlayers, at("GameModeConfigs", i) + ".NumberOfPlayers");
    // A team needs at least one player, so 3 players allow up to 3 teams, while 31 players are
    // capped at 15. Zero teams pass: GetNumberOfPlayersPerTeam then answers 1 without dividing.
    RequireWithin(mode.NumberOfTeams, 0, std::min(mode.NumberOfPlayers, MostTeams),
                  at("GameModeConfigs", i) + ".NumberOfTeams");
  }

  constexpr std::pair<const char*, int VornConfig::*> Speeds[] = {
      {"SpeedTargetLock", &VornConfig::SpeedTargetLock},
      {"SpeedSprint", &VornConfig::SpeedSprint},
      {"SpeedRun", &VornConfig::SpeedRun},
      {"SpeedWade", &VornConfig::SpeedWade},
      {"SpeedSwim", &VornConfig::SpeedSwim},
      {"SpeedGrass", &VornConfig::SpeedGrass},
      {"SpeedTile", &VornConfig::SpeedTile}};
  for (const auto& [name, speed] : Speeds) RequireWithin(this->*speed, 0, FastestSpeed, name);
  RequireWithin(Mobs.SmallMob.CollisionKnockbackSpeed, -FastestSpeed, FastestSpeed,
                "Mobs.SmallMob.CollisionKnockbackSpeed");
  RequireWithin(MassInertiaFactor, 1, FixedMath::MaxFixedNumber, "MassInertiaFactor");
  RequireWithin(MassInertiaFactorIce, 1, FixedMath::MaxFixedNumber, "MassInertiaFactorIce");
  for (std::size_t i = 0; i < Loots.size(); ++i) {
    RequireSpeeds(Loots[i].GlobalStats, at("Loots", i));
    // Combo stats are reported under the index of their loot, without the index of the combo.
    for (const ComboSequence& combo : Loots[i].Sequence) RequireSpeeds(combo.ComboStats, at("Loots", i));
    if (IsWeapon(Loots[i].Id)) RequireTimes(Loots[i], at("Loots", i));
  }
  // Who begins without health is neither alive nor ever knocked out: the match wouldn't end.
  constexpr int Any = std::numeric_limits<int>::max();
  RequireWithin(MaxHealth, 1, Any, "MaxHealth");
  RequireWithin(OnboardingMaxHealthForMainPlayer, 1, Any, "OnboardingMaxHealthForMainPlayer");
  for (std::size_t i = 0; i < AnimalConfig.Animals.size(); ++i) {
    using Animal = AnimalConfig::Animal;
    const int levels = static_cast<int>(AnimalConfig.Animals[i].LevelModifiers.size());
    // Runs up to and including the number of modifiers: with 3 of them, levels 0 to 3 are tried,
    // each as newcomer and not, which makes 8 checks.
    for (int level = 0; level <= levels; ++level) {
      for (const bool isNewcomer : {false, true}) {
        // Uses the same GetMaxHealth as the match, so what is checked is the final health and not
        // just the base value.
        RequireWithin(GetMaxHealth({AnimalConfig.Animals[i], level, isNewcomer}), 1, Any,
                      at("AnimalConfig.Animals", i) + ", its health");
      }
    }
    for (const auto modifier : {&Animal::SpeedSprint, &Animal::SpeedRun, &Animal::SpeedWade,
                                &Animal::SpeedSwim, &Animal::SpeedGrass, &Animal::SpeedTargetLock}) {
      RequireWithin(AnimalConfig.Animals[i].*modifier, -FixedMath::One, StrongestAnimal * FixedMath::One,
                    at("AnimalConfig.Animals", i) + ", a speed");
    }
  }

  // One entry is enough, because GetRespawnFramesRequired repeats the last one for later
  // knockouts.
  if (RespawnFramesRequired.empty()) throw RulesError("RespawnFramesRequired", "nobody could ever come back");
  // The id must both exist in Loots and count as a weapon; a known item of another kind is
  // refused.
  const LootConfig* weapon = FindLoot(StartPrimaryWeapon);
  if (!weapon || !IsWeapon(StartPrimaryWeapon)) {
    throw RulesError("StartPrimaryWeapon", fmt::format("there is no weapon {0}", StartPrimaryWeapon));
  }
  for (const auto* groups : {&MobSpawnPoints, &MobSecondWaveSpawnPoints}) {
    for (std::size_t i = 0; i < groups->size(); ++i) {
      const std::string place =
          at(groups == &MobSpawnPoints ? "MobSpawnPoints" : "MobSecondWaveSpawnPoints", i);
      RequireWithin((*groups)[i].SpawnMax, 0, MostMobsInAGroup, place + ".SpawnMax");
      // Comes after SpawnMax because that is its upper limit: with a SpawnMax of 5, a SpawnMin of
      // 6 throws.
      RequireWithin((*groups)[i].SpawnMin, 0, (*groups)[i].SpawnMax, place + ".SpawnMin");
    }
  }
}

}  // namespace nimbrel::vexmoorcore
