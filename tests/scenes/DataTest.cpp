#include "platform/describe/SceneFiles.h"
#include "scenes/Components.h"
#include "support/ClientTest.h"

namespace {
using nimbrel::tests::ClientTest;

// Names each unresolved reference, unknown field and missing asset of all scenes and templates.
TEST_F(ClientTest, ScenesAndTemplatesAreSound) {
  nimbrel::vexmoor::scenes::RegisterClient();
  EXPECT_THAT(nimbrel::platform::SceneFiles::CheckAll(), testing::ElementsAre());
}

}  // namespace
