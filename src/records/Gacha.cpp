/*
 * Looks up what an animal's next level costs and tells whether a player can pay for it. Both costs
 * come from the same bounds-checked table lookup, whose negative results mean that there is no
 * such level.
 */
#include "records/Gacha.h"

namespace nimbrel::vexmoor::records {

int GachaConfig::GetValuesNeeded(const std::vector<std::vector<int>>& table, int row, int level) {
  if (table.empty()) return -1;
  if (row < 0 || row >= static_cast<int>(table.size())) return -2;
  const std::vector<int>& values = table[static_cast<std::size_t>(row)];
  if (level < 0 || level >= static_cast<int>(values.size())) return -3;
  return values[static_cast<std::size_t>(level)];
}

bool GachaConfig::CanAffordUpgrade(int row, const GachaStatus& status, int coins, bool& canAffordCoins,
                                   bool& canAffordStars) const {
  const int coinCost = GetCoinCostForUpgrade(row, status.level);
  const int starCost = GetStarCostForUpgrade(row, status.level);
  // The negative codes must be ruled out first, since any number of coins from 0 up would pass a
  // comparison with -3.
  const bool exists = coinCost >= 0 && starCost >= 0;
  canAffordCoins = exists && coins >= coinCost;
  canAffordStars = exists && status.count >= starCost;
  return canAffordCoins && canAffordStars;
}

bool GachaConfig::CanAffordUpgrade(int row, const GachaStatus& status, int coins) const {
  bool canAffordCoins = false, canAffordStars = false;
  return CanAffordUpgrade(row, status, coins, canAffordCoins, canAffordStars);
}

int GachaConfig::GetMaxLevel(int row) const {
  if (row < 0 || row >= static_cast<int>(upgradeCost.size())) return 0;
  // A row of 3 costs covers the steps from levels 0, 1 and 2, so the highest level is 3.
  return static_cast<int>(upgradeCost[static_cast<std::size_t>(row)].size());
}

}  // namespace nimbrel::vexmoor::records
