#pragma once
#include <cstdint>
#include <vector>

namespace nimbrel::netplay {

// Keeps a client's match as far ahead of the server as its inputs need to be there in time. A client doesn't
// count frames: at every step it asks which frame the match should have reached by now.
//
// Times are milliseconds. `stopwatch` is the match's time by the server's clock, `halfRTT` what a message
// takes one way. The arithmetic is single precision on purpose: all clients round alike.
class MatchClock {
 public:
  static constexpr float MsPerFrame = 33.333332f;
  static constexpr float OneOverMsPerFrame = 0.030000001f;
  static constexpr int DefaultInputBufferFrames = 3;
  static constexpr int DefaultLatencyCompensationThreshold = 3;

  // Once, when the match begins: how many frames after it was made an input acts, and from how many frames of
  // half round trip on the lead is cut by what that delay makes good for.
  void AdjustInputBuffer(int inputBufferFrames, int compensationThreshold, std::int64_t halfRTT);
  int GetInputFrameDelay() const { return _inputBufferFrames; }

  // How far ahead of the stopwatch the match should be.
  std::int64_t GetTargetMsAhead(std::int64_t halfRTT) const;
  int GetTargetFrame(std::int64_t stopwatch, std::int64_t halfRTT) const;

  // The server said how many tenths of a frame our inputs come in before they are due.
  void OnInputLead(int tenths);
  // After each step that is shown: now and then shifts the stopwatch so that inputs come in one frame early.
  // `mayShift` is false where the clock is known to be right.
  void AdjustTimescaleIfNecessary(std::int64_t halfRTT, bool mayShift);
  std::int64_t GetTimeShift() const { return _timeShift; }
  // The lead that the last adjustment went by, in frames.
  double GetAvgInputFramesAhead() const { return _averageLead; }
  // How far that was off, in milliseconds, whether or not the stopwatch could be shifted.
  float GetLastCorrection() const { return _lastCorrection; }
  // Steps until the next adjustment.
  int GetCooldown() const { return _cooldown; }

 private:
  int _inputBufferFrames = DefaultInputBufferFrames;
  int _compensationThreshold = DefaultLatencyCompensationThreshold;
  std::int64_t _timeShift = 0;
  int _cooldown = 0;
  std::vector<double> _leads;  // the last 3 that the server reported, in frames
  double _averageLead = 0;
  float _lastCorrection = 0;
};

}  // namespace nimbrel::netplay
