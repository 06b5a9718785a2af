#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "describe/Json.h"
#include "records/AwardConfiguration.h"
#include "records/ConfigFiles.h"
#include "records/Outfit.h"

namespace {
using namespace nimbrel::vexmoor::records;
using nimbrel::core::Time;
using nimbrel::describe::ParseJson;
using nimbrel::describe::ReadJson;
using nimbrel::describe::WriteJson;
using testing::ElementsAre;
using namespace std::chrono_literals;
using L = ProgressionPathLeague;

ProgressionPathContainer Path(std::initializer_list<int> ratings) {
  ProgressionPathContainer path;
  for (const int rating : ratings) {
    ProgressionPathStep step;
    step.Id = static_cast<L>(path.Steps.size() + 1);
    step.RatingRequired = rating;
    path.Steps.push_back(step);
  }
  return path;
}

TEST(CrownPath, LeaguesAndTheWayToTheNext) {
  const ProgressionPathContainer path = Path({10, 30, 60});
  const std::tuple<int, L, float> cases[] = {
      {0, L::Wood3, 0},         {9, L::Wood3, 0.9f},       {10, L::Wood2, 0},  {20, L::Wood2, 0.5f},
      {35, L::Wood1, 5.f / 30}, {59, L::Wood1, 29.f / 30}, {60, L::Bronze3, 1}};
  for (const auto& [rating, league, progress] : cases) {
    EXPECT_EQ(path.GetLeagueForProgressionRating(rating), league) << rating;
    EXPECT_FLOAT_EQ(path.GetNormalizedProgressionIntoNextLeague(rating), progress) << rating;
  }
  EXPECT_EQ(path.GetNormalizedProgressionIntoNextLeague(35, L::Wood2), 1);
  EXPECT_LT(path.GetNormalizedProgressionIntoNextLeague(35, L::Wood1), 1);
  EXPECT_TRUE(path.LeaguedUp(9, 10));
  EXPECT_FALSE(path.LeaguedUp(10, 29));
  EXPECT_FALSE(path.LeaguedUp(60, 10));
  EXPECT_EQ(Path({}).GetNormalizedProgressionIntoNextLeague(5), 1);
}

TEST(Awards, LevelsEndAtTheHighestAndQuestsBeginWithTheirStep) {
  const auto awards =
      LoadAwardConfiguration(R"({"dailyChallenges": {}, "maxLevel": 4, "xpValues": [100, 250, 500],
      "progressionPath": {"steps": [{"ratingRequired": 10}, {"ratingRequired": 40, "questsUnlocked": true},
                                    {"ratingRequired": 60, "questsUnlocked": true}]}})");
  EXPECT_EQ(awards->GetXpNeededToLevelUp(2), 500);
  for (const int level : {-1, 3, 4}) EXPECT_EQ(awards->GetXpNeededToLevelUp(level), 2147483647) << level;
  EXPECT_FALSE(awards->CanLevelUp(4));
  EXPECT_FALSE(awards->HasUnlockedQuests(39));
  EXPECT_TRUE(awards->HasUnlockedQuests(40));
  EXPECT_THROW(LoadAwardConfiguration(R"({"dailyChallenges": {}})"), IncompleteFileError);
  EXPECT_THROW(LoadAwardConfiguration("null"), ConfigFileError);
}

TEST(Gacha, CostsAndWhatIsAffordable) {
  GachaConfig config;
  config.upgradeCost = {{50, 100}};
  config.duplicatesNeeded = {{2, 4}};
  struct {
    int row;
    GachaStatus status;
    int coins;
    int coinCost;
    bool canAffordCoins, canAffordStars;
  } const cases[] = {
      {0, {4, 1}, 99, 100, false, true},   {0, {4, 1}, 100, 100, true, true},
      {0, {3, 1}, 100, 100, true, false},  {0, {9, 2}, 999, -3, false, false},
      {-1, {9, 0}, 999, -2, false, false}, {1, {9, 0}, 999, -2, false, false},
  };
  for (const auto& test : cases) {
    bool coins = false, stars = false;
    EXPECT_EQ(config.GetCoinCostForUpgrade(test.row, test.status.level), test.coinCost);
    const bool canAfford = config.CanAffordUpgrade(test.row, test.status, test.coins, coins, stars);
    EXPECT_EQ(canAfford, coins && stars);
    EXPECT_EQ(coins, test.canAffordCoins) << test.row << test.coins;
    EXPECT_EQ(stars, test.canAffordStars) << test.row << test.coins;
  }
  EXPECT_EQ(config.GetMaxLevel(0), 2);
  EXPECT_EQ(config.GetMaxLevel(1), 0);
  EXPECT_EQ(GachaConfig().GetStarCostForUpgrade(0, 0), -1);
}

TEST(PlayerIcons, EachAsksForItsOwn) {
  const auto icons = LoadPlayerIconConfiguration(R"({"playerIcons": {"1": {}, "9": {"lvlReq": 5},
      "13": {"itemReq": 1004}, "17": {"manuallyAdded": true}, "18": {"achievementReq": 7},
      "19": {"minBuild": 171}, "2": {"prestigeReq": 1}}})");
  IconOwner owner{4, 0, [](int) { return false; }, [](int) { return false; }};
  EXPECT_THAT(icons->GetAvailability(owner, 170), ElementsAre(1, -1, -1, -1, -1, -1, -1));
  owner = {5, 1, [](int icon) { return icon == 18; }, [](int product) { return product == 1004; }};
  EXPECT_THAT(icons->GetAvailability(owner, 171), ElementsAre(1, 9, 13, -1, 18, 19, 2));
}

