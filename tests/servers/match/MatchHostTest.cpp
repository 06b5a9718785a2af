#include "servers/match/MatchHost.h"

#include <gtest/gtest.h>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "netplay/GameData.h"
#include "support/Paths.h"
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

// Twelve bots on each of the maps: whoever wants to get somewhere gets ahead within seconds.
TEST(MatchHost, NobodyPushesAtAWallForLong) {
  const auto rules =
      nimbrel::netplay::LoadVornConfig(nimbrel::tests::SourceText("data/config/vornGameConfig.json"), true);
  for (const LevelConfig& level : rules->Levels) {
    if (level.Onboarding || level.GameMode < 0) continue;
    for (int seed = 1; seed <= 4; ++seed) {
      MatchHost match(rules, std::make_shared<QuestConfig>(), level, level.GameMode, seed,
                      CreateLobby(*rules, level, level.GameMode, seed));
      struct Stop {
        Vector2D Place;
        int Pushed = 0;  // frames
      };
      std::vector<Stop> stops(match.GetSession().GetAllPlayers().size());
      while (!match.IsOver()) {
        match.Step();
        for (VornPlayer* player : match.GetSession().GetAllPlayers()) {
          Stop& stop = stops[static_cast<std::size_t>(player->GetId())];
          const VornPlayerState& state = player->GetCurrentState();
          if (!VornPlayer::IsAlive(state) || state.Position.SqrDistance(stop.Place) > FixedMath::One) {
            stop = {state.Position};
          } else if (player->GetLastInput().JoystickStrength > 0) {
            ASSERT_LT(++stop.Pushed, 300) << level.Name << ", seed " << seed << ": " << player->ToString()
                                          << " at " << stop.Place.ToString();
          }
        }
      }
    }
  }
}

}  // namespace
