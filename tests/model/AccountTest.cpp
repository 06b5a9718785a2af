/*
 * Checks the player account's state and what it reports: coins, gems, rewards, countdowns,
 * outfits, crowns, prompts and new icons. A test sets up the account, partly by writing its fields
 * directly, then calls its methods and compares the values. Changes told by listeners and
 * analytics events end up in one list in the order they happen, and TakeSaid hands it over and
 * leaves it empty; TakeErrors does the same for errors. Time passes by advancing Clock, and
 * Restart stands for a new run of the app, after which only saved state counts.
 */
#include "describe/Json.h"
#include "model/Animals.h"
#include "support/Allocations.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor::model;
using platform::Preferences;
using std::chrono::days;
using std::chrono::milliseconds;
using std::chrono::seconds;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using vexmoor::records::RewardContainer;
using ECurrency = PlayerAccount::ECurrency;

class AccountTest : public tests::ModelTest {
 protected:
  // Says each change of the property; the result is for removing the listener.
  int Listen(PlayerProperty property) {
    return PlayerProperties::On(property).Add([this](PlayerProperty which, ChangeSource source, auto delta) {
      // Indexed by the number of the enum value, so the order of these names has to follow
      // PlayerProperty.
      constexpr const char* Names[] = {"coins", "gems", "name", "experience", "level"};
      // A change without a delta is written as "new". The sign is always printed, so a gain of 50
      // reads "coins +50 by 1", where the last number is the ChangeSource.
      Said.push_back(fmt::format("{} {} by {}", Names[static_cast<int>(which)],
                                 delta ? fmt::format("{:+}", *delta) : "new", static_cast<int>(source)));
    });
  }
};

TEST_F(AccountTest, TellsOfChanges) {
  // Two listeners on one property show that both are told, and that each can be removed by its own
  // result.
  std::vector<int> listeners = {Listen(PlayerProperty::Coins), Listen(PlayerProperty::Coins)};
  // Writing the field directly tells nobody. The next line goes from 200 to 150, so the only
  // change heard is -50.
  Account().SoftCurrency = 200;
  Account().SetCurrencyAmount(ECurrency::COINS, 150, ChangeSource::BuyItem);
  EXPECT_THAT(TakeSaid(), ElementsAre("coins -50 by 5", "coins -50 by 5"));
  for (const int listener : listeners) PlayerProperties::On(PlayerProperty::Coins).Remove(listener);
  Account().SetCurrencyAmount(ECurrency::COINS, 100, ChangeSource::BuyItem);
  Account().SetCurrencyAmount(ECurrency::GEMS, 7, ChangeSource::System);
  EXPECT_THAT(TakeSaid(), IsEmpty());
  // The price may use up everything: 7 gems pay for 7, but not for 8.
  EXPECT_TRUE(Account().CanBuy(ECurrency::GEMS, 7) && Account().CanBuy(ECurrency::COINS, 100));
  EXPECT_FALSE(Account().CanBuy(ECurrency::GEMS, 8));
  // Spin isn't handled by these two methods. The value stays 0, and setting and getting together
  // leave two errors.
  Account().SetCurrencyAmount(ECurrency::Spin, 3, ChangeSource::System);
  EXPECT_EQ(Account().GetCurrencyAmount(ECurrency::Spin), 0);
  EXPECT_EQ(TakeErrors().size(), 2u);
}

