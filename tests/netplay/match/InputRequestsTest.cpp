#include "netplay/match/InputRequests.h"

#include <gtest/gtest.h>

namespace {

using namespace nimbrel::netplay;
using nimbrel::vexmoorcore::VornInput;

TEST(SetInputJoystick, RoundsDown) {
  struct Case {
    float X, Y;
    int Strength, Rotation;
  };
  for (const Case& c : {Case{0, 0, 0, 0},
                        {1, 0, 7, 0},
                        {0, 1, 7, 16},
                        {-1, 0, 7, 32},
                        {0, -1, 7, 48},
                        {0.5f, 0, 3, 0},
                        {1, -1e-9f, 7, 0}}) {
    VornInput input;
    SetInputJoystick(input, c.X, c.Y, false, VornInput::MaxStrengthNumber);
    EXPECT_EQ(input.JoystickStrength, c.Strength) << c.X << " " << c.Y;
    EXPECT_EQ(input.JoystickRotation, c.Rotation) << c.X << " " << c.Y;
  }
  VornInput aim;
  SetInputJoystick(aim, 0.5f, 0, true, VornInput::MaxAttackStrengthNumber);
  EXPECT_EQ(aim.AttackJoystickStrength, 15);
}

TEST(InputRequests, TravelInOneInput) {
  InputRequests requests;
  for (const auto& [frame, accepted] : {std::pair(29, false), {30, true}, {59, false}, {60, true}}) {
    EXPECT_EQ(requests.SetChatToSubmitNextFrame(5, frame, frame), accepted) << frame;
  }
  requests.LocalPing(-12, 40);
  VornInput first, second;
  requests.MoveInto(first);
  requests.MoveInto(second);
  EXPECT_EQ(first.ChatParameter, 60);
  EXPECT_TRUE(first.HasPing);
  EXPECT_EQ(first.PingX, -12);
  EXPECT_TRUE(second.NoInput());
}

}  // namespace
