/*
 * Describes the messages for buying products, buying and upgrading gachas, and claiming daily
 * rewards. A request names what is wanted; its answer brings the new state and, where there is
 * one, a RewardContainer. Balances come as a CurrencyMap, so one message can report several
 * currencies at once. Fields() gives the keys, and the units of waiting times differ from message
 * to message: some are seconds, some milliseconds.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/json/JsonMessages.h"
#include "records/DailyRewards.h"
#include "records/Gacha.h"
#include "records/Quests.h"
#include "records/Rewards.h"
#include "records/servers/RequestTypes.h"

// Buying, upgrading, and rewards of the day. How to use these records: AccountMessages.h.
namespace nimbrel::vexmoor::records {

// By the number of a Product::ECurrency.
using CurrencyMap = describe::OrderedMap<int, int>;

struct PurchaseItemRequest : core::Request {
  int ItemToBuy = 0;                          // a product, or a sale
  std::optional<std::string> targetPlayerId;  // who gets it as a gift
  int amount = 0;
  // Optional, so that no coins given and 0 coins are different things; gems work the same way.
  std::optional<int> coins;
  std::optional<int> gems;

  // Sets the item only. The amount stays 0 and the other members empty until the caller assigns
  // them, which must happen before sending.
  explicit PurchaseItemRequest(int itemToBuy = {})
      : Request(VexRequestTypes::Normal::PurchaseItem), ItemToBuy(itemToBuy) {}

  static constexpr auto Fields() {
    using S = PurchaseItemRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::ItemToBuy), Field("b", &S::targetPlayerId),
                                           Field("c", &S::amount), Field("d", &S::coins),
                                           Field("e", &S::gems));
  }
};

struct PurchaseItemResponse : core::Response {
  int IdBought = 0;
  int ItemId = 0;
  int Amount = 0;
  std::optional<std::string> TargetPlayerId;
  std::int64_t SecondsRemaining = 0;
  // This and CurrencyNow have one type, so nothing but the keys "g" and "h" keeps what was spent
  // apart from what is left. With 100 spent out of 250, the first holds 100 and the second 150 for
  // that currency.
  CurrencyMap CurrencySpent;
  CurrencyMap CurrencyNow;
  std::optional<RewardContainer> rewardContainer;

  static constexpr auto Fields() {
    using S = PurchaseItemResponse;
    using describe::Field;
    // The keys go from "d" to "f"; "e" is not used here, though the request uses it for gems.
    // Don't close the gap, or the later members would be read from the wrong keys.
    return describe::Extend<core::Response>(Field("a", &S::IdBought), Field("b", &S::ItemId),
                                            Field("c", &S::Amount), Field("d", &S::TargetPlayerId),
                                            Field("f", &S::SecondsRemaining), Field("g", &S::CurrencySpent),
                                            Field("h", &S::CurrencyNow), Field("i", &S::rewardContainer));
  }
};

struct BuyDailyGachaRequest : core::Request {
  // A string, not a product's number as in PurchaseItemRequest. The answer has a purchasedKey too,
  // but under "b", as "a" holds the new offers there.
  std::string purchasedKey;  // of the offer; "free" costs nothing

  explicit BuyDailyGachaRequest(std::string itsPurchasedKey = {})
      : Request(VexRequestTypes::Normal::BuyDailyGacha), purchasedKey(std::move(itsPurchasedKey)) {}

  static constexpr auto Fields() {
    using S = BuyDailyGachaRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::purchasedKey));
  }
};

struct BuyDailyGachaResponse : core::Response {
  GachaDailyOffers NewOfferStatus;
  std::string purchasedKey;
  RewardContainer reward;

  static constexpr auto Fields() {
    using S = BuyDailyGachaResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::NewOfferStatus), Field("b", &S::purchasedKey),
                                            Field("c", &S::reward));
  }
};

struct UpgradeGachaRequest : core::Request {
  int ProductId = 0;
  int NextLevel = 0;

  // Two ints in a row: UpgradeGachaRequest(12, 3) is product 12 to level 3, and swapping them
  // still compiles. The level is the one to reach, not the number of levels to add.
  explicit UpgradeGachaRequest(int productId = {}, int nextLevel = {})
      : Request(VexRequestTypes::Normal::UpgradeGacha), ProductId(productId), NextLevel(nextLevel) {}

  static constexpr auto Fields() {
    using S = UpgradeGachaRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::ProductId), Field("b", &S::NextLevel));
  }
};

struct UpgradeGachaResponse : core::Response {
  GachaMap NewGachaStatus;
  // Only the new balance is sent, not the price, unlike PurchaseItemResponse.
  CurrencyMap CurrencyNow;

  static constexpr auto Fields() {
    using S = UpgradeGachaResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::NewGachaStatus), Field("b", &S::CurrencyNow));
  }
};

struct ClaimDailyGachaQuestResponse : core::Response {
  GachaMap status;
  // Milliseconds, while PurchaseItemResponse counts seconds: 90000 here is a minute and a half.
  // Divide by 1000 before sharing code between them.
  std::int64_t TimeUntilRegainQuestMillis = 0;
  std::optional<RewardContainer> Reward;

  static constexpr auto Fields() {
    using S = ClaimDailyGachaQuestResponse;
    using describe::Field;
    return describe::Extend<core::Response>(
        Field("a", &S::status), Field("b", &S::TimeUntilRegainQuestMillis), Field("c", &S::Reward));
  }
};

// Carries the progress of the quest itself, where ClaimDailyGachaQuestResponse has the map of
// gachas under the same key "a". The waiting time is "b" in both.
struct GachaQuestVideoAdResponse : core::Response {
  Quest::Progression DailyGachaQuest;
  std::int64_t TimeUntilRegainQuestMillis = 0;
  int VideosRemaining = 0;

  static constexpr auto Fields() {
    using S = GachaQuestVideoAdResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::DailyGachaQuest),
                                            Field("b", &S::TimeUntilRegainQuestMillis),
                                            Field("c", &S::VideosRemaining));
  }
};

struct ClaimDailyRewardRequest : core::Request {
  RewardType Type = RewardType::Invalid;
  int XpToMultiply = 0;

  // The arguments replace the initialisers of the members, so without a type it is RewardType{}
  // and not by way of Invalid. Pass the type explicitly.
  explicit ClaimDailyRewardRequest(RewardType type = {}, int xpToMultiply = {})
      : Request(VexRequestTypes::Normal::ClaimDailyReward), Type(type), XpToMultiply(xpToMultiply) {}

  static constexpr auto Fields() {
    using S = ClaimDailyRewardRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::Type), Field("b", &S::XpToMultiply));
  }
};

struct ClaimDailyRewardResponse : core::Response {
  DailyRewards UpdatedDailyRewardsState;
  RewardType RewardTypeClaimed = RewardType::Invalid;
  // May be empty even though a type was claimed; RewardTypeClaimed alone does not promise a
  // container.
  std::optional<RewardContainer> RewardValue;
  int NewValueFromServer = 0;

  static constexpr auto Fields() {
    using S = ClaimDailyRewardResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::UpdatedDailyRewardsState),
                                            Field("b", &S::RewardTypeClaimed), Field("c", &S::RewardValue),
                                            Field("d", &S::NewValueFromServer));
  }
};

}  // namespace nimbrel::vexmoor::records
