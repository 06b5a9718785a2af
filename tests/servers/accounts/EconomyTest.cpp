/*
 * Checks the rules by which players earn, buy and claim things, against the game's own data and a
 * clock that tests move by hand. Most tests change the fixture's account directly, let time pass,
 * call Refresh or RenewOffers as a server would, and look at the account or at the code of a
 * refusal. Refreshing is a step of its own, which lets tests act in the gap between a new day and
 * the moment a player hears of it. Two tests go further: one loads spoilt copies of the data, and
 * one runs matches through an AccountBook and a store whose disk is full.
 */
#include "servers/accounts/Economy.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <map>

#include "core/Files.h"
#include "describe/Json.h"
#include "netplay/GameData.h"
#include "records/ConfigFiles.h"
#include "servers/accounts/AccountBook.h"
#include "support/Paths.h"

namespace {

using namespace nimbrel;
using namespace nimbrel::servers;
using namespace nimbrel::vexmoor::records;
using namespace std::chrono_literals;
using Code = SocialServerErrorCodes;
using State = Quest::State;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

// A new player, and the game's own catalogue.
class EconomyTest : public testing::Test {
 protected:
  static EconomyData LoadData() {
    const std::string data = tests::SourcePath("data");
    return EconomyData::Load(data,
                             netplay::LoadQuestConfig(core::ReadFile(data + "/config/questConfig.json")));
  }

  // The error code of what is refused, 0 for what isn't. As in the store, nothing of a refusal remains.
  template <class Action>
  int Try(Action action) {
    // Rules may have changed the account in part before they throw. Putting the earlier state back
    // lets a test go on after a refusal; other exceptions pass through and fail it.
    const Account before = Player;
    try {
      action();
      return 0;
    } catch (const Refusal& refusal) {
      Player = before;
      return refusal.Code;
    }
  }
  int Buy(int id) {
    // Emptied first, so that a test can't mistake the reward of an earlier purchase for that of
    // this one.
    Bought = {};
    return Try([&] { Rules.Purchase(Player, id, Bought); });
  }
  // Quests from 1001 on are a separate group that is open from the start. The default limit leaves
  // them out, and 2000 takes them in.
  std::vector<int> OpenQuests(int below = 1000) {
    std::vector<int> ids;
    for (const auto& quest : *Shown.QuestProgressions) {
      if (quest.questId < below) ids.push_back(quest.questId);
    }
    return ids;
  }
  void Complete(int questId) {
    for (auto& quest : *Shown.QuestProgressions) {
      if (quest.questId == questId) quest.state = State::Completed;
    }
  }

