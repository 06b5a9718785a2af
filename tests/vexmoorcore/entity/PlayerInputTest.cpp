/*
 * Follows a player's inputs from their arrival to the movement they cause. They queue up until
 * their frame is played. If none came for it, the last one is repeated, and what the player may
 * not do is taken out before the input enters the history. Holding std::nullopt cuts off the
 * supply, so that a test can leave gaps or add inputs itself. The last two tests carry the queue
 * from the server's encoded state to a client, whose history is corrected for frames it has
 * already played.
 */
#include <gtest/gtest.h>

#include "support/ConsoleLines.h"
#include "support/TestMatch.h"

namespace {

using namespace nimbrel::tests;

// The frame is kept in 16 bits, so it must stay below 32768.
VornInput InFrame(int frame, VornInput input) {
  input.Frame = static_cast<std::int16_t>(frame);
  return input;
}
// The direction is one of 64 steps around the circle, with 0 to the right.
VornInput Towards(int direction) {
  return {.JoystickStrength = 7, .JoystickRotation = static_cast<std::uint8_t>(direction)};
}

TEST(PlayerInput, WaitsForItsFrame) {
  TestMatch match({0, 1});
  match.Hold(0, std::nullopt);
  match.Through(9);
  VornPlayer& player = match.Player(0);
  // Has to exist before the late input arrives, since it collects what is printed from then on.
  ConsoleLines lines;
  player.AddInput(InFrame(9, Towards(1)), false, 10);
  EXPECT_EQ(lines, std::vector<std::string>{"[WARN] Got input late 9 < 10 (current)"});
  EXPECT_EQ(player.InputBufferSize(), 0);
  player.AddInput(InFrame(9, Towards(1)), true, 10);  // a rewind may still get there
  player.AddInput(InFrame(11, Towards(2)), false, 10);
  // Two inputs for the same frame may wait side by side. Looking the frame up finds the 3, while
  // playing it takes the 2.
  player.AddInput(InFrame(11, Towards(3)), false, 10);
  EXPECT_EQ(player.GetInputAtFrame(11)->JoystickRotation, 3) << "the last to arrive";
  EXPECT_TRUE(player.MissingInputAtFrame(10));
  match.Through(10);
  // The input let in for frame 9 isn't played late in frame 10.
  EXPECT_FALSE(player.HasCurrentDpadInput());
  match.Through(11);
  EXPECT_EQ(player.GetLastInput().JoystickRotation, 2) << "the first to arrive";
  match.Through(12);
  EXPECT_EQ(player.InputBufferSize(), 0);
  // The queue is empty by now, so this comes from the history, two frames back from 13. Frame 14
  // is still ahead of 13 and has no answer.
  EXPECT_EQ(player.GetInput(11, 13)->JoystickRotation, 2);
  EXPECT_EQ(player.GetInput(14, 13), nullptr);
}

// Without news a server lets the player go on for a second, a client for ever.
TEST(PlayerInput, RepeatsTheLastOneForAWhile) {
  for (const auto side : {TestMatch::Server, TestMatch::Client}) {
    TestMatch match({0, 1}, TestRules(), side);
    match.Hold(0, Towards(20));
    match.Through(100);
    match.Hold(0, std::nullopt);
    // The last real input is that of frame 100. Repeats fill 101 to 129, and in 130, 30 frames
    // after it, the server gives up.
    match.Through(129);
    EXPECT_TRUE(match.Player(0).HasCurrentDpadInput());
    match.Through(130);
    EXPECT_EQ(match.Player(0).HasCurrentDpadInput(), side == TestMatch::Client);
    match.Through(200);
    EXPECT_EQ(match.Player(0).HasCurrentDpadInput(), side == TestMatch::Client);
  }
}

// However many got lost by then.
TEST(PlayerInput, ASingleLostOneStopsNobody) {
  TestMatch match({0, 1});
  for (int frame = 0; frame < 200; ++frame) {
    // 67 of the 200 frames get nothing, more than the server bridges in one go, so the count of
    // missing inputs has to start over whenever one arrives.
    match.Hold(0, frame % 3 == 1 ? std::nullopt : std::optional(Towards(20)));
    match.Run();
    ASSERT_TRUE(match.Player(0).HasCurrentDpadInput()) << frame;
  }
}

TEST(PlayerInput, OfWhoIsOutIsNotKept) {
  TestMatch match({0, 1});
  match.State(0).Eliminated = true;
  match.Through(100);
  // However long the match goes on, the inputs of a player who no longer acts must not pile up.
  EXPECT_LE(match.Player(0).InputBufferSize(), 1);
}

TEST(PlayerInput, MovesNobodyWhoCantAct) {
  const struct {
    const char* Case;
    void (*Change)(VornPlayerState& state);
    bool Moves;
  } cases[] = {
      {"free", [](VornPlayerState&) {}, true},
      {"stunned", [](VornPlayerState& state) { state.AddActiveGear(1, VornLootType::Stun, 100); }, false},
      {"in a net", [](VornPlayerState& state) { state.AddActiveGear(1, VornLootType::SyrupGun, 100); },
       false},
      {"thrown back", [](VornPlayerState& state) { state.KnockbackCounter = 100; }, false},
      {"charging", [](VornPlayerState& state) { state.AttackCounter = 10 + 31; }, true},
      {"striking", [](VornPlayerState& state) { state.AttackCounter = 10 + 26; }, false},
      {"resting", [](VornPlayerState& state) { state.AttackCounter = 10 + 19; }, true},
      {"charging aimed gear",
       [](VornPlayerState& state) {
         // The bow takes 16 frames, so its charge begins in frame 10. The combo index makes the
         // difference to the unaimed case below, where the player may walk.
         state.SecondaryAttackCounter = 10 + 16;
         state.SecondaryComboIndex = 2;
       },
       false},
      {"charging unaimed gear", [](VornPlayerState& state) { state.SecondaryAttackCounter = 10 + 16; }, true},
      {"out", [](VornPlayerState& state) { state.Eliminated = true; }, false}};
  for (const auto& test : cases) {
    TestMatch match({0, 1});
    match.State(0).SecondaryWeapon = VornLootType::Bow;
    match.Through(9);
    test.Change(match.State(0));
    match.Hold(0, Towards(0));
    match.Through(10);
    EXPECT_EQ(match.State(0).Velocity.NotZero(), test.Moves) << test.Case;
  }
}

TEST(PlayerInput, NobodyFightsWhileSwimming) {
  TestMatch match({0, 1});
  match.Place(0, 6.5, 5.5);
  match.Hold(0, VornInput{.JoystickStrength = 7,
                          .AttackJoystickStrength = 9,
                          .AttackJoystickRotation = 3,
                          .PrimaryAttackButton = true});
  match.Run(3);
  // The history holds what is left after the water took its share: the player may swim on, but aim
  // and attack button are cleared. As the button doesn't get through, the target lock doesn't
  // count either.
  const VornInput& acted = match.Player(0).GetInputRingBuffer().PeekTail(0);
  EXPECT_EQ(acted.JoystickStrength, 7);
  EXPECT_EQ(acted.AttackJoystickStrength, 0);
  EXPECT_FALSE(acted.PrimaryAttackButton);
  EXPECT_EQ(match.State(0).TargetLockCounter, 0);
}

TEST(PlayerInput, TravelsWithTheStateAsFarAsItIsKnown) {
  // The last input played counts as one, and the queued ones are added as long as there is no gap:
  // 95 and 96 make 3, while 96 alone lacks 95 and makes 1. Three bits hold no more than 7, which
  // cuts off the longest queue.
  const struct {
    std::vector<int> Queued;
    int Expected;
  } cases[] = {{{}, 1}, {{95, 96}, 3}, {{96}, 1}, {{95, 96, 97, 98, 99, 100, 101, 102}, 7}};
  for (const auto& test : cases) {
    TestMatch match({0, 1});
    match.Through(94);
    for (const int frame : test.Queued)
      match.Player(1).AddInput(InFrame(frame, Towards(frame % 64)), false, 95);
    HuxBitStream stream;
    match.Player(1).EncodeCurrentState(stream, match.Player(0));
    // The fields have to be read in the order and widths in which they were written. The state is
    // decoded into an object nobody keeps, only to get to the count behind it.
    stream.ResetBitIndex();
    stream.ReadBit();
    stream.ReadInt(4, false);
    stream.ReadIntFixedBits(4, false);
    EXPECT_TRUE(stream.ReadBit());
    VornPlayerState().Decode(stream);
    EXPECT_TRUE(stream.ReadBit());
    EXPECT_EQ(stream.ReadIntFixedBits(3, false), test.Expected);
  }
}

// The client stands at frame 100 and hears of frame 95: the inputs of frames 94 to 99 are history by now.
TEST(PlayerInput, OfOthersIsPredictedFromWhatTheServerKnows) {
  for (const int known : {7, 2}) {
    SCOPED_TRACE(known);
    TestMatch server({0, 1}), client({0, 1}, TestRules(), TestMatch::Client);
    client.Through(99);
    server.Through(93);
    server.Hold(1, Towards(1));
    server.Through(94);
    // Direction i belongs to frame 93 + i, so a direction tells below which frame an input came
    // from.
    for (int i = 2; i <= known; ++i) server.Player(1).AddInput(InFrame(93 + i, Towards(i)), false, 95);

    VornPlayer& player = client.Player(1);
    StateSyncResult result;
    const auto send = [&](const FramesById& confirmed) {
      HuxBitStream stream;
      server.Session->WriteStateDataForPlayer(server.Player(0), stream, confirmed, {&server.Player(1)});
      stream.ResetBitIndex();
      // The client is 5 frames ahead, 100 against 95, and this distance leads the inputs to their
      // places in its history.
      EXPECT_EQ(client.Session->ReadStateData(stream, 5, result), 1);
    };
    send({});
    for (int back = 0; back <= 5; ++back) {
      const VornInput& input = player.GetInputRingBuffer().PeekTail(back);
      // With 7 known, frame 99 gets direction 6. With 2 known, the inputs end at frame 95, and 96
      // to 99 repeat direction 2.
      EXPECT_EQ(input.JoystickRotation, std::min(6 - back, known)) << back;
      // A repeated input carries the frame it is played in, not the one it was copied from.
      EXPECT_EQ(input.Frame, 99 - back);
    }
    EXPECT_EQ(player.MissingInputAtFrame(100), known != 7) << "the seventh is for a frame to come";

    // Only a change is confirmed, by one frame more than it reaches.
    EXPECT_FALSE(player.HasInputFrameToConfirm());
    send({{1, 0}});
    EXPECT_TRUE(player.HasInputFrameToConfirm());
    // With 7 known the last input is for frame 100 and this gives 101, with 2 known it gives 96.
    EXPECT_EQ(player.GetLastReceivedInputFrame(), 95 + known - 1);
    player.SetLastConfirmedInputFrame(player.GetLastReceivedInputFrame());
    EXPECT_FALSE(player.HasInputFrameToConfirm());
  }
}

}  // namespace
