/*
 * Plays the time between finding a match and its beginning, when the map is shown and a place can
 * be chosen, against a host in the same process. The fixture puts PracticeMatch in place of the
 * request for a match, so FindMatch leads to the map without any server. From there the tests go
 * three ways: the vote decides where the team starts, the host vanishes, or the level is unknown
 * to the game.
 */
#include <algorithm>

#include "config/Config.h"
#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "model/GameStateData.h"
#include "navigation/ChangeScene.h"
#include "practice/PracticeMatch.h"
#include "scenes/matchflow/FindingGame.h"
#include "scenes/matchflow/MapTipsScene.h"
#include "scenes/matchflow/MinimapVoteClicker.h"
#include "tests/practice/MatchClientTest.h"
#include "ui/ModalDialogue.h"
#include "utils/MathUtil.h"

namespace nimbrel::vexmoor::practice {
namespace {

using gameplay::ShownMatch;
using hux::Vector2D;
using model::Storage;
using navigation::SceneIsLoaded;
using network::GameServerModule;
using scenes::MapTipsScene;
using scenes::MinimapVoteClicker;

class VoteTest : public tests::MatchClientTest {
 protected:
  VoteTest() {
    // Request is static and outlives the test, which is why the destructor takes it back. The seed
    // is the same for each match.
    scenes::FindingGame::Request = [](int gameMode) {
      PracticeMatch::Begin({.Level = {}, .GameMode = gameMode, .Seed = 8});
    };
  }
  ~VoteTest() override { scenes::FindingGame::Request = nullptr; }

  void FindMatch(int gameMode) {
    scenes::FindingGame::Start(gameMode);
    ASSERT_TRUE(PlayUntil(60, [] { return Node::FindComponent<MapTipsScene>() != nullptr; }));
    TickFor(0.5);
  }
  static const hux::HuxTileContainer& GetTiles() {
    // The level comes from the state of the match, so this is of use only after FindMatch.
    return config::Config::Instance()
        ->VornGameConfig->GetLevelConfig(Storage::Instance().GameStateData->Settings.CurrentLevel)
        ->LevelTiles;
  }
  // Where that place of the level is on the screen.
  static void TapMap(Vector2 place) {
    const Node& map = Node::FindComponent<MinimapVoteClicker>()->Owner();
    const auto& tiles = GetTiles();
    // The place is in tiles from the middle of the map. On a map of 60 by 60 tiles shown 600 wide,
    // 20 tiles are 20 / 30 of the half width of 300, which is 200 from the middle.
    const Vector2 local = place / (Vector2(tiles.Width, tiles.Height) * 0.5f) * map.Size() * 0.5f;
    Input::Tap(Vector2(map.ToWorld(Vector3(local, 0))));
    Engine::Tick(0.01);
  }
};

TEST_F(VoteTest, TheMatchBeginsWhereTheTeamChose) {
  FindMatch(vexmoorcore::VornConfig::GameModeVornTeam);
  const auto& map = *Node::FindComponent<MinimapVoteClicker>();
  const float tile = map.Owner().Size().x / static_cast<float>(GetTiles().Width);
  // The distance of the first child from the middle of its container, turned into tiles, must be
  // the radius of the first eye.
  EXPECT_NEAR(glm::length(map.stormContainer->Child(0).LocalPosition()) / tile,
              Storage::Instance().GameStateData->LobbyState->firstEyeRadius, 0.1)
      << "the storm's edge";
  TapMap({20, -12});
  const auto votes = Node::FindComponent<scenes::LandmarkPool>();
  ASSERT_NE(votes, nullptr);
  // Get is asked first, since there may be no match to show yet.
  ASSERT_TRUE(PlayUntil(30, [] { return ShownMatch::Get() && ShownMatch::Get()->IsSetUp(); }));
  for (const auto* player : ShownMatch::CachedLocalTeamPlayers) {
    const Vector2D start = player->GetCurrentState().Position;
    EXPECT_LT(hux::FixedMath::ToFloat(start.Distance(Vector2D::Tiles(20, -12))), 12);
  }
  const Vector2 shown(gameplay::FollowPlayer::Instance->Owner().Position());
  // The view has to begin on the centre of a key shrine; 0.01 only allows for rounding.
  const auto isShown = [&](const vexmoorcore::ShrineConfig& shrine) {
    return glm::distance(shown, utils::MathUtil::ToVector2(shrine.ShrineCenter)) < 0.01f;
  };
  EXPECT_TRUE(std::ranges::any_of(ShownMatch::Get()->GetLevelConfig().KeyShrineConfigs, isShown));
}

TEST_F(VoteTest, ALostServerLeadsBackToTheMenuWhichSaysSoOnce) {
  FindMatch(vexmoorcore::VornConfig::GameModeVornSolo);
  Node::FindComponent<PracticeMatch>()->Owner().Destroy();
  // Both waits together set the time: the menu must not come within the first 12 seconds, but
  // within the 5 after them.
  EXPECT_FALSE(PlayUntil(12, [] { return SceneIsLoaded::MainMenu(); }));
  ASSERT_TRUE(PlayUntil(5, [] { return SceneIsLoaded::MainMenu(); }));
  EXPECT_TRUE(ui::ModalDialogue::DialogueExists());
  EXPECT_EQ(GameServerModule::Get(), nullptr);
  // The flag must be down again by the time the menu has spoken, or it could say so a second time.
  EXPECT_FALSE(Storage::Instance().GameStateData->DisconnectedWhileInMapVoting);
}

TEST_F(VoteTest, WhoeverDoesNotKnowTheMapIsToldToUpdateAndKeepsNoPlace) {
  auto& known = const_cast<vexmoorcore::VornConfig&>(*config::Config::Instance()->VornGameConfig).Levels;
  std::remove_reference_t<decltype(known)> levels;
  // Leaves the shared config without levels and keeps them here. This has to come before
  // FindMatch, and the second swap gives them back, since later tests use the same config.
  levels.swap(known);
  FindMatch(vexmoorcore::VornConfig::GameModeVornSolo);
  const auto* const host = Node::FindComponent<PracticeMatch>();
  ASSERT_TRUE(PlayUntil(30, [] { return ui::ModalDialogue::DialogueExists(); }));
  EXPECT_EQ(Node::FindComponent<ui::ModalDialogue>()->BodyText->Owner().Get<Localize>()->Term(),
            "UPDATE/BODY");
  // The host runs on and must soon give the player's place to a bot, while the dialogue is still
  // open.
  EXPECT_TRUE(PlayUntil(1, [&] { return host->GetHostSession()->GetPlayer(0)->IsControlledByBot(); }));
  ui::ModalDialogue::DestroyDialogueInstance();
  EXPECT_TRUE(PlayUntil(3, [] { return SceneIsLoaded::MainMenu(); }));
  levels.swap(known);
  // Exactly this one error: any further one would fail the test.
  EXPECT_THAT(TakeErrors(), testing::ElementsAre(testing::HasSubstr("No match without its level")));
}

}  // namespace
}  // namespace nimbrel::vexmoor::practice
