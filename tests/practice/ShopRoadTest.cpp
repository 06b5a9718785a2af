/*
 * Plays through shop, rewards and wardrobe by touch and compares three views of one player: the
 * labels on the screen, the account on the device and the account the servers keep. Change writes
 * to the servers' copy alone, so a test signs in afterwards when the device shall know of it, and
 * leaves that out when the device shall be out of date. The purchase tests silence or break the
 * connection at a chosen moment and expect the price to be taken once. TenMatches repeats the
 * cycle of match, claims, purchases and clothes, with and without gacha.
 */
#include <algorithm>
#include <set>

#include "config/Config.h"
#include "core/json/JsonForm.h"
#include "engine/vexmoorcore/bot/VornBot.h"
#include "navigation/ChangeScene.h"
#include "network/SocialServer.h"
#include "scenes/customize/CustomizeScene.h"
#include "scenes/rewards/ItemReward.h"
#include "scenes/shop/Shop.h"
#include "tests/practice/OnlineRoad.h"
#include "tests/support/Buttons.h"
#include "ui/ads/AdInterface.h"

namespace nimbrel::vexmoor {
namespace {

using model::Storage;
using navigation::ChangeScene;
using navigation::SceneIsLoaded;
using network::SocialServer;
using scenes::PurchasePopup;

// A player with an account on the servers, and only touches to change it.
class ShopRoad : public tests::OnlineRoad {
 protected:
  // The identity is stored here, before SetUp lets the game run to the menu, so that the game
  // signs in as the account just made.
  ShopRoad() : _economy(House->GetClock(), servers::EconomyData::Load(Settings.Data, Data.Quests), 1) {
    const auto [id, token] = MakeAccount([](auto& shown) { shown.gamesPlayed = 1; });
    _id = id;
    model::PlayerAccount::SetGDPRConsent(true);
    Account().SetIdentity(id, token);
    Storage::Instance().VexOnboardingState->HasSatNameOnce.Set(true);
  }
  void SetUp() override { ASSERT_TRUE(PlayUntil(150, SceneIsLoaded::MainMenu)); }

  static model::PlayerAccount& Account() { return *Storage::Instance().PlayerAccount; }
  // Returns a copy, so a value kept from an earlier call stays what it was while the servers go on
  // booking.
  records::AuthenticationResponse Kept() { return House->GetAccounts().Get(_id).Shown; }
  template <class Action>
  void Change(Action action) {
    House->GetAccounts().Change(_id, [&](servers::Account& account) { action(account.Shown); });
  }

  static bool IsSignedIn() { return SocialServer::Instance().IsAuthenticated(); }
  // As when the app comes back: everything is asked of the server.
  void SignIn() {
    network::SocialServerModule::Instance().Initialize();
    ASSERT_TRUE(PlayUntil(50, IsSignedIn));
  }
  void Open(ChangeScene::LoadableScene scene) {
    ChangeScene::LoadScene(scene, false);
    ASSERT_TRUE(PlayUntil(50, [&] { return SceneIsLoaded::IsLoaded(ChangeScene::SceneName(scene)); }));
    Wait(0.6);
  }
  void Wait(double seconds) {
    // The condition never holds, so the whole time is played.
    PlayUntil(seconds, [] { return false; });
  }
  // The server hears what was said last, and its answer gets nowhere.
  void LoseAnswer() {
    // The order matters: silence holds the answer back, the short wait lets the request arrive,
    // and the open connections die before the silence ends. Were it lifted first, the answer could
    // still come through.
    IsSilent = true;
    Wait(0.1);
    Wire(tests::Wires::OpenOnesDead);
    IsSilent = false;
  }
  // A missing node ends only this function, as ASSERT_TRUE returns from where it stands; the test
  // itself goes on with a failure noted.
  void Touch(const std::string& name) {
    const Node* const node = Node::FindByName(name);
    ASSERT_TRUE(node) << name;
    Tap(*node);
  }
  // False means either that there is no such node or that it is inactive, so a closed popup may be
  // gone or merely hidden.
  static bool IsShown(const char* name) {
    const Node* const node = Node::FindByName(name);
    return node && node->IsActive();
  }
  static std::string Read(const Node& label) { return label.Get<Label>()->Text; }