  // The order of these members matters: Rules is built from Time and Data, Player is made by
  // Rules, and Shown refers into Player. It stays valid when Try assigns to Player, as that
  // replaces the contents and not the object.
  core::ManualClock Time;
  const EconomyData Data = LoadData();
  Economy Rules{Time, Data, 1};
  Account Player = Rules.CreateAccount("English");
  AuthenticationResponse& Shown = Player.Shown;
  PurchaseItemResponse Bought;
};

TEST_F(EconomyTest, ThingsCostWhatTheCatalogueSaysAndAreBoughtOnce) {
  EXPECT_EQ(Buy(2001), Code::PurchaseItemInsufficientSoftCurrency);
  Shown.SoftCurrency = 500;
  EXPECT_EQ(Buy(2001), 0);
  EXPECT_EQ(Shown.SoftCurrency, 300);
  EXPECT_EQ(*Bought.CurrencyNow.Find(0), 300);
  EXPECT_EQ(Buy(2001), Code::PurchaseItemAlreadyOwned);
  for (const int nothing : {1000, 901, 10000, 77, -1}) EXPECT_NE(Buy(nothing), 0) << nothing;

  // Just enough for the two purchases that follow. The first brings 400 coins, from 300 to 700,
  // and after the second nothing is left, so a third fails.
  Shown.HardCurrency = 20 + 17;
  EXPECT_EQ(Buy(12001), 0);
  EXPECT_EQ(Shown.SoftCurrency, 700);
  EXPECT_EQ(Bought.rewardContainer.value().SoftCurrencyReward, 400);
  EXPECT_EQ(Buy(6001), 0);
  EXPECT_EQ(Shown.HardCurrency, 0);
  // The same code stands for too little of either currency.
  EXPECT_EQ(Buy(6001), Code::PurchaseItemInsufficientSoftCurrency);
}

TEST_F(EconomyTest, SalesAreCheaperForADayAndOfWhatThePlayerLacks) {
  // A copy, since the list it comes from changes with the days while the old sale is still needed.
  const SaleModel sale = Shown.ActiveSales.at(0);
  Shown.SoftCurrency = sale.SalePrice;
  EXPECT_LT(sale.SalePrice, Data.Store->GetProduct(sale.ItemId)->GetPrice());
  // Another new player sees the same item: the sale goes by the day and not by the player.
  EXPECT_EQ(Rules.CreateAccount("Arabic").Shown.ActiveSales.at(0).ItemId, sale.ItemId);
  EXPECT_EQ(Buy(sale.SaleId), 0);
  EXPECT_EQ(Bought.ItemId, sale.ItemId);
  EXPECT_EQ(Shown.SoftCurrency, 0);
  // Goes to half a second before the midnight that ends tomorrow. At 10:00 that is 38 hours less
  // half a second, which leads to 23:59:59.5 of the next day. The time left must then be rounded
  // up to 1 and not down to 0.
  Time.Advance(48h - Time.Now().time_since_epoch() % 24h - 500ms);
  Rules.Refresh(Player);
  EXPECT_EQ(Shown.ActiveSales.at(0).EndTime, 1) << "games look again when that is over";
  Time.Advance(24h);
  Rules.Refresh(Player);
  Shown.SoftCurrency = 10000;
  EXPECT_EQ(Buy(sale.SaleId), Code::PurchaseItemAlreadyOwned);
  // All animals have their turn. What is bought meanwhile doesn't take away what the shop shows.
  std::size_t days = 0;
  // The bound ends the loop should the offers never run out; days would then equal the number of
  // avatars, and the check below would fail.
  for (; Shown.SpecialOffer && days < Data.Store->avatars.Size(); ++days) {
    // Remembered before the other purchases and bought last, to show that they don't withdraw it.
    const SaleModel shown = Shown.ActiveSales.at(1);
    Shown.SoftCurrency = 100'000;
    EXPECT_EQ(Buy(Shown.SpecialOffer->SaleId), 0);
    if (Shown.ActiveSales.size() > 1) {
      EXPECT_EQ(Buy(Shown.ActiveSales[0].SaleId), 0);
    }
    EXPECT_EQ(Buy(shown.SaleId), 0);
    Time.Advance(24h);
    Rules.Refresh(Player);
  }
  EXPECT_EQ(days, Data.Store->avatars.Size() - 1) << "but the Fox, which everybody has";
  EXPECT_FALSE(Shown.SpecialOffer);
}

// Games hear of a new day one after the other.
TEST_F(EconomyTest, WhatWasOnSaleIsSoldForAMinuteAfterMidnight) {
  // One purchase comes 60 seconds after midnight and is accepted, the other after 180 and is
  // refused.
  for (const auto& [after, code] : {std::pair(60s, 0), {180s, Code::InvalidMessage}}) {
    const SaleModel yesterday = *Shown.SpecialOffer;
    Shown.SoftCurrency = yesterday.SalePrice;
    Time.Advance(std::chrono::seconds(Rules.SecondsToTomorrow()) + after);
    // No Refresh comes before this, so the purchase itself has to deal with the day that has
    // changed.
    EXPECT_EQ(Buy(yesterday.SaleId), code);
    // Another day and a Refresh give the second case a new offer, as the first one's has been
    // bought.
    Time.Advance(24h);
    Rules.Refresh(Player);
  }
}

TEST_F(EconomyTest, OffersAreMadeEachDayAndPaidByWhatTheGameIsGiven) {
  EXPECT_EQ(Rules.BuyOffer(Player, "free").gachaRewarded.Find(1000)->count, 3);
  EXPECT_EQ(Try([&] { Rules.BuyOffer(Player, "free"); }), Code::PurchaseItemAlreadyOwned);
  EXPECT_EQ(Try([&] { Rules.BuyOffer(Player, "1"); }), Code::PurchaseItemInsufficientSoftCurrency);
  Shown.SoftCurrency = 1000;
  const int price = Shown.GachaDailyOffers.offerState.Find("1")->price;
  // What a player pays shows up as a negative reward, so the game can add it like any other.
  EXPECT_EQ(Rules.BuyOffer(Player, "1").SoftCurrencyReward, -price);
  EXPECT_EQ(Shown.SoftCurrency, 1000 - price);
  // The 3 stars of the free offer and 10 of this one.
  EXPECT_EQ(Shown.GachaStatus.Find(1000)->count, 13);

  // Ten stars and the coins make levels, one after the other.
  EXPECT_EQ(Try([&] { Rules.Upgrade(Player, 1000, 2); }), Code::InvalidMessage);
  Rules.Upgrade(Player, 1000, 1);
  Rules.Upgrade(Player, 1000, 2);
  // The first level takes 2 stars and the second 4, which leaves 7 of 13.
  EXPECT_EQ(Shown.GachaStatus.Find(1000)->count, 13 - 2 - 4);
  EXPECT_EQ(Try([&] { Rules.Upgrade(Player, 1000, 3); }), Code::PurchaseItemInsufficientSoftCurrency);

  // Who hasn't seen the next day's offers still gets what is on the screen.
  Time.Advance(24h);
  // Read after midnight but before Refresh, which is what a game still shows that hasn't heard of
  // the new day.
  const int shown = Shown.GachaDailyOffers.offerState.Find("2")->productId;
  Rules.Refresh(Player);
  Shown.SoftCurrency = 1000;
  // Stars are sold under the number of their animal plus 9000: those of animal 1000 are product
  // 10000.
  EXPECT_EQ(Rules.BuyOffer(Player, "2").gachaRewarded.begin()->first + 9000, shown);
  Rules.RenewOffers(Player);
  EXPECT_FALSE(Shown.GachaDailyOffers.offerState.Find("free")->purchased);
}

TEST_F(EconomyTest, WhateverTheClockDoesADayComesOnce) {
  // Takes whatever a day has to give: the free offer, and videos until one is refused. A full day
  // gives (true, 5), and one already used gives (false, 0).
  const auto take = [&] {
    Rules.Refresh(Player);
    Rules.RenewOffers(Player);
    int videos = 0;
    while (Try([&] { Rules.ClaimVideo(Player, RewardType::GemVideo); }) == 0) ++videos;
    return std::pair(Try([&] { Rules.BuyOffer(Player, "free"); }) == 0, videos);
  };
  const std::pair all(true, 5), nothing(false, 0);
  EXPECT_EQ(take(), all);
  // A day back gives nothing, and the day after that is the one already used, so it gives nothing
  // either. Only the third step reaches a day that is new.
  for (const auto& [passes, comes] : {std::pair(-24h, nothing), {24h, nothing}, {24h, all}}) {
    Time.Advance(passes);
    EXPECT_EQ(take(), comes);
  }
  // Once it has gone wrong by a year, players don't wait that long.
  Time.Advance(365 * 24h);
  EXPECT_EQ(take(), all);
  Time.Advance(-365 * 24h);
  EXPECT_EQ(take(), nothing);
  // The clock is still 364 days behind the latest day that was used. One day of waiting has to be
  // enough all the same.
  Time.Advance(24h);
  EXPECT_EQ(take(), all);
}

TEST_F(EconomyTest, QuestsComeThreeAtATimeUpToADaysNumberAndRewardOnce) {
  EXPECT_THAT(OpenQuests(), IsEmpty()) << "before the crown path opens them";
  EXPECT_EQ(OpenQuests(2000).size(), 5u);
  // Three crowns with one animal are enough to open the daily quests.
  Shown.progressionPerAnimal[1000] = 3;
  Rules.Refresh(Player);
  EXPECT_THAT(OpenQuests(), ElementsAre(1, 2, 3));

  EXPECT_EQ(Try([&] { Rules.ClaimQuest(Player, 1); }), Code::ClaimDailyChallengeNotCompleted);
  Complete(1);
  const RewardContainer reward = Rules.ClaimQuest(Player, 1);
  EXPECT_EQ(reward.SoftCurrencyReward, 100);
  EXPECT_EQ(Shown.SoftCurrency, 100);
  EXPECT_EQ(std::pair(reward.LevelReward, reward.TotalExperience), std::pair(1, 30)) << "20 of 50";
  EXPECT_EQ(Try([&] { Rules.ClaimQuest(Player, 1); }), Code::ClaimDailyChallengeNotCompleted);

  const auto finishAll = [&] {
    Rules.Refresh(Player);
    int finished = 0;
    // Each round finishes the first open quest, and Refresh fills its place as long as the day's
    // number allows. While every place is taken there is no next quest to wait for, so the seconds
    // must be 0.
    for (; !OpenQuests().empty(); ++finished) {
      const bool isFull = std::ssize(OpenQuests()) == Data.Offerings.QuestsAtATime;
      EXPECT_EQ(Rules.SecondsToNextQuest(Player) == 0, isFull) << "tomorrow there may be no place";
      Complete(OpenQuests()[0]);
      Rules.ClaimQuest(Player, OpenQuests()[0]);
      Rules.Refresh(Player);
    }
    return finished;
  };
  // Quest 1 was claimed above on the same day and counts towards its number. The next day gives
  // the full number again.
  EXPECT_EQ(finishAll(), Data.Offerings.QuestsPerDay - 1) << "and one above";
  EXPECT_GT(Rules.SecondsToNextQuest(Player), 0);
  Time.Advance(24h);
  EXPECT_EQ(finishAll(), Data.Offerings.QuestsPerDay);
}

TEST_F(EconomyTest, DataThatCantBeFulfilledOrPaidIsRefusedWithItsPlace) {
  const std::filesystem::path source = tests::SourcePath("data"),
                              folder = testing::TempDir() + "vexmoor-data-" + std::to_string(getpid());
  // The data is copied to a folder of its own, so that files can be spoilt without touching the
  // real ones.
  std::filesystem::create_directory(folder);
  std::filesystem::copy(source / "config", folder / "config", std::filesystem::copy_options::recursive);
  for (const char* file : {"servers.json", "ApplicationConfig.json"})
    std::filesystem::copy(source / file, folder);
  // Each case replaces one piece of text in a valid file and names a part of the message that must
  // come of it.
  const struct {
    std::string File, Before, After, Message;
  } cases[] = {
      {"config/questConfig.json", R"("TeamKills", "amount": 15)", R"("Revive", "amount": 15)",
       "config/questConfig.json: dailyQuests[3] (quest 4): no match counts this Revive"},
      {"config/questConfig.json", R"("itemId": 8006)", R"("itemId": 8999)",
       "(quest 10): no match has an item 8999"},
      {"config/questConfig.json", R"("weaponCategory")", R"("weaponKind")",
       "weaponKind: there is no such name"},
      {"config/storeConfig.json", R"("price": )", R"("price": -)", "price: below 0"},
      {"config/awards.json", "{", "{{", "config/awards.json: "},
      {"servers.json", R"("saleDiscount": 30)", R"("saleDiscount": 200)", "saleDiscount: above 100 percent"},
      {"servers.json", R"("discount": 25)", R"("discount": 125)", "above 100 percent"},
      {"servers.json", "questsPerDay", "questPerDay", "servers.json: questPerDay: there is no such name"},
      {"servers.json", R"("3": 20, )", "", "starPrices: none for rarity 3"},
  };
  for (const auto& [file, before, after, message] : cases) {
    std::string text = core::ReadFile(source / file);
    // Only the first occurrence is replaced. If the data no longer holds the text, replace throws,
    // so a case that has gone stale fails instead of testing nothing.
    text.replace(text.find(before), before.size(), after);
    // The stream is a temporary, closed at the end of this line, so the whole text is in the file
    // before it is loaded.
    std::ofstream(folder / file) << text;
    EXPECT_THAT(
        [&] {
          EconomyData::Load(folder,
                            netplay::LoadQuestConfig(core::ReadFile(folder / "config/questConfig.json")));
        },
        testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr(message)));
    // The next case must find only its own mistake.
    std::filesystem::copy(source / file, folder / file, std::filesystem::copy_options::overwrite_existing);
  }
  std::filesystem::remove_all(folder);
}

