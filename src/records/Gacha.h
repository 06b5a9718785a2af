#pragma once
#include <string>
#include <vector>

#include "describe/Fields.h"
#include "describe/OrderedMap.h"

// Animals grow level by level: a level costs coins and stars, which are further copies of the animal.
namespace nimbrel::vexmoor::records {

struct GachaStatus {
  int count = 0;  // stars towards the next level
  int level = 0;  // 0 for a fresh animal

  static constexpr auto Fields() {
    return describe::List(describe::Field("c", &GachaStatus::count),
                          describe::Field("l", &GachaStatus::level));
  }
};

// By the animal's product id.
using GachaMap = describe::OrderedMap<int, GachaStatus>;

// What levels cost, by row and by the level that the animal has. An animal's row is its rarity minus 1. A
// negative cost means that there is no such level: -1 without a table, -2 for a row outside of it, -3 past
// the row's end.
struct GachaConfig {
  std::vector<std::vector<int>> duplicatesNeeded;
  std::vector<std::vector<int>> upgradeCost;

  int GetCoinCostForUpgrade(int row, int level) const { return GetValuesNeeded(upgradeCost, row, level); }
  int GetStarCostForUpgrade(int row, int level) const {
    return GetValuesNeeded(duplicatesNeeded, row, level);
  }
  bool CanAffordUpgrade(int row, const GachaStatus& status, int coins, bool& canAffordCoins,
                        bool& canAffordStars) const;
  bool CanAffordUpgrade(int row, const GachaStatus& status, int coins) const;
  // 0 for a row outside of the table.
  int GetMaxLevel(int row) const;

  static constexpr auto Fields() {
    return describe::List(describe::Field("duplicatesNeeded", &GachaConfig::duplicatesNeeded),
                          describe::Field("upgradeCost", &GachaConfig::upgradeCost));
  }

 private:
  static int GetValuesNeeded(const std::vector<std::vector<int>>& table, int row, int level);
};

// One thing that the shop sells today.
struct GachaDailyOffer {
  int productId = 0;
  bool purchased = false;
  int price = 0;
  int count = 0;         // how many one gets
  std::string offerKey;  // its key in the day's offers, set on arrival; "free" costs nothing

  static constexpr auto Fields() {
    return describe::List(
        describe::Field("a", &GachaDailyOffer::productId), describe::Field("b", &GachaDailyOffer::purchased),
        describe::Field("c", &GachaDailyOffer::price), describe::Field("d", &GachaDailyOffer::count));
  }
};

struct GachaDailyOffers {
  std::string dailyKey;  // tells the day
  describe::OrderedMap<std::string, GachaDailyOffer> offerState;

  static constexpr auto Fields() {
    return describe::List(describe::Field("a", &GachaDailyOffers::dailyKey),
                          describe::Field("b", &GachaDailyOffers::offerState));
  }
};

}  // namespace nimbrel::vexmoor::records
