#include "servers/match/MatchHost.h"

#include <gtest/gtest.h>

#include "support/TestRules.h"

namespace {

using namespace nimbrel::vexmoorcore;
using nimbrel::servers::CreateLobby;
using nimbrel::servers::MatchHost;

// The hash of every frame until the match is over.
std::vector<std::uint64_t> Play(std::shared_ptr<const VornConfig> rules, int gameMode, std::int64_t seed) {
  const LevelConfig& level = *rules->GetLevelConfig(1);
  MatchHost match(rules, std::make_shared<QuestConfig>(), level, gameMode, seed,
                  CreateLobby(*rules, level, gameMode, seed));
  std::vector<std::uint64_t> hashes;
  while (!match.IsOver() && hashes.size() < 10000) {
    match.Step();
    hashes.push_back(match.GetSession().GetStateHash());
  }
  const VornSession& session = match.GetSession();
  std::vector<int> placements;
  for (int team = 0; team < rules->GameModeConfigs[static_cast<std::size_t>(gameMode)].NumberOfTeams;
       ++team) {
    placements.push_back(session.GetTeamPlacement(team));
  }
  EXPECT_EQ(std::count(placements.begin(), placements.end(), -1), 0) << "every team has its placement";
  return hashes;
}

TEST(MatchHost, OneSeedGivesOneMatchToItsEnd) {
  // The storm leaves no place where the last bots could stand and strike at each other from too far away.
  const auto rules = nimbrel::tests::TestRules([](VornConfig& rules) {
    rules.EyeOfTheStormSteps.push_back({60, 300, 0, 60});
  });
  for (int gameMode : {VornConfig::GameModeVornSolo, VornConfig::GameModeVornTeam}) {
    const auto first = Play(rules, gameMode, 5);
    EXPECT_EQ(first, Play(rules, gameMode, 5));
    EXPECT_NE(first, Play(rules, gameMode, 6));
  }
}

}  // namespace
