#include "network/Together.h"

#include "network/PartyModule.h"
#include "network/SocialServerModule.h"
#include "support/ModelTest.h"

namespace {
using namespace nimbrel::vexmoor;

class TogetherTest : public nimbrel::tests::ModelTest {};

// As when the game ends, and a screen still wants to say goodbye.
TEST_F(TogetherTest, NobodyIsMadeWhereNothingWakes) {
  network::SocialServerModule::Instance().Owner().SetActive(false);
  EXPECT_THROW(network::PartyModule::Instance(), nimbrel::platform::MissingReference);
}

}  // namespace
