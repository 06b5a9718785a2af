#include "scenes/shop/Shop.h"

#include "network/SocialServer.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/ShopMessages.h"
#include "scenes/Components.h"
#include "support/ModelTest.h"
#include "ui/ads/AdServiceHandler.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::platform;
using records::GachaDailyOffer;
using records::SaleModel;
using scenes::ShopDeal;

class ShopScreen : public nimbrel::tests::ModelTest {
 protected:
  ShopScreen() { scenes::RegisterClient(); }

  static const records::StoreConfiguration& Store() {
    return *config::Config::Instance()->StoreConfiguration;
  }
  static void Open(const char* scene) {
    Scenes::Load(scene, LoadMode::Single);
    TickFor(1);
  }
  static void Touch(const char* name) {
    Tap(*Node::FindByName(name));
    TickFor(0.5);
  }
  static bool IsShown(const char* name) {
    const Node* const node = Node::FindByName(name);
    return node && node->IsActive();
  }
  static std::string Read(const char* name) {
    return IsShown(name) ? Node::FindByName(name)->Get<Label>()->Text : "hidden";
  }
  static GachaDailyOffer Offer(const char* key, int product, int price, int count) {
    return {product, false, price, count, key};
  }
};

TEST_F(ShopScreen, WhatIsCountedIsBoughtByATapAndTheRestIsLookedAtFirst) {
  const struct {
    int Product;
    bool InList, InLargeCell;
  } cases[] = {{901, true, true},   {902, true, false},   {10003, true, false},
               {6001, true, false}, {2005, false, false}, {1003, false, false}};
  for (const auto& each : cases) {
    const auto deal = ShopDeal::OfOffer(Store(), Offer("1", each.Product, 50, 1));
    ASSERT_TRUE(deal) << each.Product;
    EXPECT_EQ(deal->IsBoughtByTap(false), each.InList) << each.Product;
    EXPECT_EQ(deal->IsBoughtByTap(true), each.InLargeCell) << each.Product;
    EXPECT_FALSE(ShopDeal::OfProduct(Store(), each.Product)->IsBoughtByTap(false)) << each.Product;
  }
}

TEST_F(ShopScreen, ASaleHasItsOwnPriceAndEndsWhenItWasToldTo) {
  auto& state = *Data().StoreState;
  state = {{{77, 2005, 150, 0, 0, 3600}}, SaleModel{78, 1003, 800, 0, 0, 3600}, services::Clock::Now()};
  Clock.Advance(std::chrono::minutes(20));
  Account().SoftCurrency = 149;
  Open("shop");
  EXPECT_EQ(Read("Deal1/Price/Text"), "150");
  EXPECT_FALSE(IsShown("Cells/Deal2"));
  EXPECT_EQ(Read("Special/Price/Text"), "800");
  EXPECT_EQ(Read("Special/Discount/Text"), "-20%");
  EXPECT_THAT(Read("Special/Time"), testing::HasSubstr("40"));

  Touch("Cells/Deal1");
  EXPECT_EQ(Read("Buy/Price/Text"), "150");
  const auto& deal = Node::FindComponent<scenes::PurchasePopup>()->GetDeal();
  EXPECT_EQ(deal->Product.PurchaseRequestId(), 77);
  // One coin is missing: the shop shows where there are some.
  Touch("Box/Buy");
  EXPECT_FALSE(IsShown("Popup/Box"));
  EXPECT_NEAR(Node::FindComponent<scenes::Shop>()->coinListScrollRect->Position().y, 0.65f, 0.01f);
}

TEST_F(ShopScreen, TheMoneyOfEveryMenuLeadsToWhereThereIsMore) {
  Account().GamesPlayed.Set(model::OnboardingState::GamesOfOnboarding);
  for (const char* const menu : {"mainmenu", "progression", "quests", "customizegacha"}) {
    Open(menu);
    ASSERT_TRUE(IsShown("Safe/Coins")) << menu;
    Touch("Safe/Coins");
    TickFor(1);
    const auto* const shop = Node::FindComponent<scenes::Shop>();
    ASSERT_TRUE(shop) << menu;
    EXPECT_NEAR(shop->coinListScrollRect->Position().y, 0, 0.01f) << "not at the end, after " << menu;
  }
  TakeErrors();  // nobody is connected
}