  // The screen, the device and the server say the same of the player.
  void ExpectAgreement(const std::string& after) {
    // Everything below is held against this one snapshot, so it should be called when nothing is
    // on its way to the servers any more.
    const records::AuthenticationResponse kept = Kept();
    const model::PlayerAccount& account = Account();
    EXPECT_EQ(account.SoftCurrency, kept.SoftCurrency) << after;
    EXPECT_EQ(account.HardCurrency, kept.HardCurrency) << after;
    // What a quest brings is counted when it has flown there.
    for (const auto& [name, amount] :
         {std::pair("Safe/Coins/Count", kept.SoftCurrency), {"Safe/Gems/Count", kept.HardCurrency}}) {
      const Node* const label = Node::FindByName(name);
      const auto isRight = [&, amount = amount] { return Read(*label) == std::to_string(amount); };
      // Not every scene has both counters; one that is missing is passed over.
      if (!label) continue;
      EXPECT_TRUE(PlayUntil(10, isRight)) << after << ", " << name << " " << Read(*label);
    }
    EXPECT_EQ(account.ItemsOwned, std::set(kept.ItemsOwned.begin(), kept.ItemsOwned.end())) << after;
    EXPECT_EQ(account.GetLevel(), kept.Level) << after;
    EXPECT_EQ(account.GetExperience(), kept.Experience) << after;
    for (const auto& [animal, status] : kept.GachaStatus) {
      const auto* const known = account.Gacha.Find(animal);
      // An animal the device does not know counts as one with no stars and level 0. Only animals
      // the servers list are compared.
      EXPECT_EQ(known ? known->count : 0, status.count) << after << ", stars of " << animal;
      EXPECT_EQ(known ? known->level : 0, status.level) << after << ", level of " << animal;
    }
  }

