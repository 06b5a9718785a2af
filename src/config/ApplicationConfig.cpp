/*
 * Provides the app's build settings and its addresses, each registered as an asset on first use,
 * with default values when loading yields nothing. An older server lowers the build that counts,
 * and the configuration is then read again.
 */
#include "config/ApplicationConfig.h"

#include <algorithm>

#include "config/AppSettings.h"
#include "config/Config.h"
#include "platform/device/Screen.h"
#include "platform/loading/RegisterComponent.h"
#include "utils/EnumMapper.h"

namespace nimbrel::vexmoor::config {

ApplicationConfig& ApplicationConfig::Instance() {
  // A static's initialiser runs once, so the type is registered before the first lookup and not
  // again.
  [[maybe_unused]] static const bool isKnown = (platform::RegisterAsset<ApplicationConfig>(), true);
  static ApplicationConfig none;
  ApplicationConfig* const config = utils::ScriptableSingleton<ApplicationConfig>::Instance();
  return config ? *config : none;
}

int ApplicationConfig::GetMinBuild() const {
  // Below 1 the server hasn't said anything. With 120 in the app, a server at 115 gives 115.
  return _serverVersion < 1 ? _minBuild : std::min(_serverVersion, _minBuild);
}

void ApplicationConfig::SetServerVersion(int serverVersion) {
  if (serverVersion >= _minBuild || serverVersion == _serverVersion) return;
  // Must be set before the reload, because loading the store asks GetMinBuild.
  _serverVersion = serverVersion;
  Config::ReloadOrFallBack();
}

bool ApplicationConfig::ApplyJSONToPowerups() const {
  if (!_applyJSONToPowerups) {
    platform::Log::Warning("Powerup JSON Data disabled  ApplicationConfig::_applyJSONToPowerups");
  }
  return _applyJSONToPowerups;
}

void ApplicationConfig::GlobalSettings() {
  platform::Screen::NeverSleeps = true;
  platform::Screen::TargetFrameRate = 30;
}

std::shared_ptr<const AppSettings> AppSettings::Instance() {
  [[maybe_unused]] static const bool isKnown = (platform::RegisterAsset<AppSettings>(), true);
  std::shared_ptr<const AppSettings> settings = platform::Resources::Load<AppSettings>("settings");
  return settings ? settings : std::make_shared<const AppSettings>();
}

}  // namespace nimbrel::vexmoor::config
