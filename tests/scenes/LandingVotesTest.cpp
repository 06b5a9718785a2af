#include "scenes/matchflow/LandingVotes.h"

#include <gmock/gmock.h>

#include "scenes/matchflow/MapTipsScene.h"

namespace nimbrel::vexmoor::scenes {
namespace {

using hux::Vector2D;
using netplay::gameserver::LobbyState;
using testing::ElementsAre;
using namespace std::chrono_literals;

netplay::gameserver::PlayerLobbyState Player(int identity, int team, int x = 0, int y = 0) {
  return {.identity = identity, .team = team, .spawnPositionX = x << 16, .spawnPositionY = y << 16};
}

TEST(LandingVotes, AWishJoinsTheNearestOfSomebodyElse) {
  LandingVotes votes;
  EXPECT_TRUE(votes.Set(1, Vector2D::Tiles(30, 0)));
  EXPECT_TRUE(votes.Set(2, Vector2D::Tiles(0, 30)));
  EXPECT_TRUE(votes.Set(0, Vector2D::Tiles(1, 1)));
  EXPECT_FALSE(votes.Set(0, Vector2D::Tiles(2, 2)));
  EXPECT_EQ(votes.FindNear(0, {}, 50), Vector2D::Tiles(0, 30)) << "the later of two that are as near";
  EXPECT_EQ(votes.FindNear(0, Vector2D::Tiles(5, 0), 50), Vector2D::Tiles(30, 0));
  EXPECT_EQ(votes.FindNear(0, {}, 30), std::nullopt) << "as far as it may not be";
  EXPECT_EQ(votes.FindNear(0, {}, 30.1f), Vector2D::Tiles(0, 30));

  EXPECT_EQ(votes.FindWinner(Vector2D::Tiles(30, 30)), 1) << "the first of two that are as near";
  EXPECT_EQ(votes.FindWinner(Vector2D::Tiles(3, 3)), 0);
  EXPECT_EQ(LandingVotes().FindWinner({}), std::nullopt);
}

TEST(LandingVotes, ATeamLandsInItsMiddleAndEachOtherOneWhereItsLastPlayerDoes) {
  const LobbyState lobby{.players = {Player(0, 0, 30, 0), Player(1, 0, 33, 3), Player(2, 0, 36, 0),
                                     Player(3, 1, 1, 1), Player(4, 1, 2, 2), Player(5, 2, 7, 7)}};
  const Landings landings = Landings::Of(lobby, 0);
  EXPECT_EQ(landings.Own, Vector2D::Tiles(33, 1));
  EXPECT_THAT(landings.Enemies, ElementsAre(Vector2D::Tiles(7, 7), Vector2D::Tiles(2, 2)));
  EXPECT_EQ(Landings::Of(lobby, 2).Own, Vector2D::Tiles(7, 7)) << "alone";
  EXPECT_EQ(Landings::Of(lobby, 5).Own, std::nullopt);
}

TEST(LandingVotes, MatesAreCountedByIdentityWithoutOneself) {
  const LobbyState lobby{.players = {Player(8, 2), Player(6, 2), Player(7, 2), Player(1, 0)}};
  EXPECT_EQ(GetMateIndex(lobby, 2, 7, 6), 0);
  EXPECT_EQ(GetMateIndex(lobby, 2, 7, 8), 1);
  EXPECT_EQ(GetMateIndex(lobby, 2, 7, 7), std::nullopt);
  EXPECT_EQ(GetMateIndex(lobby, 2, 7, 1), std::nullopt);
}

TEST(LandingVotes, TimeThatHasPassedIsNotShownAgain) {
  EXPECT_EQ(MapTipsScene::GetVoteTimeLeft(10000, 2500ms), 7);
  EXPECT_EQ(MapTipsScene::GetVoteTimeLeft(9000, 0ms), 9);
  EXPECT_EQ(MapTipsScene::GetVoteTimeLeft(9000, 12s), 0);
}

}  // namespace
}  // namespace nimbrel::vexmoor::scenes