// A player comes back after the catalogue and the quests have changed.
TEST_F(EconomyTest, NobodyPaysForWhatWasTakenOutOrMissesItsReward) {
  Shown.progressionPerAnimal[1000] = 3;
  Rules.Refresh(Player);
  // Completed but not claimed: its reward is what the player must still get once the quest has
  // gone.
  Complete(2);
  Shown.SoftCurrency = 10'000;
  auto& offers = Shown.GachaDailyOffers.offerState;
  Rules.BuyOffer(Player, "1");
  // The coins are noted after the purchase above, so that later only the reward of the quest may
  // make a difference.
  const int sold = offers.Find("3")->productId, onSale = Shown.ActiveSales.at(0).ItemId,
            special = Shown.SpecialOffer.value().ItemId, coins = Shown.SoftCurrency;

  auto file = describe::ParseJson(tests::SourceText("data/config/storeConfig.json"));
  for (const char* kind : {"avatars", "hats", "glasses", "feet", "chest"}) {
    // The sold product is erased altogether, while the two on sale are only hidden. Both ways of
    // taking something out have to be handled.
    file[kind].erase(std::to_string(sold));
    for (const int hidden : {onSale, special}) {
      // Asking first matters, because the brackets would add an entry to the kinds that don't have
      // this item.
      if (file[kind].contains(std::to_string(hidden))) file[kind][std::to_string(hidden)]["hidden"] = true;
    }
  }
  EconomyData changed = Data;
  changed.Store = LoadStoreConfiguration(file.dump(), EconomyData::AnyBuild);
  // The quests are held by a pointer, so copying the data alone would share them. A copy of their
  // own keeps Data as it was.
  auto quests = std::make_shared<vexmoorcore::QuestConfig>(*Data.Quests);
  std::erase_if(quests->dailyQuests, [](const auto& quest) { return quest.questId == 2; });
  changed.Quests = quests;
  Economy after(Time, changed, 1);

  // Tried before Refresh, while the account still lists the erased product. The coins compared
  // below show that nothing was paid for it.
  EXPECT_EQ(Try([&] { after.BuyOffer(Player, "3"); }), Code::InvalidMessage);
  after.Refresh(Player);
  EXPECT_EQ(Shown.SoftCurrency, coins + quests->dailyQuestReward.currency);
  // Quest 2 has been paid out and is gone, 1 and 3 stay where they were, and 5 fills the free
  // place.
  EXPECT_THAT(OpenQuests(), ElementsAre(1, 3, 5));
  for (const SaleModel& sale : Shown.ActiveSales) EXPECT_NE(sale.ItemId, onSale);
  EXPECT_NE(Shown.SpecialOffer.value().ItemId, special);
  // True says that something was replaced, though the day is the same. The second call below finds
  // nothing more to do and says false.
  EXPECT_TRUE(after.RenewOffers(Player));
  EXPECT_TRUE(offers.Find("1")->purchased) << "the others stay";
  const int other = offers.Find("3")->productId;
  EXPECT_EQ(after.BuyOffer(Player, "3").Items, std::vector{other});
  EXPECT_FALSE(after.RenewOffers(Player));
}

