#pragma once
#include <map>
#include <optional>
#include <string>

#include "describe/Fields.h"

namespace nimbrel::vexmoor::config {

// The kinds of configuration files.
enum class ConfigType : int { Store, Awards, PlayerIcon, Quest, Game };

// Which build of the app this is, and what the server says about it. The build's own numbers stand in
// data/ApplicationConfig.json.
class ApplicationConfig {
 public:
  static constexpr std::string_view FilePath = "ApplicationConfig";
  static ApplicationConfig& Instance();

  // Of the configuration files that came with the app.
  const std::string& LocalConfigVersion() const { return _localConfigVersion; }
  // Of the server's, as it says when the player signs in; empty until then.
  std::string ServerConfigVersion;
  // The server's checksums of the files. Nothing fills them yet.
  std::optional<std::map<ConfigType, std::string>> ServerConfigChecksums;
  bool HasServerConfigChecksums() const { return ServerConfigChecksums.has_value(); }

  // The build that counts everywhere: the app's own, or the server's when that is older.
  int GetMinBuild() const;
  int GetHardCodedLocalMinBuildIgnoreServer() const { return _minBuild; }
  // A server that is older than the app: products and icons that it doesn't know yet go, so the configuration
  // is read again.
  void SetServerVersion(int serverVersion);

  // Writes a warning when it says no.
  bool ApplyJSONToPowerups() const;
  void EDITOR_SetLocalConfigVersion(std::string version) { _localConfigVersion = std::move(version); }
  void EDITOR_SetMinBuild(int build) { _minBuild = build; }

  // For all of the app, once its first scene is there: the screen stays on, and 30 pictures a second are
  // enough.
  static void GlobalSettings();

  static constexpr auto Fields() {
    return describe::List(describe::Field("MinBuild", &ApplicationConfig::_minBuild),
                          describe::Field("LocalConfigVersion", &ApplicationConfig::_localConfigVersion),
                          describe::Field("ApplyJSONToPowerups", &ApplicationConfig::_applyJSONToPowerups));
  }

 private:
  int _minBuild = 0;
  std::string _localConfigVersion;
  bool _applyJSONToPowerups = true;
  int _serverVersion = 0;
};

}  // namespace nimbrel::vexmoor::config
