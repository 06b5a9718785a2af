#include "model/VexRemoteConfig.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <optional>
#include <variant>

#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "platform/device/Log.h"
#include "platform/objects/MainThread.h"
#include "services/RemoteValues.h"

namespace nimbrel::vexmoor::model {

using platform::Log;
using services::RemoteValues;

namespace {

struct BuiltIn {
  std::string_view Key;
  std::variant<double, bool, std::string_view> Value;
};
constexpr std::string_view None = "";
constexpr BuiltIn BuiltInValues[] = {{"day_one_push_variant", None},
                                     {"day_two_push_variant", None},
                                     {"games_before_promt_username", 1.0},
                                     {"show_local_notifications", true},
                                     {"show_levelup_popup", true},
                                     {"interstitial_video_ad_removal_time_seconds", 1200.0},
                                     {"interstitial_session_games_requirement", 2.0},
                                     {"interstitials_total_games_needed", 10.0},
                                     {VexRemoteConfig::HurtAnimation, false},
                                     {VexRemoteConfig::ShowConeCharge, false},
                                     {VexRemoteConfig::ShowProgressionPathPopup, false},
                                     {VexRemoteConfig::UseJellyGibs, false},
                                     {VexRemoteConfig::UseLootRarityParticles, false},
                                     {VexRemoteConfig::InputBufferFrames, 3.0},
                                     {VexRemoteConfig::InputBufferCompensationThreshold, 3.0},
                                     {VexRemoteConfig::AllowLeaveGame, true},
                                     {VexRemoteConfig::AllowLeaveGameInParty, true},
                                     {VexRemoteConfig::PlayButtonGameModeDecider, 2.0},
                                     {VexRemoteConfig::GachaEnabled, true},
                                     {VexRemoteConfig::AbShowLevelInGame, true},
                                     {VexRemoteConfig::AbShowAnimalStatMaxFillable, false},
                                     {VexRemoteConfig::AbShowLockedAbilityButton, true},
                                     {VexRemoteConfig::AlowClientClockAdjust, false}};

template <class T>
T GetBuiltIn(std::string_view key) {
  for (const BuiltIn& one : BuiltInValues) {
    const T* const value = one.Key == key ? std::get_if<T>(&one.Value) : nullptr;
    if (value) return *value;
  }
  return T();
}

RemoteValues::Map Defaults() {
  RemoteValues::Map defaults;
  for (const BuiltIn& one : BuiltInValues) {
    defaults.Add(std::string(one.Key),
                 std::visit(
                     [](const auto& value) -> RemoteValues::Value {
                       if constexpr (std::is_same_v<decltype(value), const std::string_view&>) {
                         return std::string(value);
                       } else {
                         return value;
                       }
                     },
                     one.Value));
  }
  return defaults;
}

// What the service says, or nothing after a line.
template <class Read>
auto Ask(std::string_view kind, std::string_view key, Read&& read)
    -> std::optional<decltype(read(RemoteValues::Current()))> {
  try {
    return read(RemoteValues::Current());
  } catch (const std::exception& error) {
    Log::Error("VEX remote config {0}: {1} wrong format {2}", kind, key, error.what());
    return std::nullopt;
  }
}

}  // namespace

static std::unique_ptr<VexRemoteConfig> instance;

VexRemoteConfig& VexRemoteConfig::Instance() {
  if (!instance) instance.reset(new VexRemoteConfig());
  return *instance;
}

void VexRemoteConfig::Forget() {
  instance.reset();
}

VexRemoteConfig::VexRemoteConfig() {
  if (!VexAnalytics::ServiceDependencyStatus) return;
  try {
    RemoteValues::Current().SetDefaults(Defaults());
    RemoteValues::Current().ActivateFetched();
    _configStarted = true;
  } catch (const std::exception& error) {
    Log::Error("VEX remote config: Could not start {0}", error.what());
  }
}

int VexRemoteConfig::GetValueInt(std::string_view key) const {
  std::optional<double> value;
  if (_configStarted) value = Ask("int", key, [=](auto& service) { return service.GetNumber(key); });
  using Limits = std::numeric_limits<int>;
  // No number at all counts as 0.
  const double number = value ? *value : GetBuiltIn<double>(key);
  return number == number ? static_cast<int>(std::clamp<double>(number, Limits::min(), Limits::max())) : 0;
}

bool VexRemoteConfig::GetValueBool(std::string_view key) const {
  std::optional<bool> value;
  if (_configStarted) value = Ask("bool", key, [=](auto& service) { return service.GetBool(key); });
  return value ? *value : GetBuiltIn<bool>(key);
}

std::string VexRemoteConfig::GetValueString(std::string_view key) const {
  std::optional<std::string> value;
  if (_configStarted) value = Ask("string", key, [=](auto& service) { return service.GetText(key); });
  return value ? *std::move(value) : std::string(GetBuiltIn<std::string_view>(key));
}

void VexRemoteConfig::FetchAsync() {
  if (!_configStarted) return;
  RemoteValues::Current().Fetch(
      [] { platform::MainThread::Post([] { Instance()._remoteConfigFetched = true; }); });
}

void VexRemoteConfig::ApplyFetchedConfig() {
  if (!_remoteConfigFetched) return;
  try {
    RemoteValues::Current().ActivateFetched();
  } catch (const std::exception& error) {
    return Log::Error("VEX remote config: the fetched values can't be used: {0}", error.what());
  }
  Storage::Instance().PlayerAccount->GotRemoteConfigFilesForOnboardingABTest = true;
}

}  // namespace nimbrel::vexmoor::model
