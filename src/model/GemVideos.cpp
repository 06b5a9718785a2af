#include "model/GemVideos.h"

#include "describe/Json.h"
#include "platform/device/Preferences.h"

namespace nimbrel::vexmoor::model {

using platform::Preferences;

constexpr std::string_view GemVideosKey = "gemVideos";

GemVideos GemVideos::Of(const std::string& day) {
  GemVideos kept;
  try {
    if (const std::string text = Preferences::GetString(GemVideosKey); !text.empty())
      describe::ReadJson(describe::ParseJson(text), kept);
  } catch (const describe::JsonError&) {
    kept = {};
  }
  if (kept.Day == day) return kept;
  constexpr int Week = 7;
  const bool isKnown = kept.DaysKnown < Week;
  return {.Day = day, .PerDay = isKnown ? kept.PerDay : 0, .DaysKnown = isKnown ? kept.DaysKnown + 1 : 0};
}

void GemVideos::OnPaid() {
  ++Paid;
  Keep();
}

void GemVideos::OnRefused() {
  IsRefused = true;
  PerDay = Paid;
  DaysKnown = 0;
  Keep();
}

void GemVideos::Keep() const {
  Preferences::SetString(GemVideosKey, describe::WriteJson(*this).dump());
  Preferences::Save();
}

}  // namespace nimbrel::vexmoor::model
