#include "gameplay/avatar/MeshToImage.h"
#include "model/Storage.h"
#include "platform/input/Input.h"
#include "platform/loading/Scenes.h"
#include "scenes/Components.h"
#include "scenes/menu/MainMenu.h"
#include "scenes/rewards/ItemReward.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::platform;
using nimbrel::vexmoor::scenes::ItemReward;

// Opened over another screen, and touched anywhere.
class RewardScreen : public nimbrel::tests::ModelTest {
 protected:
  RewardScreen() {
    scenes::RegisterClient();
    Provide("scenes/below.json", R"({"Objects": [{"Name": "Below"}]})");
    Scenes::Load("below", LoadMode::Single);
    Engine::Tick(0.05);
    Node::FindByName("Below")->Add<navigation::BaseScene>();
  }
  void Open(const records::RewardContainer& reward, int source) {
    ItemReward::Show(reward, source);
    Pass(0.8);
  }
  static void Pass(double seconds) {
    for (double passed = 0; passed < seconds - 1e-9; passed += 0.05) Engine::Tick(0.05);
  }
  static void TapAnywhere() {
    Input::Tap({20, 400});
    Engine::Tick(0.05);
  }
  // What is shown now: the active view, and the counter.
  static std::string Shown() {
    const Node* stage = Node::FindByName("ItemReward/Stage");
    if (!stage) return "nothing";
    std::string shown;
    for (const char* view : {"Avatar", "Item", "Coins", "Stars", "Summary"}) {
      if (stage->Find(view)->IsActive()) shown += view;
    }
    const auto* counter = Node::FindByName("Safe/Index")->Get<Label>();
    return shown.empty() ? "Chest" : shown + (counter->IsEnabled() ? " " + counter->Text : "");
  }
};

TEST_F(RewardScreen, NoQuickTapTakesAThingAwayAndNothingComesTwice) {
  records::RewardContainer reward;
  reward.SoftCurrencyReward = 50;
  reward.Items = {2004, 1003};
  Open(reward, 6001);
  EXPECT_EQ(Shown(), "Chest");
  Pass(20);
  EXPECT_EQ(Shown(), "Chest");
  TapAnywhere();  // opens it
  EXPECT_EQ(Shown(), "Chest");
  TapAnywhere();
  EXPECT_EQ(Shown(), "Coins 1 / 3");
  TapAnywhere();  // too soon to have been meant
  EXPECT_EQ(Shown(), "Coins 1 / 3");
  // The open chest would have gone on by itself; now it mustn't.
  Pass(3);
  EXPECT_EQ(Shown(), "Coins 1 / 3");
  TapAnywhere();
  EXPECT_EQ(Shown(), "Item 2 / 3");
  Pass(0.3);
  TapAnywhere();
  EXPECT_EQ(Shown(), "Avatar 3 / 3");
  Pass(0.3);
  TapAnywhere();
  EXPECT_EQ(Shown(), "Summary");
  Pass(0.5);
  TapAnywhere();  // two of three cells are there
  Pass(1);
  const Node* const cells = Node::FindByName("Summary/Cells");
  ASSERT_TRUE(cells);
  ASSERT_EQ(cells->ChildCount(), 3u);
  for (std::size_t i = 0; i < 3; ++i) EXPECT_EQ(cells->Child(i).Scale, Vector3(1)) << i;
  TapAnywhere();
  Pass(0.1);
  EXPECT_EQ(Shown(), "nothing");
}

TEST_F(RewardScreen, StarsFillTheirBarFirst) {
  Account().Gacha[1003] = {5, 1};
  records::RewardContainer reward;
  reward.gachaRewarded[1003].count = 3;
  Open(reward, -1);
  const auto bar = [] { return Node::FindByName("Stars/Bar/Text")->Get<Label>()->Text; };
  EXPECT_EQ(bar(), "2/4");
  TapAnywhere();
  EXPECT_EQ(bar(), "5/4");
  EXPECT_EQ(Shown(), "Stars 1 / 1");
  TapAnywhere();
  EXPECT_EQ(Shown(), "Summary");
}

TEST_F(RewardScreen, ASecondRewardJoinsTheFirst) {
  records::RewardContainer reward;
  reward.SoftCurrencyReward = 50;
  reward.HardCurrencyReward = 5;
  Open(reward, -1);
  TapAnywhere();
  EXPECT_EQ(Shown(), "Coins 2 / 2");
  reward.HardCurrencyReward = 0;
  Open(reward, -1);
  TapAnywhere();
  EXPECT_EQ(Shown(), "Coins 3 / 3");
  Pass(0.3);
  TapAnywhere();
  EXPECT_EQ(Shown(), "Summary");
}

TEST_F(RewardScreen, ANewLevelWaitsUntilAllHasBeenSeen) {
  records::RewardContainer reward;
  reward.ExperienceReward = 20;
  reward.LevelReward = reward.TotalLevel = 1;
  Account().GiveReward(reward, model::ChangeSource::ClaimGachaQuest);
  Open(reward, -1);
  EXPECT_FALSE(Scenes::IsLoaded("levelup"));
  EXPECT_EQ(Shown(), "Item 1 / 1");
  Node::FindComponent<ItemReward>()->Exit();
  Pass(0.1);
  EXPECT_TRUE(Scenes::IsLoaded("levelup"));
}

TEST_F(RewardScreen, TheMenuBelowShowsWhatWasPutOnAndTheNewAnimal) {
  Account().GamesPlayed.Set(model::OnboardingState::GamesOfOnboarding);
  Scenes::Load("mainmenu", LoadMode::Single);
  Pass(0.1);
  records::RewardContainer reward;
  reward.Items = {2004, 1003};
  Open(reward, -1);
  Account().GiveReward(reward, model::ChangeSource::ClaimGachaQuest);
  Tap(*Node::FindByName("Item/Wear"));
  Pass(0.3);
  Node::FindComponent<ItemReward>()->Exit();
  Pass(0.1);
  const auto& menu = *Node::FindComponent<scenes::MainMenu>();
  EXPECT_EQ(menu.LocalPlayer->GetMesh()->GetHatId(), 2004);
  EXPECT_EQ(menu._animalNotification->ChildCount(), 1u);
  TakeErrors();  // nobody is connected
}

TEST_F(RewardScreen, WhatASearchWouldSweepAwayWaitsForTheMenu) {
  Account().GamesPlayed.Set(model::OnboardingState::GamesOfOnboarding);
  const auto change = [](const char* scene) {
    Scenes::Load(scene, LoadMode::Single);
    Pass(0.8);
    return Shown();
  };
  records::RewardContainer reward;
  reward.SoftCurrencyReward = 50;
  change("findinggame");
  Open(reward, -1);
  EXPECT_EQ(Shown(), "nothing");
  EXPECT_EQ(change("mainmenu"), "Coins 1 / 1");
  EXPECT_EQ(change("findinggame"), "nothing") << "a mate was ready";
  EXPECT_EQ(change("mainmenu"), "Coins 1 / 1");
  Node::FindComponent<ItemReward>()->Exit();
  EXPECT_EQ(change("mainmenu"), "nothing");
  TakeErrors();  // nobody is connected
}

TEST_F(RewardScreen, AnEmptyBoxCanBeLeft) {
  Open({}, 6001);
  TapAnywhere();
  Pass(2);
  EXPECT_EQ(Shown(), "Summary");
  TapAnywhere();
  Pass(0.1);
  EXPECT_EQ(Shown(), "nothing");
}

}  // namespace
