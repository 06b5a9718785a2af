#include "model/Storage.h"
#include "network/SocialServer.h"
#include "platform/loading/Scenes.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/ShopMessages.h"
#include "scenes/Components.h"
#include "scenes/customize/CustomizeScene.h"
#include "scenes/customize/StatBar.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::platform;
using records::AccessoriesIndecies;
using scenes::WardrobeEntry;
using testing::ElementsAre;

class CustomizeScreen : public nimbrel::tests::ModelTest {
 protected:
  CustomizeScreen() {
    scenes::RegisterClient();
    Provide("scenes/below.json", R"({"Objects": [{"Name": "Below"}]})");
    Account().ItemsOwned = {1001, 2001, 2005};
    Account().SoftCurrency = 60;
    Account().Gacha[1000] = {2, 0};
    Account().GetSelectedOutfit() = records::Outfit({1000, 2001, 0, 0, 0, 0, 0});
    Scenes::Load("customizegacha", LoadMode::Single);
    Pass(1);
  }
  static void Pass(double seconds) {
    for (double passed = 0; passed < seconds - 1e-9; passed += 0.05) Engine::Tick(0.05);
  }
  static void Touch(const char* name) {
    Tap(*Node::FindByName(name));
    Pass(0.5);
  }
  static void TouchCell(int product) {
    for (const auto* cell : Node::FindComponents<scenes::CustomizeCell>()) {
      if (cell->GetProductId() != product) continue;
      Tap(cell->Owner());
      return Pass(0.5);
    }
    ADD_FAILURE() << product;
  }
  static bool IsShown(const char* name) {
    const Node* const node = Node::FindByName(name);
    return node && node->IsActive();
  }
  // Nobody is connected here: each request leaves a line with its text.
  std::string TakeRequest() {
    const auto errors = TakeErrors();
    return errors.size() == 1 ? errors[0].substr(errors[0].find('{')) : std::to_string(errors.size());
  }
  static void Reply(int error) {
    records::UpgradeGachaResponse reply;
    reply.RequestType = static_cast<int>(records::VexRequestTypes::Normal::UpgradeGacha);
    reply.ErrorCode = error;
    navigation::BaseScene::Tell(reply);
    Pass(0.2);
  }
};

TEST_F(CustomizeScreen, WhatIsOwnedIsWornOnceTheScreenCloses) {
  TouchCell(1009);  // only to look at
  Touch("Tabs/Hats");
  TouchCell(2005);
  EXPECT_EQ(Account().GetSelectedOutfit().Hat(), 2001);
  Scenes::Load("below", LoadMode::Single);
  Pass(0.2);
  EXPECT_EQ(TakeRequest(), R"({"m":130,"i":0,"o":{"a":[1000,2005,0,0,0,0,0]}})");
  EXPECT_THAT(Account().GetSelectedOutfit().AvatarComponentList, ElementsAre(1000, 2005, 0, 0, 0, 0, 0));
}

TEST_F(CustomizeScreen, ASecondTapTakesClothesOff) {
  Touch("Tabs/Hats");
  TouchCell(2001);
  Scenes::Load("below", LoadMode::Single);
  Pass(0.2);
  EXPECT_EQ(TakeRequest(), R"({"m":130,"i":0,"o":{"a":[1000,0,0,0,0,0,0]}})");
  EXPECT_EQ(Account().GetSelectedOutfit().Hat(), 0);
}

TEST_F(CustomizeScreen, AnEmptyShelfSaysWhereClothesComeFrom) {
  for (const auto& [tab, isEmpty] : {std::pair("Tabs/Glasses", true),
                                     {"Tabs/Hats", false},
                                     {"Tabs/Feet", true},
                                     {"Tabs/Animals", false}}) {
    Touch(tab);
    EXPECT_EQ(IsShown("Wardrobe/NoneOwned"), isEmpty) << tab;
  }
}

