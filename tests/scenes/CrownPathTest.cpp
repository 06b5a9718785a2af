#include "scenes/common/CrownPath.h"

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/match/ShownMatch.h"
#include "model/GameStateData.h"
#include "navigation/ChangeScene.h"
#include "network/FindingBase.h"
#include "network/PartyModule.h"
#include "network/SocialServer.h"
#include "platform/loading/Scenes.h"
#include "records/servers/ProgressMessages.h"
#include "scenes/Components.h"
#include "scenes/matchflow/PostGameScene.h"
#include "scenes/rewards/ProgressionPathScene.h"
#include "support/Buttons.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel;
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::scenes;
using platform::Engine;
using platform::Node;
using records::ProgressionPathLeague;
using records::ProgressionPathStep;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using State = PathCellState;

records::ProgressionPathContainer ShortPath() {
  return {{{.Id = ProgressionPathLeague::Wood2, .RatingRequired = 10},
           {.Id = ProgressionPathLeague::Wood1, .RatingRequired = 30},
           {.Id = ProgressionPathLeague::Bronze3, .RatingRequired = 60}}};
}

TEST(CrownPath, ShowsHowFarThePlayerIs) {
  const auto path = ShortPath();
  const auto shares = [&](int rating) {
    return std::vector{GetPathShare(path, 0, rating), GetPathShare(path, 1, rating),
                       GetPathShare(path, 2, rating)};
  };
  EXPECT_THAT(shares(0), testing::ElementsAre(0, 0, 0));
  EXPECT_THAT(shares(20), testing::ElementsAre(1, 0.5f, 0));
  EXPECT_THAT(shares(30), testing::ElementsAre(1, 1, 0));
  EXPECT_FLOAT_EQ(GetPathScroll(path, 20), 1 / 3.0f);
  EXPECT_FLOAT_EQ(GetPathScroll(path, 60), 1);
}

TEST(CrownPath, SaysWhatALeagueBringsAndWhetherItCanBeClaimed) {
  const auto reward = [](const char* json) {
    ProgressionPathStep step;
    if (std::string_view(json) == "map") step.MapUnlocked = true;
    if (std::string_view(json) == "quests") step.QuestsUnlocked = true;
    return step;
  };
  ProgressionPathStep coins, animal, hat, box;
  coins.Reward.SoftCurrencyReward = 100;
  coins.Reward.Items = {1003};
  animal.Reward.Items = {2001, 1003};
  hat.Reward.Items = {2001};
  box.Reward.gachaRewarded[1000] = {5, 0};
  box.Reward.SoftCurrencyReward = 100;
  EXPECT_EQ(GetPathReward(coins), PathReward::Coins);
  EXPECT_EQ(GetPathReward(animal), PathReward::Avatar);
  EXPECT_EQ(GetPathReward(hat), PathReward::Accessory);
  EXPECT_EQ(GetPathReward(box), PathReward::Chest);
  EXPECT_EQ(GetPathReward(reward("map")), PathReward::Map);
  EXPECT_EQ(GetPathReward(reward("quests")), PathReward::Quests);
  EXPECT_EQ(GetPathReward({}), PathReward::None);

  const struct {
    int Rating;
    bool IsAuto, IsClaimed, IsWaiting;
    State Is;
  } cases[] = {{29, true, true, true, State::NotYetUnlocked},
               {30, false, false, false, State::Claimable},
               {30, false, false, true, State::Waiting},
               {30, false, true, true, State::Claimed},
               {30, true, false, false, State::Claimed}};
  for (const auto& one : cases) {
    ProgressionPathStep step{.RatingRequired = 30, .AutoUnlocked = one.IsAuto};
    EXPECT_EQ(GetPathCellState(step, one.Rating, one.IsClaimed, one.IsWaiting), one.Is) << &one - cases;
  }
}

TEST(CrownPath, NewCrownsRunUpOneBarAndTheNext) {
  const auto moves = [](int rating, int gained, float seconds) {
    std::string text;
    for (const PathMove& move : GetPathMoves(ShortPath(), 1, rating, gained, seconds)) {
      text += fmt::format("{} {:.3f}-{:.3f} {}-{} {:.3f}+{:.3f};", move.IsOnNext ? "next" : "now", move.From,
                          move.To, move.RatingFrom, move.RatingTo, move.Delay, move.Seconds);
    }
    return text;
  };
  EXPECT_EQ(moves(25, 4, 0.25f), "now 0.750-0.950 25-29 0.000+0.250;");
  EXPECT_EQ(moves(29, 3, 0.25f), "now 0.950-1.000 29-30 0.000+0.083;next 0.000-0.067 30-32 0.083+0.167;");
  EXPECT_EQ(moves(32, 5, 0.25f), "next 0.067-0.233 32-37 0.000+0.250;");
  EXPECT_EQ(moves(25, 12, 0.75f), "now 0.750-1.000 25-30 0.000+0.312;next 0.000-0.233 30-37 0.312+0.438;");
  // Two leagues at once: the second bar is full.
  EXPECT_EQ(moves(25, 40, 0), "now 0.750-1.000 25-30 0.000+0.000;next 0.000-1.000 30-65 0.000+0.000;");
  EXPECT_EQ(moves(25, 0, 1), "");
}

