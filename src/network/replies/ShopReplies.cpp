#include <algorithm>

#include "config/Config.h"
#include "core/json/JsonForm.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "model/GemVideos.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "network/Screens.h"
#include "network/VexRequestMaps.h"
#include "records/servers/ShopMessages.h"

namespace nimbrel::vexmoor::network {

using config::Config;
using core::Loggers;
using core::Reply;
using model::ChangeSource;
using model::PlayerAccount;
using model::Storage;
using model::VexAnalytics;
using records::Quest;
using records::StoreConfiguration;
using ECurrency = records::Product::ECurrency;
using Normal = records::VexRequestTypes::Normal;

namespace {

PlayerAccount& Account() {
  return *Storage::Instance().PlayerAccount;
}

void SetBalances(const records::CurrencyMap& balances) {
  for (const auto& [currency, amount] : balances)
    Account().SetCurrencyAmount(static_cast<ECurrency>(currency), amount, ChangeSource::BuyItem);
}

// The quest of the day is over; the next one comes later.
void FinishCrownBoxQuest(std::int64_t millisecondsToNext) {
  Account().CrownBoxQuest->progression.state = Quest::State::Done;
  Account().NextCrownBox = model::Countdown(std::chrono::milliseconds(millisecondsToNext));
}

struct PurchaseItemResponse : records::PurchaseItemResponse {
  void Execute() override {
    Loggers::Player.Debug("Bought item {0}", ItemId);
    const bool isConversion = StoreConfiguration::IsGemsToCoinsConversion(ItemId);
    const bool isGift =
        TargetPlayerId && !TargetPlayerId->empty() && *TargetPlayerId != Account().GetPlayerId();
    if (!Account().IsItemBought(ItemId)) {
      if (isGift) {
        if (Screens::ShowFloatingText) Screens::ShowFloatingText("SHOP/GIFT_SENT_CONFIRMATION", 2);
      } else {
        VexAnalytics::BuyItem(ItemId);
        if (!isConversion && !StoreConfiguration::IsLootChest(ItemId)) Account().ItemsOwned.insert(ItemId);
      }
    }
    if (rewardContainer)
      Account().GiveReward(*rewardContainer,
                           isConversion ? ChangeSource::ConvertGemsToCoins : ChangeSource::BuyItem);
    SetBalances(CurrencyNow);
    // Here and not in the shop, which the buyer may have left.
    if (rewardContainer && StoreConfiguration::IsLootChest(ItemId))
      Screens::OnItemReward(*rewardContainer, -1);
    const auto spent = [&](ECurrency currency) {
      const int* const amount = CurrencySpent.Find(static_cast<int>(currency));
      return amount ? *amount : 0;
    };
    if (const int coins = spent(ECurrency::COINS); coins > 0) {
      VexAnalytics::SpendCurrency(VexAnalytics::Coins, coins);
    } else if (const int gems = spent(ECurrency::GEMS); gems > 0) {
      VexAnalytics::SpendCurrency(VexAnalytics::Gems, gems);
    }
  }
  void ExecuteFailed() override {
    if (ErrorCode == records::ErrorCodes::InsufficientCurrency) return Loggers::Game.Info("Not Enough Money");
    if (ErrorCode == records::ErrorCodes::AlreadyOwnItem) return Loggers::Game.Info("Already own item");
    Loggers::Game.Info("Purchase Error {0}", ErrorCode);
  }
};

struct BuyDailyGachaResponse : records::BuyDailyGachaResponse {
  void Execute() override {
    for (auto& [key, offer] : NewOfferStatus.offerState) offer.offerKey = key;
    Account().GachaOffers = std::move(NewOfferStatus);
    Screens::OnItemReward(reward, -1);
    Account().GiveReward(reward, ChangeSource::BuyGachaDailyOffer);
    VexAnalytics::LogSimpleEvent(purchasedKey == "free" ? "shop_daily_free_claim"
                                                        : "shop_daily_offers_purchase");
  }
};

struct UpgradeGachaResponse : records::UpgradeGachaResponse {
  void Execute() override {
    Account().Gacha = std::move(NewGachaStatus);
    SetBalances(CurrencyNow);
  }
};

struct ClaimDailyGachaQuestResponse : records::ClaimDailyGachaQuestResponse {
  void Execute() override {
    Account().Gacha = std::move(status);
    if (Account().CrownBoxQuest) FinishCrownBoxQuest(TimeUntilRegainQuestMillis);
    if (Reward) {
      Screens::OnItemReward(*Reward, StoreConfiguration::CrownBox);
      // The animals have their stars by the line above.
      records::RewardContainer rest = *Reward;
      rest.gachaRewarded = {};
      Account().GiveReward(rest, ChangeSource::ClaimGachaQuest);
    }
    VexAnalytics::LogSimpleEvent("chestquest_completed_claimed");
  }
};

struct GachaQuestVideoAdResponse : records::GachaQuestVideoAdResponse {
  void Execute() override {
    Account().VideosRemaining = VideosRemaining;
    if (!Account().CrownBoxQuest) return;
    Account().CrownBoxQuest = Quest::CreateCrownBoxQuest(Config::Instance()->QuestConfig, DailyGachaQuest);
    FinishCrownBoxQuest(TimeUntilRegainQuestMillis);
  }
  void ExecuteFailed() override {
    constexpr int NoVideosLeftToday = 3;
    if (ErrorCode == NoVideosLeftToday) Account().VideosRemaining = 0;
  }
};

model::GemVideos GemVideosOfToday() {
  return model::GemVideos::Of(Account().GachaOffers.dailyKey);
}

struct ClaimDailyRewardResponse : records::ClaimDailyRewardResponse {
  void Execute() override {
    Loggers::Game.Info("Claimed daily reward {0}, new value {1}", static_cast<int>(RewardTypeClaimed),
                       NewValueFromServer);
    Account().RemainingDailyRewards = UpdatedDailyRewardsState;
    if (RewardValue) Account().GiveReward(*RewardValue, ChangeSource::EarnCurrency);
    if (RewardTypeClaimed == records::RewardType::GemVideo) GemVideosOfToday().OnPaid();
  }
  void ExecuteFailed() override {
    Loggers::Game.Info("Could not claim daily {0}", ErrorCode);
    // Nothing else is claimed that has such a limit.
    if (ErrorCode == records::SocialServerErrorCodes::VideoAdDailyLimitReached)
      GemVideosOfToday().OnRefused();
  }
};

}  // namespace

ReplyTable ShopReplies() {
  return {
      Reply<PurchaseItemResponse>(Normal::PurchaseItem),
      Reply<ClaimDailyRewardResponse>(Normal::ClaimDailyReward),
      Reply<UpgradeGachaResponse>(Normal::UpgradeGacha),
      Reply<BuyDailyGachaResponse>(Normal::BuyDailyGacha),
      Reply<ClaimDailyGachaQuestResponse>(Normal::ClaimDailyGachaQuest),
      Reply<GachaQuestVideoAdResponse>(Normal::WatchedDailyGachaVideoAd),
  };
}

}  // namespace nimbrel::vexmoor::network
