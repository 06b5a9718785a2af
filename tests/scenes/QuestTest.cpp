#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "navigation/ChangeScene.h"
#include "network/SocialServer.h"
#include "platform/loading/Scenes.h"
#include "records/servers/ProgressMessages.h"
#include "scenes/Components.h"
#include "scenes/menu/MenuQuests.h"
#include "scenes/menu/QuestScene.h"
#include "support/Buttons.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::scenes;
using platform::Engine;
using platform::Node;
using records::Quest;
using testing::Contains;
using testing::HasSubstr;
using State = Quest::State;

class QuestTest : public tests::ModelTest {
 protected:
  QuestTest() {
    RegisterClient();
    Account().GamesPlayed.Set(model::OnboardingState::GamesOfOnboarding);
    Account().SetProgressionRating(1000, 60);
  }
  ~QuestTest() override {
    // Screens ask the server, and there is none.
    std::erase_if(Errors, [](const std::string& line) { return line.starts_with("NetworkSocial:"); });
  }

  struct Done {
    int Id, Progress;
    State Is = State::InProgress;
  };
  static std::vector<Quest> Make(std::initializer_list<Done> quests) {
    std::vector<Quest::Progression> progressions;
    for (const Done& one : quests) {
      auto& progression = progressions.emplace_back(one.Id, 0, 1);
      progression.goalProgress[0].progress = one.Progress;
      progression.state = one.Is;
    }
    return records::CreateQuests(config::Config::Instance()->QuestConfig, progressions);
  }
  static void Open(const std::string& scene) {
    platform::Scenes::Load(scene, platform::LoadMode::Single);
    Engine::Tick(0.01);
    Engine::Tick(0.01);
  }
};

// 1 wants 5 matches, 2 two places among the first, 5 five knock-outs.
TEST_F(QuestTest, TheMenuNamesTheQuestThatIsNearestToItsEnd) {
  const struct {
    std::vector<Quest> Quests;
    int Picked;
    QuestLook Look;
  } cases[] = {
      {{}, 0, QuestLook::InProgress},
      {Make({{1, 2}, {2, 1}, {5, 1}}), 2, QuestLook::InProgress},
      {Make({{1, 2}, {2, 2, State::Completed}}), 2, QuestLook::Claimable},
      {Make({{1, 2}, {2, 2, State::Done}}), 1, QuestLook::InProgress},
      {Make({{2, 2, State::Done}}), 0, QuestLook::Empty},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(&one - cases);
    const Quest* const picked = PickQuest(one.Quests);
    EXPECT_EQ(picked ? picked->progression.questId : 0, one.Picked);
    EXPECT_EQ(GetQuestLook(one.Quests, true), one.Look);
    EXPECT_EQ(GetQuestLook(one.Quests, false), QuestLook::Hidden);
  }
}

TEST_F(QuestTest, TheCrownBoxShowsWhatThePlayerCanDo) {
  const struct {
    State Is;
    bool CanWatch;
    CrownBoxLook Look;
  } cases[] = {{State::InProgress, true, CrownBoxLook::InProgress},
               {State::Completed, true, CrownBoxLook::Claimable},
               {State::Pending, false, CrownBoxLook::Waiting},
               {State::Done, true, CrownBoxLook::WatchAd}};
  for (const auto& one : cases) {
    const std::optional<Quest> quest = Make({{1, 1, one.Is}})[0];
    EXPECT_EQ(GetCrownBoxLook(quest, true, one.CanWatch), one.Look);
    EXPECT_EQ(GetCrownBoxLook(quest, false, one.CanWatch), CrownBoxLook::Hidden);
  }
  EXPECT_EQ(GetCrownBoxLook({}, true, true), CrownBoxLook::Hidden);
}

TEST_F(QuestTest, TitlesNameTheThingOrTheKindOfWeapon) {
  using Goal = vexmoorcore::Quest::Definition::Goal;
  using Type = vexmoorcore::Quest::Definition::GoalType;
  const auto item = [](const Goal& goal) {
    const QuestTitle title = QuestTitle::Of(goal);
    return title.Term + " " + (title.Values.size() > 2 ? title.Values[2].Value : "");
  };
  EXPECT_EQ(item({.type = Type::Crowns}), "QUESTS/CROWNS_DESC ");
  EXPECT_EQ(item({.type = Type::Pickup, .itemId = 10002}), "QUESTS/PICKUP_ITEM_DESC ITEMS/10002");
  EXPECT_EQ(item({.type = Type::Kills, .weaponCategory = vexmoorcore::WeaponCategory::Greatswords}),
            "QUESTS/KILLS_ITEM_DESC ITEMS/CATEGORY_GREATSWORDS");
}

TEST_F(QuestTest, NewOnesAreFetchedWhenTheirTimeHasCome) {
  auto& server = network::SocialServer::Instance();
  server.SetAuthenticated();
  Data().DailyChallengeState->NextUnlock = model::Countdown(std::chrono::seconds(60));
  Open("quests");
  const auto ask = HasSubstr(R"({"m":182)");
  Clock.Advance(std::chrono::seconds(60));
  Engine::Tick(0.1);
  EXPECT_THAT(Errors, testing::Not(Contains(ask))) << "not sooner than the server has them";
  Clock.Advance(std::chrono::seconds(2));
  for (int frame = 0; frame < 3; ++frame) Engine::Tick(0.1);
  EXPECT_THAT(Errors, Contains(ask).Times(1));
  Clock.Advance(std::chrono::seconds(60));
  Open("mainmenu");
  EXPECT_THAT(Errors, Contains(ask).Times(2)) << "the menu counts as well, and nobody has answered";
  // A video has left no time until the next box.
  Data().DailyChallengeState->NextUnlock = {};
  Account().CrownBoxQuest = Make({{500, 0, State::Done}}).front();
  Clock.Advance(std::chrono::seconds(60));
  Engine::Tick(0.1);
  EXPECT_THAT(Errors, Contains(ask).Times(3));
  server.Reset();
}

