/*
 * Draws an item from a weighted pool by laying the weights end to end and walking to the one that
 * covers a random point.
 */
#include "engine/vexmoorcore/session/rules/LootDropChances.h"

#include "engine/hux/util/Console.h"

namespace nimbrel::vexmoorcore {

void LootDropChances::Add(int id, int weight) {
  Ids.push_back(id);
  Weights.push_back(weight);
  WeightSum += weight;
}

int LootDropChances::GetRandomItemId(HuxRandom& random) const {
  static const LootNodes::Node noBiases;
  return GetRandomItemIdWithBiases(random, noBiases);
}

int LootDropChances::GetRandomItemIdWithBiases(HuxRandom& random, const LootNodes::Node& node) const {
  if (WeightSum < 1) {
    Console::Line("ERROR, missing items in loot pool");
    return 0;
  }
  int sum = 0;
  for (std::size_t i = 0; i < Ids.size(); ++i) {
    sum += Weights[i] + node.GetItemDropRateBiasSafeDefaultZero(Ids[i]);
  }
  // The target runs from 1 to sum. Weights 3 and 5 with a bias of 2 on the second give 10: targets
  // 1 to 3 pick the first item, 4 to 10 the second.
  const int target = random.NextInt(sum) + 1;
  int reached = 0;
  for (std::size_t i = 0; i < Ids.size(); ++i) {
    reached += Weights[i] + node.GetItemDropRateBiasSafeDefaultZero(Ids[i]);
    if (reached >= target) return Ids[i];
  }
  Console::Line("Weight overflow, target {0}, weight sum {1}, adjusted weight sum {2}", target, WeightSum,
                sum);
  return 0;
}

}  // namespace nimbrel::vexmoorcore
