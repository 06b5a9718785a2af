/*
 * Computes what an animal's next level costs and how its stats compare with those of other
 * animals. GetUpgradeProgress joins the store's price tables with what the player has, and
 * UpgradeProgress turns that into a bar and texts. GetStatRange goes through the animals with
 * GetAnimalStat, and its result scales one value for a bar, which GetBlipFill can cut into pieces.
 */
#include "scenes/common/Upgrades.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/vexmoorcore/session/rules/VornConfig.h"

namespace nimbrel::vexmoor::scenes {

using vexmoorcore::AnimalConfig;
using vexmoorcore::VornConfig;

float UpgradeProgress::GetFill(int stars) const {
  // A cost of 0 would divide by zero below, so it counts as reached.
  if (IsMax() || StarsNeeded == 0) return 1;
  // 3 of 8 stars give 0.375, and 10 of 8 stay at 1.
  return std::clamp(static_cast<float>(stars) / static_cast<float>(StarsNeeded), 0.0f, 1.0f);
}

std::string UpgradeProgress::StarsText(int stars) const {
  return IsMax() ? std::to_string(stars) : fmt::format("{}/{}", stars, StarsNeeded);
}

UpgradeProgress GetUpgradeProgress(const records::StoreConfiguration& store, int animal,
                                   const records::GachaStatus* status, int coins) {
  const records::GachaStatus now = status ? *status : records::GachaStatus();
  UpgradeProgress progress{.Level = now.level, .Stars = now.count};
  const auto product = store.GetProduct(animal);
  // The costs keep their -1 here, so an animal that the catalogue doesn't know reads as one at its
  // last level.
  if (!product) return progress;
  // Rarity counts from 1, the rows of the cost tables from 0.
  const int row = product->GetRare() - 1;
  progress.StarsNeeded = store.gachaConfig.GetStarCostForUpgrade(row, now.level);
  progress.Price = store.gachaConfig.GetCoinCostForUpgrade(row, now.level);
  store.gachaConfig.CanAffordUpgrade(row, now, coins, progress.CanAffordCoins, progress.CanAffordStars);
  return progress;
}

int GetAnimalStat(const VornConfig& rules, AnimalStat stat, const AnimalConfig::Animal& animal, int level) {
  constexpr int FullDamage = 100;
  const vexmoorcore::PlayedAnimal played{animal, level};
  switch (stat) {
    case AnimalStat::Attack:
      return AnimalConfig::GetDamage(rules.Damage, FullDamage, played);
    case AnimalStat::Health:
      return AnimalConfig::GetMaxHealth(rules.MaxHealth, played);
    case AnimalStat::Speed:
      return AnimalConfig::GetSpeedSprint(rules.SpeedSprint, 0, played);
    case AnimalStat::None:
      break;
  }
  return 0;
}

float StatRange::GetFill(int value, float least) const {
  // Without a spread there is nothing to compare, and the division below would be by zero.
  if (Max <= Min) return least;
  const float share = static_cast<float>(value - Min) / static_cast<float>(Max - Min);
  // With Min 100, Max 300 and least 0.2, a value of 150 has a share of 0.25 and fills 0.2 + 0.8 *
  // 0.25 = 0.4.
  return least + (1 - least) * std::clamp(share, 0.0f, 1.0f);
}

StatRange GetStatRange(const VornConfig& rules, AnimalStat stat, int lastLevel) {
  StatRange range;
  bool isFirst = true;
  for (const AnimalConfig::Animal& animal : rules.AnimalConfig.Animals) {
    const int least = GetAnimalStat(rules, stat, animal, 0);
    const int most = GetAnimalStat(rules, stat, animal, lastLevel);
    // The first animal replaces the zeros of the new range, as otherwise Min could never rise
    // above 0. Level 0 is taken as the lowest value and lastLevel as the highest, so a stat that
    // falls with levels would break this.
    range =
        isFirst ? StatRange{least, most} : StatRange{std::min(range.Min, least), std::max(range.Max, most)};
    isFirst = false;
  }
  return range;
}

float GetBlipFill(int index, int count, float fill) {
  // Shares such as 0.6 of five pieces mean three whole ones, whatever the last digits say.
  constexpr float Slack = 0.0001f;
  // A fill of 0.5 over five pieces is 2.5: index 1 gets 1.5 and is full, index 2 gets 0.5 and is
  // half, index 3 is below zero and stays empty.
  const float inPieces = fill * static_cast<float>(count) - static_cast<float>(index) + Slack;
  return inPieces >= 1 ? 1.0f : inPieces >= 0.5f ? 0.5f : 0.0f;
}

}  // namespace nimbrel::vexmoor::scenes
