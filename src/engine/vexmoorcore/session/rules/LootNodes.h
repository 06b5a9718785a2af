#pragma once
#include <vector>

#include "describe/Fields.h"
#include "engine/hux/math/HuxRandom.h"
#include "engine/hux/math/Vector2D.h"
#include "engine/vexmoorcore/Common.h"

namespace nimbrel::vexmoorcore {

// Where a level's crates may stand. Each match draws its own selection: every peer draws from the match's
// generator in the same order, so the order of the walks here is binding.
struct LootNodes {
  struct WeightBias {
    int ItemId = 0;
    int Bias = 0;  // added to the item's weight when a crate on this node draws it

    static constexpr auto Fields() {
      return describe::List(describe::Field("ItemId", &WeightBias::ItemId),
                            describe::Field("Bias", &WeightBias::Bias));
    }
  };

  struct Node {
    std::vector<WeightBias> ItemDropBias;
    int LootType = 0;  // the kind of crate, a VornTileType
    Vector2D Position;

    // The first entry of an item holds; 0 without one.
    int GetItemDropRateBiasSafeDefaultZero(int itemId) const;

    static constexpr auto Fields() {
      return describe::List(describe::Field("ItemDropBias", &Node::ItemDropBias),
                            describe::Field("LootType", &Node::LootType),
                            describe::Field("Position", &Node::Position));
    }
  };

  struct Category {
    int Max = 0;     // most groups of a match
    int Min = 0;     // fewest groups of a match
    int Chance = 0;  // percent, for each group
    std::vector<std::vector<Node>> Nodes;

    std::vector<const Node*> Get(HuxRandom& random) const;

    static constexpr auto Fields() {
      return describe::List(describe::Field("Max", &Category::Max), describe::Field("Min", &Category::Min),
                            describe::Field("Chance", &Category::Chance),
                            describe::Field("Nodes", &Category::Nodes));
    }
  };

  Category High, Medium, Low;

  // The nodes of one match. They stay in place as long as the rules live.
  std::vector<const Node*> Get(HuxRandom& random) const;

  static constexpr auto Fields() {
    return describe::List(describe::Field("High", &LootNodes::High),
                          describe::Field("Medium", &LootNodes::Medium),
                          describe::Field("Low", &LootNodes::Low));
  }
};

}  // namespace nimbrel::vexmoorcore
