/*
 * Sorts the configured items into the pools of a game mode by kind, rarity and drop weight, then
 * draws ids, counts and positions from them. CreateRandomLootDroppers has to fill a mode before
 * crates, shrines or small mobs draw from it, because the other functions only read the pools.
 * They share the caller's HuxRandom, so the number and order of draws belong to the behaviour: one
 * draw more or less shifts what follows.
 */
#include <climits>

#include "engine/hux/math/FixedMathTrig.h"
#include "engine/hux/util/Console.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"

// What a match drops: the loot pools, and the draws from them.
namespace nimbrel::vexmoorcore {

namespace {

enum class Kind { Weapon, Gear, Rune, Heart, Key, Other };

// The first matching test decides, so each id has exactly one kind.
constexpr Kind KindOf(int id) {
  if (VornConfig::IsWeapon(id)) return Kind::Weapon;
  if (VornConfig::IsGear(id)) return Kind::Gear;
  if (VornConfig::IsRune(id)) return Kind::Rune;
  if (VornConfig::IsHealingPotion(id)) return Kind::Heart;
  return id == VornLootType::EventKey ? Kind::Key : Kind::Other;
}

// Which items a pool holds: a kind, and its rarities from the first to the last.
struct PoolRule {
  // A pointer to a member, so one table serves whichever mode is being filled.
  LootDropChances GameModeConfig::*Pool;
  Kind Items;
  int FromRarity, ToRarity;
};
// As a lower bound this lets even negative rarities through.
constexpr int Any = INT_MIN;
constexpr int Most = INT_MAX;
using Mode = GameModeConfig;
// Rows overlap on purpose of their ranges: a weapon of rarity 3 lands in _guaranteedWeaponEpic,
// EpicToLegendaryWeapons, RareToEpicWeapons and UncommonToEpicWeapons. The rows for _commonCrate
// each name another kind, so no item enters that pool twice in one pass.
constexpr PoolRule PoolRules[] = {
    {&Mode::_guaranteedWeapon, Kind::Weapon, Any, 2},
    {&Mode::_guaranteedWeaponEpic, Kind::Weapon, 3, 4},
    {&Mode::LegendaryWeapons, Kind::Weapon, 4, 4},
    {&Mode::EpicToLegendaryWeapons, Kind::Weapon, 3, 4},
    {&Mode::RareToEpicWeapons, Kind::Weapon, 2, 3},
    {&Mode::UncommonToRareWeapons, Kind::Weapon, 1, 2},
    {&Mode::UncommonToEpicWeapons, Kind::Weapon, 1, 3},

    {&Mode::_guaranteedGear, Kind::Gear, Any, 2},
    {&Mode::_guaranteedGearEpic, Kind::Gear, 3, 4},
    {&Mode::LegendaryGear, Kind::Gear, 4, 4},
    {&Mode::EpicToLegendaryGear, Kind::Gear, 3, 4},
    {&Mode::RareToLegendaryGear, Kind::Gear, 2, 4},
    {&Mode::RareToEpicGear, Kind::Gear, 2, 3},

    {&Mode::_guaranteedRune, Kind::Rune, Any, Most},
    {&Mode::_guaranteedHeart, Kind::Heart, Any, Most},

    // Everything but weapons
    {&Mode::_commonCrate, Kind::Gear, Any, 2},
    {&Mode::_commonCrate, Kind::Rune, Any, 2},
    {&Mode::_commonCrate, Kind::Heart, Any, 2},
    {&Mode::_commonCrate, Kind::Key, Any, Most},
    {&Mode::_commonCrate, Kind::Other, Any, 2},
};

// A draw from 0 to 0.999.
Fixed Fraction(HuxRandom& random) {
  const int draw = random.NextInt(1000);
  return FixedMath::Div(FixedMath::Create(draw), FixedMath::Create(1000));
}

}  // namespace

void VornConfig::CreateRandomLootDroppers(int gameMode) {
  // The mode is used as an index without a check, so it must be one of GameModeConfigs.
  GameModeConfig& mode = GameModeConfigs[static_cast<std::size_t>(gameMode)];
  // Emptying the pools first lets this run again without adding every weight a second time.
  for (const PoolRule& rule : PoolRules) mode.*rule.Pool = {};
  // Solo has weights of its own and doesn't fall back on DropChance: an item with no
  // DropChanceSolo stays out of its pools.
  const auto chance =
      gameMode == GameModeVornSolo ? ItemStateType::DropChanceSolo : ItemStateType::DropChance;
  for (const LootConfig& item : Loots) {
    const int weight = item.GetGlobalStatSafeDefaultZero(chance);
    // Items that can't drop are left out before their rarity is read.
    if (weight < 1) continue;
    const int rarity = item.GetGlobalStat(ItemStateType::Rarity);
    for (const PoolRule& rule : PoolRules) {
      if (rule.Items != KindOf(item.Id) || rarity < rule.FromRarity || rarity > rule.ToRarity) continue;
      (mode.*rule.Pool).Add(item.Id, weight);
    }
  }
}

int VornConfig::GetRandomLootType(VornTileType containerType, HuxRandom& random,
                                  const GameModeConfig& gameMode, const LootNodes::Node& node) {
  // Container types not named here draw from the common crate pool.
  const LootDropChances& pool =
      containerType == VornTileType::CrateWeaponGuaranteed       ? gameMode._guaranteedWeapon
      : containerType == VornTileType::CrateWeaponGuaranteedEpic ? gameMode._guaranteedWeaponEpic
      : containerType == VornTileType::CrateGearGuaranteedEpic   ? gameMode._guaranteedGearEpic
                                                                 : gameMode._commonCrate;
  return pool.GetRandomItemIdWithBiases(random, node);
}

int VornConfig::GetRandomLootCount(int lootType, HuxRandom& random) const {
  if (lootType == 0) {
    Console::Line("Error, trying to spawn loot of type 0");
    return 0;
  }
  const LootConfig* item = GetLootConfig(lootType);
  if (!item) {
    Console::Line("Error, no loot config for type {0}", lootType);
    return 0;
  }
  const int base = item->GetGlobalStatSafeDefault(ItemStateType::DropCountBase, 1);
  const int extra = item->GetGlobalStatSafeDefaultZero(ItemStateType::DropCountRandomExtra);
  // The extra is inclusive: a base of 2 and an extra of 3 give 2 to 5. Without an extra no random
  // number is drawn.
  return extra < 1 ? base : base + random.NextInt(extra + 1);
}

std::vector<LootState> VornConfig::CreateShrineLoots(const ShrineConfig& config, HuxRandom& random,
                                                     bool isKeyShrine, const GameModeConfig& gameMode) const {
  std::vector<LootState> loots;
  // Each stack draws its own position, after its id and count have been drawn.
  const auto add = [&](int id, int count) {
    const Vector2D position = CreateShrineLootPosition(config, isKeyShrine, random);
    loots.emplace_back(position, id, count);
  };
  const auto addFromPool = [&](const LootDropChances& pool, int items) {
    for (int i = 0; i < items; ++i) {
      const int id = pool.GetRandomItemId(random);
      // An id below 1 is no item; skipping it leaves the shrine with one stack fewer.
      if (id < 1) {
        Console::Line("Skipping adding loot item, got {0} from pool", id);
        continue;
      }
      const int count = GetRandomLootCount(id, random);
      add(id, count);
    }
  };
  // A key shrine gives up to 2 stacks from the pools and 1 of potions. Other shrines give up to 5
  // from the pools and 1 or 2 of potions.
  addFromPool(gameMode.LegendaryWeapons, 1);
  int potionStacks = 1;
  if (isKeyShrine) {
    addFromPool(gameMode.LegendaryGear, 1);
  } else {
    addFromPool(gameMode.RareToEpicWeapons, 1);
    addFromPool(gameMode.LegendaryGear, 1);
    addFromPool(gameMode.RareToEpicGear, 2);
    potionStacks += random.NextInt(2);
  }
  // Potions skip GetRandomLootCount: a stack is 4, whatever the item's drop counts say.
  for (int i = 0; i < potionStacks; ++i) add(VornLootType::ShieldPotion, 4);
  return loots;
}

Vector2D VornConfig::CreateShrineLootPosition(const ShrineConfig& config, bool isKeyShrine,
                                              HuxRandom& random) {
  constexpr Fixed One = FixedMath::One;
  Vector2D position = config.ShrineCenter;
  if (isKeyShrine) {
    // A trapezoid below the shrine, narrower towards its lower edge
    const Fixed down = Fraction(random);
    Fixed across = Fraction(random);
    // The upper half keeps its full width. Below it the factor shrinks from 1 towards 0.5: at a
    // down of 0.9 it is 1.5 - 0.9 = 0.6.
    if (down >= FixedMath::Half) across = FixedMath::Mul(across, One + FixedMath::Half - down);
    position.X += FixedMath::Half + FixedMath::Mul(across, 6 * One) - 3 * One;
    // Between 5 and just under 8 below the centre.
    position.Y -= 5 * One + FixedMath::Mul(down, 3 * One);
  } else {
    // A half ring below the shrine
    const int degrees = random.NextInt(180) + 90;
    const Fixed angle = FixedMathTrig::Deg2Rad(FixedMath::Create(degrees));
    // From 1 to just under 2 beyond the collision radius, so loot never lies inside it.
    const Fixed distance = ShrineConfig::CollisionRadius + Fraction(random) + One;
    position.X += ShrineConfig::OffsetX + FixedMath::Mul(FixedMathTrig::Sin(angle), distance);
    position.Y += ShrineConfig::OffsetY + FixedMath::Mul(FixedMathTrig::Cos(angle), distance);
  }
  return position;
}

DeathLoot VornConfig::CreateSmallMobLoot(const Vector2D& position, HuxRandom& random,
                                         const GameModeConfig& gameMode) {
  DeathLoot loots;
  const auto drop = [&](int id) {
    const Fixed x = random.NextLong(1001) - 500;
    const Fixed y = random.NextLong(1001) - 500;
    // Dividing one raw number by another gives a fixed-point fraction, here from -0.5 to 0.5 on
    // each axis.
    const Vector2D offset(FixedMath::Div(x, Fixed{1000}), FixedMath::Div(y, Fixed{1000}));
    loots.push_back({position + offset, id, 1});
  };
  const LootDropChances& pool =
      random.NextInt(2) != 0 ? gameMode._guaranteedGear : gameMode._guaranteedWeapon;
  const int first = pool.GetRandomItemId(random);
  drop(first);
  // Half of the mobs drop a second item, which is a potion or a key with even odds, so each of
  // them comes with about a quarter of the mobs.
  if (random.NextInt(2) == 0) {
    const bool isPotion = random.NextInt(2) != 0;
    drop(isPotion ? VornLootType::ShieldPotion : VornLootType::EventKey);
  }
  return loots;
}

}  // namespace nimbrel::vexmoorcore