  servers::Economy _economy;
  std::string _id;
};

TEST_F(ShopRoad, ARefusedPurchaseCanBeTriedAgain) {
  Change([](auto& shown) { shown.HardCurrency = 25; });
  SignIn();
  Open(ChangeScene::Shop);
  Touch("Cells/Coins1");
  Wait(0.5);
  // Somebody else has spent the gems meanwhile.
  Change([](auto& shown) { shown.HardCurrency = 0; });
  Touch("Box/Buy");
  // The button is away while the answer is awaited and comes back with the refusal, which is what
  // makes the second try possible.
  EXPECT_FALSE(IsShown("Box/Buy"));
  EXPECT_TRUE(PlayUntil(50, [] { return IsShown("Box/Buy"); }));
  EXPECT_THAT(TakeErrors(), testing::ElementsAre(testing::HasSubstr("ErrorCode: 61")));
  Change([](auto& shown) { shown.HardCurrency = 25; });
  Touch("Box/Buy");
  EXPECT_TRUE(PlayUntil(50, [] { return !IsShown("Popup/Box"); }));
  // The pack costs 20 gems and brings 400 coins: 25 gems leave 5.
  EXPECT_EQ(Kept().SoftCurrency, 400);
  EXPECT_EQ(Kept().HardCurrency, 5);
  ExpectAgreement("a handful of coins");
}

// The connection ends right behind the request; the server is silent for so long that the game begins a new
// one; or it has booked the purchase, and its answer is lost.
TEST_F(ShopRoad, AConnectionThatEndsMeanwhileNeitherLosesNorDoublesAnything) {
  Change([](auto& shown) { shown.HardCurrency = 100; });
  SignIn();
  Open(ChangeScene::Shop);
  enum { Cut, Silent, Lost };
  for (const int way : {Cut, Silent, Lost}) {
    SCOPED_TRACE(way);
    const int before = Kept().HardCurrency;
    Touch("Cells/Coins1");
    Wait(0.5);
    Touch("Box/Buy");
    if (way == Silent) {
      TickFor(9);
    } else if (way == Lost) {
      LoseAnswer();
    } else {
      SocialServer::Instance().Disconnect();
    }
    // The device has to notice the loss before it can sign in again. Waiting for IsSignedIn alone
    // could succeed at once on the old connection.
    ASSERT_TRUE(PlayUntil(100, [] { return !IsSignedIn(); }));
    EXPECT_FALSE(IsShown("Box/Buy")) << "nobody knows yet";
    ASSERT_TRUE(PlayUntil(100, IsSignedIn));
    Wait(0.5);
    ExpectAgreement("a new connection");
    // A request that was cut off or met silence may or may not have been booked, and both are
    // right. Only a lost answer proves that the servers had the request. The popup must agree:
    // closed if the gems are gone, still open for another try if not.
    const bool isBooked = Kept().HardCurrency < before;
    EXPECT_TRUE(isBooked || way != Lost);
    EXPECT_EQ(IsShown("Popup/Box"), !isBooked);
    if (!isBooked) {
      Touch("Box/Buy");
      EXPECT_TRUE(PlayUntil(50, [] { return !IsShown("Popup/Box"); }));
    }
    EXPECT_EQ(Kept().HardCurrency, before - 20);
    // Each pass ends with exactly one purchase, so the gems go 100, 80, 60, 40. After the second
    // pass this reads (100 - 60) / 20 * 400 = 800 coins.
    EXPECT_EQ(Kept().SoftCurrency, (100 - Kept().HardCurrency) / 20 * 400);
    ExpectAgreement("another purchase");
  }
}

// The line stands still for a moment, and then the servers hear all that was said.
TEST_F(ShopRoad, WhoLeavesBeforeTheAnswerAndComesBackPaysOnce) {
  Change([](auto& shown) { shown.HardCurrency = 100; });
  SignIn();
  Open(ChangeScene::Shop);
  Touch("Cells/Coins1");
  Wait(0.5);
  // The silence begins before the touch, so the purchase is still unanswered while the scenes
  // change twice.
  IsSilent = true;
  Touch("Box/Buy");
  Open(ChangeScene::MainMenu);
  Open(ChangeScene::Shop);
  Touch("Cells/Coins1");
  Wait(0.5);
  EXPECT_FALSE(IsShown("Box/Buy"));
  // The button is hidden, so the purchase is confirmed past it. This second confirmation must not
  // be charged: 80 gems have to remain, not 60.
  Node::FindComponent<scenes::Shop>()->ConfirmPurchase();
  IsSilent = false;
  EXPECT_TRUE(PlayUntil(50, [] { return !IsShown("Popup/Box"); }));
  Wait(1);
  EXPECT_EQ(Kept().HardCurrency, 80);
  ExpectAgreement("one purchase");
  // Once the answer is in, the same pack can be bought again; nothing of the old purchase may keep
  // the button away.
  Touch("Cells/Coins1");
  Wait(0.5);
  EXPECT_TRUE(IsShown("Box/Buy"));
}

TEST_F(ShopRoad, AChestIsOpenedThoughTheAnswerIsLost) {
  Change([](auto& shown) { shown.HardCurrency = 17; });
  SignIn();
  Open(ChangeScene::ShopGacha);
  // The popup is opened for this product directly, without looking for its cell.
  Node::FindComponent<scenes::Shop>()->ShowConfirmPurchaseScreen(
      *scenes::ShopDeal::OfProduct(*config::Config::Instance()->StoreConfiguration, 6001));
  Wait(0.5);
  Touch("Box/Buy");
  LoseAnswer();
  ASSERT_TRUE(PlayUntil(100, [] { return SceneIsLoaded::IsLoaded("itemreward"); }));
  EXPECT_GE(scenes::ItemReward::GetAllRewards().size(), 2u) << "coins, and stars or clothes";
  ExpectAgreement("a chest");
}

// The answer comes late, or its connection ends first.
TEST_F(ShopRoad, AChestIsOpenedThoughItsBuyerHasLeft) {
  for (const bool isLost : {false, true}) {
    SCOPED_TRACE(isLost);
    Change([](auto& shown) { shown.HardCurrency = 17; });
    SignIn();
    Open(ChangeScene::ShopGacha);
    Node::FindComponent<scenes::Shop>()->ShowConfirmPurchaseScreen(
        *scenes::ShopDeal::OfProduct(*config::Config::Instance()->StoreConfiguration, 6001));
    Wait(0.5);
    IsSilent = true;
    Touch("Box/Buy");
    Open(ChangeScene::MainMenu);
    // LoseAnswer ends the silence itself, so the line after it matters only to the pass in which
    // the answer is merely late.
    if (isLost) LoseAnswer();
    IsSilent = false;
    EXPECT_TRUE(PlayUntil(100, [] { return SceneIsLoaded::IsLoaded("itemreward"); }));
    EXPECT_GE(scenes::ItemReward::GetAllRewards().size(), 2u) << "coins, and stars or clothes";
    ExpectAgreement("a chest");
  }
}

// Whoever owns everything has no sales, which end with the day.
TEST_F(ShopRoad, ANewDayComesToTheMenuAndTheShop) {
  int signIns = 0;
  // The cast gives null for other kinds of reply, so only sign-ins are counted. The listener
  // refers to a local variable and has to be removed before the test returns.
  const int counting = SocialServer::Instance().OnReply.Add([&](const core::Response& reply) {
    signIns += dynamic_cast<const records::AuthenticationResponse*>(&reply) != nullptr;
  });
  Change([](auto& shown) { shown.GachaDailyOffers.offerState.Find("free")->purchased = true; });
  const auto hasSign = [] { return Node::FindByName("Shop/Badge")->ChildCount() > 0; };
  constexpr core::Ticks Day = std::chrono::hours(24);
  for (const auto scene : {ChangeScene::MainMenu, ChangeScene::ShopGacha}) {
    SCOPED_TRACE(ChangeScene::SceneName(scene));
    // Sets the clock to 20 seconds before its next midnight. At 10:00:00 the rest of the day is 14
    // hours, so it advances by 13:59:40 and stands at 23:59:40.
    Clock.Advance(Day - Clock.Now().time_since_epoch() % Day - std::chrono::seconds(20));
    SignIn();
    Open(scene);
    const std::string today = Account().GachaOffers.dailyKey;
    EXPECT_FALSE(scene == ChangeScene::MainMenu && hasSign());
    // The sign-in made above was counted too. From here on only the one that the new day causes
    // may come, and the wait of 20 seconds shows that it is not repeated.
    signIns = 0;
    EXPECT_TRUE(PlayUntil(150, [&] { return Account().GachaOffers.dailyKey != today; }));
    EXPECT_TRUE(scene != ChangeScene::MainMenu || PlayUntil(1, hasSign));
    Wait(20);
    EXPECT_EQ(signIns, 1);
    // This runs at the end of a pass, so the menu is tried with things left to buy and the shop
    // with everything owned.
    Change([store = config::Config::Instance()->StoreConfiguration](auto& shown) {
      for (const auto& [id, product] : store->Clothing) shown.ItemsOwned.push_back(id);
      for (const auto& [id, animal] : store->avatars) shown.ItemsOwned.push_back(id);
    });
  }
  SocialServer::Instance().OnReply.Remove(counting);
}

TEST_F(ShopRoad, TheMenuShowsWhatANewConnectionBrings) {
  SignIn();
  Open(ChangeScene::MainMenu);
  const auto isEmpty = [] { return !Node::FindByName("Plate/Room/Fill")->Get<Image>()->IsEnabled(); };
  EXPECT_TRUE(isEmpty());
  Change([](auto& shown) {
    shown.Experience = 5;
    shown.progressionPerAnimal[shown.Outfits[0].Avatar()] = 7;
  });
  // Nothing tells the device of the change while the connection lasts; the sign-in that follows
  // its end brings it.
  SocialServer::Instance().Disconnect();
  EXPECT_TRUE(PlayUntil(100, [&] { return !isEmpty(); }));
  for (const char* crowns : {"Crowns/Count", "Animal/Crowns"})
    EXPECT_EQ(Read(*Node::FindByName(crowns)), "7");
}

TEST_F(ShopRoad, AVideoBringsGemsAFewTimesADay) {
  SignIn();
  Open(ChangeScene::Shop);
  Touch("Safe/Gems");
  const int daily = 5, reward = 2;
  // The inner loop moves the same counter. Videos 1 and 2 are seen with servers, 3 and 4 without,
  // and then 4 * 2 = 8 gems are expected at once. The outer loop goes on with video 5, which makes
  // 10.
  for (int seen = 1; seen <= daily; ++seen) {
    // The phone may change its network meanwhile.
    if (seen == 2) Wire(tests::Wires::OpenOnesDead);
    Touch("Gems/Video");
    EXPECT_TRUE(PlayUntil(100, [&] { return Account().HardCurrency == seen * reward; }));
    ExpectAgreement("a video");
    if (seen != 2) continue;
    // Each counts that is seen while the servers are away.
    House.reset();
    for (; seen < 4; ++seen) {
      Touch("Gems/Video");
      Wait(60);
    }
    StartServers();
    EXPECT_TRUE(PlayUntil(100, [&] { return Account().HardCurrency == seen * reward; }));
    ExpectAgreement("two videos without servers");
    // The errors of the time without servers are thrown away, so that the single one counted at
    // the end belongs to the sixth video.
    TakeErrors();
  }
  Touch("Gems/Video");
  EXPECT_TRUE(PlayUntil(100, [] { return IsShown("Gems/Tomorrow"); }));
  EXPECT_FALSE(IsShown("Gems/Video"));
  EXPECT_EQ(TakeErrors().size(), 1u);
  ExpectAgreement("one video too many");
}

// The whole way of a new player, with levels of animals and boxes and without.
class TenMatches : public ShopRoad, public testing::WithParamInterface<bool> {
 protected:
  TenMatches() { Provide("remoteValues.json", fmt::format(R"({{"gacha_enabled": {}}})", GetParam())); }

