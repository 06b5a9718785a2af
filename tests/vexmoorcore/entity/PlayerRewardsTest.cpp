/*
 * Checks the crowns a player earns and the search for the closest living player. The crowns are
 * tested first as separate tables for kills and placement, then as one sum while a match comes to
 * its end. The search runs on both the server and the client side, because their answers part once
 * a client has stopped hearing of the others.
 */
#include <gtest/gtest.h>

#include "support/TestMatch.h"

namespace {

using namespace nimbrel::tests;

TEST(PlayerRewards, CrownsFollowKillsAndPlacement) {
  const struct {
    int Mode;
    std::vector<int> ForKills, ForPlacement;  // from 0 on
  } cases[] = {{VornConfig::GameModeVornSolo, {0, 0, 1, 1, 2, 2, 3, 3, 3, 3}, {4, 3, 2, 1, 1, 0, 0}},
               {VornConfig::GameModeVornTeam, {0, 0, 0, 1, 1, 1, 2, 2, 3, 3}, {3, 2, 1, 0, 0, 0, 0}}};
  for (const auto& test : cases) {
    TestMatch match({0, 1}, TestRules(), TestMatch::Server, test.Mode);
    const VornPlayer& player = match.Player(0);
    // The index is the number of kills. Solo gives a crown for every second kill up to three,
    // while a team needs 3, 6 and 8 kills.
    for (std::size_t i = 0; i < test.ForKills.size(); ++i) {
      EXPECT_EQ(player.GetProgressionPathRatingKillsRewarded(static_cast<int>(i)), test.ForKills[i]) << i;
    }
    for (std::size_t i = 0; i < test.ForPlacement.size(); ++i) {
      EXPECT_EQ(player.GetProgressionPathRatingPlacementRewarded(static_cast<int>(i)), test.ForPlacement[i])
          << i;
    }
  }
}

TEST(PlayerRewards, ComeTogetherAtTheEnd) {
  TestMatch match({0, 1}, TestRules(), TestMatch::Server, VornConfig::GameModeVornSolo);
  VornPlayer& winner = match.Player(0);
  winner.GetScore().Kills = 3;
  EXPECT_EQ(winner.GetProgressionPathRatingRewarded(0), 1 + 4)
      << "a team's kills count once it has its placement";
  match.Player(1).Damage(match.State(1), 20, 0, VornLootType::Sword, {}, &match.State(0), 0);
  // The damage exceeds the victim's health, and the frame run here lets the match notice that only
  // one team is left.
  match.Run();
  EXPECT_FALSE(match.Session->ShouldUpdateSession());
  EXPECT_EQ(winner.GetProgressionPathRatingRewarded(0), 1 + 2 + 4);
  // The fourth kill raised the part for kills to 2, and first place gives 4. Disconnecting costs
  // the remaining crown, so 7 becomes 6.
  winner.SetDisconnected();
  EXPECT_EQ(winner.GetProgressionPathRatingRewarded(0), 2 + 4);
}

TEST(PlayerRewards, ClosestPlayersAreAliveAndHeardOf) {
  for (const auto side : {TestMatch::Server, TestMatch::Client}) {
    TestMatch match({0, 0, 0, 1}, TestRules(), side);
    match.Place(0, 0, 0);
    match.Place(1, 1, 0);
    match.Place(2, 3, 0);
    match.Place(3, 0.5, 0);
    // Gives the id of the player found, or -1 for nobody.
    const auto closest = [&](bool sameTeam, int tiles) {
      const VornPlayer* found =
          match.Player(0).GetClosestAlivePlayer(0, {}, 0, sameTeam, FixedMath::Create(tiles), false);
      return found ? found->GetId() : -1;
    };
    EXPECT_EQ(closest(true, 1000), 1);
    EXPECT_EQ(closest(false, 1000), 3);
    match.State(1).Health = 0;
    // The next mate is exactly 3 tiles away: the limit itself still counts, and 2 tiles find
    // nobody.
    EXPECT_EQ(closest(true, 3), 2);
    EXPECT_EQ(closest(true, 2), -1);
    match.Through(30);
    // A client that has heard nothing of the others for a second doesn't know where they are.
    EXPECT_EQ(closest(true, 1000), side == TestMatch::Client ? -1 : 2);
  }
}

}  // namespace