TEST_F(EconomyTest, OnlyWhoHasFriendsIsAskedToPlayWithThem) {
  constexpr int WithFriends = 19;
  Shown.progressionPerAnimal[1000] = 3;
  // Finishes quests one after the other until the one with friends comes up, for at most as many
  // rounds as there are daily quests.
  const auto isAsked = [&] {
    for (std::size_t i = 0; i < Data.Quests->dailyQuests.size(); ++i) {
      Rules.Refresh(Player);
      if (std::ranges::count(OpenQuests(), WithFriends)) return true;
      Complete(OpenQuests().at(0));
      Rules.ClaimQuest(Player, OpenQuests()[0]);
      // Lifts the daily limit, so that the whole list can pass without moving the clock.
      Player.QuestsToday = 0;
    }
    return false;
  };
  EXPECT_FALSE(isAsked());
  Player.HasFriends = true;
  EXPECT_TRUE(isAsked());
  // That quest is open at this point. It must go with the last friend, and another must take its
  // place, so there are still three.
  Player.HasFriends = false;
  Rules.Refresh(Player);
  EXPECT_EQ(OpenQuests().size(), 3u);
  EXPECT_EQ(std::ranges::count(OpenQuests(), WithFriends), 0) << "the last friend has gone";
}

TEST_F(EconomyTest, TheCrownPathAndTheInboxRewardOnce) {
  EXPECT_EQ(Try([&] { Rules.ClaimStep(Player, 3); }), Code::ClaimAchievementNotCompleted);
  Shown.progressionPerAnimal[1000] = 20;
  EXPECT_THAT(Rules.ClaimStep(Player, 3).Items, ElementsAre(1001));
  EXPECT_TRUE(Player.Owns(1001));
  EXPECT_EQ(Try([&] { Rules.ClaimStep(Player, 3); }), Code::ClaimAchievementAlreadyClaimed);

  const std::string id = Player.Inbox.at(0).id;
  EXPECT_EQ(Rules.ClaimMessage(Player, id).SoftCurrencyReward, 100);
  EXPECT_EQ(Try([&] { Rules.ClaimMessage(Player, id); }), Code::ClaimAchievementAlreadyClaimed);
  // The 100 coins of the message, once: neither the refused second claim nor the step on the path
  // has added any.
  EXPECT_EQ(Shown.SoftCurrency, 100);
}