  // A good one, which ends the next two quests.
  void PlayMatch() {
    // No match is played: it is booked straight into the servers' account, and the device learns
    // of it at the next sign-in. The quests are copied after StartMatch, so that the result builds
    // on their state at that point.
    House->GetAccounts().Change(_id, [&](servers::Account& account) {
      _economy.StartMatch(account, 0);
      servers::MatchResult result{
          .Placement = 1, .Avatar = account.GetOutfit().Avatar(), .Crowns = 6, .Quests = {}};
      result.Quests.Quests = *account.Shown.QuestProgressions;
      for (std::size_t i = 0; i < result.Quests.Quests.size() && i < 2; ++i)
        Complete(result.Quests.Quests[i]);
      result.Quests.CrownBoxQuest = account.Shown.DailyGachaQuest;
      Complete(*result.Quests.CrownBoxQuest);
      _economy.FinishMatch(account, result);
    });
  }
  static void Complete(records::Quest::Progression& quest) {
    // Only a running quest is moved on; one in another state keeps it.
    if (quest.state == records::Quest::State::InProgress) quest.state = records::Quest::State::Completed;
  }

  // Scrolled to where a finger reaches it.
  void Touch(const Node& node) {
    // Tries places from 1 down to 0 in steps of 0.05 until the middle of the node lies strictly
    // inside the view. If none fits, the tap is made at the last place. This overload hides the
    // one that takes a name, which is why that is called as ShopRoad::Touch.
    if (auto* const view = node.GetInParents<ScrollView>()) {
      const auto corners = view->Owner().Corners();
      for (float place = 1; place >= 0; place -= 0.05f) {
        view->SetPosition(Vector2(place));
        const Vector2 at = MiddleOf(node);
        if (at.x > corners[0].x && at.y > corners[0].y && at.x < corners[2].x && at.y < corners[2].y) break;
      }
    }
    Tap(node);
  }
  // What opens over the screen is looked at to its end.
  void LookAtWhatCame() {
    Wait(0.3);
    for (int taps = 0; taps < 300; ++taps) {
      // A level is looked for first, so it is tapped away before a reward that is there at the
      // same time.
      const Node* const level = Node::FindByName("LevelUp/Backdrop");
      const Node* const over = level ? level : Node::FindByName("ItemReward/Backdrop");
      if (!over) return;
      Tap(*over);
      Wait(0.1);
    }
    ADD_FAILURE() << "a reward never ends";
  }

