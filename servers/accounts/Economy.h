#pragma once
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "core/time/Clock.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "records/AwardConfiguration.h"
#include "records/PlayerIconConfiguration.h"
#include "records/StoreConfiguration.h"
#include "records/servers/ProgressMessages.h"
#include "records/servers/ShopMessages.h"
#include "servers/accounts/Account.h"
#include "servers/match/PlayerBook.h"

namespace nimbrel::servers {

// What data/servers.json says; its comments explain the numbers.
struct Offerings {
  struct Message {
    std::string Subject, Body;
    int Coins = 0;
    static constexpr auto Fields() {
      return describe::List(describe::Field("subject", &Message::Subject),
                            describe::Field("body", &Message::Body),
                            describe::Field("coins", &Message::Coins));
    }
  };
  struct Offer {
    std::string Key;
    int Stars = 0;
    int Discount = 0;  // percent
    static constexpr auto Fields() {
      return describe::List(describe::Field("key", &Offer::Key), describe::Field("stars", &Offer::Stars),
                            describe::Field("discount", &Offer::Discount));
    }
  };

  describe::OrderedMap<std::string, std::vector<Message>> FirstMessages;
  std::vector<Offer> DailyOffers;
  describe::OrderedMap<int, int> StarPrices;
  int Sales = 0, SaleDiscount = 0, AnimalDiscount = 0;
  int QuestsAtATime = 0, QuestsPerDay = 0;
  int CrownBoxHours = 0, CrownBoxVideoHours = 0, CrownBoxVideosPerDay = 0;
  int GemVideoReward = 0, GemVideosPerDay = 0;

  static constexpr auto Fields() {
    using S = Offerings;
    using describe::Field;
    return describe::List(
        Field("firstMessages", &S::FirstMessages), Field("dailyOffers", &S::DailyOffers),
        Field("starPrices", &S::StarPrices), Field("sales", &S::Sales),
        Field("saleDiscount", &S::SaleDiscount), Field("animalDiscount", &S::AnimalDiscount),
        Field("questsAtATime", &S::QuestsAtATime), Field("questsPerDay", &S::QuestsPerDay),
        Field("crownBoxHours", &S::CrownBoxHours), Field("crownBoxVideoHours", &S::CrownBoxVideoHours),
        Field("crownBoxVideosPerDay", &S::CrownBoxVideosPerDay), Field("gemVideoReward", &S::GemVideoReward),
        Field("gemVideosPerDay", &S::GemVideosPerDay));
  }
};

// The files that accounts live by.
struct EconomyData {
  // The servers sell whatever the catalogue has; older apps leave out what they don't know.
  static constexpr int AnyBuild = 1'000'000;

  std::shared_ptr<const vexmoor::records::StoreConfiguration> Store;
  std::shared_ptr<const vexmoor::records::AwardConfiguration> Awards;
  std::shared_ptr<const vexmoor::records::PlayerIconConfiguration> Icons;
  std::shared_ptr<const vexmoorcore::QuestConfig> Quests;
  servers::Offerings Offerings;
  std::vector<int> MatchItems;  // ids of what can be found in a match
  // Names what of it the game fetches when it has another version.
  std::string ConfigVersion;

  // From the folder "data". Throws std::runtime_error.
  static EconomyData Load(const std::string& folder, std::shared_ptr<const vexmoorcore::QuestConfig> quests);
};

// The rules of money, things and progress: each operation changes one account, or throws a Refusal. Whoever
// calls keeps the account only when nothing was thrown, so each reward is given once.
class Economy {
 public:
  using Container = vexmoor::records::RewardContainer;

  Economy(const core::Clock& clock, EconomyData data, std::uint32_t seed);

  const std::string& GetConfigVersion() const { return _data.ConfigVersion; }
  Account CreateAccount(const std::string& language);
  // Brings up to date what comes with time: quests, offers, counts of the day. Before anything else.
  void Refresh(Account& account);
  // The offers of the day, and others for those that can't be had any more. Only when the player signs in:
  // whoever goes on playing past midnight still pays for what the shop shows. False when all were there
  // already.
  bool RenewOffers(Account& account);

  Container ClaimQuest(Account& account, int questId);
  Container ClaimStep(Account& account, int league);
  Container ClaimMessage(Account& account, const std::string& id);
  void Purchase(Account& account, int id, vexmoor::records::PurchaseItemResponse& reply);
  Container BuyOffer(Account& account, const std::string& key);
  void Upgrade(Account& account, int animal, int level);
  Container ClaimCrownBox(Account& account);
  void ShortenCrownBox(Account& account);  // after a video
  Container ClaimVideo(Account& account, vexmoor::records::RewardType type);
  void ChangeOutfit(Account& account, int index, const vexmoor::records::OutfitList& outfit);
  void ChangeIcon(Account& account, int icon);

  void StartMatch(Account& account, int gameMode);
  // Returns the achievements that are new: those that the game is to be told of.
  std::vector<vexmoor::records::GotAchievementCompletedResponse> FinishMatch(Account& account,
                                                                             const MatchResult& result);

  std::int64_t Now() const { return core::Milliseconds(_clock.Now()); }
  std::int64_t SecondsToTomorrow() const;
  std::int64_t SecondsToNextQuest(const Account& account) const;
  std::int64_t MillisecondsToCrownBox(const Account& account) const;
  vexmoor::records::ProgressionPathLeague GetLeague(const Account& account) const;
  static vexmoor::records::CurrencyMap GetCurrencies(const Account& account);

 private:
  struct Sale {
    vexmoor::records::SaleModel Model;
    bool IsSpecial = false;
  };

  Container Give(Account& account, Container reward);
  Container OpenBox(const Account& account, const vexmoor::records::ShopProduct& box);
  void Pay(Account& account, vexmoor::records::Product::ECurrency currency, int price);
  void FillQuests(Account& account);
  int CountDailyQuests(const Account& account) const;
  std::vector<Sale> GetSales(const Account& account, std::int64_t day) const;
  // Not fully grown yet.
  bool NeedsStars(const Account& account, int animal) const;
  std::int64_t Today() const;
  // Whether a day has begun since this one, which then becomes today.
  bool IsNewDay(std::int64_t& day) const;
  int Draw(int count);

  const core::Clock& _clock;
  const EconomyData _data;
  std::mt19937 _random;
};

}  // namespace nimbrel::servers