TEST_F(EconomyTest, TheCrownBoxComesBackAfterSixHoursOrSoonerWithVideos) {
  EXPECT_EQ(Try([&] { Rules.ClaimCrownBox(Player); }), Code::ClaimDailyChallengeNotCompleted);
  // Sets the quest as completed without playing for it, as only the claiming and the wait after it
  // matter here.
  const auto claim = [&] {
    Shown.DailyGachaQuest->state = State::Completed;
    return Rules.ClaimCrownBox(Player);
  };
  EXPECT_GE(claim().SoftCurrencyReward, 50);
  const auto state = [&] {
    Rules.Refresh(Player);
    return Shown.DailyGachaQuest->state;
  };
  Time.Advance(5h + 59min);
  EXPECT_EQ(state(), State::Done);
  Time.Advance(1min);
  EXPECT_EQ(state(), State::InProgress);

  claim();
  // Each video takes two hours off the six, so three of them end the wait.
  for (const int hoursLeft : {4, 2, 0}) {
    Rules.ShortenCrownBox(Player);
    EXPECT_EQ(Rules.MillisecondsToCrownBox(Player), hoursLeft * 3'600'000);
  }
  EXPECT_EQ(state(), State::InProgress);
  claim();
  EXPECT_EQ(Try([&] { Rules.ShortenCrownBox(Player); }), 3) << "no videos left today";

  Time.Advance(1000h);
  // Called for its Refresh, which makes the box claimable again at the new time.
  state();
  claim();
  Time.Advance(-1000h);
  EXPECT_EQ(state(), State::Done);
  // The box was claimed with the clock 1000 hours ahead. The wait has to be six hours from now,
  // not 1006.
  Time.Advance(6h);
  EXPECT_EQ(state(), State::InProgress) << "the clock was ahead";
}