  void ClaimEverything() {
    // The buttons are looked up anew in each round, because a claim can change them. The last
    // round has to find none, so at most 19 claims pass.
    for (int i = 0; i < 20; ++i) {
      const auto buttons = tests::FindButtons();
      const auto claim = std::ranges::find_if(buttons, [](const tests::VornButton* button) {
        return tests::ObjectOf(*button).Name == "Claim" && tests::IsInteractable(*button);
      });
      if (claim == buttons.end()) return;
      // Any difference in the servers' account shows that the claim has arrived; the coins on the
      // device are awaited after that.
      const std::string before = core::Serialize(Kept());
      Touch(tests::ObjectOf(**claim));
      EXPECT_TRUE(PlayUntil(50, [&] { return core::Serialize(Kept()) != before; }));
      EXPECT_TRUE(PlayUntil(50, [&] { return Account().SoftCurrency == Kept().SoftCurrency; }));
      LookAtWhatCame();
      ExpectAgreement("a reward");
    }
    ADD_FAILURE() << "there is always something to claim";
  }

  void BuyWhatCanBePaid() {
    for (int i = 0; i < 20; ++i) {
      const auto cells = Node::FindComponents<scenes::ShopCell>();
      const auto next = std::ranges::find_if(cells, [](const scenes::ShopCell* cell) {
        const auto& deal = cell->GetDeal();
        return deal && !deal->IsBought(Account()) && deal->CanBeAfforded(Account());
      });
      if (next == cells.end()) return;
      // A copy, since the cell may show something else after the purchase, while price and name
      // are still needed.
      const scenes::ShopDeal deal = *(*next)->GetDeal();
      const int coins = Account().SoftCurrency, gems = Account().HardCurrency;
      Touch((*next)->Owner());
      Wait(0.4);
      if (IsShown("Box/Buy")) ShopRoad::Touch("Box/Buy");
      const std::string& name = deal.Product.GetEnglishName();
      EXPECT_TRUE(PlayUntil(50, [&] {
        // A deal without a price moves no balance, so its cell is asked instead whether it is
        // bought.
        return deal.GetPrice() > 0 ? Account().SoftCurrency != coins || Account().HardCurrency != gems
                                   : (*next)->GetDeal()->IsBought(Account());
      })) << name;
      // Only the currency that was paid with is compared. The other may rise, as when gems are
      // spent on coins.
      if (deal.GetCurrency() == scenes::ShopDeal::ECurrency::COINS) {
        EXPECT_EQ(Account().SoftCurrency, coins - deal.GetPrice()) << name;
      } else {
        EXPECT_EQ(Account().HardCurrency, gems - deal.GetPrice()) << name;
      }
      LookAtWhatCame();
      ExpectAgreement(name);
      if (IsShown("Box/Wear")) ShopRoad::Touch("Box/Wear");
      if (IsShown("Popup/Close")) ShopRoad::Touch("Popup/Close");
      Wait(0.3);
      ++_purchases;
    }
    ADD_FAILURE() << "money never ends";
  }

