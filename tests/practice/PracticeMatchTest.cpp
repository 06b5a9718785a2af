#include "practice/PracticeMatch.h"

#include <gtest/gtest.h>

#include "gameplay/match/GameController.h"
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
