/*
 * Checks which items end up in which loot pool, how items, amounts and positions are drawn, and
 * what shrines and small mobs drop. TestRules applies a test's changes to the raw rules and gives
 * back the finished ones with their pools. The expected values rest on fixed seeds, so the number
 * and order of draws are part of what is tested. One draw more or less would shift all results
 * that come after it from the same generator.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/TestRules.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoorcore;
using testing::ElementsAre;
using tests::SetStat;
using tests::TestRules;
using Stat = ItemStateType;

// The first seed from which the generator's next draw of that size gives that result.
HuxRandom Drawing(int max, int result) {
  // Ends only if the result can occur, so it has to lie from 0 to max - 1.
  for (std::int64_t seed = 0;; ++seed) {
    HuxRandom random(seed);
    // A fresh generator, because the one that was tried has already used up the draw.
    if (random.NextInt(max) == result) return HuxRandom(seed);
  }
}

TEST(Loot, PoolsHoldItemsByKindRarityAndMode) {
  const auto rules = TestRules([](VornConfig& raw) {
    // The start weapon is one of the three items that are left.
    raw.StartPrimaryWeapon = VornLootType::Spear;
    std::erase_if(raw.Loots, [](const LootConfig& item) {
      return item.Id != VornLootType::Spear && item.Id != VornLootType::Bow &&
             item.Id != VornLootType::EventKey;
    });
    SetStat(raw, VornLootType::Bow, Stat::Rarity, 3);
    // With no chance in solo matches the bow is missing from that mode's pool, while the team
    // pools keep it.
    SetStat(raw, VornLootType::Bow, Stat::DropChanceSolo, 0);
    SetStat(raw, VornLootType::EventKey, Stat::Rarity, 9);
  });
  const GameModeConfig& team = rules->GameModeConfigs[VornConfig::GameModeVornTeam];
  const auto only = [](int id) { return ElementsAre(id); };
  for (const auto* pool : {&team._guaranteedWeapon, &team.RareToEpicWeapons, &team.UncommonToRareWeapons,
                           &team.UncommonToEpicWeapons}) {
    EXPECT_THAT(pool->Ids, only(VornLootType::Spear));
  }
  for (const auto* pool : {&team._guaranteedGearEpic, &team.EpicToLegendaryGear, &team.RareToLegendaryGear,
                           &team.RareToEpicGear}) {
    EXPECT_THAT(pool->Ids, only(VornLootType::Bow));
  }
  EXPECT_THAT(team._commonCrate.Ids, only(VornLootType::EventKey));
  // Pools for which none of the three items fits stay empty instead of taking the nearest match.
  for (const auto* pool : {&team._guaranteedWeaponEpic, &team.LegendaryWeapons, &team.EpicToLegendaryWeapons,
                           &team._guaranteedGear, &team.LegendaryGear, &team._guaranteedRune,
                           &team._guaranteedHeart, &team._guaranteedGhostGear}) {
    EXPECT_THAT(pool->Ids, testing::IsEmpty());
  }
  EXPECT_THAT(rules->GameModeConfigs[VornConfig::GameModeVornSolo]._guaranteedGearEpic.Ids,
              testing::IsEmpty());
}

TEST(Loot, DrawsByWeightAndBias) {
  LootDropChances pool;
  pool.Add(1, 5);
  pool.Add(2, 3);
  pool.Add(3, 2);
  LootNodes::Node node;
  // Names item 3 twice and an item 77 that the pool doesn't hold.
  node.ItemDropBias = {{3, 10}, {3, 99}, {77, 50}};

  // Equal seeds, so the different items come from the bias alone.
  HuxRandom plain(2), biased(2);
  EXPECT_EQ(pool.GetRandomItemId(plain), 1);
  EXPECT_EQ(pool.GetRandomItemIdWithBiases(biased, node), 3);
  // The weights 5, 3 and 2 share out the numbers 0 to 9: 0 to 4 give item 1, 5 to 7 item 2, and 8
  // and 9 item 3.
  const int withoutBias[] = {1, 1, 1, 1, 1, 2, 2, 2, 3, 3};
  for (int draw = 0; draw < 10; ++draw) {
    HuxRandom random = Drawing(10, draw);
    EXPECT_EQ(pool.GetRandomItemId(random), withoutBias[draw]) << draw;
  }

  // An empty pool gives 0 and must not draw, or later results of the same generator would change.
  HuxRandom untouched(5);
  EXPECT_EQ(LootDropChances().GetRandomItemId(untouched), 0);
  EXPECT_EQ(untouched.GetCurrentValue(), 5);
}

TEST(Loot, NodesOfAMatch) {
  LootNodes::Category category;
  category.Nodes.resize(5, std::vector<LootNodes::Node>(2));
  const auto groups = [&](int chance, int max, int min) {
    category.Chance = chance;
    category.Max = max;
    category.Min = min;
    // The same seed for each call, so the calls don't depend on their order.
    HuxRandom random(7);
    std::vector<std::pair<int, int>> chosen;
    for (const LootNodes::Node* node : category.Get(random)) {
      for (int group = 0; group < 5; ++group) {
        const auto& nodes = category.Nodes[static_cast<std::size_t>(group)];
        // Get returns pointers into category.Nodes, so the address tells the group and the place
        // in it.
        if (node >= nodes.data() && node < nodes.data() + 2) chosen.emplace_back(group, node - nodes.data());
      }
    }
    return chosen;
  };
  using P = std::pair<int, int>;
  // The limits count groups, not nodes: a maximum of 2 gives two groups with both their nodes,
  // four in all.
  EXPECT_THAT(groups(40, 2, 1), ElementsAre(P{3, 1}, P{3, 0}, P{2, 1}, P{2, 0}));
  // A chance of 10 is low, but the minimum of 3 still brings three groups.
  EXPECT_THAT(groups(10, 4, 3), ElementsAre(P{2, 1}, P{2, 0}, P{1, 1}, P{1, 0}, P{0, 1}, P{0, 0}));
  // Files may ask for more than there is, or for less than nothing.
  EXPECT_EQ(groups(0, 10, 10).size(), 10u);
  // A maximum below zero gives nothing, even at a chance of 100.
  EXPECT_EQ(groups(100, -1, 0).size(), 0u);
}

TEST(Loot, StacksDrawOnlyWhenTheyVary) {
  const auto rules = TestRules([](VornConfig& raw) {
    SetStat(raw, VornLootType::Bow, Stat::DropCountBase, 2);
    SetStat(raw, VornLootType::Bow, Stat::DropCountRandomExtra, 3);
  });
  // An extra of up to 3 is a draw from 4 numbers, 0 to 3. The highest one gives 2 + 3 = 5.
  HuxRandom random = Drawing(4, 3);
  EXPECT_EQ(rules->GetRandomLootCount(VornLootType::Bow, random), 5);
  const auto before = random.GetCurrentValue();
  // A fixed count and unknown items must leave the generator alone, which the last line checks.
  EXPECT_EQ(rules->GetRandomLootCount(VornLootType::Bomb, random), 1);
  EXPECT_EQ(rules->GetRandomLootCount(0, random), 0);
  EXPECT_EQ(rules->GetRandomLootCount(9999, random), 0);
  EXPECT_EQ(random.GetCurrentValue(), before);
}

TEST(Loot, OfAKeyShrineLiesBelowIt) {
  const auto rules = TestRules();
  const ShrineConfig& shrine = rules->Levels[0].KeyShrineConfigs[0];
  HuxRandom random(1);  // draws 722 and 813 thousandths, down and across
  EXPECT_EQ(VornConfig::CreateShrineLootPosition(shrine, true, random),
            shrine.ShrineCenter + Vector2D(Fixed{84872}, Fixed{-469628}));

  std::vector<int> items;
  // Goes on with the generator that the position has drawn from, so the items below hold only in
  // this order.
  for (const LootState& loot : rules->CreateShrineLoots(shrine, random, true, rules->GameModeConfigs[1])) {
    items.push_back(loot.LootType);
  }
  EXPECT_THAT(items,
              ElementsAre(VornLootType::ScarabDaggers, VornLootType::Sawbow, VornLootType::ShieldPotion));
}

TEST(Loot, OfASmallMob) {
  GameModeConfig mode;
  // The other pools of this mode stay empty; a small mob's weapon comes from this one.
  mode._guaranteedWeapon.Add(8002, 3);
  mode._guaranteedWeapon.Add(8006, 7);
  const Vector2D here = Vector2D::Tiles(3, 4);
  const auto drops = [&](std::int64_t seed) {
    HuxRandom random(seed);
    return VornConfig::CreateSmallMobLoot(here, random, mode);
  };
  const auto first = drops(1);
  ASSERT_EQ(first.size(), 2);
  EXPECT_EQ(first[0].LootType, 8006);
  EXPECT_EQ(first[0].Position, here + Vector2D(Fixed{-9568}, Fixed{-24641}));
  EXPECT_EQ(first[1].LootType, VornLootType::ShieldPotion);
  EXPECT_EQ(first[1].Position, here + Vector2D(Fixed{-22544}, Fixed{1245}));
  // The second item varies with the seed: a potion for 1, a key for 6.
  EXPECT_EQ(drops(6)[1].LootType, VornLootType::EventKey);
}

}  // namespace