TEST_F(EconomyTest, BoxesHoldNothingTwiceAndFollowTheirChances) {
  Shown.HardCurrency = 1'000'000;
  // The player owns every piece of clothing but 2001, so a box can bring that one alone, and only
  // once in 2000 boxes.
  for (const auto& [id, product] : Data.Store->Clothing) {
    if (id != 2001) Shown.ItemsOwned.push_back(id);
  }
  int hats = 0;
  std::map<int, int> starsOf;
  for (int i = 0; i < 2000; ++i) {
    ASSERT_EQ(Buy(6001), 0);
    const RewardContainer& reward = *Bought.rewardContainer;
    hats += static_cast<int>(reward.Items.size());
    // This also holds for a box without items, which most of them are.
    EXPECT_THAT(reward.Items, Each(2001));
    for (const auto& [animal, drawn] : reward.gachaRewarded) {
      starsOf[animal] += drawn.count;
      Shown.GachaStatus[animal].count = 0;  // or it has enough one day
    }
  }
  EXPECT_EQ(hats, 1);
  // A hundredth of the draws is of the highest rarity, half of them of the lowest: five stars of two animals,
  // or as many as the seven pieces of clothing are worth that are there already.
  EXPECT_NEAR(starsOf[1009], 4000 * 5 / 100, 120);
  // Nine things share the lowest rarity. Two animals give 5 stars each, and the seven pieces count
  // a star for every 10 coins of their price: 10 + 110 = 120 stars, or 120 / 9 for an average
  // draw.
  const int worth = 2 * 5 + (4 * 200 + 3 * 100) / 10;
  // 55 of 100 draws are 2200, and 2200 * 120 / 9 gives about 29333 stars, of which 1500 are
  // allowed for chance.
  EXPECT_NEAR(starsOf[1000] + starsOf[1001], 4000 * 55 / 100 * worth / 9, 1500);

  // Fully grown animals need no stars, neither from boxes nor from the shop, nor does one that has them all.
  const auto& levels = Data.Store->gachaConfig;
  const int most = levels.GetMaxLevel(0);
  // One level below the top, but with all the stars for it at hand, while animal 1001 below has
  // reached the top. Neither can use more.
  Shown.GachaStatus[1000] = {levels.GetStarCostForUpgrade(0, most - 1), most - 1};
  Shown.GachaStatus[1001] = {0, most};
  for (int i = 0; i < 50; ++i) {
    ASSERT_EQ(Buy(6001), 0);
    EXPECT_FALSE(Bought.rewardContainer->gachaRewarded.Contains(1000));
    // A box has two draws, each worth 50 here: stars for one animal and 50 coins, for example,
    // make 100.
    EXPECT_GE(
        Bought.rewardContainer->SoftCurrencyReward + 50 * int(Bought.rewardContainer->gachaRewarded.Size()),
        100)
        << "something for each draw";
  }
  Time.Advance(24h);
  Rules.RenewOffers(Player);
  for (const auto& [key, offer] : Shown.GachaDailyOffers.offerState) EXPECT_NE(offer.productId, 10000);
}

