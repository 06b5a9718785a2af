#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fmt/core.h>
#include <map>

#include "records/ConfigFiles.h"

namespace {
using namespace nimbrel::vexmoor::records;
using nimbrel::core::Time;
using testing::ElementsAre;

constexpr int Build = 170;

// A catalogue with these members beside the required ones.
std::shared_ptr<const StoreConfiguration> Store(const std::string& avatars, const std::string& hats = "{}",
                                                const std::string& more = "") {
  return LoadStoreConfiguration(
      fmt::format(
          R"({{"avatars": {}, "hats": {}, "glasses": {{}}, "feet": {{"5001": {{"version": 1, "rare": 2}}}},
                  "chest": {{}}, "currency": {{"901": {{}}}}, "coinPacks": {{"7001": {{}}}}, "gemPacks": {{"7002": {{}}}},
                  "lootChests": {{"6001": {{}}}}, "convertGemsToCoins": {{"12001": {{}}}},
                  "prices": {{"animal": {{"1": 500, "3": 2000}}, "majorAccessory": {{"3": 400}},
                             "minorAccessory": {{"2": 70}}}}, "goldFactor": {{"3": 5}} {}}})",
          avatars, hats, more),
      Build);
}

TEST(Store, PricesFollowRarityAndStarsAreMadeOfAnimals) {
  const auto store = Store(R"({"1003": {"title": "Frog", "rare": 3}, "1000": {"rare": 1, "preOwned": true}})",
                           R"({"2002": {"rare": 3, "golden": true}, "2001": {"rare": 3},
                               "2003": {"rare": 1, "price": 7, "currency": 1}})");
  const auto animal = store->GetProduct(1003), stars = store->GetProduct(10003);
  EXPECT_EQ(animal->GetPriceString(), "2000 coins ");
  EXPECT_EQ(animal->AccessoryType, AccessoriesIndecies::Avatar);
  EXPECT_EQ(animal->GetProductType(), ShopProduct::EProductType::ACCESSORY);
  EXPECT_EQ(stars->GetPrice(), 2);
  EXPECT_EQ(stars->GetRare(), 3);
  EXPECT_EQ(stars->GetEnglishName(), "Frog");
  EXPECT_EQ(stars->AccessoryType, AccessoriesIndecies::Invalid);
  EXPECT_EQ(store->GetProduct(2002)->GetPrice(), 2000);
  EXPECT_EQ(store->GetProduct(2001)->GetPrice(), 400);
  EXPECT_EQ(store->GetProduct(2003)->GetPriceString(), "7 gems ");
  EXPECT_EQ(store->GetProduct(5001)->GetPrice(), 70);
  EXPECT_EQ(store->GetNumGold(AccessoriesIndecies::Hat), 1);
  EXPECT_EQ(store->GetProduct(7), nullptr);
  EXPECT_THAT(store->GetAllPreOwnedItemIds(), ElementsAre(1000));

  std::vector<int> ids;
  for (const auto& [id, product] : store->All) ids.push_back(id);
  EXPECT_THAT(ids,
              ElementsAre(1003, 1000, 2002, 2001, 2003, 5001, 7001, 12001, 7002, 901, 10003, 10000, 6001));
}

TEST(Store, LeavesOutWhatThisBuildDoesNotKnow) {
  const auto store = Store("{}", R"({"2001": {"rare": 3, "version": 180},
                                     "2002": {"rare": 3, "version": 180, "storeVersion": 170},
                                     "2003": {"rare": 3, "version": 170, "storeVersion": 180},
                                     "2004": {"rare": 3, "version": 180, "storeVersion": 175}})");
  EXPECT_FALSE(store->GetProduct(2001));
  EXPECT_TRUE(store->GetProduct(2002)->IsNew(170));
  EXPECT_TRUE(store->GetProduct(2003));
  EXPECT_FALSE(store->GetProduct(2004));
}

