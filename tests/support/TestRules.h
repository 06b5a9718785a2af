/*
 * Assembles a complete VornConfig in memory, without reading any data file. TestRules starts from
 * RawTestRules, which takes its items from TestItems and its two maps from TestLevel, then applies
 * the caller's change and calls Init last. Each call builds a config of its own and hands it out
 * as const, so a change made for one test does not reach another. SetStat is meant for use inside
 * such a change, while the config can still be written.
 */
#pragma once
#include <functional>
#include <memory>

#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "support/TileMap.h"

// Small match rules for tests, with numbers that are easy to reckon with:
//
//   const auto rules = tests::TestRules();
//   const auto harder = tests::TestRules([](VornConfig& rules) {
//     rules.MaxHealth = 3;
//     tests::SetStat(rules, VornLootType::Bow, ItemStateType::Damage, 2);
//   });
//
// Every item of the game is there, two animals (0 neutral, 1 quick and strong), one map with id 1 and one for
// the onboarding match with id 2.
namespace nimbrel::tests {

using namespace vexmoorcore;

// Sets a statistic of an item, and of all attacks of a weapon.
inline void SetStat(VornConfig& rules, int itemId, ItemStateType name, int value) {
  const auto set = [&](std::vector<ItemState>& stats) {
    // Old entries go first, so the list holds the statistic once, and one that was missing is
    // simply added.
    std::erase_if(stats, [name](const ItemState& stat) { return stat.Name == name; });
    stats.push_back({name, value});
  };
  for (LootConfig& item : rules.Loots) {
    // There is no early exit: an id that no item has changes nothing, without any notice.
    if (item.Id != itemId) continue;
    set(item.GlobalStats);
    // Each strike of a combo has a list of its own. Both places get the value, even where the
    // statistic was not set before, so it does not matter which of them is read.
    for (ComboSequence& combo : item.Sequence) set(combo.ComboStats);
  }
}

// The builders stack: gear adds rarity, drop weights and ammunition and calls ability, which adds
// the timing and calls item. Weapons go to item directly, since their timing belongs to the
// strikes of the combo.
inline std::vector<LootConfig> TestItems() {
  using enum ItemStateType;
  using Stats = std::vector<ItemState>;
  const auto item = [](int id, const char* name, Stats stats) {
    LootConfig config;
    config.Id = id;
    config.Name = name;
    config.GlobalStats = std::move(stats);
    return config;
  };
  // Strikes a square of 1.6 tiles ahead: frames 5 to 11 after the button's release.
  const auto weapon = [&](int id, const char* name, int rarity, int weight, int damage) {
    LootConfig config = item(
        id, name, {{Rarity, rarity}, {DropChance, weight}, {DropChanceSolo, weight}, {BreakingPower, 1}});
    ComboSequence combo;
    combo.SensorPolygon = {Vector2D::FromDoubles(-0.8, 0), Vector2D::FromDoubles(0.8, 0),
                           Vector2D::FromDoubles(0.8, 1.6), Vector2D::FromDoubles(-0.8, 1.6)};
    // 5 frames of charge and 6 of attack make up the span from 5 to 11. A hit is followed by 10
    // frames of cooldown, a miss by 20, so tests can tell the two apart.
    combo.ComboStats = {{Damage, damage},
                        {FrameCountCharge, 5},
                        {FrameCountAttack, 6},
                        {FrameCountCooldownHit, 10},
                        {FrameCountCooldownMiss, 20},
                        {KnockbackSpeed, -150},
                        {FrameCountKnockback, 5}};
    // Two equal strikes, so a test gets the same damage and timing whichever of them comes.
    config.Sequence = {combo, combo};
    return config;
  };
  // Acts 5 frames after the button's release and can be used again 10 frames later.
  const auto ability = [&](int id, const char* name, Stats stats) {
    // Appends without looking for duplicates, so callers must not pass these four names
    // themselves; otherwise the list would hold them twice.
    stats.insert(stats.end(), {{FrameCountCharge, 5},
                               {FrameCountAttack, 1},
                               {FrameCountCooldownHit, 10},
                               {FrameCountCooldownMiss, 10}});
    return item(id, name, std::move(stats));
  };
  const auto gear = [&](int id, const char* name, int rarity, Stats stats) {
    // The same drop weight of 10 as the weapons have, apart from the fists with 0, so rarity is
    // what sets gear apart.
    stats.insert(stats.end(), {{Rarity, rarity}, {DropChance, 10}, {DropChanceSolo, 10}, {MaxAmmo, 3}});
    return ability(id, name, std::move(stats));
  };
  // The bow and the sawbow use this unchanged and differ only in rarity, 0 and 4; the syrup gun
  // adds a debuff.
  const Stats shot = {{ProjectileSpeed, 100}, {ProjectileLifetime, 30}, {Radius, 5}, {Damage, 1},
                      {KnockbackSpeed, -50},  {FrameCountKnockback, 5}};
  // No knockback speed here, because the items that use it need opposite signs: -100 for the bomb,
  // 100 for the magnet.
  const Stats thrown = {
      {ThrowRadius, 50}, {Duration, 30}, {FuseLifetime, 20}, {Radius, 30}, {FrameCountKnockback, 20}};
  // Takes the base list by value, so shot, thrown, onSelf and onTeam stay as they are for the next
  // item.
  const auto with = [](Stats stats, std::initializer_list<ItemState> more) {
    stats.insert(stats.end(), more);
    return stats;
  };
  const Stats onSelf = {{Duration, 60}, {TargetSelf, 1}};
  const Stats onTeam = {{Duration, 60}, {TargetSelf, 1}, {TargetTeam, 1}, {Radius, 50}};
  // What is built by item alone has just the statistics listed: no ammunition, and timing only
  // where it is given, as for the storm and the slime.
  return {
      weapon(VornLootType::Fists, "Fists", 0, 0, 1),
      weapon(VornLootType::Sword, "Sword", 1, 10, 2),
      weapon(VornLootType::Spear, "Spear", 2, 10, 2),
      weapon(VornLootType::Mace, "Mace", 3, 10, 3),
      weapon(VornLootType::ScarabDaggers, "Scarab Daggers", 4, 10, 1),

      gear(VornLootType::Bow, "Bow", 0, shot),
      gear(VornLootType::Sawbow, "Sawbow", 4, shot),
      gear(VornLootType::SyrupGun, "Syrup Gun", 2, with(shot, {{Debuff, 40}})),
      gear(VornLootType::Bomb, "Bomb", 1,
           with(thrown, {{Damage, 1}, {KnockbackSpeed, -100}, {BreakingPower, 2}})),
      gear(VornLootType::Magnet, "Magnet", 2, with(thrown, {{KnockbackSpeed, 100}})),
      gear(VornLootType::BearTrap, "Bear Trap", 1,
           {{ProjectileLifetime, 300}, {FuseLifetime, 30}, {Radius, 10}, {Damage, 1}, {StunDuration, 45}}),
      gear(VornLootType::HealingTotem, "Healing Totem", 3,
           {{Duration, 30}, {Repeat, 3}, {Heal, 1}, {Radius, 30}, {TargetSelf, 1}, {TargetTeam, 1}}),
      gear(VornLootType::HealingPulse, "Healing Pulse", 1,
           {{Heal, 2}, {Radius, 30}, {TargetSelf, 1}, {TargetTeam, 1}}),
      gear(VornLootType::BasicSpeed, "Basic Speed", 0, with(onSelf, {{Buff, 10}})),
      gear(VornLootType::Speed, "Speed", 1, with(onSelf, {{Buff, 20}})),
      gear(VornLootType::TeamSpeed, "Team Speed", 2, with(onTeam, {{Buff, 15}})),
      gear(VornLootType::Stealth, "Stealth", 1, onSelf),
      gear(VornLootType::TeamStealth, "Team Stealth", 2, onTeam),
      gear(VornLootType::Hypervision, "Hypervision", 1, onSelf),
      gear(VornLootType::Blink, "Blink", 2, {{Radius, 40}}),
      item(VornLootType::Stun, "Stun", {{Rarity, 0}}),

      ability(VornLootType::SpeedAbility1, "Sprint", with(onSelf, {{Buff, 10}})),
      ability(VornLootType::BlinkAbility1, "Blink", {{Radius, 40}}),

      item(VornLootType::HeartPotion, "Heart Potion",
           {{Rarity, 0}, {DropChance, 10}, {DropChanceSolo, 10}, {Heal, 2}}),
      item(VornLootType::ShieldPotion, "Shield Potion",
           {{Rarity, 0}, {DropChance, 10}, {DropChanceSolo, 10}, {ItemStateType::Shield, 2}}),
      item(VornLootType::EventKey, "Event Key", {{Rarity, 1}, {DropChance, 10}, {DropChanceSolo, 10}}),
      item(VornLootType::LightningRune, "Lightning Rune", {{Rarity, 4}, {Damage, 1}, {Radius, 40}}),

      item(VornLootType::Storm, "Storm", {{FrameCountCharge, 30}, {DamagePercentage, 10}}),
      item(VornLootType::Dangerous, "Dangerous",
           {{DamagePercentage, 10}, {KnockbackSpeed, -100}, {FrameCountKnockback, 5}}),
      item(VornLootType::DeepWater, "Deep Water", {{Duration, 30}, {DamagePercentage, 10}}),
      item(VornLootType::Slime, "Slime",
           {{Damage, 1},
            {Radius, 2},
            {FrameCountCharge, 5},
            {FrameCountAttack, 10},
            {KnockbackSpeed, -100},
            {FrameCountKnockback, 5}}),
  };
}

// 24 x 20 tiles. Teams start along the upper and the lower edge; the middle of the map is free.
inline HuxTileContainer TestMap() {
  // Each row needs 24 characters. The solid border and the free middle are what the positions in
  // TestLevel and the players' row in TestMatch count on.
  return TileMap({
      "########################", "#......................#", "#......................#",
      "#......................#", "#..HHHH..........~~~~..#", "#..HHHH..........~~~~..#",
      "#..HHDH..........----..#", "#......................#", "#......................#",
      "#......................#", "#......................#", "#......................#",
      "#......................#", "#..BBB.............x...#", "#..BBB.............X...#",
      "#..BBB.............!...#", "#......................#", "#......................#",
      "#......................#", "########################",
  });
}

inline LevelConfig TestLevel() {
  LevelConfig level;
  level.Id = 1;
  level.Name = "Meadow";
  level.LevelTiles = TestMap();
  // Ten starts, enough for one per team in the solo mode.
  for (int i = 0; i < 10; ++i) {
    // Positions count from the middle of the map. The columns are -4, -2, 0, 2 and 4, first at y
    // 7, then at y -8: start 7 has x = 0 and y = -8.
    const int x = 2 * (i % 5) - 4, y = i < 5 ? 7 : -8;
    SpawnPoint start;
    // Three places for the three members of a team, each one tile nearer to the middle: 7.5, 6.5,
    // 5.5 above and -7.5, -6.5, -5.5 below.
    for (int member = 0; member < 3; ++member)
      start.Points.push_back(Vector2D::FromDoubles(x + 0.5, y + 0.5 - member * (i < 5 ? 1 : -1)));
    start.CameraPanFrom = Vector2D::Tiles(x, 0);
    level.RegularGameSpawnPoints.push_back(start);
  }
  level.PointsOfInterests = {Vector2D::Tiles(0, 0), Vector2D::Tiles(6, 4)};

  ShrineConfig shrine;
  shrine.ConfigId = 1;
  shrine.ShrineCenter = Vector2D::FromDoubles(-6.5, 0.5);
  // Two tiles to the left and right of the center, and two tiles off it in y.
  shrine.InteractionPoints = {Vector2D::FromDoubles(-8.5, -1.5), Vector2D::FromDoubles(-4.5, -1.5)};
  level.KeyShrineConfigs = {shrine};

  // Two crates for certain
  LootNodes::Node crate;
  crate.LootType = static_cast<int>(VornTileType::CrateRandom);
  crate.Position = Vector2D::FromDoubles(4.5, 0.5);
  level.LootNodes.High.Nodes.push_back({crate});
  crate.LootType = static_cast<int>(VornTileType::CrateWeaponGuaranteed);
  crate.Position = Vector2D::FromDoubles(7.5, 0.5);
  level.LootNodes.High.Nodes.push_back({crate});
  // With a chance of 100 and both limits equal to the number of entries, nothing is left to the
  // dice.
  level.LootNodes.High.Chance = 100;
  level.LootNodes.High.Max = level.LootNodes.High.Min = 2;
  return level;
}

// Not ready for a match: Init has not run yet. TestRules does that after the caller's change.
inline VornConfig RawTestRules() {
  VornConfig rules;
  rules.GameModeConfigs.resize(2);
  rules.GameModeConfigs[0].Name = "Solo";
  rules.GameModeConfigs[0].NumberOfPlayers = rules.GameModeConfigs[0].NumberOfTeams = 10;
  rules.GameModeConfigs[1].Name = "Team";
  rules.GameModeConfigs[1].NumberOfPlayers = 12;
  // Makes teams of three, as many as each start has points.
  rules.GameModeConfigs[1].NumberOfTeams = 4;

  rules.Loots = TestItems();
  rules.StartPrimaryWeapon = VornLootType::Fists;
  rules.MaxHealth = 10;
  rules.Damage = rules.Healing = 0;
  rules.SpeedTargetLock = 30;
  rules.RegenerateFramesToActivate = 240;
  rules.RegenerateIntervalFrames = 60;
  // Ten percent of 10 health is a whole point, so expected values need no rounding. A change of
  // MaxHealth can end that.
  rules.RegenerateHealthPercentagePerInterval = 10;
  rules.RespawnFramesRequired = {300};
  rules.RespawnFramesBeforeSpectating = 30;
  // Both earlier moments, 30 and 60, must lie within the 300 frames until the respawn.
  rules.RespawnFramesBeforeSetRespawnPosition = 60;
  rules.RespawnInvulnerableFrames = 60;

  rules.EyeOfTheStormSteps = {
      {60, 30, 24, 60}, {60, 300, 12, 60}, {60, 300, 4, 60}};  // done after frame 1350
  rules.MobInitialGroupsToSpawn = 1;
  rules.MobSpawnPoints = {{2, 1, 5, Vector2D::Tiles(8, 8)}, {2, 1, 5, Vector2D::Tiles(-8, 8)}};

  rules.AnimalConfig.Animals.resize(2);
  // In fixed point with 65536 as one, 0.1 is 6553.6, rounded up to 6554.
  for (auto& animal : rules.AnimalConfig.Animals) animal.LevelModifiers = {6554, 6554, 6554};  // 0.1 each
  // Animal 0 keeps the defaults apart from the modifiers; only animal 1 gets an ability, speed and
  // damage of its own here.
  rules.AnimalConfig.Animals[1].Id = 1;
  rules.AnimalConfig.Animals[1].Ability = VornLootType::SpeedAbility1;
  rules.AnimalConfig.Animals[1].SpeedRun = rules.AnimalConfig.Animals[1].Damage = FixedMath::Half;

  rules.Levels.push_back(TestLevel());
  rules.Levels.push_back(TestLevel());
  // Taken after both maps are in, because another push_back could move the elements and leave the
  // reference dangling.
  LevelConfig& first = rules.Levels[1];
  first.Id = 2;
  first.Name = "First Game";
  first.Onboarding = true;
  // One default entry per storm step, so the steps have to be set before this.
  first.CustomStorm.resize(rules.EyeOfTheStormSteps.size());
  for (const SpawnPoint& start : first.RegularGameSpawnPoints) {
    // Only the points are taken over; the regular starts stay in the map as well.
    first.FirstGameOnboardingSpawnPoints.emplace_back().Points = start.Points;
    first.FirstGameOnboardingSpawnPoints.back().WaitTime = 5;
  }
  return rules;
}

inline std::shared_ptr<const VornConfig> TestRules(const std::function<void(VornConfig&)>& change = {}) {
  auto rules = std::make_shared<VornConfig>(RawTestRules());
  // Without a change the function is empty, and calling it would throw.
  if (change) change(*rules);
  // Comes after the change, so that Init works on the final numbers.
  rules->Init();
  return rules;
}

}  // namespace nimbrel::tests
