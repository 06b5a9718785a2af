#include <gtest/gtest.h>

#include "support/Allocations.h"
#include "support/TestFight.h"

namespace {

using namespace nimbrel::tests;

TEST(Fight, AsksForNoMemoryOnceItIsUnderWay) {
  TestFight fight;
  fight.Run(600);
  const std::size_t before = Allocations();
  constexpr int Seconds = 20;
  fight.Run(30 * Seconds);
  // What grows with the match, such as the logs of the players' inputs, doubles its room now and then.
  EXPECT_LT(Allocations() - before, Seconds);
}

}  // namespace
