/*
 * Checks that player inputs and player records come back from a bit stream as they were written,
 * with the exact bits of the inputs spelled out. An input is written against its predecessor, so
 * the reader has to go through them in the same order and pass the same predecessor. The remaining
 * tests cover what counts as idle, the text form, and the conversion between directions and 64
 * rotations.
 */
#include "engine/vexmoorcore/io/VornInput.h"

#include <gtest/gtest.h>

#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/entity/VornPlayerInfo.h"
#include "vexmoorcore/Bits.h"

namespace nimbrel::vexmoorcore {
namespace {

// Each input is a change against the one before. Several stand behind their count, as in a player's record.
TEST(VornInput, TravelsAsChanges) {
  VornInput run;
  run.JoystickStrength = 7;
  run.JoystickRotation = 8;
  run.AttackJoystickStrength = 31;
  run.AttackJoystickRotation = 12;
  run.PrimaryAttackButton = true;
  VornInput release = run;
  release.AttackJoystickStrength = release.AttackJoystickRotation = 0;
  release.PrimaryAttackButton = false;
  release.Chat = VornChatType::PICK_UP;
  release.ChatParameter = VornLootType::Sword;
  release.HasPing = true;
  release.PingX = -20;
  release.PingY = 7;
  VornInput unping = run;
  unping.RemovePing = true;

  struct Case {
    std::vector<VornInput> Inputs;
    const char* Bits;
  };
  // The last row adds up from the others: 3 bits for the count, 32 for run against nothing, as in
  // the second row, and 7 for unping against run.
  const Case cases[] = {
      {{VornInput{}}, "32 00000000"},
      {{run}, "32 273e1300"},
      {{run, run, release}, "106 3ef1990048000490de2f3414c001"},
      {{run, unping}, "42 3af199000002"},
  };
  for (const Case& row : cases) {
    HuxBitStream stream;
    const int count = static_cast<int>(row.Inputs.size());
    if (count > 1) stream.WriteIntFixedBits(count, 3, false);
    const VornInput* previous = nullptr;
    // Taken after the count, which BitsRequired knows nothing of.
    int counted = stream.GetBitIndex();
    for (const VornInput& input : row.Inputs) {
      input.EncodeInput(stream, previous);
      counted += input.BitsRequired(previous);
      previous = &input;
    }
    EXPECT_EQ(Bits(stream), row.Bits);
    EXPECT_EQ(counted, stream.GetBitIndex());

    const std::vector<std::uint8_t> bytes = stream.ToByteArray();
    stream.ResetBitIndex();
    if (count > 1) stream.Seek(3);
    // The same object is read into again and again, so fields left over from the input before
    // would show. Frame isn't sent and has to keep its 9.
    VornInput last, read;
    read.Frame = 9;
    for (int i = 0; i < count; ++i) {
      read.DecodeInput(stream, i > 0 ? &last : nullptr);
      EXPECT_TRUE(read.IdenticalInput(row.Inputs[i])) << i;
      last = read;
    }
    EXPECT_EQ(read.Frame, 9);

    // Three bytes hold 24 bits, too few for a first input. The failed read must leave the object
    // as it was, not half changed.
    HuxBitStream cut({bytes.data(), 3});
    EXPECT_THROW(read.DecodeInput(cut, nullptr), StreamError);
    EXPECT_TRUE(read.IdenticalInput(row.Inputs.back()));
  }
}

TEST(VornInput, OnlyPositiveChatParametersTravel) {
  VornInput input;
  input.Chat = VornChatType::RETREAT;
  input.ChatParameter = -4;
  HuxBitStream stream;
  input.EncodeInput(stream, nullptr);
  stream.ResetBitIndex();
  // Reads into the object that still holds -4, so the 0 shows that decoding overwrites the
  // parameter.
  input.DecodeInput(stream, nullptr);
  EXPECT_EQ(input.Chat, VornChatType::RETREAT);
  EXPECT_EQ(input.ChatParameter, 0);
}

TEST(VornInput, Idleness) {
  VornInput input;
  // A ping position without HasPing is no input.
  input.PingX = 5;
  EXPECT_TRUE(input.NoInput());
  input.SpectateButton = true;
  EXPECT_FALSE(input.NoInput());
  input.Frame = 77;
  // Clears the button but keeps the frame number.
  input.Reset(false);
  EXPECT_TRUE(input.NoInput());
  EXPECT_EQ(input.Frame, 77);
}

TEST(VornInput, CanBeRead) {
  VornInput input{.Frame = 12, .JoystickRotation = 16, .PrimaryAttackButton = true};
  EXPECT_EQ(input.ToString(), "{12,j:16,p:True,s:False,a:False,m:False,c:False}");
}

// An exact arc tangent would send every match apart.
TEST(VornInput, RotationsOfDirections) {
  constexpr Fixed One = FixedMath::One;
  const std::pair<Vector2D, int> cases[] = {
      {{One, 0 * One}, 0}, {{0 * One, One}, 15}, {{-One, 0 * One}, 31}, {{0 * One, -One}, 48},
      {{One, One}, 8},     {{-One, -One}, 40},   {Raw(5, 5), 0},
  };
  for (const auto& [direction, rotation] : cases) EXPECT_EQ(VornInput::GetRotation(direction), rotation);
  // The way through a vector and back may lose one step. Rotation 16 points straight along y and
  // comes back as 15, while 48 comes back as 48.
  for (int k = 0; k < 64; ++k) {
    const bool lower = (k >= 8 && k <= 16) || (k >= 25 && k <= 32) || (k >= 41 && k <= 47) || k >= 57;
    EXPECT_EQ(VornInput::GetRotation(VornInput::GetRotationVector(k)), lower ? k - 1 : k);
  }
  // A positive multiple of 64 stays at 64 instead of becoming 0, so the result can be 64 as well
  // as 0.
  const std::pair<int, int> wrapped[] = {{65, 1}, {64, 64}, {128, 64}, {-1, 63}, {-64, 0}};
  for (const auto& [rotation, within] : wrapped) EXPECT_EQ(VornInput::RotationWithinRange(rotation), within);
}

TEST(VornPlayerInfo, SurvivesAReplay) {
  VornPlayerInfo info;
  HuxBitStream stream;
  info.Encode(stream);
  EXPECT_EQ(stream.GetBitIndex(), 358);
  // The second record follows directly on the first, so it can be read only if the first decode
  // takes exactly its 358 bits.
  info = {"Zoë", 4, 11, 12, 13, 14, 31, -5, Raw(-229376, 131072), true, 1200, 7};
  info.Encode(stream);
  stream.ResetBitIndex();
  EXPECT_EQ(VornPlayerInfo::Decode(stream).Name, "");
  const VornPlayerInfo read = VornPlayerInfo::Decode(stream);
  // Goes through the described fields, so a field added to the description is compared without a
  // change here.
  describe::ForEachValue(info, [&](const auto& field, const auto& value) {
    EXPECT_EQ(value, read.*field.Member) << field.Name;
  });
}

}  // namespace
}  // namespace nimbrel::vexmoorcore