  // The newest of everything, and all levels that can be had.
  void DressUp() {
    const auto& scene = *Node::FindComponent<scenes::CustomizeScene>();
    constexpr const char* tabs[] = {"Tabs/Animals", "Tabs/Hats", "Tabs/Glasses", "Tabs/Feet", "Tabs/Chest"};
    // The slot is also the value of the accessory's enum, so the tabs must stay in that order.
    for (int slot = 0; slot < 5; ++slot) {
      ShopRoad::Touch(tabs[slot]);
      Wait(0.6);
      const scenes::CustomizeCell* newest = nullptr;
      for (const auto* cell : Node::FindComponents<scenes::CustomizeCell>()) {
        const int id = cell->GetProductId();
        // The highest id counts as the newest.
        if (Account().IsItemBought(id) && (!newest || id > newest->GetProductId())) newest = cell;
      }
      const auto place = static_cast<records::AccessoriesIndecies>(slot);
      if (newest && scene.GetPreviewOutfit().GetAccessory(place) != newest->GetProductId())
        Touch(newest->Owner());
      Wait(0.3);
    }
    // Without gacha there are no levels, and the loop is never entered. Otherwise it ends when the
    // upgrade or its confirmation is no longer offered.
    while (GetParam()) {
      const int animal = scene.GetPreviewOutfit().Avatar(), level = Account().GetAvatarLevel(animal);
      if (!IsShown("Upgrade/Upgrade")) break;
      ShopRoad::Touch("Upgrade/Upgrade");
      Wait(0.3);
      if (!IsShown("Confirmation/Yes")) break;
      ShopRoad::Touch("Confirmation/Yes");
      ASSERT_TRUE(PlayUntil(50, [&] { return Account().GetAvatarLevel(animal) > level; }));
      ExpectAgreement("a level");
      ++_levels;
    }
  }

