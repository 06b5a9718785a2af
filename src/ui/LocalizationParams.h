#pragma once
#include <cstdint>
#include <optional>

#include "core/time/Clock.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Localisation.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::ui {

// A named value for a localised text.
using ParamValue = LocalizationParams::Parameter;
using ParamValues = std::vector<ParamValue>;

struct LocalizationParamUtils {
  static ParamValue Param(std::string name, std::string value) { return {std::move(name), std::move(value)}; }
  template <class... Values>
  static ParamValues ToArray(Values... values) {
    return {std::move(values)...};
  }
  // Into the parameters of a localised label, from the last to the first: of two with one name the earlier
  // one wins.
  static void Apply(const ParamValues& values, LocalizationParams* params);
  // Falls back to a plain text when the current language has none for the term.
  static void SetTermIfExists(Localize* toSetOn, std::string_view term, Label* textFallback,
                              std::string_view fallback);
};

// Supplies the parameter TIME of the label on its object: a duration that counts down to an end or up from
// a beginning, written anew every second.
class LocalizationTimeManager : public Component, public ParameterSource {
 public:
  enum class LocalizedTimeFormat { Normal = 0, Short = 1, Verbose = 2, Normal_NonTruncated = 3 };
  static constexpr std::int64_t ONE_HUNDRED_DAYS_IN_SECONDS = 8640000;

  // Without `update` the value stands still.
  void SetSecondsRemaining(std::int64_t seconds, bool update, bool localize) {
    Set(seconds, update, localize, true);
  }
  void SetSecondsAgo(std::int64_t seconds, bool update, bool localize) {
    Set(seconds, update, localize, false);
  }
  LocalizationTimeManager& WithLocalizedTimeFormat(LocalizedTimeFormat format) {
    _timeFormat = format;
    return *this;
  }
  std::optional<std::string> GetParameterValue(std::string_view name) const override;
  void OnLocalize();

  void OnFrame() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("timeFormat", &LocalizationTimeManager::_timeFormat));
  }

 private:
  void Set(std::int64_t seconds, bool update, bool localize, bool countingDown);
  std::int64_t SecondsShown() const;

  std::int64_t _secondsRemainingAtSampleTime = 0;
  std::optional<core::Time> _sampledAt;
  LocalizedTimeFormat _timeFormat = LocalizedTimeFormat::Normal;
  bool _countingDown = true;
  bool _update = false;
  float _updateTimer = 1;
};

}  // namespace nimbrel::vexmoor::ui

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::ui::LocalizationTimeManager::LocalizedTimeFormat> {
  using F = vexmoor::ui::LocalizationTimeManager::LocalizedTimeFormat;
  static constexpr std::pair<std::string_view, F> Names[] = {{"Normal", F::Normal},
                                                             {"Short", F::Short},
                                                             {"Verbose", F::Verbose},
                                                             {"Normal_NonTruncated", F::Normal_NonTruncated}};
};