TEST_F(EconomyTest, AMatchBringsCrownsUpToTheMostAndKeepsWhatWasClaimedMeanwhile) {
  Rules.StartMatch(Player, 1);
  EXPECT_EQ(std::tuple(Shown.gamesPlayed, Shown.soloGamesPlayed, Shown.teamGamesPlayed), std::tuple(1, 0, 1));
  // The match carries the quests as they were when it began, so its result still holds quest 1001,
  // which is claimed before the match ends.
  MatchResult result{.Placement = 0, .Avatar = 1000, .Crowns = 15, .Quests = {*Shown.QuestProgressions, {}}};
  for (auto& quest : result.Quests.Quests) quest.state = State::Completed;
  Complete(1001);
  Rules.ClaimQuest(Player, 1001);
  Shown.progressionPerAnimal[1000] = 190;
  const auto news = Rules.FinishMatch(Player, result);
  // 190 and 15 would be 205, but 200 is the most an animal can have.
  EXPECT_EQ(*Shown.progressionPerAnimal.Find(1000), 200);
  // The result's older state must not bring back the claimed quest, while the progress of the
  // other four is taken over.
  EXPECT_THAT(OpenQuests(2000), ElementsAre(1002, 1003, 1004, 1005));
  for (const auto& quest : *Shown.QuestProgressions) EXPECT_EQ(quest.state, State::Completed);
  ASSERT_EQ(news.size(), 1u) << "the first win";
  EXPECT_EQ(std::pair(news[0].AchievementId, news[0].LayerIndex), std::pair(2, 1));
  EXPECT_THAT(Rules.FinishMatch(Player, result), IsEmpty());
}