TEST(Outfits, SlotsAndTheirRules) {
  using A = AccessoriesIndecies;
  Outfit outfit;
  outfit.SetAccessory(A::Chest, 4001);
  EXPECT_THAT(outfit.AvatarComponentList, ElementsAre(0, 0, 0, 0, 4001));
  EXPECT_EQ(outfit.GetAccessory(A::ExecuteAnimation), 0);
  outfit.SetAccessory(A::ExecuteAnimation, 9);

  outfit.SetAvatarComponents({1003, 2001, 3001, 5001, 4002, 8, 8});
  EXPECT_EQ(WriteJson(outfit).dump(), R"({"a":[1003,2001,3001,5001,4002,0,9]})");
  Outfit copy = outfit;
  outfit.GetOutfitStruct().AvatarComponentList.at(0) = 1004;
  EXPECT_EQ(outfit.Avatar(), 1004);
  EXPECT_EQ(copy.Avatar(), 1003);

  outfit.SetAvatarComponents({1003, 2001, 3001, 5001, 4002, 8});
  EXPECT_THAT(outfit.AvatarComponentList, ElementsAre(1000, 0, 0, 0, 0, 0, 9));
  EXPECT_TRUE(Outfit({1000, 0}).Equals(outfit));
  EXPECT_FALSE(outfit.Equals(Outfit({1000, 0})));
}

TEST(Rewards, CrownsAndStarsAloneAreNone) {
  const std::tuple<const char*, bool, bool> cases[] = {
      {R"({"p": 5, "ga": {"1003": {"c": 2, "l": 0}}})", false, false},
      {R"({"n": 1})", true, false},
      {R"({"i": [2001]})", true, false},
      {R"({"e": 1})", true, true},
  };
  for (const auto& [text, contains, waits] : cases) {
    RewardContainer reward;
    ReadJson(ParseJson(text), reward);
    EXPECT_EQ(reward.ContainsReward(), contains) << text;
    EXPECT_EQ(reward.ClaimShouldWait(), waits) << text;
  }
}

TEST(Gifts, TheLatestIsFoundAndAllAreRemoved) {
  GiftContainer gifts;
  ReadJson(ParseJson(R"({"GiftsReceived": [{"_id": "a", "i": 1}, {"_id": "b"}, {"_id": "a", "i": 11001}]})"),
           gifts);
  EXPECT_TRUE(gifts.GetGiftWithId("a")->BigGift());
  gifts.RemoveGiftWithId("a");
  EXPECT_EQ(gifts.GiftsReceived.size(), 1u);
  EXPECT_EQ(gifts.GetGiftWithId("a"), nullptr);
}

TEST(Leagues, Names) {
  EXPECT_EQ(LeagueModel::GetLeagueName(League::Bronze1), "Bronze I");
  EXPECT_EQ(LeagueModel::GetLeagueName(League::Wood), "Wood");
  EXPECT_EQ(LeagueUtils::GetLeagueText(League::Silver4, false), "Silver 4");
  EXPECT_EQ(LeagueUtils::GetLeagueText(League::Gold5, true), "Gold V");
  EXPECT_EQ(LeagueUtils::GetLeagueText(League::Elite, true), "Elite");
  EXPECT_EQ(LeagueUtils::ToRoman(3999), "MMMCMXCIX");
  EXPECT_EQ(LeagueUtils::ToRoman(0), "");
  EXPECT_THROW(LeagueUtils::ToRoman(4000), std::out_of_range);
  const auto distribution = LeagueModel::GetLeagueCategoryDistribution(
      {{League::Silver4, 2}, {League::Silver1, 3}, {League::Gold5, 1}});
  EXPECT_EQ(distribution, (nimbrel::describe::OrderedMap<LeagueCategory, int>{{LeagueCategory::Silver, 5},
                                                                              {LeagueCategory::Gold, 1}}));
}

TEST(Seasons, LastToTheirSecond) {
  SeasonList seasons;
  seasons.Seasons = {{3, 5}, {4, 10}, {3, 20}};
  EXPECT_TRUE(seasons.IsSeasonActive(0, Time{} + 99s));
  EXPECT_TRUE(seasons.IsSeasonActive(3, Time{} + 20900ms));
  EXPECT_FALSE(seasons.IsSeasonActive(3, Time{} + 21s));
  EXPECT_FALSE(seasons.IsSeasonActive(5, Time{}));
}

TEST(Challenges, ProgressStopsAtTheGoalAndOrdersThem) {
  DailyChallengeMap definitions;
  for (const int id : {1, 2, 3, 4}) definitions[id].goal = 10;
  const auto make = [&](int id, int progression, bool claimed = false) {
    return DailyChallengeInfo::CreateOnboardingDailyChallenge(id, progression, false, claimed,
                                                              definitions.Find(id));
  };
  const auto done = make(1, 12), half = make(2, 5), fresh = make(3, 0), alsoFresh = make(4, 0);
  const auto claimed = make(1, 10, true), unknown = make(1000, 12);
  EXPECT_EQ(done.GetProgression(), 10);
  EXPECT_TRUE(done.IsCompleted());
  EXPECT_EQ(unknown.GetProgression(), 12);
  EXPECT_TRUE(unknown.IsOnboarding() && !unknown.IsCompleted());
  EXPECT_EQ(half.GetPercentComplete(definitions.Find(2)), 0.5f);

  EXPECT_EQ(claimed.CompareTo(claimed, definitions), 1);
  const DailyChallengeInfo* order[] = {&done, &half, &alsoFresh, &fresh, &claimed};
  for (std::size_t i = 0; i + 1 < std::size(order); ++i) {
    EXPECT_EQ(order[i]->CompareTo(*order[i + 1], definitions), -1) << i;
    EXPECT_EQ(order[i + 1]->CompareTo(*order[i], definitions), 1) << i;
  }
}

}  // namespace