TEST(CrownPath, AnAnimalCanHaveOnlySoManyCrowns) {
  const struct {
    int Rating;
    CrownGains Gains, Left;
    int Taken;
  } cases[] = {{280, {5, 4, 6}, {5, 4, 6}, 0},
               {290, {5, 4, 6}, {5, 4, 1}, 5},
               {295, {5, 4, 6}, {5, 0, 0}, 10},
               {310, {1, 1, 1}, {0, 0, 0}, 3}};
  for (const auto& one : cases) {
    CrownGains gains = one.Gains;
    EXPECT_EQ(gains.Clamp(one.Rating, 300), one.Taken);
    EXPECT_EQ(gains, one.Left) << one.Rating;
  }
}

class CrownScreens : public tests::ModelTest {
 protected:
  CrownScreens() { RegisterClient(); }
  ~CrownScreens() override {
    // Screens ask the server, and there is none.
    std::erase_if(Errors, [](const std::string& line) { return line.starts_with("NetworkSocial:"); });
  }
  static void Pass(double seconds) {
    for (double passed = 0; passed < seconds - 1e-9; passed += 0.05) Engine::Tick(0.05);
  }
  static void Open(const std::string& scene) {
    platform::Scenes::Load(scene, platform::LoadMode::Single);
    Pass(0.1);
  }
  static std::string Text(const char* path) { return Node::FindByName(path)->Get<platform::Label>()->Text; }
  static bool IsShown(const char* path) {
    const Node* const node = Node::FindByName(path);
    return node && node->IsActive();
  }
};

// 19 crowns: quests, coins, the rabbit and a box; the first needs no claim.
TEST_F(CrownScreens, ARewardCanBeClaimedAgainWhenNothingCameOfIt) {
  Account().SetProgressionRating(1000, 19);
  Account().ClaimedProgressionPathSteps = {3};
  Account().RequestedProgressionPathStatus();
  Open("progression");
  const auto cells = Node::FindComponents<ProgressionPathCell>();
  ASSERT_EQ(cells.size(), 15u);
  const auto states = [&] {
    std::string text;
    for (int i = 0; i < 5; ++i) {
      const ProgressionPathCell& cell = *cells[static_cast<std::size_t>(i)];
      text += cell._waitingForServerResponse->IsActive()  ? 'w'
              : cell._canClaimContainer->IsActive()       ? 'c'
              : cell._claimedContainer->IsActive()        ? 'd'
              : cell._notYetUnlockedContainer->IsActive() ? 'l'
                                                          : '?';
    }
    return text;
  };
  EXPECT_EQ(states(), "dcdcl");
  EXPECT_EQ(Text("Bubble/Box/Number"), "19");
  int gems = 0;
  for (const ProgressionPathCell* const cell : cells) {
    if (cell->_gems->Owner().IsActive()) gems += std::stoi(cell->_gems->Text);
  }
  EXPECT_EQ(gems, 140) << "are told of before they come";

  const auto claim = [&] { tests::Press(*cells[1]->_claimButton); };
  claim();
  EXPECT_EQ(states(), "dwdcl");
  EXPECT_THAT(Errors, Contains(HasSubstr(R"({"m":189,"a":2})")));
  records::ClaimProgressionPathStepResponse reply;
  reply.ErrorCode = 1;
  navigation::BaseScene::Tell(reply);
  EXPECT_EQ(states(), "dcdcl");
  claim();
  Pass(9);
  EXPECT_EQ(states(), "dcdcl") << "nobody has answered";
  claim();
  network::SocialServer::Instance().SetAuthenticated();
  navigation::BaseScene::Tell(records::AuthenticationResponse());
  EXPECT_EQ(states(), "dcdcl") << "the answer went with the old connection";
  network::SocialServer::Instance().Reset();

  claim();
  reply.ErrorCode = 0;
  reply.LeagueClaimed = 2;
  reply.Reward.emplace().SoftCurrencyReward = 100;
  Account().ClaimedProgressionPathSteps.push_back(2);
  navigation::BaseScene::Tell(reply);
  EXPECT_EQ(states(), "dddcl");
  Pass(0.1);
  EXPECT_FALSE(navigation::SceneIsLoaded::IsLoaded("itemreward"));
  // Things and gems are unwrapped.
  reply.LeagueClaimed = 4;
  reply.Reward->HardCurrencyReward = 20;
  navigation::BaseScene::Tell(reply);
  Pass(0.1);
  EXPECT_TRUE(navigation::SceneIsLoaded::IsLoaded("itemreward"));
}

