/*
 * Pauses and resumes the app with the clock moved in between, and checks that the softrestart
 * scene is loaded only after more than two hours away. The Singularity has to outlive scene
 * changes, since it is what measures the pause.
 */
#include "navigation/ChangeScene.h"
#include "navigation/Singularity.h"
#include "platform/loading/Scenes.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel::vexmoor;
using navigation::Singularity;
using testing::ElementsAre;

class SingularityTest : public nimbrel::tests::ModelTest {};

TEST_F(SingularityTest, StartsAnewAfterHoursAway) {
  struct Reporter : services::CrashReports {
    std::vector<std::string>& Said;
    explicit Reporter(std::vector<std::string>& said) : Said(said) {}
    void Log(std::string_view line) override { Said.emplace_back(line); }
  };
  services::CrashReports::Provide(std::make_unique<Reporter>(Said));
  // Both scenes are provided empty, so that loading them finds a file.
  for (const char* name : {"menu", "softrestart"})
    Provide(fmt::format("scenes/{}.json", name), R"({"Objects": []})");
  Singularity& singularity = Singularity::Instance();
  Engine::Tick(0.1);
  Scenes::Load("menu", LoadMode::Single);
  Engine::Tick(0.1);
  EXPECT_EQ(&Singularity::Instance(), &singularity);
  // The limit itself is still fine: 7200 s change nothing, 7201 s restart.
  for (const auto& [pause, restarts] :
       {std::pair{std::chrono::seconds(7200), false}, {std::chrono::seconds(7201), true}}) {
    Engine::Pause(true);
    Clock.Advance(pause);
    Engine::Pause(false);
    // The scene is looked for only after a tick, which gives the load time to happen.
    Engine::Tick(0.1);
    EXPECT_EQ(navigation::SceneIsLoaded::IsLoaded("softrestart"), restarts);
    EXPECT_THAT(TakeSaid(), ElementsAre("Pause app", "Unpause app"));
  }
  services::CrashReports::Provide(nullptr);
}

}  // namespace
