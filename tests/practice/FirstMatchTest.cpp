#include <algorithm>
#include <cstdlib>

#include "config/Config.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/GameController.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/QuickChat.h"
#include "model/GameStateData.h"
#include "model/VexAnalytics.h"
#include "navigation/ChangeScene.h"
#include "practice/Newcomer.h"
#include "practice/PracticeMatch.h"
#include "services/Analytics.h"
#include "tests/practice/MatchClientTest.h"

namespace nimbrel::vexmoor::practice {
namespace {

using gameplay::GameController;
using gameplay::MatchControls;
using gameplay::OnboardingInGameController;
using model::Storage;
using navigation::SceneIsLoaded;
using testing::ElementsAre;
using Step = OnboardingInGameController::FirstGameState;

class FirstMatchTest : public tests::MatchClientTest {
 protected:
  FirstMatchTest() {
    struct Recorder : services::Analytics {
      std::vector<std::string>& Said;
      explicit Recorder(std::vector<std::string>& said) : Said(said) {}
      void LogEvent(std::string_view name, const Parameters&) override {
        if (name.starts_with("onboarding_") || name.starts_with("received_")) Said.emplace_back(name);
      }
    };
    services::Analytics::Provide(std::make_unique<Recorder>(Said));
    services::BaseAnalyticCall::Run = {};
    Storage::Instance().PlayerAccount->GamesPlayed.Set(0);
  }
  ~FirstMatchTest() override { services::Analytics::Provide(nullptr); }