// Also when the game has been started again since they came.
TEST_F(CrownScreens, NewIconsAreMarkedUntilTheyHaveBeenLookedAt) {
  Account().GamesPlayed.Set(model::OnboardingState::GamesOfOnboarding);
  Account().SetLevel(4, false);
  Open("mainmenu");
  Account().SetLevel(5, false);
  for (const int marked : {1, 0}) {
    Open("mainmenu");
    EXPECT_EQ(IsShown("Plate/New"), marked > 0);
    Scenes::Load("playerprofile", LoadMode::Additive);
    Pass(0.1);
    const auto buttons = tests::FindButtons();
    EXPECT_EQ(std::ranges::count_if(buttons,
                                    [](const tests::VornButton* button) {
                                      return tests::ObjectOf(*button).Find("Badge(Clone)") != nullptr;
                                    }),
              marked);
    Scenes::Unload("playerprofile");
    Pass(0.1);
    EXPECT_FALSE(IsShown("Plate/New"));
  }
}

TEST_F(CrownScreens, TheProfileNamesTheLeagueThatThePlayerHas) {
  for (const auto& [crowns, league] : {std::pair(0, "Wood III"), {52, "Silver III"}, {1800, "Elite"}}) {
    Account().SetProgressionRating(1000, crowns);
    Open("playerprofile");
    EXPECT_EQ(Text("League/Name"), league);
  }
}

TEST_F(CrownScreens, ALevelThatComesWithARewardIsShown) {
  Open("progression");
  Account().SetLevel(2, false);
  records::RewardContainer reward;
  reward.ExperienceReward = 20;
  reward.LevelReward = 1;
  reward.TotalLevel = 3;
  Account().GiveReward(reward, model::ChangeSource::ClaimProgressionPath);
  Pass(0.1);
  EXPECT_TRUE(navigation::SceneIsLoaded::IsLoaded("levelup"));
}

class AfterMatch : public CrownScreens {
 protected:
  AfterMatch() {
    ProvideRemoteValues(R"({"show_progression_path_popup": true})");
    Account().SetProgressionRating(1000, 12);
    vexmoorcore::GameOverEvent event;
    event.TeamPlacement = 1;
    event.MainPlayerProgressionPathRatingCompletionGains = 1;
    event.MainPlayerProgressionPathRatingKillsGains = 3;
    event.MainPlayerProgressionPathRatingPlacementGains = 0;
    event.MainPlayerProgressionPathRatingTotal = 17;  // a raccoon's knock-outs bring 4
    auto& state = *Data().GameStateData;
    state.CreateNewGameSession(1, 0, 4, false);
    _player = &state.GameSession->CreatePlayer(
        {vexmoorcore::VornPlayerInfo{.Name = "Ann", .Avatar = 1000, .ProgressionPathRatingAtStart = 12}});
    gameplay::ShownMatch::LocalPlayerId = _player->GetId();
    state.Result = {event, {_player}};
    Account().SetQuests(Quest(1));
    Open("postgame");
  }
  // Play 5 matches, and one that was finished long ago.
  static std::vector<records::Quest> Quest(int progress, const std::vector<int>& more = {}) {
    std::vector<records::Quest::Progression> progressions{{1, 0, 1}, {2, 0, 1}};
    progressions[0].goalProgress[0].progress = progress;
    progressions[0].state = records::Quest::State::InProgress;
    progressions[1].goalProgress[0].progress = 1000;
    progressions[1].state = records::Quest::State::Completed;
    for (const int id : more) progressions.emplace_back(id, 0, 1);
    return records::CreateQuests(config::Config::Instance()->QuestConfig, progressions);
  }
  static void Tap() { Node::FindComponent<ProgressionPathPostGame>()->OnClick(); }
  vexmoorcore::VornPlayer* _player;
};

