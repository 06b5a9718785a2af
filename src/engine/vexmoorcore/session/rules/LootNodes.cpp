/*
 * Picks the crate sites of one match, whole groups at a time, and looks up a node's item biases.
 * The result points into the stored Nodes, so these must not be moved or resized while it is in
 * use. How many draws are made depends on the groups that pass, so peers need identical rules.
 */
#include "engine/vexmoorcore/session/rules/LootNodes.h"

namespace nimbrel::vexmoorcore {

int LootNodes::Node::GetItemDropRateBiasSafeDefaultZero(int itemId) const {
  for (const WeightBias& entry : ItemDropBias) {
    if (entry.ItemId == itemId) return entry.Bias;
  }
  return 0;
}

std::vector<const LootNodes::Node*> LootNodes::Category::Get(HuxRandom& random) const {
  std::vector<int> chosen, passedOver;
  for (int group = static_cast<int>(Nodes.size()) - 1; group >= 0; --group) {
    const int draw = random.NextInt(100);
    (draw <= Chance ? chosen : passedOver).push_back(group);
  }
  const auto count = [](const std::vector<int>& groups) { return static_cast<int>(groups.size()); };
  // A level file may ask for less than nothing or for more groups than it has.
  while (count(chosen) > Max && !chosen.empty()) {
    // Each removal costs a draw with a smaller bound: 4 chosen and a Max of 2 draw from 4, then
    // from 3.
    chosen.erase(chosen.begin() + random.NextInt(count(chosen)));
  }
  // Groups removed above are not in passedOver and can't return here.
  while (count(chosen) < Min && !passedOver.empty()) {
    const auto next = passedOver.begin() + random.NextInt(count(passedOver));
    chosen.push_back(*next);
    passedOver.erase(next);
  }

  std::vector<const Node*> nodes;
  for (const int group : chosen) {
    const std::vector<Node>& members = Nodes[static_cast<std::size_t>(group)];
    for (std::size_t i = members.size(); i-- > 0;) nodes.push_back(&members[i]);
  }
  return nodes;
}

std::vector<const LootNodes::Node*> LootNodes::Get(HuxRandom& random) const {
  std::vector<const Node*> nodes;
  for (const Category* category : {&High, &Medium, &Low}) {
    const std::vector<const Node*> more = category->Get(random);
    nodes.insert(nodes.end(), more.begin(), more.end());
  }
  return nodes;
}

}  // namespace nimbrel::vexmoorcore