  void Enter(std::int64_t seed) {
    Handle<PracticeMatch> match = &PracticeMatch::Begin({.Level = "Onboarding_solo", .Seed = seed});
    ASSERT_TRUE(PlayUntil(120, [&] { return match->IsReady(); }));
    Scenes::Load("ingame", LoadMode::Single);
    ASSERT_TRUE(PlayUntil(5, [] { return GameController::Get() && GameController::Get()->IsSetUp(); }));
  }
  // The one that everybody plays. FIRST_MATCH=7 tries another.
  static std::int64_t GetSeed() {
    if (const char* const wanted = std::getenv("FIRST_MATCH")) return std::atoi(wanted);
    const auto& levels = config::Config::Instance()->VornGameConfig->Levels;
    return std::ranges::find(levels, "Onboarding_solo", &vexmoorcore::LevelConfig::Name)->CustomSeed;
  }
  static const OnboardingInGameController& Tutorial() {
    return *Node::FindComponent<OnboardingInGameController>();
  }
  static bool PlayUntilStep(int seconds, Step step) {
    return PlayUntil(seconds, [&] { return Tutorial().GetState() == step; });
  }
  static bool IsShown(const char* name) {
    const Node* const node = Node::FindByName(name);
    return node && node->IsActive();
  }
};

TEST_F(FirstMatchTest, EachHintWaitsUntilTheOneBeforeIsFollowed) {
  Enter(GetSeed());
  TickFor(0.1);
  EXPECT_THAT(TakeSaid(),
              ElementsAre("onboarding_construct_syn", "onboarding_connected_gameserver",
                          "onboarding_received_game_udp", "received_game_udp_0_CONNECT",
                          "received_game_udp_1_LOBBY_STATE", "received_game_udp_2_UPDATE_PLAYER_COUNT",
                          "received_game_udp_3_LOBBY_STATE", "received_game_udp_4_GAME_STATE_CHANGE",
                          "onboarding_got_start_message", "onboarding_1_game"));
  EXPECT_FALSE(IsShown("Display/Safe"));
  ASSERT_TRUE(PlayUntilStep(10, Step::ShowingHoldDevice));
  EXPECT_TRUE(IsShown("Thumbs/HoldDeviceLikeThis(Clone)"));
  ASSERT_TRUE(PlayUntilStep(5, Step::ShowingMovePlayer));
  EXPECT_FALSE(IsShown("Thumbs/HoldDeviceLikeThis(Clone)"));
  // Whoever reads on isn't disturbed.
  EXPECT_FALSE(PlayUntilStep(30, Step::ShowAttackMovement));
  EXPECT_TRUE(IsShown("Thumbs/LearnToMove(Clone)"));
  EXPECT_FALSE(IsShown("PadArea/Knob"));
  EXPECT_EQ(GameController::Get()->GetLocalMainPlayer()->GetScore().Deaths, 0);
  MatchControls::Autopilot = [](auto&, vexmoorcore::VornInput& input) { input.JoystickStrength = 7; };
  ASSERT_TRUE(PlayUntilStep(3, Step::ShowingAttackMovement));
  EXPECT_TRUE(IsShown("PadArea/Knob"));
  EXPECT_FALSE(IsShown("Primary/Face"));
  MatchControls::Autopilot = [](auto& session, vexmoorcore::VornInput& input) {
    input.PrimaryAttackButton = session.GetFrameCounter() % 8 < 2;
  };
  ASSERT_TRUE(PlayUntilStep(3, Step::ShowEverything));
  MatchControls::Autopilot = nullptr;
  EXPECT_TRUE(IsShown("Primary/Face"));
  EXPECT_FALSE(IsShown("Thumbs/LearnToAttack(Clone)"));
  TickFor(2.5);
  EXPECT_TRUE(IsShown("Display/Safe"));
  EXPECT_TRUE(IsShown("Calls/StartSolo"));
  EXPECT_THAT(TakeSaid(),
              ElementsAre("onboarding_showing_holding_device", "onboarding_showing_move_tutorial",
                          "onboarding_first_session_did_move", "onboarding_showing_attack_tutorial",
                          "onboarding_first_session_primary_attack", "onboarding_showing_full_ui"));

  Engine::Pause(true);
  Engine::Pause(false);
  GameController::Get()->OnServerLost();
  GameController::Get()->OnServerLost();
  EXPECT_THAT(TakeSaid(), ElementsAre("onboarding_first_session_paused",
                                      "onboarding_first_session_disconnected", "onboarding_disconnected"));
}

// Some servers give a newcomer mates.
TEST_F(FirstMatchTest, AMateWhoIsStruckSaysSo) {
  Enter(GetSeed());
  const auto& players = GameController::Get()->GetGameSession()->GetAllPlayers();
  vexmoorcore::VornPlayer& other = *players[players[0]->GetId() == GameController::LocalPlayerId];
  const auto& host = *Node::FindComponent<PracticeMatch>()->GetHostSession();
  MatchControls::Autopilot = [](auto& session, vexmoorcore::VornInput& input) {
    input.PrimaryAttackButton = session.GetFrameCounter() % 8 < 2;
  };
  const auto& bubbles = *gameplay::Displays().ChatOptions->ChatPromptPool;
  auto& self = host.GetPlayer(GameController::LocalPlayerId)->GetCurrentState();
  const auto speaks = [&, start = self.Position] {
    // Each blow is a step towards whom it meets: in the end into the deep water, where nobody strikes.
    self.Position = start;
    auto& its = host.GetPlayer(other.GetId())->GetCurrentState();
    its.Position = self.Position + hux::Vector2D::FromDoubles(0.8, 0);
    its.Health = host.GetConfig().MaxHealth;
    return bubbles.IsVisualizerWithKeyActive(gameplay::VisualizerKey(&other));
  };
  EXPECT_FALSE(PlayUntil(20, speaks)) << "an enemy";
  other.Info.Team = GameController::LocalPlayerTeam;
  EXPECT_TRUE(PlayUntil(5, speaks));
}

TEST_F(FirstMatchTest, WhoFollowsTheHintsEndsAmongTheFirstThree) {
  const Newcomer newcomer;
  Enter(GetSeed());
  const auto& result = Storage::Instance().GameStateData->Result;
  ASSERT_TRUE(PlayUntil(900, [&] { return result.has_value(); }));
  EXPECT_LT(result->Event.TeamPlacement, 3);
  const auto score = result->Event.MainPlayerScore.value_or(vexmoorcore::PlayerScore{});
  std::printf("match %d: place %d after %d s, %d knock-outs, %d deaths\n", static_cast<int>(GetSeed()),
              result->Event.TeamPlacement + 1, GameController::Get()->GetCurrentFrame() / 30, score.Kills,
              score.Deaths);
}

}  // namespace
}  // namespace nimbrel::vexmoor::practice