TEST_F(AccountTest, TakesRewards) {
  for (const PlayerProperty property :
       {PlayerProperty::Coins, PlayerProperty::Gems, PlayerProperty::Experience, PlayerProperty::Level}) {
    Listen(property);
  }
  // Each Gacha entry holds a count and then a level, so 1000 starts with 3 and level 1.
  Account().Consumables = {{11001, 2}};
  Account().Gacha = {{1000, {3, 1}}};
  struct {
    const char* Reward;
    std::vector<std::string> Said;
  } const cases[] = {
      {R"({"s": 50, "g": 2, "o": 9, "i": [1003, 7777, 1003]})",
       {"coins +50 by 1", "earn 50 coins", "animalupgrade_upgraded_2"}},
      {R"({"h": 5, "n": 1, "e": 30, "f": 12, "g": 1, "o": 4})",
       {"gems +5 by 1", "earn 5 gems", "experience +30 by 1", "level +1 by 1", "animalupgrade_upgraded_2"}},
      {R"({"h": -3})", {"gems -3 by 1", "spend 3 gems", "animalupgrade_upgraded_2"}},
      // 50 coins and these stars are enough for the Rabbit's next level, not for the Fox's.
      {R"({"ga": {"1000": {"c": 1}, "1001": {"c": 2}}})",
       {"animalupgrade_upgrade_ready", "animalupgrade_upgraded_2"}},
      {R"({"ga": {"1000": {"c": 1, "l": 2}}})",
       {"animalupgrade_upgraded_4", "animalupgrade_upgraded_3", "animalupgrade_upgraded_2"}},
  };
  // The rewards go to the same account one after the other, so the order of the rows matters. Gems
  // go from 0 to 5 and then to 2, and the count of 1000 goes from 3 to 4 and then to 5.
  for (const auto& [text, said] : cases) {
    // A new reward for each row, so that nothing read from the row before is left in it.
    RewardContainer reward;
    describe::ReadJson(describe::ParseJson(text), reward);
    Account().GiveReward(reward, ChangeSource::Quest);
    EXPECT_EQ(TakeSaid(), said) << text;
  }
  // Only the first reward brings coins. That an upgrade is ready is merely reported; nothing is
  // spent.
  EXPECT_EQ(Account().SoftCurrency, 50);
  EXPECT_EQ(Account().Spins, 1);
  // The level is the "o" of the second reward. The first has "o": 9 but no "e", and changes
  // neither level nor experience.
  EXPECT_EQ(Account().GetLevel(), 4);
  // The total is taken from "f", while the 30 in "e" is only the gain that listeners are told.
  EXPECT_EQ(Account().GetExperience(), 12);
  // 1003 came twice and is kept once, and 7777 isn't taken in at all.
  EXPECT_THAT(Account().ItemsOwned, ElementsAre(1003));
  EXPECT_EQ(Preferences::GetInt("1003"), 1);
  // Level 1 plus the 2 of "l" gives 3. The count below is 3 + 1 + 1 = 5, so gaining levels this
  // way takes nothing from it.
  EXPECT_EQ(Account().GetAvatarLevel(1000), 3);
  EXPECT_EQ(Account().Gacha.Find(1000)->count, 5);
  // The listeners hold a pointer to this test and their results weren't kept, so they are cleared
  // by property before the test object goes away.
  for (const auto property :
       {PlayerProperty::Coins, PlayerProperty::Gems, PlayerProperty::Experience, PlayerProperty::Level}) {
    PlayerProperties::On(property).Clear();
  }
}

TEST_F(AccountTest, CountsDownToTheNextBox) {
  // Milliseconds go in and whole seconds come out, rounded down: 90500 - 30400 = 60100 gives 60.
  // What is over, or negative from the start, gives 0. 5'000'000'000'000 ms are 5'000'000'000 s,
  // too many for an int, so the result stops at its largest value.
  struct {
    std::int64_t Time, Elapsed;
    int Left;
  } const cases[] = {{90500, 30400, 60},
                     {90500, 90500, 0},
                     {90500, 91000, 0},
                     {0, 0, 0},
                     {3000000000, 0, 3000000},
                     {-5, 0, 0},
                     {5'000'000'000'000, 0, 2147483647}};
  for (const auto& [time, elapsed, left] : cases) {
    // A countdown starts when it is made, so the time that passed in earlier rows doesn't matter.
    Account().NextCrownBox = Countdown(milliseconds(time));
    Clock.Advance(milliseconds(elapsed));
    EXPECT_EQ(Account().NextCrownBox.GetSecondsLeft(), left) << time << " " << elapsed;
  }
  Account().BonusXpTimeLeft = Countdown(seconds(100));
  Clock.Advance(milliseconds(500));
  // 99.5 seconds are left, and the half is cut off.
  EXPECT_EQ(Account().BonusXpTimeLeft.GetSecondsLeft(), 99);
  Clock.Advance(days(1));
  EXPECT_EQ(Account().BonusXpTimeLeft.GetSecondsLeft(), 0);
  // The largest possible time has to stay far in the future; an overflow in the sum would put it
  // in the past.
  Account().SetConsecutiveLoginState({}, {}, std::numeric_limits<std::int64_t>::max(), 3);
  EXPECT_GT(Account().NextConsecutiveLoginUnlockAt, vexmoor::services::Clock::Now() + days(365000));
}

