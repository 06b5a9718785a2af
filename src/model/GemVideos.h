#pragma once
#include <string>

#include "describe/Fields.h"

namespace nimbrel::vexmoor::model {

// How many videos still bring gems today. No message says it, so it is learned from the first refusal, and
// once more after a week: another device of the player may have had some of that day's. Stays on the device.
struct GemVideos {
  std::string Day;  // as its offers call it
  int Paid = 0;
  bool IsRefused = false;
  int PerDay = 0;  // 0 while it isn't known
  int DaysKnown = 0;

  static GemVideos Of(const std::string& day);
  bool HasMore() const { return !IsRefused && (PerDay == 0 || Paid < PerDay); }
  void OnPaid();
  void OnRefused();

  static constexpr auto Fields() {
    using G = GemVideos;
    using describe::Field;
    return describe::List(Field("day", &G::Day), Field("paid", &G::Paid), Field("isRefused", &G::IsRefused),
                          Field("perDay", &G::PerDay), Field("daysKnown", &G::DaysKnown));
  }
};

}  // namespace nimbrel::vexmoor::model