TEST_F(CustomizeScreen, OnlyTheBestAnimalsBarIsGolden) {
  Account().ItemsOwned.insert(1005);
  Account().Gacha[1005] = {0, 8};
  navigation::BaseScene::Tell(records::AuthenticationResponse());
  const auto color = [] {
    return Node::FindByName("Attack/Blips")->Child(0).Get<scenes::StatBarBlip>()->_enabled->Tint;
  };
  const Color own = color();
  TouchCell(1005);
  EXPECT_NE(color(), own);
  TouchCell(1000);
  EXPECT_EQ(color(), own);
}

TEST_F(CustomizeScreen, AnUpgradeCanBeTriedAgainWhateverCameOfIt) {
  const auto tryIt = [this] {
    Touch("Upgrade/Upgrade");
    EXPECT_TRUE(IsShown("Upgrade/Confirmation"));
    Touch("Confirmation/Yes");
    Tap(*Node::FindByName("Confirmation/Yes"));  // not a second time
    EXPECT_THAT(TakeRequest(), testing::EndsWith(R"("a":1000,"b":1})"));
  };
  tryIt();
  Reply(30);
  EXPECT_FALSE(IsShown("Upgrade/Confirmation"));
  tryIt();
  Pass(10);  // nobody has answered
  EXPECT_FALSE(IsShown("Upgrade/Confirmation"));
  tryIt();
  // The answer went with the old connection.
  network::SocialServer::Instance().SetAuthenticated();
  Touch("Confirmation/Yes");
  EXPECT_THAT(TakeRequest(), testing::EndsWith(R"("a":1000,"b":1})"));
  network::SocialServer::Instance().Reset();
  Account().Gacha[1000] = {0, 1};
  Account().SoftCurrency = 10;
  Reply(0);
  EXPECT_EQ(Node::FindByName("Animal/Star/Level")->Get<Label>()->Text, "2");
  EXPECT_EQ(Node::FindByName("Animal/Bar/Text")->Get<Label>()->Text, "0/4");
  // Neither stars nor coins are enough now.
  Touch("Upgrade/Upgrade");
  EXPECT_FALSE(IsShown("Upgrade/Confirmation"));
  EXPECT_TRUE(IsShown("Upgrade/NoStars"));
}

TEST_F(CustomizeScreen, AnUpgradeWhoseAnswerWasLostComesWithTheAccount) {
  Touch("Upgrade/Upgrade");
  Touch("Confirmation/Yes");
  TakeRequest();
  Account().SetCurrencyAmount(records::Product::ECurrency::COINS, 10, model::ChangeSource::System);
  Account().Gacha[1000] = {0, 1};
  navigation::BaseScene::Tell(records::AuthenticationResponse());
  EXPECT_EQ(Node::FindByName("Animal/Star/Level")->Get<Label>()->Text, "2");
  EXPECT_FALSE(IsShown("Upgrade/Confirmation"));
}

TEST_F(CustomizeScreen, ListsOwnThingsFirstAndAnimalsToWinAfterThem) {
  const auto store = config::Config::Instance()->StoreConfiguration;
  EXPECT_THAT(scenes::GetWardrobeEntries(*store, {2001, 2005, 1003}, AccessoriesIndecies::Hat),
              ElementsAre(WardrobeEntry{0, true}, WardrobeEntry{2005, true}, WardrobeEntry{2001, true}));
  const auto animals = scenes::GetWardrobeEntries(*store, {1003}, AccessoriesIndecies::Avatar);
  EXPECT_EQ(std::ssize(animals), std::ranges::count_if(store->avatars, [](const auto& animal) {
              return !animal.second.IsHidden();
            }));
  EXPECT_EQ(animals[0], (WardrobeEntry{1003, true}));
  EXPECT_EQ(animals[1], (WardrobeEntry{1000, true}));
  EXPECT_EQ(animals[2], (WardrobeEntry{1009, false}));
}

}  // namespace
