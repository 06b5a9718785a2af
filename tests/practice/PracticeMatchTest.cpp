#include "practice/PracticeMatch.h"

#include <gtest/gtest.h>

#include "gameplay/match/GameController.h"
#include "model/Storage.h"
#include "platform/describe/SceneFiles.h"
#include "platform/device/Device.h"
#include "platform/draw/DrawList.h"
#include "platform/draw/Drawing.h"
#include "platform/scene/Scenes.h"
#include "platform/scene/Time.h"
#include "scenes/Components.h"
#include "tests/support/ClientTest.h"

namespace nimbrel::vexmoor::practice {
namespace {

using gameplay::GameController;
using model::Storage;

constexpr double Frame = 1.0 / 30;

// Matches as the game plays them, on its own clock and without drawing.
class PracticeMatches : public tests::ClientTest {
 protected:
  PracticeMatches() {
    scenes::RegisterClient();
    Engine::Draw = [] { Drawing::Next().Clear(); };
    Device::UtcClock = [] {
      return Device::Moment(std::chrono::seconds(1'766'491'200)) +
             std::chrono::duration_cast<Device::Moment::duration>(
                 std::chrono::duration<double>(Time::RealSinceStart()));
    };
    SceneFiles::Template("Match/Camera")->Copy().KeepAlive();
    Storage::Instance().PlayerAccount->SetIdentity("me", "token");
  }

  template <class Done>
  bool PlayUntil(int seconds, const Done& isDone) {
    for (int i = 0; i < 30 * seconds; ++i) {
      if (isDone()) return true;
      Engine::Tick(Frame);
    }
    return false;
  }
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