TEST_F(QuestTest, TheListLeavesOutWhatIsPaidAndPaysWhatIsDone) {
  Account().SetQuests(Make({{1, 3}, {2, 2, State::Done}, {5, 9, State::Completed}}));
  Open("quests");
  const auto& screen = *Node::FindComponent<QuestScene>();
  EXPECT_EQ(screen.DailyQuestCells[0]->GetCurrentDropdownQuestId(), 1);
  EXPECT_EQ(screen.DailyQuestCells[0]->BarText->Text, "3/5");
  EXPECT_FALSE(tests::ObjectOf(*screen.ClaimButtons[0]).IsActive());
  EXPECT_EQ(screen.DailyQuestCells[1]->GetCurrentDropdownQuestId(), 5);
  EXPECT_FALSE(screen.DailyQuestCells[2]->IsActive());
  EXPECT_TRUE(screen.DailyQuestEmptyCells[2]->IsActive());
  EXPECT_FALSE(screen.DailyQuestEmptyCells[1]->IsActive());
  EXPECT_FALSE(screen.TimeUntilNewQuest->IsActive());

  tests::Press(*screen.ClaimButtons[1]);
  EXPECT_THAT(Errors, Contains(HasSubstr(R"({"m":183,"a":5})")));
  EXPECT_FALSE(tests::IsInteractable(*screen.ClaimButtons[1]));
  records::ClaimQuestResponse refusal;
  refusal.ErrorCode = 1;
  navigation::BaseScene::Tell(refusal);
  EXPECT_TRUE(tests::IsInteractable(*screen.ClaimButtons[1]));
  tests::Press(*screen.ClaimButtons[1]);
  TickFor(WaitForReply::GivesUpAfter + 1);
  EXPECT_TRUE(tests::IsInteractable(*screen.ClaimButtons[1])) << "nobody has answered";
  tests::Press(*screen.ClaimButtons[1]);
  network::SocialServer::Instance().SetAuthenticated();
  EXPECT_TRUE(tests::IsInteractable(*screen.ClaimButtons[1])) << "the answer went with the old connection";
  network::SocialServer::Instance().Reset();

  // Its coins fly from there, others don't. They can be seen until they arrive.
  EXPECT_LT(Node::FindByName("Safe/Coins")->Corners()[2].x,
            Node::FindByName("Safe/Achievements")->Corners()[0].x);
  const auto findBurst = [] { return Node::FindByName("CoinBurst(Clone)"); };
  for (const auto source : {model::ChangeSource::DirectMessage, model::ChangeSource::Quest}) {
    records::RewardContainer reward;
    reward.SoftCurrencyReward = 100;
    Account().GiveReward(reward, source);
    EXPECT_EQ(findBurst() != nullptr, source == model::ChangeSource::Quest);
  }
  EXPECT_EQ(findBurst()->Position(), tests::ObjectOf(*screen.ClaimButtons[1]).Position());
  Account().SetQuests(Make({{1, 3}}));
  navigation::BaseScene::Tell(records::GetQuestsResponse());
  EXPECT_FALSE(tests::ObjectOf(*screen.ClaimButtons[1]).IsActive());
  EXPECT_TRUE(findBurst()->IsActive());
}

TEST_F(QuestTest, TheMenuSaysWhenAQuestCanBeClaimedBesideTheCrownBox) {
  // The one that isn't done has come further.
  for (const State state : {State::InProgress, State::Completed}) {
    Account().SetQuests(Make({{1, 3, state}, {17, 1500}}));
    Open("mainmenu");
    EXPECT_EQ(Node::FindComponent<MenuQuests>()->ClaimSign->IsActive(), state == State::Completed);
  }
}

TEST_F(QuestTest, ATapOnTheMenusQuestClaimsItOrShowsAll) {
  ProvideRemoteValues(R"({"gacha_enabled": false})");
  Account().SetQuests(Make({{1, 5, State::Completed}, {2, 1}}));
  Open("mainmenu");
  auto& menu = *Node::FindComponent<MenuQuests>();
  EXPECT_TRUE(tests::ObjectOf(*menu.highlightedClaimableQuestButton).IsActive());
  EXPECT_THAT(Said, Contains("saw_claimable_quest questId=1"));
  menu.OnQuestButtonPressed();
  EXPECT_THAT(Errors, Contains(HasSubstr(R"({"m":183,"a":1})")));
  EXPECT_FALSE(tests::IsInteractable(*menu.highlightedClaimableQuestButton));
  records::RewardContainer reward;
  reward.SoftCurrencyReward = 100;
  Account().GiveReward(reward, model::ChangeSource::Quest);
  EXPECT_TRUE(Node::FindByName("CoinBurst(Clone)")) << "flies to the counter";
  const auto& counter = *Node::FindByName("Coins/Count")->Get<platform::Label>();
  EXPECT_EQ(counter.Text, "0") << "hasn't arrived";
  TickFor(1.5);
  EXPECT_EQ(counter.Text, "100");
  // The other one isn't done.
  menu.OnQuestButtonPressed();
  Engine::Tick(0.01);
  EXPECT_TRUE(navigation::SceneIsLoaded::IsLoaded("quests"));
}

}  // namespace
