#include "practice/PracticeMatch.h"

#include <gtest/gtest.h>

#include "gameplay/hud/MatchAnnouncer.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/match/EventPresenter.h"
#include "model/Storage.h"
#include "platform/scene/Scenes.h"
#include "tests/practice/MatchClientTest.h"

namespace nimbrel::vexmoor::practice {
namespace {

using gameplay::GameController;
using model::Storage;

class PracticeMatches : public tests::MatchClientTest {
 protected:
  void Enter(std::int64_t seed) {
    Handle<PracticeMatch> match = &PracticeMatch::Begin({.Level = "Onboarding_solo",
                                                         .Seed = seed,
                                                         .IsWatched = true,
                                                         .Latency = std::chrono::milliseconds(60)});
    ASSERT_TRUE(PlayUntil(120, [&] { return match->IsReady(); }));
    Scenes::Load("ingame", LoadMode::Single);
    ASSERT_TRUE(PlayUntil(5, [] { return GameController::Get() && GameController::Get()->IsSetUp(); }));
  }
};

TEST_F(PracticeMatches, OneIsPlayedToItsEnd) {
  Enter(3);
  ASSERT_TRUE(PlayUntil(600, [] { return Storage::Instance().GameStateData->Result.has_value(); }));
  EXPECT_GE(Storage::Instance().GameStateData->Result->Event.TeamPlacement, 0);
}

TEST_F(PracticeMatches, TellTheirPlayerWhatHappensToIt) {
  Enter(3);
  PlayUntil(1, [] { return false; });
  const GameController& match = *GameController::Get();
  const auto players = match.GetGameSession()->GetAllPlayers();
  const auto enemy = std::ranges::find_if(
      players, [](const auto* one) { return one->Info.Team != GameController::LocalPlayerTeam; });
  ASSERT_NE(enemy, players.end());

  match.Events->HandleServerEvent(vexmoorcore::WeaponHitEvent{.WeaponId = vexmoorcore::VornLootType::Storm,
                                                              .HpDamage = 1,
                                                              .TargetId = GameController::LocalPlayerId});
  EXPECT_TRUE(match.Announcer->AnnounceStormWarning->IsActive());

  match.Events->HandleServerEvent(vexmoorcore::ShrineActivatedEvent{});
  PlayUntil(1, [] { return false; });
  EXPECT_TRUE(match.Hud->MapButtonNotification->IsActive());

  match.Events->HandleServerEvent(
      vexmoorcore::VornPlayerKilledEvent{.VictimId = GameController::LocalPlayerId,
                                         .KillerId = (*enemy)->GetId(),
                                         .KilledBy = vexmoorcore::VornLootType::Greatsword});
  EXPECT_TRUE(match.KillScreen->IsActive());
  EXPECT_EQ(match.KillScreen->KillerName->Text, (*enemy)->Info.Name);
  EXPECT_TRUE(PlayUntil(6, [&] { return !match.KillScreen->IsActive(); }));
}

TEST_F(PracticeMatches, LeftAtAnyMomentNothingStays) {
  std::size_t objects = 0;
  for (const int seconds : {1, 25, 3, 12}) {
    Enter(5);
    PlayUntil(seconds, [] { return false; });
    Provide("scenes/nothing.json", R"({"Objects": [{"Name": "Nothing"}]})");
    Scenes::Load("nothing", LoadMode::Single);
    TickFor(1);
    EXPECT_EQ(GameController::Get(), nullptr);
    if (objects != 0) {
      EXPECT_EQ(Object::Count(), objects) << "after " << seconds << " s";
    }
    objects = Object::Count();
  }
}

}  // namespace
}  // namespace nimbrel::vexmoor::practice