// Its player has seen what it brought. The servers may also end before they would have tried again.
TEST_F(EconomyTest, AMatchCountsOnceThoughTheDiskIsFull) {
  const std::string file = testing::TempDir() + "vexmoor-full-" + std::to_string(getpid()) + ".db";
  AccountStore accounts(file);
  accounts.Add(Player);
  int achieved = 0;
  // Only the second function matters here: it counts the achievements that are announced.
  AccountBook book(
      accounts, Rules, [](auto&&...) { return true; }, [&](auto&&...) { ++achieved; }, [](auto&&...) {});
  const auto getCrowns = [&] { return accounts.Get(Player.Id).GetCrowns(); };

  // Nothing can be written to a file any more.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  // With a limit of 0 no file takes a single byte, and the store can still read. The hard limit
  // stays, so that the old one can be set again.
  const rlimit full{0, before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  book.OnMatchFinished(Player.Id, {.Placement = 0, .Avatar = 1000, .Crowns = 15, .Quests = {}});
  book.Update();
  setrlimit(RLIMIT_FSIZE, &before);
  // As the crowns weren't stored, the achievement isn't announced either; the two go together.
  EXPECT_EQ(std::pair(getCrowns(), achieved), std::pair(0, 0));

  // The first round makes up for the failed match ten seconds later. The second shows that it
  // isn't counted or announced again.
  for (int i = 0; i < 2; ++i) {
    Time.Advance(10s);
    book.Update();
    EXPECT_EQ(std::pair(getCrowns(), achieved), std::pair(15, 1));
  }

  setrlimit(RLIMIT_FSIZE, &full);
  book.OnMatchFinished(Player.Id, {.Placement = 0, .Avatar = 1000, .Crowns = 15, .Quests = {}});
  book.Update();
  setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_EQ(getCrowns(), 15);
  // No time has passed since the failure, so Update wouldn't have had its turn yet. Close has to
  // store what is waiting, or the match would be lost.
  book.Close();
  EXPECT_EQ(getCrowns(), 30);
  for (const char* part : {"", "-wal", "-shm"}) std::filesystem::remove(file + part);
}

TEST_F(EconomyTest, PlayersWearWhatTheyOwnWhereItBelongs) {
  Shown.ItemsOwned.push_back(2001);
  const auto wear = [&](OutfitList outfit) { return Try([&] { Rules.ChangeOutfit(Player, 0, outfit); }); };
  EXPECT_EQ(wear({1000, 2001, 0, 0, 0}), 0);
  // The five numbers sent are filled up with zeros to seven places.
  EXPECT_THAT(Player.GetOutfit().AvatarComponentList, ElementsAre(1000, 2001, 0, 0, 0, 0, 0));
  // In order: nothing at all, no animal, an animal the player doesn't own, clothing they don't
  // own, owned clothing in the wrong place, and eight numbers where seven fit.
  for (const OutfitList& wrong :
       {OutfitList{}, {0, 2001}, {1001}, {1000, 2002}, {1000, 0, 2001}, {1000, 0, 0, 0, 0, 0, 0, 0}}) {
    EXPECT_EQ(wear(wrong), Code::InvalidMessage) << testing::PrintToString(wrong);
  }
  EXPECT_EQ(Try([&] { Rules.ChangeIcon(Player, 3); }), 0);
  EXPECT_EQ(Try([&] { Rules.ChangeIcon(Player, 17); }), Code::InvalidMessage);
}

}  // namespace
