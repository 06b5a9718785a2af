#pragma once
#include <array>
#include <atomic>
#include <memory>
#include <string>
#include <string_view>

#include "config/ApplicationConfig.h"
#include "records/AwardConfiguration.h"
#include "records/PlayerIconConfiguration.h"
#include "records/StoreConfiguration.h"

namespace nimbrel::vexmoorcore {
struct QuestConfig;
struct VornConfig;
}  // namespace nimbrel::vexmoorcore

namespace nimbrel::vexmoor::config {

// Where a configuration file was read from. A downloaded one wins.
enum class ConfigFileLocation : int { Local, Downloaded };

// Names the downloaded files' version, beside them.
struct DownloadedVersion {
  static constexpr std::string_view Path = "downloadedVersion";
  std::string downloadedVersion;

  static constexpr auto Fields() {
    return describe::List(describe::Field("downloadedVersion", &DownloadedVersion::downloadedVersion));
  }
};

// All that the game knows of its catalogue, prices, awards, quests and match rules:
//
//   const auto product = Config::Instance()->StoreConfiguration->GetProduct(1003);
//
// What is loaded never changes. A reload puts other records in its place; who needs the old ones to stay,
// such as a running match its rules, holds their pointers.
class Config {
 public:
  std::shared_ptr<const records::AwardConfiguration> AwardConfig;
  std::shared_ptr<const records::StoreConfiguration> StoreConfiguration;
  std::shared_ptr<const vexmoorcore::VornConfig> VornGameConfig;
  std::shared_ptr<const records::PlayerIconConfiguration> IconConfig;
  std::shared_ptr<const vexmoorcore::QuestConfig> QuestConfig;
  std::string CurrentVersion;  // empty when files were corrupt

  // False while files are being read, and after that failed.
  static inline std::atomic<bool> ConfigReadComplete = false;
  // The awards, icons or quests lacked something that they must have. All records are empty then.
  static inline std::atomic<bool> CorruptConfigFiles = false;

  // Reads the files when nobody has yet. Any thread may ask; reading them, here and below, is the main
  // thread's.
  static std::shared_ptr<const Config> Instance();
  // Reads all files anew. Throws std::runtime_error for a file that can't be used; what was loaded stays.
  static void Reload();
  // The same, but when downloaded files are of no use it deletes them and goes on with the app's own.
  static void ReloadOrFallBack();
  static void DeleteDownloadedFiles();
  // Puts the texts of challenges into the language that is chosen now.
  static void OnLanguageChange();

  ConfigFileLocation GetLocationForFile(ConfigType type) const {
    return _locations[static_cast<std::size_t>(type)];
  }

  // As Files and Resources take them.
  static std::string GetPath(ConfigFileLocation location, std::string_view name);
  static std::string GetWritePath(std::string_view fileName);
  static bool FileExists(const std::string& path);
  // The whole file; throws std::runtime_error when there is none.
  static std::string GetText(ConfigFileLocation location, std::string_view name);
  // Indented, and returns what was written.
  static std::string WriteJson(const DownloadedVersion& record, const std::string& path);

  // Whether this is the text that the server means, whatever its spaces and line breaks. False while the
  // server has named no checksum for it.
  static bool HasValidChecksum(std::string_view json, ConfigType type);
  bool HasValidChecksumWithPath(std::string_view name, ConfigType type) const;
  // Of awards and icons.
  bool HasValidChecksums() const;

 private:
  static std::shared_ptr<const Config> Load(bool usesDownloads = true);
  void LoadConfig(ConfigType type, ConfigFileLocation location);

  std::array<ConfigFileLocation, 5> _locations{};
  std::string _problem;  // why the files are corrupt
};

}  // namespace nimbrel::vexmoor::config