TEST_F(AfterMatch, TheCrownsComeFirstAndThenTheQuestsGrow) {
  EXPECT_EQ(Account().GetProgressionForAnimal(1000), 17);
  EXPECT_EQ(Text("Bubble/Box/Number"), "12");
  EXPECT_EQ(Text("Gains/Kills/Number"), "+4");
  EXPECT_EQ(Text("Gains/Place/Number"), "0");
  Account().SetQuests(Quest(2, {5}));
  navigation::BaseScene::Tell(records::GetQuestsResponse());
  Pass(2.8);
  EXPECT_EQ(Text("Bubble/Box/Number"), "17");
  EXPECT_TRUE(IsShown("Path/LeagueUp"));
  EXPECT_FALSE(IsShown("Path/Close"));
  Pass(0.5);
  EXPECT_TRUE(IsShown("Path/Close"));
  EXPECT_FALSE(IsShown("QuestRoom/Quests"));
  Pass(5);
  EXPECT_FALSE(IsShown("PostGame/Path"));
  EXPECT_FALSE(IsShown("PostGame/Next")) << "not under the finger that closes the path";
  const auto shares = [] {
    std::vector<float> shares;
    for (const auto* quest : Node::FindComponents<DailyQuestCell>())
      shares.push_back(quest->ProgressBar->Owner().Rect->AnchorMax.x);
    return shares;
  };
  EXPECT_THAT(shares(), ElementsAre(1, 0.2f, 0)) << "what is finished doesn't grow again";
  Pass(1);
  EXPECT_THAT(shares(), ElementsAre(1, 0.4f, 0));
  EXPECT_EQ(Node::FindComponents<DailyQuestCell>().back()->BarText->Text, "New");
  EXPECT_TRUE(IsShown("PostGame/Next"));
  EXPECT_NEAR(Node::FindByName("Quests/List")->Size().y, Node::FindByName("List/Rows")->Size().y, 0.1);
}

// Who has lost the match may come back to mates who are in it.
TEST_F(AfterMatch, MatesKnowWhoIsInAMatch) {
  network::PartyModule& party = network::PartyModule::Instance();
  network::PartyServerMessage state;
  state.partyState = {.players = {{.playerId = Account().GetPlayerId()}, {.playerId = "b"}}, .partyId = "p"};
  party.FireTestMessage(state);
  using State = netplay::partyserver::PlayerState;
  for (const auto& [scene, seen] : {std::pair("postgame", State::POST_GAME), {"shop", State::IN_STORE}}) {
    Open(scene);
    EXPECT_EQ(party.GetLocalPlayer()->state, seen) << scene;
  }
  Account().CurrentlyWatchingVideo = true;
  Pass(0.1);
  EXPECT_EQ(party.GetLocalPlayer()->state, State::WATCHING_VIDEO);
  Account().CurrentlyWatchingVideo = false;
  network::FindingBase::Instance().StartConnectToGameServer(records::GetGameServerRequest(1));
  Pass(0.1);
  EXPECT_EQ(party.GetLocalPlayer()->state, State::IN_GAME);
  party.LeaveParty();
  Errors.clear();  // nobody has clothes
}

// The account that came with the new connection has them already.
TEST_F(AfterMatch, WhoeverSignsInAgainMeanwhileGetsTheCrownsOnce) {
  Open("postgame");
  EXPECT_EQ(Account().GetProgressionForAnimal(1000), 17);
  EXPECT_EQ(Text("Bubble/Box/Number"), "12");
}

TEST_F(AfterMatch, WhoReachesTheLastLeagueStillSeesTheCrowns) {
  const int last = config::Config::Instance()->AwardConfig->ProgressionPath.Steps.back().RatingRequired;
  ProgressionPathPostGame& path = *Node::FindComponent<ProgressionPathPostGame>();
  path.StopRoutines();
  path.Show(last - 1, {.Completion = 1, .Kills = 2}, false, {});
  Pass(5);
  EXPECT_TRUE(IsShown("Bubble/Box"));
  EXPECT_EQ(Text("Bubble/Box/Number"), std::to_string(last + 2));
}

TEST_F(AfterMatch, QuickTapsShowEverythingAtOnce) {
  Tap();
  Tap();
  Tap();
  Pass(0.2);
  EXPECT_EQ(Text("Bubble/Box/Number"), "17");
  EXPECT_EQ(Node::FindByName("Gains/Place")->Scale.x, 1);
  EXPECT_FALSE(IsShown("Path/Close"));  // not under the finger that still taps
  Pass(0.3);
  EXPECT_TRUE(IsShown("Path/Close"));
}

}  // namespace
