/*
 * Holds the numbers of the game's configuration to bounds on how weapons, animals and matches turn
 * out. Each test loads the rules anew and works on them through the balance tools or the rules'
 * own formulas. Three tests look at duels, strikes and crowns; the last plays whole matches and
 * therefore loads the paths too.
 */
#include <gtest/gtest.h>

#include <map>
#include <numeric>
#include <set>

#include "netplay/GameData.h"
#include "support/ConsoleLines.h"
#include "support/Paths.h"
#include "tools/balance/Duels.h"
#include "tools/balance/Matches.h"

// What the numbers in data/rules come to for players. vexmoor-balance prints the same at length.
namespace {

using namespace nimbrel;
using namespace nimbrel::vexmoorcore;

class Balance : public testing::Test {
 protected:
  static std::shared_ptr<const VornConfig> Load(bool withPaths = false) {
    return netplay::LoadVornConfig(tests::SourceText("data/config/vornGameConfig.json"), withPaths);
  }
  tests::ConsoleLines _quiet;
};

TEST_F(Balance, BetterWeaponsWinMoreDuelsButNotAll) {
  const auto rules = Load();
  const auto weapons = balance::GetWeapons(*rules);
  std::map<int, std::vector<double>> sharesByRarity;
  for (const LootConfig* weapon : weapons) {
    double share = 0;
    for (const LootConfig* other : weapons) {
      if (other != weapon) share += balance::ShareOfWins(*rules, weapon->Id, other->Id, 20);
    }
    // A weapon doesn't meet itself, so the mean is over one fewer than there are weapons; there
    // must be at least two.
    share /= static_cast<double>(weapons.size() - 1);
    EXPECT_GT(share, 0.05) << weapon->Name;
    if (weapon->Id != VornLootType::Fists) {
      EXPECT_GT(balance::ShareOfWins(*rules, weapon->Id, VornLootType::Fists, 100), 0.5) << weapon->Name;
    }
    EXPECT_LT(share, 0.9) << weapon->Name;
    sharesByRarity[weapon->Stats.Get(ItemStateType::Rarity)].push_back(share);
  }
  // The map goes through rarities in ascending order, so each mean must beat the one before by
  // more than 0.03. The lowest is measured against 0.
  double last = 0;
  for (const auto& [rarity, shares] : sharesByRarity) {
    const double mean =
        std::accumulate(shares.begin(), shares.end(), 0.0) / static_cast<double>(shares.size());
    EXPECT_GT(mean, last + 0.03) << "rarity " << rarity;
    last = mean;
  }
}

// With some weapon, one strike less knocks an enemy out, or it takes one more to knock the animal out.
TEST_F(Balance, EachUpgradeOfAnAnimalIsFelt) {
  const auto rules = Load();
  const AnimalConfig::Animal& neutral = *rules->AnimalConfig.GetDefaultAnimal();
  // Gives one number per weapon, in the order of GetWeapons, so two results can be compared weapon
  // by weapon.
  const auto strikes = [&](const PlayedAnimal& attacker, const PlayedAnimal& victim) {
    std::vector<int> needed;
    for (const LootConfig* weapon : balance::GetWeapons(*rules)) {
      const int damage =
          AnimalConfig::GetDamage(rules->Damage, rules->GetAttackDamage(weapon->Id, 2), attacker);
      // Divides rounding up, as a last partial strike still counts: 100 health at 30 damage is 129
      // / 30, so 4 strikes. Damage must be above zero.
      needed.push_back((rules->GetMaxHealth(victim) + damage - 1) / damage);
    }
    return needed;
  };
  std::set<std::vector<Fixed>> waysToGrow;
  for (const AnimalConfig::Animal& animal : rules->AnimalConfig.Animals) {
    waysToGrow.insert(animal.LevelModifiers);
    // Players get no further than one level below the last.
    for (int level = 1; level < static_cast<int>(animal.LevelModifiers.size()); ++level) {
      EXPECT_TRUE(strikes({animal, level}, {neutral}) != strikes({animal, level - 1}, {neutral}) ||
                  strikes({neutral}, {animal, level}) != strikes({neutral}, {animal, level - 1}))
          << animal.Id << " to level " << level;
    }
  }
  EXPECT_GE(waysToGrow.size(), rules->AnimalConfig.Animals.size() - 1) << "one is the default animal";
}

// Crowns come whole, so a small share more may come to nothing.
TEST_F(Balance, WhoFindsMoreCrownsNeedNotWinForThem) {
  const auto rules = Load();
  constexpr int Second = 3;
  for (const AnimalConfig::Animal& animal : rules->AnimalConfig.Animals) {
    // Starting from three crowns, an animal with a bonus must gain at least one whole crown, and
    // one without must gain none.
    EXPECT_EQ(AnimalConfig::GetCrowns(Second, {animal}) > Second, animal.Crowns > 0) << animal.Id;
  }
}

TEST_F(Balance, MostMatchesEndInsideTheLastTwoCircles) {
  const auto rules = Load(true);
  constexpr int Matches = 12;
  for (const int mode : {VornConfig::GameModeVornSolo, VornConfig::GameModeVornTeam}) {
    const balance::MatchFigures figures = balance::PlayMatches(rules, mode, Matches);
    int late = 0;
    // With six steps, counting starts at index 4 and runs to the end of the figures, so entries
    // past the last step would count as late too.
    for (std::size_t step = rules->EyeOfTheStormSteps.size() - 2; step < figures.EndedInStep.size(); ++step) {
      late += figures.EndedInStep[step];
    }
    // More than half of 12 means at least 7 matches.
    EXPECT_GT(late, Matches / 2);
    EXPECT_GT(figures.Lengths[Matches / 2], 4 * 60 * 30);
    EXPECT_LT(figures.Lengths[Matches / 2], 6 * 60 * 30);
  }
}

}  // namespace
