/*
 * Warms a fight up for 30 frames, then requires 1800 more to leave the allocation count unchanged.
 */
#include <gtest/gtest.h>

#include "support/Allocations.h"
#include "support/TestFight.h"

namespace {

using namespace nimbrel::tests;

TEST(Fight, AsksForNoMemoryAfterItsFirstSecond) {
  TestFight fight;
  fight.Run(30);
  const std::size_t before = Allocations();
  fight.Run(30 * 60);
  EXPECT_EQ(Allocations(), before);
}

}  // namespace
