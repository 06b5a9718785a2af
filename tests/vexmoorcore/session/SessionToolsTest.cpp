/*
 * Runs a client and a server together on scripted inputs, then reads back what the tools recorded.
 * The first test turns tracking on before any frame runs, looks at single frames and then hands
 * the client one more update itself. The second gives a command handler to the server and steps
 * only the handler, so the match stays at frame 5.
 */
#include <gtest/gtest.h>

#include "engine/vexmoorcore/session/TarnixCommandHandler.h"
#include "support/ClientAndServer.h"
#include "support/ConsoleLines.h"

// What helps to look into a match: metrics of its updates, and commands for certain frames.
namespace {

using namespace nimbrel::vexmoorcore;
using nimbrel::tests::ClientAndServer;

TEST(SessionTools, MetricsKeepWhatEachUpdateSaid) {
  ClientAndServer match([](int, int) { return VornInput{.JoystickStrength = 7}; }, 1);
  match.Client->TrackNetworkMetrics();
  match.Run(40);
  NetworkMetric& metrics = *match.Client->GetNetworkMetrics();
  EXPECT_EQ(metrics.GetMetric(9999, false), nullptr);

  FrameDataMetric* frame = metrics.GetMetric(20, false);
  ASSERT_TRUE(frame);
  const StateMetric* player = frame->GetEntityData(0);
  ASSERT_TRUE(player);
  EXPECT_TRUE(player->UsingDeltaCompression);
  EXPECT_GT(player->Bits, 20);
  EXPECT_EQ(player->ClientState, player->ServerState) << "a walk is predicted well";
  // The player walks, so two neighbouring frames must differ; otherwise the equality above would
  // prove little.
  EXPECT_NE(player->ServerState, metrics.GetMetric(21, false)->GetEntityData(0)->ServerState);
  EXPECT_EQ(frame->GetAllEntitiesUpdatedThisFrame().front(), player);
  // Inputs for frames to come say how it goes on.
  for (int coming = 40; coming < 43; ++coming) {
    match.MeOnServer().AddInput({.Frame = static_cast<std::int16_t>(coming)}, false, 40);
  }
  HuxBitStream update(match.WriteUpdate());
  StateSyncResult result;
  // The second argument is how many frames ago the server's frame 40 was for this client. Inputs
  // for 40, 41 and 42 lead to the state of 43, so the metrics now reach that far.
  match.Client->ReadStateData(update, match.Client->GetFrameCounter() - 40, result);
  EXPECT_GT(metrics.GetMetric(40, false)->GetEntityData(0)->Bits, 20);
  EXPECT_EQ(metrics.GetMaxFrame(), 43);
  EXPECT_EQ(metrics.GetMetric(43, false)->GetEntityData(0)->ColorType, StateMetric::FollowsFromInputs);
}

TEST(SessionTools, CommandsOfPastFramesOnlyComplain) {
  ClientAndServer match([](int, int) { return VornInput(); }, 1);
  match.Run(5);
  nimbrel::tests::ConsoleLines lines;
  TarnixCommandHandler handler(*match.Server);
  const auto unknown = static_cast<TarnixCommandType>(7);
  const TarnixCommand late{.Frame = 3, .CommandId = handler.GetNextAndIncrementCommandId()};
  const TarnixCommand now{.Frame = 5, .Type = unknown, .CommandId = handler.GetNextAndIncrementCommandId()};
  // The later frame is recorded first, and the command of frame 3 must not lower the last recorded
  // frame from 5.
  for (const TarnixCommand& command : {now, late}) handler.RecordCommand(command);
  handler.RewindAndAddAllCommands();
  handler.FixedUpdate();
  handler.FixedUpdate();
  const std::string missed = "We missed a command at frame 3, our frame is 5";
  // The missed command is complained about twice, while the one for frame 5 is executed once.
  EXPECT_EQ(lines, (std::vector<std::string>{
                       missed, "[TarnixCommandHandler Error] Executing unknown command type 7", missed}));
  EXPECT_EQ(handler.GetLastRecordedCommandFrame(), 5);
  EXPECT_EQ(handler.SerializeRecordedState(),
            "[0] id:2 frame:5 type: 7 playerId: 0\n[1] id:1 frame:3 type: 0 playerId: 0\n");
}

}  // namespace