TEST_F(ShopScreen, OffersShowTheirOwnPriceAndWhatTheyBring) {
  auto& offers = Account().GachaOffers.offerState;
  offers.Add("free", Offer("free", 10000, 0, 3));
  offers.Add("1", Offer("1", 10000, 100, 10));
  offers.Add("3", Offer("3", 2005, 1200, 1));
  Account().Gacha[1000] = {1, 1};
  Account().SoftCurrency = 1200;
  Open("shopgacha");
  EXPECT_EQ(Read("Free/Price/Text"), "FREE");
  EXPECT_FALSE(IsShown("Free/Price/Icon"));
  EXPECT_TRUE(IsShown("Cells/Free/Free"));
  EXPECT_EQ(Read("Offer1/Amount"), "+10");
  EXPECT_EQ(Read("Offer1/Stars/Bar/Text"), "1/4");
  EXPECT_EQ(Read("Offer1/Stars/Star/Level"), "2");
  EXPECT_FALSE(IsShown("Cells/Offer2"));
  EXPECT_EQ(Read("Offer3/Price/Text"), "1200");
  EXPECT_EQ(Read("Special/Name"), "Royal Chest") << "while nothing is special";
  EXPECT_FALSE(IsShown("Special/Title"));

  // Nobody is connected: the button stays.
  Touch("Cells/Offer3");
  Touch("Box/Buy");
  EXPECT_TRUE(IsShown("Box/Buy"));
  EXPECT_EQ(Account().SoftCurrency, 1200);

  offers.Find("free")->purchased = true;
  for (auto* cell : Node::FindComponents<scenes::ShopCell>()) cell->Refresh();
  EXPECT_TRUE(IsShown("Free/Owned"));
  EXPECT_FALSE(IsShown("Cells/Free/Free"));
}

TEST_F(ShopScreen, VideosWaitForWifiWhereThePlayerWantsThat) {
  Data().Settings->BonusChestOnlyWifi.Set(true);
  for (const auto network : {Network::Local, Network::Carrier}) {
    Device::NetworkProbe = [=] { return network; };
    Open("shop");
    EXPECT_EQ(IsShown("Gems/Video"), network == Network::Local);
    EXPECT_EQ(Read("Tomorrow/Text"), network == Network::Local ? "hidden" : "Videos only over Wi-Fi");
  }
  Device::NetworkProbe = [] { return Network::Local; };
  ui::AdServiceHandler::OnVideoReady();
  EXPECT_TRUE(IsShown("Gems/Video"));
}

TEST_F(ShopScreen, WhatIsBoughtCanBePutOnInOnePlace) {
  using Normal = records::VexRequestTypes::Normal;
  const struct {
    int Product;
    Normal Request;
    bool CanBeWornHere;
  } cases[] = {{2005, Normal::PurchaseItem, true},
               {2005, Normal::BuyDailyGacha, false},
               {1003, Normal::BuyDailyGacha, true}};
  for (const auto& [product, request, canBeWornHere] : cases) {
    SCOPED_TRACE(product);
    Account().ItemsOwned = {};
    Open("shopgacha");
    auto& shop = *Node::FindComponent<scenes::Shop>();
    shop.ShowConfirmPurchaseScreen(*ShopDeal::OfProduct(Store(), product));
    Account().ItemsOwned = {product};
    const auto reply =
        request == Normal::PurchaseItem
            ? std::unique_ptr<nimbrel::core::Response>(std::make_unique<records::PurchaseItemResponse>())
            : std::make_unique<records::BuyDailyGachaResponse>();
    reply->RequestType = static_cast<int>(request);
    navigation::BaseScene::Tell(*reply);
    EXPECT_EQ(IsShown("Box/Wear"), canBeWornHere);
  }
}

// The servers show the account also when another device has changed it, on the same connection.
TEST_F(ShopScreen, OnlyANewConnectionEndsAPurchaseWithoutAnAnswer) {
  network::SocialServer& server = network::SocialServer::Instance();
  server.SetAuthenticated();
  Account().HardCurrency = 100;
  Open("shop");
  Touch("Cells/Coins1");
  Touch("Box/Buy");
  EXPECT_EQ(TakeErrors().size(), 1u) << "there is no server that could hear it";
  records::AuthenticationResponse account;
  account.RequestType = static_cast<int>(records::VexRequestTypes::Normal::Autentication);
  Account().HardCurrency = 99;  // that one has paid
  for (const bool isNewConnection : {false, true}) {
    if (isNewConnection) server.Reset();
    server.SetAuthenticated();
    server.OnReply(account);
    navigation::BaseScene::Tell(account);
    EXPECT_EQ(IsShown("Box/Buy"), isNewConnection);
  }
  server.Reset();
}

// At midnight the same key gets another offer.
TEST_F(ShopScreen, NobodyBuysTheNewOfferByLookingAtTheOldOne) {
  auto& offers = Account().GachaOffers.offerState;
  const auto signIn = [] {
    records::AuthenticationResponse reply;
    reply.RequestType = static_cast<int>(records::VexRequestTypes::Normal::Autentication);
    navigation::BaseScene::Tell(reply);
    TickFor(0.1);
  };
  offers.Add("3", Offer("3", 2005, 1200, 1));
  Open("shopgacha");
  Touch("Cells/Offer3");
  signIn();
  EXPECT_TRUE(IsShown("Popup/Box")) << "nothing has changed";
  *offers.Find("3") = Offer("3", 2004, 600, 1);
  signIn();
  EXPECT_FALSE(IsShown("Popup/Box"));
  Touch("Cells/Offer3");
  EXPECT_EQ(Read("Buy/Price/Text"), "600");
  // The purchase was made, but its answer was lost.
  Account().ItemsOwned.insert(2004);
  offers.Find("3")->purchased = true;
  signIn();
  EXPECT_TRUE(IsShown("Box/Wear"));
}

}  // namespace