TEST(Store, RefusesAContradictoryFileWithItsReason) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {R"({"1003": {"rare": 2}})", "", "product 1003: no price for rarity 2"},
      {R"({"10003": {"rare": 3}, "1003": {"rare": 3}})", "", "product 10003 stands there twice"},
      {R"({"1003": {"rare": 3}, "1003": {"rare": 1}})", "", "avatars.1003: stands there twice"},
      {R"({"1003": {"rare": 3}})", R"(, "more": 1, "gemRatio": "a")", "gemRatio: expected a whole number"},
      {"null", "", "avatars is missing"},
  };
  for (const auto& [avatars, more, reason] : cases) {
    try {
      Store(avatars, "{}", more);
      ADD_FAILURE() << reason;
    } catch (const ConfigFileError& error) {
      EXPECT_STREQ(error.what(), reason);
    }
  }
}

TEST(Store, AProductOutlivesItsCatalogue) {
  auto store = Store(R"({"1003": {"rare": 3}})");
  const auto product = store->GetProduct(1003);
  store.reset();
  EXPECT_EQ(product->ItemId(), 1003);
}

TEST(Store, IdsTellTheKind) {
  using S = StoreConfiguration;
  EXPECT_EQ(S::GetCategoryNameFromProductId(7001), "Unknown 7001");
  EXPECT_EQ(S::GetCategoryNameFromProductId(5999), "Feet");
  EXPECT_EQ(S::GetCategoryIndex(4500), AccessoriesIndecies::Chest);
  EXPECT_EQ(S::GetCategoryIndex(901), AccessoriesIndecies::Invalid);
  EXPECT_TRUE(S::IsAvatarStars(10000) && !S::IsCategoryPowerup(10000) && S::IsGemsToCoinsConversion(12999));
}

TEST(Store, FeaturesOnlyWhatComesAfterItsDraw) {
  std::mt19937 random(1);
  const auto store = Store("{}", R"({"2001": {"rare": 3}, "2002": {"rare": 3, "hidden": true},
                                     "2003": {"rare": 3, "seasonal": 4}})");
  std::map<int, int> found;
  for (int i = 0; i < 100; ++i) {
    const auto product = store->GetRandomValidItem(false, {}, Time{}, random);
    ++found[product ? product->ItemId() : 0];
  }
  EXPECT_THAT(found, ElementsAre(testing::Key(0), testing::Key(2001), testing::Key(5001)));
}

TEST(Product, WhatCanBeBoughtAgainStaysAvailable) {
  using State = ShopProduct::EProductState;
  const auto bought = [](auto&& change) {
    ShopProduct product;
    change(product);
    product.Purchase();
    return product.GetProductState();
  };
  EXPECT_EQ(bought([](auto&) {}), State::OWNED);
  EXPECT_EQ(bought([](auto& p) { p.crate.emplace(); }), State::AVAILABLE);
  EXPECT_EQ(bought([](auto& p) { p.crate.emplace(), p.bundleId = 7; }), State::OWNED);
  EXPECT_EQ(bought([](auto& p) { p.consumable = 1; }), State::AVAILABLE);
  EXPECT_EQ(bought([](auto& p) { p.arenaTicket = true; }), State::AVAILABLE);
}

TEST(Product, ASaleStandsInForPriceAndNumber) {
  ShopProduct product = ShopProduct::CreateNewShopProduct(2001, 1);
  product.SetPrice(200, Product::ECurrency::Spin);
  EXPECT_EQ(product.GetPriceString(), "200");
  EXPECT_EQ(product.GetSale(), 0);
  SaleModel sale;
  sale.SaleId = 77;
  sale.SalePrice = 150;
  product.SetSale(sale);
  EXPECT_EQ(product.GetSale(), 25);
  EXPECT_EQ(product.PurchaseRequestId(), 77);
  EXPECT_EQ(product.GetPrice(), 150);
  product.SetSale({});
  EXPECT_EQ(product.PurchaseRequestId(), 2001);
}

}  // namespace
