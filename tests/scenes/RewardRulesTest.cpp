#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "records/ConfigFiles.h"
#include "scenes/common/Upgrades.h"
#include "scenes/common/Wardrobe.h"
#include "scenes/rewards/RewardItems.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace scenes;
using records::GachaStatus;
using records::Outfit;
using records::RewardContainer;
using testing::ElementsAre;

RewardContainer Box() {
  RewardContainer reward;
  reward.HardCurrencyReward = 25;
  reward.ExperienceReward = 100;
  reward.Items = {2001};
  reward.gachaRewarded = {{1005, {3, 0}}, {2005, {2, 0}}};
  return reward;
}

TEST(Rewards, ABoxComesFirstThenMoneyThingsAndStars) {
  const ItemInfos items = RewardContainerToItemReward(Box(), 6001);
  EXPECT_THAT(items, ElementsAre(ItemInfo{6001, 1}, ItemInfo{902, 25}, ItemInfo{910, 100}, ItemInfo{2001, 1},
                                 ItemInfo{10005, 3}, ItemInfo{2005, 2}));
  RewardContainer paid;
  paid.SoftCurrencyReward = -40;  // the price of an offer
  paid.Items = {2001, 2001};
  EXPECT_THAT(RewardContainerToItemReward(paid, -1), ElementsAre(ItemInfo{2001, 1}, ItemInfo{2001, 1}));
}

TEST(Rewards, CountersLeaveOutTheBox) {
  const ItemInfos boxed = RewardContainerToItemReward(Box(), 6001);
  const ItemInfos bare = RewardContainerToItemReward(Box(), -1);
  const struct {
    const ItemInfos& Items;
    int Index;
    const char* Shown;  // "<" and ">": there is a way back, and on
  } cases[] = {{boxed, 0, " >"},   {boxed, 1, "<1/5>"}, {boxed, 5, "<5/5 "}, {boxed, 6, "< "},
               {bare, 0, " 1/5>"}, {bare, 4, "<5/5 "},  {bare, 5, "< "}};
  for (const auto& [items, index, shown] : cases) {
    const RewardPlace place = GetRewardPlace(items, index);
    std::string text = place.HasPrevious ? "<" : " ";
    if (place.IsCounted) text += std::to_string(place.Number) + "/" + std::to_string(place.Count);
    EXPECT_EQ(text + (place.HasNext ? ">" : " "), shown) << index;
  }
}

TEST(Rewards, TheSummaryBuildsUp) {
  EXPECT_THAT(GetSummaryTimes(RewardContainerToItemReward(Box(), 6001), 0.5f),
              ElementsAre(0.75f, 1.25f, 1.75f, 2.25f, 2.75f));
  EXPECT_THAT(GetSummaryTimes({{6001, 1}}, 0.5f), ElementsAre());
}

TEST(Upgrades, PastTheLastLevelThereIsNoPriceAndAFullBar) {
  const auto store = records::LoadStoreConfiguration(R"({
      "avatars": {"1003": {"title": "Frog", "rare": 2}}, "hats": {}, "glasses": {}, "feet": {}, "chest": {},
      "currency": {}, "coinPacks": {}, "gemPacks": {}, "lootChests": {}, "convertGemsToCoins": {},
      "prices": {"animal": {"2": 1000}}, "goldFactor": {},
      "gachaConfig": {"duplicatesNeeded": [[9], [4, 8]], "upgradeCost": [[9], [75, 150]]}})",
                                                     170);
  const struct {
    std::optional<GachaStatus> Status;
    int Coins;
    const char *Stars, *Price;
    float Fill;
    bool CanUpgrade;
  } cases[] = {{std::nullopt, 500, "0/4", "75", 0, false},
               {GachaStatus{3, 0}, 500, "3/4", "75", 0.75f, false},
               {GachaStatus{10, 1}, 149, "10/8", "150", 1, false},
               {GachaStatus{10, 1}, 150, "10/8", "150", 1, true},
               {GachaStatus{12, 2}, 500, "12", "-", 1, false}};
  for (const auto& [status, coins, stars, price, fill, canUpgrade] : cases) {
    const auto progress = GetUpgradeProgress(*store, 1003, status ? &*status : nullptr, coins);
    EXPECT_EQ(progress.StarsText(), stars);
    EXPECT_EQ(progress.PriceText(), price) << stars;
    EXPECT_EQ(progress.Fill(), fill) << stars;
    EXPECT_EQ(progress.CanUpgrade(), canUpgrade) << stars << " " << coins;
  }
}

TEST(Upgrades, BarsShowWholeAndHalfPieces) {
  const auto blips = [](float fill) {
    std::vector<float> pieces;
    for (int i = 0; i < 5; ++i) pieces.push_back(GetBlipFill(i, 5, fill));
    return pieces;
  };
  EXPECT_THAT(blips(0.55f), ElementsAre(1, 1, 0.5f, 0, 0));
  EXPECT_THAT(blips(0.6f), ElementsAre(1, 1, 1, 0, 0));
  EXPECT_THAT(blips(1), ElementsAre(1, 1, 1, 1, 1));
  EXPECT_FLOAT_EQ((StatRange{100, 200}.GetFill(110, 0.5f)), 0.55f);
  EXPECT_FLOAT_EQ((StatRange{100, 200}.GetFill(250, 0)), 1);
  EXPECT_FLOAT_EQ((StatRange{100, 100}.GetFill(100, 0)), 0);
}

TEST(Clothes, WhatIsNotOwnedGoesBackToWhatWasWorn) {
  const Outfit worn({1003, 2001, 0, 0, 4002});
  const auto owns = [](int id) { return id != 1010 && id != 3001; };
  EXPECT_THAT(Wardrobe::KeepOwned(Outfit({1010, 2005, 0, 5001, 4002}), worn, owns).AvatarComponentList,
              ElementsAre(1003, 2005, 0, 5001, 4002));
  // Clothes come off, the animal doesn't.
  EXPECT_THAT(Wardrobe::KeepOwned(Outfit({0, 0, 3001, 0, 0}), worn, owns).AvatarComponentList,
              ElementsAre(1003, 0, 0, 0, 0));
}

}  // namespace
