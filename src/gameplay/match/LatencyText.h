#pragma once
#include <cstddef>
#include <cstdint>
#include <string>

namespace nimbrel::vexmoor::gameplay {

// How a match does over the network. Times are milliseconds.
struct LatencyFigures {
  std::int64_t HalfRTT = 0, StartOffset = 0, TargetMsAhead = 0;
  float LastCorrection = 0;  // of the stopwatch
  int FramesPerSecond = 0, InputDelay = 0;
  double InputLead = 0;  // frames that the server has inputs early
  std::int64_t MainPlayerDesyncs = 0, StateDesyncs = 0;
  int LostStates = 0, PacketsOutOfOrder = 0;
  float TimeScale = 1;
  std::size_t EntitiesConfirmed = 0;
  // Nothing of these without a server.
  bool HasServer = false;
  std::int64_t ServerTime = 0, StopWatch = 0;
  std::string BitsIn;
};

// For the label that a setting shows, and for the log.
std::string LatencyLabelText(const LatencyFigures& figures);

}  // namespace nimbrel::vexmoor::gameplay
