/*
 * Keeps one day's count of paid videos on the device and hands the learned limit on to later days.
 */
#include "model/GemVideos.h"

#include "model/KeptRecord.h"

namespace nimbrel::vexmoor::model {

constexpr std::string_view GemVideosKey = "gemVideos";

GemVideos GemVideos::Of(const std::string& day) {
  const auto kept = ReadKept<GemVideos>(GemVideosKey);
  if (kept.Day == day) return kept;
  constexpr int Week = 7;
  // Learned at 0, a limit passes through 1 to 7; the next new day starts without one.
  const bool isKnown = kept.DaysKnown < Week;
  return {.Day = day, .PerDay = isKnown ? kept.PerDay : 0, .DaysKnown = isKnown ? kept.DaysKnown + 1 : 0};
}

void GemVideos::OnPaid() {
  ++Paid;
  Keep(GemVideosKey, *this);
}

void GemVideos::OnRefused() {
  IsRefused = true;
  PerDay = Paid;
  DaysKnown = 0;
  Keep(GemVideosKey, *this);
}

}  // namespace nimbrel::vexmoor::model
