#include "ui/LocalizationParams.h"

#include <algorithm>
#include <cmath>

#include "platform/objects/Time.h"
#include "services/Clock.h"
#include "utils/StringUtils.h"

namespace nimbrel::vexmoor::ui {

void LocalizationParamUtils::Apply(const ParamValues& values, LocalizationParams* params) {
  if (!params) return;
  for (auto value = values.rbegin(); value != values.rend(); ++value) {
    params->SetParameterValue(value->Name, value->Value);
  }
}

void LocalizationParamUtils::SetTermIfExists(Localize* toSetOn, std::string_view term, Label* textFallback,
                                             std::string_view fallback) {
  if (toSetOn) {
    const auto text = Localisation::Find(term);
    if (text && !text->empty() && !text->starts_with("<!-")) return toSetOn->SetTerm(term);
    toSetOn->SetEnabled(false);
  }
  if (textFallback) textFallback->Text = fallback;
}

void LocalizationTimeManager::Set(std::int64_t seconds, bool update, bool localize, bool countingDown) {
  _secondsRemainingAtSampleTime = seconds;
  _update = update;
  _countingDown = countingDown;
  _sampledAt = update ? std::optional(services::Clock::Steady().Now()) : std::nullopt;
  _updateTimer = 1;
  if (localize) OnLocalize();
}

std::int64_t LocalizationTimeManager::SecondsShown() const {
  std::int64_t seconds = _secondsRemainingAtSampleTime;
  if (_sampledAt) {
    const std::int64_t passed =
        std::chrono::duration_cast<std::chrono::seconds>(services::Clock::Steady().Now() - *_sampledAt)
            .count();
    seconds += _countingDown ? -passed : passed;
  }
  return std::clamp<std::int64_t>(seconds, 0, ONE_HUNDRED_DAYS_IN_SECONDS);
}

std::optional<std::string> LocalizationTimeManager::GetParameterValue(std::string_view name) const {
  if (name != "TIME") return std::nullopt;
  const std::int64_t seconds = SecondsShown();
  switch (_timeFormat) {
    case LocalizedTimeFormat::Normal:
      return utils::StringUtils::FormatTime(seconds, true);
    case LocalizedTimeFormat::Normal_NonTruncated:
      return utils::StringUtils::FormatTime(seconds, false);
    case LocalizedTimeFormat::Short:
      return utils::StringUtils::FormatTimeShort(seconds);
    case LocalizedTimeFormat::Verbose:
      return utils::StringUtils::FormatTimeVerbose(seconds);
  }
  return std::nullopt;
}

void LocalizationTimeManager::OnLocalize() {
  if (Localize* term = Owner().Get<Localize>()) term->Refresh();
}

void LocalizationTimeManager::OnFrame() {
  if (!_update) return;
  _updateTimer -= Time::Frame();
  if (_updateTimer > 0) return;
  // Again when the second changes that is shown: the last one would be gone before it was read.
  const double passed = std::chrono::duration<double>(services::Clock::Steady().Now() - *_sampledAt).count();
  _updateTimer = static_cast<float>(1 - (passed - std::floor(passed)));
  OnLocalize();
}

}  // namespace nimbrel::vexmoor::ui
