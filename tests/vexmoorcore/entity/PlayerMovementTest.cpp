#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/TestMatch.h"

namespace {

using namespace nimbrel::tests;

constexpr VornInput East{.JoystickStrength = VornInput::MaxStrengthNumber};

TEST(PlayerMovement, GathersSpeedByInertiaAndMovesOneFrameLater) {
  TestMatch match({0, 1});
  match.Place(0, 0, 0);
  match.Through(0);
  match.Hold(0, East);
  struct Moment {
    int Frame;
    Fixed X, Speed;
  };
  // The first frame turns half a tile per second into a little more: direction and length are both rounded.
  for (const auto& [frame, x, speed] :
       {Moment{1, 0, 32792}, {2, 983, 65584}, {8, 27541, 262080}, {10, 43265, 262080}}) {
    match.Through(frame);
    EXPECT_EQ(match.State(0).Position.X, x) << "frame " << frame;
    EXPECT_EQ(match.State(0).Velocity.X, speed) << "frame " << frame;
  }
}

}  // namespace