  void Go(const char* button, ChangeScene::LoadableScene scene) {
    ShopRoad::Touch(button);
    ASSERT_TRUE(PlayUntil(50, [&] { return SceneIsLoaded::IsLoaded(ChangeScene::SceneName(scene)); }))
        << button;
    Wait(0.6);
  }

  int _purchases = 0;
  int _levels = 0;
};

TEST_P(TenMatches, EverythingIsClaimedBoughtWornAndUpgraded) {
  const bool hasGacha = GetParam();
  for (int match = 0; match < 10; ++match) {
    PlayMatch();
    SignIn();
    Open(ChangeScene::MainMenu);
    ExpectAgreement("a match");
    if (IsShown("Aim/BoxClaim")) {
      ShopRoad::Touch("Aim/BoxClaim");
      EXPECT_TRUE(PlayUntil(50, [] { return !IsShown("Aim/BoxClaim"); }));
      LookAtWhatCame();
      ExpectAgreement("a crown box");
    }
    Go("Safe/Crowns", ChangeScene::Progression);
    ClaimEverything();
    EXPECT_EQ(Account().GetClaimableProgressionPathLeague(), -1);
    Go("Safe/Back", ChangeScene::MainMenu);
    Go("Safe/Quests", ChangeScene::Quests);
    ClaimEverything();
    Go("Safe/Home", ChangeScene::MainMenu);
    Go("Safe/Shop", hasGacha ? ChangeScene::ShopGacha : ChangeScene::Shop);
    BuyWhatCanBePaid();
    Go("Safe/Back", ChangeScene::MainMenu);
    Go("Safe/Wardrobe", hasGacha ? ChangeScene::CustomizeGacha : ChangeScene::Customize);
    DressUp();
    Go("Safe/Back", ChangeScene::MainMenu);
    const auto worn = Account().GetSelectedOutfit().AvatarComponentList;
    // The servers hear of the new clothes a little later, so their copy is awaited before
    // everything is compared.
    EXPECT_TRUE(PlayUntil(50, [&] { return Kept().Outfits.at(0).AvatarComponentList == worn; }));
    ExpectAgreement("the wardrobe");
  }
  EXPECT_GE(_purchases, 3);
  // Levels must have been bought with gacha, and none without it.
  EXPECT_EQ(_levels > 0, hasGacha);
}

INSTANTIATE_TEST_SUITE_P(WithGachaAndWithout, TenMatches, testing::Bool());

}  // namespace
}  // namespace nimbrel::vexmoor
