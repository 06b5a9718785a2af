/*
 * Drives whole journeys through the scenes around a practice match and checks what the screens
 * show on the way. Each test first puts a lambda into FindingGame::Request, which begins a
 * PracticeMatch with the settings wanted, and then lets the search start, by touch or by
 * FindingGame::Start. From there PlayUntil runs the game until a condition holds or the time is
 * up, and TickFor lets a fixed time pass before the next tap. The lambda is taken out again at the
 * end, since Request is shared by the tests.
 */
#include "gameplay/GameController.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "practice/PracticeMatch.h"
#include "scenes/matchflow/FindingGame.h"
#include "scenes/matchflow/ProgressionPathPostGame.h"
#include "tests/practice/MatchClientTest.h"

namespace nimbrel::vexmoor::practice {
namespace {

using navigation::ChangeScene;
using navigation::SceneIsLoaded;
using tests::MatchClientTest;

// From the menu into a match, to its result and back, by nothing but touches.
TEST_F(MatchClientTest, TheRoadLeadsFromTheMenuThroughAMatchAndBack) {
  scenes::FindingGame::Request = [](int gameMode) {
    PracticeMatch::Begin({.Level = "Onboarding_solo", .GameMode = gameMode, .Seed = 9, .IsWatched = true});
  };
  ChangeScene::LoadMainMenu();
  TickFor(1);
  Tap(*Node::FindByName("Safe/Play"));
  TickFor(0.5);
  Tap(*Node::FindByName("Box/Solo"));
  ASSERT_TRUE(PlayUntil(3, [] { return SceneIsLoaded::FindingGame(); }));
  ASSERT_TRUE(PlayUntil(120, [] { return SceneIsLoaded::InGame(); }));
  EXPECT_TRUE(Screen::NeverSleeps) << "looking on is no sleep";
  const auto& result = model::Storage::Instance().GameStateData->Result;
  ASSERT_TRUE(PlayUntil(600, [&] { return result.has_value(); }));
  // The podium, then the screen of results.
  TickFor(4);
  // The place is remembered before the tap because the camera must stand still for as long as
  // InGame is loaded. Once that scene has gone, the condition below is true without asking the
  // camera.
  const Vector3 behindPodium = Camera::Main()->Owner().Position();
  Tap(*Node::FindByName("Podium/Next"));
  ASSERT_TRUE(PlayUntil(3, [&] {
    EXPECT_TRUE(!SceneIsLoaded::InGame() || Camera::Main()->Owner().Position() == behindPodium);
    return SceneIsLoaded::PostGame();
  }));
  // The crowns lie over everything else until they close.
  ASSERT_TRUE(PlayUntil(3, [] { return Node::FindByName("PostGame/Path")->IsActive(); }));
  ASSERT_TRUE(PlayUntil(15, [] { return Node::FindByName("PostGame/Next")->IsActive(); }));
  TickFor(0.5);
  Tap(*Node::FindByName("PostGame/Next"));
  EXPECT_TRUE(PlayUntil(3, [] { return SceneIsLoaded::MainMenu(); }));
  scenes::FindingGame::Request = nullptr;
}

TEST_F(MatchClientTest, ASlowConnectionIsSpokenOfAfterTheMatch) {
  using gameplay::GameController;
  // The slow pass comes last because the taps after the loop need its warning still open.
  for (const bool isSlow : {false, true}) {
    scenes::FindingGame::Request = [=](int gameMode) {
      PracticeMatch::Begin({.Level = {},
                            .GameMode = gameMode,
                            .Lag = {.OneWayLatency = std::chrono::milliseconds(isSlow ? 210 : 60)}});
    };
    model::Storage::Instance().Settings->NetworkDebugging.Set(isSlow);
    scenes::FindingGame::Start(0);
    ASSERT_TRUE(PlayUntil(60, [] { return GameController::Get() && GameController::Get()->IsSetUp(); }));
    const int end = GameController::Get()->GetGameConfig().CountDownFrames + 300;
    ASSERT_TRUE(PlayUntil(30, [=] { return GameController::Get()->GetCurrentFrame() >= end; }));
    const std::string& shown = Node::FindByName("Latency/1")->Get<Label>()->Text;
    EXPECT_TRUE(isSlow ? shown.starts_with("Ping: 2") : shown.empty()) << shown;
    // The match is left 300 frames after the countdown, long before it has a result of its own, so
    // one is put in by hand for the screens that follow.
    model::Storage::Instance().GameStateData->Result = {
        {}, GameController::Get()->GetGameSession()->GetPlayersInTeam(GameController::LocalPlayerTeam)};
    GameController::Get()->GotoPostLobby();
    ASSERT_TRUE(PlayUntil(3, [] { return SceneIsLoaded::PostGame(); }));
    TickFor(1);
    EXPECT_FALSE(SceneIsLoaded::IsLoaded("regionwarning")) << "the crowns come first";
    Node::FindComponent<scenes::ProgressionPathPostGame>()->Close();
    TickFor(0.1);
    EXPECT_EQ(SceneIsLoaded::IsLoaded("regionwarning"), isSlow);
  }
  // The first tap was meant for the results.
  for (const bool isOpen : {true, false}) {
    // The first pass taps Accept and expects the warning to stay; the second expects the same tap
    // to close it.
    Tap(*Node::FindByName("Box/Accept"));
    TickFor(0.6);
    EXPECT_EQ(SceneIsLoaded::IsLoaded("regionwarning"), isOpen);
  }
  EXPECT_TRUE(SceneIsLoaded::PostGame());
  scenes::FindingGame::Request = nullptr;
}

TEST_F(MatchClientTest, ASearchCanBeCalledOff) {
  scenes::FindingGame::Request = [](int gameMode) {
    PracticeMatch::Begin({.Level = {}, .GameMode = gameMode});
  };
  scenes::FindingGame::Start(0);
  TickFor(2);
  Tap(*Node::FindByName("Safe/Cancel"));
  EXPECT_TRUE(PlayUntil(3, [] { return SceneIsLoaded::MainMenu(); }));
  // Calling off must also take the game server module down, not just change the scene.
  EXPECT_EQ(network::GameServerModule::Get(), nullptr);
  scenes::FindingGame::Request = nullptr;
}

}  // namespace
}  // namespace nimbrel::vexmoor::practice
