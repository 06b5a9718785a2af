#pragma once
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "core/time/Clock.h"
#include "describe/Enums.h"
#include "describe/Fields.h"
#include "describe/OrderedMap.h"
#include "records/Gacha.h"
#include "records/Product.h"

namespace nimbrel::vexmoor::records {

using ProductMap = describe::OrderedMap<int, ShopProduct>;

// The shop's catalogue: the file "storeConfig", with a price for everything and all products in one map. Ids
// tell what a product is.
//
// Nothing changes in it after Init. To keep a product longer than the catalogue, hold what GetProduct gives:
// it keeps the whole catalogue.
class StoreConfiguration : public std::enable_shared_from_this<StoreConfiguration> {
 public:
  static constexpr std::string_view Path = "storeConfig";
  static constexpr std::string_view RequiredMembers[] = {"avatars", "hats", "glasses", "feet", "chest"};
  // Without one of these there is a line in the log.
  static constexpr std::string_view ExpectedMembers[] = {"coinPacks", "convertGemsToCoins", "gemPacks",
                                                         "currency", "lootChests"};

  enum class EPriceCategory : int { Animal, Skin, MajorAccessory, MinorAccessory };
  enum class ETimerPriceCategory : int { dailyGemValue };

  StoreConfiguration() = default;
  StoreConfiguration(const StoreConfiguration&) = delete;
  StoreConfiguration& operator=(const StoreConfiguration&) = delete;

  ProductMap avatars, hats, glasses, feet, chest;
  ProductMap currency;  // coins and gems as products
  ProductMap coinPacks, convertGemsToCoins, gemPacks, lootChests;
  int GemRatio = 0;
  describe::OrderedMap<EPriceCategory, describe::OrderedMap<int, int>> prices;  // by rarity
  describe::OrderedMap<int, int> goldFactor;                                    // by rarity
  describe::OrderedMap<ETimerPriceCategory, int> timerPrices;
  int themeChallengeResetPrice = 0;
  records::GachaConfig gachaConfig;

  // Made by Init.
  describe::OrderedMap<int, GachaProduct> avatarStars;  // stars of each animal
  describe::OrderedMap<int, const ShopProduct*> All;
  describe::OrderedMap<int, const ShopProduct*> Clothing;

  // Once, after reading. Leaves out what this build of the app doesn't know yet. Throws std::runtime_error
  // for a catalogue that contradicts itself.
  void Init(int build);

  // Null for what the catalogue doesn't have, as with all of these.
  std::shared_ptr<const ShopProduct> GetProduct(int itemId) const { return Hold(All.Find(itemId)); }
  std::shared_ptr<const ShopProduct> GetCoinPack(int id) const { return Hold(coinPacks.Find(id)); }
  std::shared_ptr<const ShopProduct> GetGemPack(int id) const { return Hold(gemPacks.Find(id)); }
  int GetNumGold(AccessoriesIndecies category) const;
  std::vector<int> GetAllPreOwnedItemIds() const;

  // Whether the shop may pick this product to show it off.
  static bool CanBeRandomFeatured(const ShopProduct* product, bool ignoreOwned, const SeasonList& seasons,
                                  core::Time now);
  // The first such product from a random place on; null when none follows.
  std::shared_ptr<const ShopProduct> GetRandomValidItem(bool ignoreOwned, const SeasonList& seasons,
                                                        core::Time now, std::mt19937& random) const;

  static constexpr int Coins = 901;
  static constexpr int Gems = 902;
  static constexpr int CrownBox = 6001;
  static constexpr int StarsOffset = 9000;  // from an animal to its stars
  static constexpr bool IsCoins(int id) { return id == Coins; }
  static constexpr bool IsGems(int id) { return id == Gems; }
  static constexpr bool IsAvatar(int id) { return id >= 1000 && id <= 1999; }
  static constexpr bool IsLootChest(int id) { return id >= 6000 && id <= 6999; }
  static constexpr bool IsAvatarStars(int id) { return id >= 10000 && id <= 10999; }
  static constexpr bool IsCategoryPowerup(int id) { return id >= 10001 && id <= 10999; }
  static constexpr bool IsGemsToCoinsConversion(int id) { return id >= 12000 && id <= 12999; }
  static AccessoriesIndecies GetCategoryIndex(int productId);
  static std::string GetCategoryNameFromProductId(int productId);  // "Hat", or "Unknown 7001"

  static constexpr auto Fields() {
    using S = StoreConfiguration;
    using describe::Field;
    return describe::List(Field("avatars", &S::avatars), Field("hats", &S::hats),
                          Field("glasses", &S::glasses), Field("feet", &S::feet), Field("chest", &S::chest),
                          Field("currency", &S::currency), Field("coinPacks", &S::coinPacks),
                          Field("convertGemsToCoins", &S::convertGemsToCoins),
                          Field("gemPacks", &S::gemPacks), Field("lootChests", &S::lootChests),
                          Field("gemRatio", &S::GemRatio), Field("prices", &S::prices),
                          Field("goldFactor", &S::goldFactor), Field("timerPrices", &S::timerPrices),
                          Field("themeChallengeResetPrice", &S::themeChallengeResetPrice),
                          Field("gachaConfig", &S::gachaConfig));
  }

 private:
  std::shared_ptr<const ShopProduct> Hold(const ShopProduct* product) const {
    return product ? std::shared_ptr<const ShopProduct>(weak_from_this().lock(), product) : nullptr;
  }
  std::shared_ptr<const ShopProduct> Hold(const ShopProduct* const* product) const {
    return product ? Hold(*product) : nullptr;
  }
  void SetPriceFromTable(ShopProduct& product) const;
};

}  // namespace nimbrel::vexmoor::records

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::records::StoreConfiguration::EPriceCategory> {
  using E = vexmoor::records::StoreConfiguration::EPriceCategory;
  static constexpr std::pair<std::string_view, E> Names[] = {{"animal", E::Animal},
                                                             {"skin", E::Skin},
                                                             {"majorAccessory", E::MajorAccessory},
                                                             {"minorAccessory", E::MinorAccessory}};
};

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::records::StoreConfiguration::ETimerPriceCategory> {
  using E = vexmoor::records::StoreConfiguration::ETimerPriceCategory;
  static constexpr std::pair<std::string_view, E> Names[] = {{"dailyGemValue", E::dailyGemValue}};
};