TEST_F(AccountTest, AlwaysWearsSomething) {
  EXPECT_EQ(Account().GetSelectedOutfit().Avatar(), 1000);
  // The change is made through the returned outfit and is still there on the next call, so this
  // isn't a copy.
  Account().GetSelectedOutfit().SetAccessory(vexmoor::records::AccessoriesIndecies::Hat, 2001);
  EXPECT_EQ(Account().GetSelectedOutfit().Hat(), 2001);
  // An index that fits no outfit still gives one, without the Hat set above.
  Account().SelectedOutfitIndex = -7;
  EXPECT_EQ(Account().GetSelectedOutfit().Hat(), 0);
}

TEST_F(AccountTest, KnowsItsCrowns) {
  Account().SetProgressionRating({{1000, 5}, {1003, 2}});
  // This replaces the 2 of 1003 instead of adding to it, so the total is 5 + 4 = 9.
  Account().SetProgressionRating(1003, 4);
  EXPECT_EQ(Account().GetTotalProgressionRating(), 9);
  EXPECT_EQ(Account().GetAvatarProgression(), 5);
  EXPECT_EQ(Account().GetClaimableProgressionPathLeague(), 2);
  // Once step 2 is claimed, a total of 9 leaves nothing else to claim.
  Account().ClaimedProgressionPathSteps = {2};
  EXPECT_FALSE(Account().HasClaimableProgressionPathLeague());
  Account().RequestedProgressionPathStatus();
  // The limit itself is still too early: after 60 seconds no new request is due, after 61 it is.
  Clock.Advance(seconds(60));
  EXPECT_FALSE(Account().ShouldRequestProgressionPathStatus());
  Clock.Advance(seconds(1));
  EXPECT_TRUE(Account().ShouldRequestProgressionPathStatus());
}

TEST_F(AccountTest, AnimalsCanBeUpgradedAndNew) {
  Account().SoftCurrency = 99;
  Account().ItemsOwned = {1001, 1003};
  // A high count alone isn't enough: five entries are given, and at most two are counted below.
  Account().Gacha = {{1000, {4, 1}}, {1003, {2, 0}}, {1001, {9, 8}}, {7777, {99, 0}}, {10003, {99, 0}}};
  EXPECT_EQ(Animals::GetAvailableAnimalUpgradeCount(), 1);  // level 2 of the Fox costs 100
  Account().SoftCurrency = 100;
  EXPECT_EQ(Animals::GetAvailableAnimalUpgradeCount(), 2);

  Account().ItemsOwned = {1000, 1003, 2001};
  Animals::SetAnimalUnseen(1003);
  // Marking an animal twice counts once. The 2001 among the items isn't an animal and is passed
  // over without an error; only asking for it directly, below, leaves one.
  Animals::SetAnimalUnseen(1003);
  EXPECT_EQ(Animals::GetUnseenAnimalCount(), 1);
  Restart();
  EXPECT_TRUE(Animals::IsAnimalUnseen(1003));
  Animals::SetAnimalSeen(1003);
  EXPECT_TRUE(Animals::IsAnimalSeen(1003));
  EXPECT_FALSE(Animals::IsAnimalUnseen(2001));
  EXPECT_THAT(TakeErrors(), ElementsAre("Tried to get a non-animal product's seen state, id: 2001"));
}

