#include "network/SocialServer.h"
#include "scenes/shop/Shop.h"
#include "tests/practice/OnlineRoad.h"
#include "utils/ChangeScene.h"

namespace nimbrel::vexmoor {
namespace {

using model::Storage;
using network::SocialServer;
using scenes::PurchasePopup;
using utils::ChangeScene;
using utils::SceneIsLoaded;

// A player with an account on the servers, and only touches to change it.
class ShopRoad : public tests::OnlineRoad {
 protected:
  ShopRoad()
      : _economy(
            House->GetClock(),
            servers::EconomyData::Load(
                Settings.Data, netplay::LoadQuestConfig(*Resources::ReadText("config/questConfig.json"))),
            1) {
    servers::Account account = _economy.CreateAccount("English");
    account.Shown.gamesPlayed = 1;
    House->GetAccounts().Add(account);
    _id = account.Id;
    Account().SetIdentity(_id, House->GetAccounts().AddToken(_id));
    Storage::Instance().VexOnboardingState->HasSatNameOnce.Set(true);
  }

  static model::PlayerAccount& Account() { return *Storage::Instance().PlayerAccount; }
  records::AuthenticationResponse Kept() { return House->GetAccounts().Get(_id).Shown; }
  template <class Action>
  void Change(Action action) {
    House->GetAccounts().Change(_id, [&](servers::Account& account) { action(account.Shown); });
  }

  static bool IsSignedIn() { return SocialServer::Instance().IsAuthenticated(); }
  // As when the app comes back: everything is asked of the server.
  void SignIn() {
    network::SocialServerModule::Instance().Initialize();
    ASSERT_TRUE(PlayUntil(5, IsSignedIn));
  }
  void Open(ChangeScene::LoadableScene scene) {
    ChangeScene::LoadScene(scene, false);
    ASSERT_TRUE(PlayUntil(5, [&] { return SceneIsLoaded::IsLoaded(ChangeScene::SceneName(scene)); }));
    Wait(0.6);
  }
  // Seconds of the game.
  void Wait(double seconds) {
    PlayUntil(seconds / Speed, [] { return false; });
  }
  void Touch(const std::string& name) {
    const Node* const node = Node::FindByName(name);
    ASSERT_TRUE(node) << name;
    Tap(*node);
  }
  static bool IsShown(const char* name) {
    const Node* const node = Node::FindByName(name);
    return node && node->IsActive();
  }
  static std::string Read(const char* name) { return Node::FindByName(name)->Get<Label>()->Text; }

  // The screen, the device and the server say the same of the player.
  void ExpectAgreement(const std::string& after) {
    const records::AuthenticationResponse kept = Kept();
    const model::PlayerAccount& account = Account();
    EXPECT_EQ(account.SoftCurrency, kept.SoftCurrency) << after;
    EXPECT_EQ(account.HardCurrency, kept.HardCurrency) << after;
    EXPECT_EQ(Read("Coins/Count"), std::to_string(kept.SoftCurrency)) << after;
    EXPECT_EQ(Read("Gems/Count"), std::to_string(kept.HardCurrency)) << after;
    EXPECT_EQ(account.ItemsOwned, std::set(kept.ItemsOwned.begin(), kept.ItemsOwned.end())) << after;
    EXPECT_EQ(account.GetLevel(), kept.Level) << after;
    EXPECT_EQ(account.GetExperience(), kept.Experience) << after;
    for (const auto& [animal, status] : kept.GachaStatus) {
      const auto* const known = account.Gacha.Find(animal);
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
  EXPECT_FALSE(IsShown("Box/Buy"));
  EXPECT_TRUE(PlayUntil(5, [] { return IsShown("Box/Buy"); }));
  EXPECT_THAT(TakeErrors(), testing::ElementsAre(testing::HasSubstr("ErrorCode: 61")));
  Change([](auto& shown) { shown.HardCurrency = 25; });
  Touch("Box/Buy");
  EXPECT_TRUE(PlayUntil(5, [] { return !IsShown("Popup/Box"); }));
  EXPECT_EQ(Kept().SoftCurrency, 400);
  EXPECT_EQ(Kept().HardCurrency, 5);
  ExpectAgreement("a handful of coins");
}

// In the first case the connection ends right behind the request, in the second one the server is silent for
// so long that the game begins a new one.
TEST_F(ShopRoad, AConnectionThatEndsMeanwhileNeitherLosesNorDoublesAnything) {
  Change([](auto& shown) { shown.HardCurrency = 100; });
  SignIn();
  Open(ChangeScene::Shop);
  for (const bool isSilent : {false, true}) {
    const int before = Kept().HardCurrency;
    Touch("Cells/Coins1");
    Wait(0.5);
    Touch("Box/Buy");
    if (isSilent) {
      TickFor(9);
    } else {
      SocialServer::Instance().Disconnect();
    }
    ASSERT_TRUE(PlayUntil(10, [] { return !IsSignedIn(); }));
    ASSERT_TRUE(PlayUntil(10, IsSignedIn));
    Wait(0.5);
    ExpectAgreement("a new connection");
    if (Kept().HardCurrency == before) {
      Touch("Box/Buy");
      EXPECT_TRUE(PlayUntil(5, [] { return !IsShown("Popup/Box"); }));
    } else {
      Node::FindComponent<PurchasePopup>()->Close();
    }
    EXPECT_EQ(Kept().HardCurrency, before - 20);
    EXPECT_EQ(Kept().SoftCurrency, (100 - Kept().HardCurrency) / 20 * 400);
    ExpectAgreement("another purchase");
  }
}

}  // namespace
}  // namespace nimbrel::vexmoor
