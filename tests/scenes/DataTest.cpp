#include <filesystem>

#include "platform/loading/SceneFiles.h"
#include "scenes/Components.h"
#include "support/ClientTest.h"

namespace {
using namespace nimbrel;

class SceneFilesTest : public tests::ClientTest {};

// Names each unresolved reference, unknown field and missing asset of all scenes and templates.
TEST_F(SceneFilesTest, ScenesAndTemplatesAreSound) {
  vexmoor::scenes::RegisterClient();
  EXPECT_THAT(platform::SceneFiles::CheckAll(), testing::ElementsAre());
}

// Screens that don't would take each other's buttons for their own.
TEST_F(SceneFilesTest, EveryScreenHasAPlaceInTheOrder) {
  const std::string order = tests::SourceText("data/scenes/order.json");
  for (const auto& file : std::filesystem::directory_iterator(tests::SourcePath("data/scenes"))) {
    const std::string name = file.path().stem().string();
    if (name == "order") continue;
    EXPECT_THAT(order, testing::HasSubstr('"' + name + '"'));
  }
}

}  // namespace