TEST_F(AccountTest, AsksThePlayerAtTheRightTime) {
  PlayerAccount& account = Account();
  // Calls the question several times and writes the answers in a row. Asking can change the next
  // answer, so the number of calls matters.
  const auto answers = [](auto ask, int count) {
    std::string answers;
    for (int i = 0; i < count; ++i) answers += ask() ? 'y' : 'n';
    return answers;
  };
  const auto starterPack = [&] { return account.GetShowPostGameStarterPack(); };
  // The first and the fifth call say yes, three calls apart, until it has been shown.
  EXPECT_EQ(answers(starterPack, 6), "ynnnyn");
  account.SetShowPostGameStarterPack();
  EXPECT_EQ(answers(starterPack, 6), "nnnnnn");

  // By games played, and how often it was shown before.
  struct {
    int Games;
    const char* Friends;  // before it was shown, and after each time
    bool Protect;
  } const cases[] = {{0, "ynn", false},  {19, "ynn", false}, {20, "nnn", false},
                     {39, "nnn", false}, {40, "nnn", true},  {50, "nnn", true},
                     {60, "nyn", true},  {99, "nyn", true},  {100, "nnn", true}};
  // For 60 games "nyn" means: not at first, yes after one showing was counted, no after two. The
  // first showing ends between 19 and 20 games, and protecting the account is offered from 40.
  for (const auto& [games, friends, protect] : cases) {
    account.GamesPlayed.Set(games);
    // The count of showings is saved, so it has to go before the next row.
    Preferences::Delete("OnboardingFriendInfo");
    const auto friendInfo = [&] {
      const bool shows = account.GetShowExtraFriendInfo();
      // Counts a showing even when the answer was no, which is how the second and third letters
      // are reached.
      account.SetShowExtraFriendInfo();
      return shows;
    };
    EXPECT_EQ(answers(friendInfo, 3), friends) << games;
    EXPECT_EQ(account.GetShowProtectAccountInfo(), protect) << games;
  }
  account.SetShowProtectAccountInfo();
  EXPECT_FALSE(account.GetShowProtectAccountInfo());
  Clock.Advance(days(7) + seconds(1));
  EXPECT_TRUE(account.GetShowProtectAccountInfo());
  account.SetBackEndAppleId = true;
  EXPECT_FALSE(account.GetShowProtectAccountInfo());

  EXPECT_FALSE(account.ShowRateApp());
  account.PromptRateApp = true;
  EXPECT_TRUE(account.ShowRateApp());
  // "Not now" holds for two full days and ends one second later; true, further down, ends the
  // question for good.
  account.RateAppDone(false);
  Clock.Advance(days(2));
  EXPECT_FALSE(account.ShowRateApp());
  Clock.Advance(seconds(1));
  EXPECT_TRUE(account.ShowRateApp());
  account.RateAppDone(true);
  Clock.Advance(days(36500));
  EXPECT_FALSE(account.ShowRateApp());
  // A saved value that can't be read as a time doesn't hold the question back. It also replaces
  // the final answer saved just before.
  Preferences::SetString("rateApp", "next week");
  Restart();
  Account().PromptRateApp = true;
  EXPECT_TRUE(Account().ShowRateApp());

  PlayerAccount::SetGDPRConsent(true);
  // Consent once given isn't taken back by a later false.
  PlayerAccount::SetGDPRConsent(false);
  EXPECT_TRUE(PlayerAccount::GetGDPRConsent());
}

TEST_F(AccountTest, MarksNewIcons) {
  EXPECT_EQ(Account().GetUnseenPlayerIconCount(), 0);
  Account().ItemsOwned = {1004};  // brings the icon of the Cat
  EXPECT_EQ(Account().GetUnseenPlayerIconCount(), 1);
  Account().AddManuallyAddedIconForAchievement(1, 0);
  // Of these two achievements only one adds to the count, which goes from 1 to 2.
  Account().AddManuallyAddedIconForAchievement(99, 0);
  EXPECT_EQ(Account().GetUnseenPlayerIconCount(), 2);
  Account().SetSeenPlayerIconCount();
  EXPECT_EQ(Account().GetUnseenPlayerIconCount(), 0);
}

// Screens and a running match ask all the time.
TEST_F(AccountTest, LookUpsAskForNoMemory) {
  // Short strings are stored inside the object itself, so only longer ones would show a copy as an
  // allocation.
  Account().SetIdentity("a-player-id-that-is-longer-than-short-texts",
                        "a-token-that-is-longer-than-short-texts");
  Account().SetProgressionRating({{1000, 9}});
  ProvideRemoteValues(R"({"show_progression_path_popup": true})");
  Account().Gacha = {{1000, {4, 1}}};
  // Adds up all the results, so that two rounds can be compared with one number.
  const auto ask = [] {
    const PlayerAccount& account = Account();
    const auto& remote = VexRemoteConfig::Instance();
    return account.GetPlayerId().size() + account.GetAuthToken().size() + account.GetUsername().size() +
           account.GetAvatarLevel(1000) + account.IsItemBought(7) + account.CanBuy(ECurrency::COINS, 5) +
           account.GetClaimableProgressionPathLeague() + account.NextCrownBox.GetSecondsLeft() +
           account.ShowRateApp() + Animals::GetAvailableAnimalUpgradeCount() + Data().Settings->ChatEnabled +
           Data().VexOnboardingState->ShowChooseName() +
           remote.GetValueBool(VexRemoteConfig::ShowProgressionPathPopup) +
           remote.GetValueInt("interstitial_video_ad_removal_time_seconds");
  };
  // The first round may still allocate, for things made on first use. The counter is read after
  // it, because declarators are evaluated from left to right.
  const std::size_t first = ask(), before = tests::Allocations();
  EXPECT_EQ(ask(), first);
  EXPECT_EQ(tests::Allocations(), before);
}

}  // namespace
