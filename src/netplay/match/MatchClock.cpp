/*
 * Works out which frame a client should have reached, from the stopwatch, the time a message takes
 * and a shift that it learns. AdjustInputBuffer sets the delay that GetTargetMsAhead later makes
 * allowance for. The leads reported through OnInputLead gather until AdjustTimescaleIfNecessary
 * averages three of them and moves _timeShift, which GetTargetFrame adds to the stopwatch.
 */
#include "netplay/match/MatchClock.h"

#include <cmath>
#include <numeric>

#include "core/log/Logger.h"

namespace nimbrel::netplay {

namespace {
constexpr std::int64_t MaxPingBeforeAddingMoreInputBuffer = 100;
constexpr std::size_t ReportsForAdjustment = 3;
constexpr int StepsBetweenAdjustments = 120;
}  // namespace

void MatchClock::AdjustInputBuffer(int inputBufferFrames, int compensationThreshold, std::int64_t halfRTT) {
  _inputBufferFrames = inputBufferFrames;
  _compensationThreshold = compensationThreshold;
  if (halfRTT <= MaxPingBeforeAddingMoreInputBuffer) return;
  const auto excess = static_cast<float>(halfRTT - MaxPingBeforeAddingMoreInputBuffer);
  // Half a round trip of 150 ms is 50 over the limit, or 1.5 frames, so a buffer of 3 becomes 5.
  _inputBufferFrames += static_cast<int>(std::ceil(excess / MsPerFrame));
}

std::int64_t MatchClock::GetTargetMsAhead(std::int64_t halfRTT) const {
  const int frames = static_cast<int>(static_cast<float>(halfRTT) / MsPerFrame);
  if (frames < 1 || frames < _compensationThreshold) return halfRTT;
  // With 150 ms, a buffer of 5 and a threshold of 3, there are 4 whole frames and the cut is 4 + 1
  // - 3 = 2. That takes off 66 ms and leaves 84.
  const int cut = _inputBufferFrames >= frames ? frames + 1 - _compensationThreshold : _inputBufferFrames;
  if (cut < 1) return halfRTT;
  return halfRTT - static_cast<std::int64_t>(static_cast<float>(cut) * MsPerFrame);
}

int MatchClock::GetTargetFrame(std::int64_t stopwatch, std::int64_t halfRTT) const {
  const std::int64_t time = stopwatch + _timeShift + GetTargetMsAhead(halfRTT);
  return static_cast<int>(static_cast<float>(time) * OneOverMsPerFrame);
}

void MatchClock::OnInputLead(int tenths) {
  if (_leads.size() == ReportsForAdjustment) _leads.erase(_leads.begin());
  _leads.push_back(tenths / 10.0);
}

void MatchClock::AdjustTimescaleIfNecessary(std::int64_t halfRTT, bool mayShift) {
  // Reports still come in while this counts down and push out older ones, so the next average is
  // made of the latest three.
  if (_cooldown >= 1) {
    --_cooldown;
    return;
  }
  if (_leads.size() < ReportsForAdjustment) return;
  _averageLead = std::accumulate(_leads.begin(), _leads.end(), 0.0) / static_cast<double>(_leads.size());
  // The next adjustment needs three new reports, even if this one is not allowed to shift
  // anything.
  _leads.clear();
  const double lead = _averageLead * double{MsPerFrame};
  // An average lead of 3 frames, about 100 ms, gives -66.7 and a shift of -66; a lead of 0 gives
  // 33, which moves the match forward.
  _lastCorrection = static_cast<float>(double{MsPerFrame} - lead);
  if (!mayShift) return;
  const auto shift = static_cast<std::int64_t>(_lastCorrection);
  _timeShift += shift;
  // Leaves time for a full round trip and two frames on top of the fixed steps: at 60 ms one way
  // that is 5 + 120 = 125.
  _cooldown = static_cast<int>((2.0f * static_cast<float>(halfRTT) + 2 * MsPerFrame) * OneOverMsPerFrame) +
              StepsBetweenAdjustments;
  core::Loggers::System.Debug("Shifted the match by {0} ms, next in {1} steps; inputs came {2} ms early",
                              shift, _cooldown, lead);
}

}  // namespace nimbrel::netplay
