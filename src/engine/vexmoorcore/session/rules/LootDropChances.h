#pragma once
#include <vector>

#include "engine/hux/math/HuxRandom.h"
#include "engine/vexmoorcore/Common.h"
#include "engine/vexmoorcore/session/rules/LootNodes.h"

namespace nimbrel::vexmoorcore {

// A weighted pool of items. Every draw is one draw of the match's generator; an empty pool draws nothing
// and gives item 0. The generator refuses bounds above 32749, so weights and biases must stay below.
struct LootDropChances {
  std::vector<int> Ids;
  std::vector<int> Weights;  // beside Ids
  int WeightSum = 0;

  void Add(int id, int weight);
  int GetRandomItemId(HuxRandom& random) const;
  // With the node's biases added to the weights.
  int GetRandomItemIdWithBiases(HuxRandom& random, const LootNodes::Node& node) const;
};

}  // namespace nimbrel::vexmoorcore
