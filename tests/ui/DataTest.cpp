#include "platform/describe/SceneFiles.h"
#include "support/ClientTest.h"

namespace {
using nimbrel::tests::ClientTest;

// Names each unresolved reference, unknown field and missing asset of all scenes and templates.
TEST_F(ClientTest, ScenesAndTemplatesAreSound) {
  EXPECT_THAT(nimbrel::platform::SceneFiles::CheckAll(), testing::ElementsAre());
}

}  // namespace
