/*
 * Loads the configuration files as one set and publishes it behind a shared pointer to const. A
 * file comes from the download folder if it lies there, otherwise from the app's resources. Load
 * builds a new Config on the side and Publish swaps it in, so whoever holds the old set can go on
 * reading it. If a set is broken, ReloadOrFallBack deletes the downloads and loads the app's own
 * files. Whoever makes a set takes the creation lock first and the publication lock within it.
 */
#include "config/Config.h"

#include <fmt/format.h>

#include <mutex>

#include "config/Texts.h"
#include "core/Sha1.h"
#include "core/log/Logger.h"
#include "describe/Json.h"
#include "describe/Utf8.h"
#include "engine/vexmoorcore/quest/QuestConfig.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "netplay/GameData.h"
#include "platform/device/Files.h"
#include "platform/device/Log.h"
#include "platform/device/Resources.h"
#include "records/ConfigFiles.h"

namespace nimbrel::vexmoor::config {

using core::Loggers;
using describe::Json;

namespace {

// Both in the app and in its data folder.
constexpr std::string_view Folder = "config";

// Indexed by ConfigType, as FileNames is, so both have to keep the order of the enum.
constexpr std::string_view TypeNames[] = {"Store", "Awards", "PlayerIcon", "Quest", "Game"};
constexpr std::string_view FileNames[] = {
    records::StoreConfiguration::Path, records::AwardConfiguration::Path,
    records::PlayerIconConfiguration::Path, "questConfig", "vornGameConfig"};

// One at a time makes a configuration; whoever only asks for it waits for nobody.
std::recursive_mutex creation;
// Held only while the pointer is copied or swapped, not while files are read.
std::mutex publication;
std::shared_ptr<const Config> instance;

std::shared_ptr<const Config> Published() {
  const std::lock_guard lock(publication);
  return instance;
}

// After the swap the parameter holds the old set. It goes after the lock does, so freeing a whole
// configuration keeps no reader waiting.
void Publish(std::shared_ptr<const Config> config) {
  const std::lock_guard lock(publication);
  instance.swap(config);
}

// Looks into the file before the real parser does, so that a missing questConfig counts as an
// incomplete file, which LoadConfig notes, and not as an error that it throws on.
std::shared_ptr<const vexmoorcore::QuestConfig> LoadQuests(const std::string& text) {
  const Json file = describe::ParseJsonStrictly(text);
  if (file.is_object() && !file.contains("questConfig")) {
    throw records::IncompleteFileError("questConfig is missing");
  }
  return netplay::LoadQuestConfig(text);
}

std::runtime_error Error(std::string_view file, const std::exception& error) {
  return std::runtime_error(fmt::format("{}.json: {}", file, error.what()));
}

// The try spans the whole function. Only JSON errors need the file's name added, as GetText puts
// it into its own.
std::string ReadDownloadedVersion() try {
  DownloadedVersion version;
  describe::ReadJson(
      describe::ParseJson(Config::GetText(ConfigFileLocation::Downloaded, DownloadedVersion::Path)), version);
  return version.downloadedVersion;
} catch (const describe::JsonError& error) {
  throw Error(DownloadedVersion::Path, error);
}

// As regular expressions and the checksum's other side understand it.
bool IsSpace(char32_t letter) {
  return (letter >= 9 && letter <= 13) || letter == ' ' || letter == 0x85 || letter == 0xA0 ||
         letter == 0x1680 || (letter >= 0x2000 && letter <= 0x200A) || letter == 0x2028 || letter == 0x2029 ||
         letter == 0x202F || letter == 0x205F || letter == 0x3000;
}

// Works on characters rather than bytes, since some spaces take several bytes in UTF-8: U+00A0 is
// C2 A0. Spaces inside of JSON strings go as well.
std::string WithoutSpaces(std::string_view text) {
  std::u32string letters = describe::ToCharacters(text);
  std::erase_if(letters, IsSpace);
  return describe::ToUtf8(letters);
}

}  // namespace

// Usually the first look is enough. Whoever had to wait for the creation lock looks again, because
// another thread may have published a set meanwhile, and a second load would be wasted. If Load
// throws, nothing is published and the next call tries again.
std::shared_ptr<const Config> Config::Instance() {
  if (auto config = Published()) return config;
  const std::lock_guard lock(creation);
  if (auto config = Published()) return config;
  Publish(Load());
  return Published();
}

// If Load throws, the set published before stays in use.
void Config::Reload() {
  Loggers::Config.Debug("{0}", Published() ? "Config reloading." : "Config loading.");
  const std::lock_guard lock(creation);
  Publish(Load());
}

// A load can fail in two ways: it throws, and the old set stays, or it notes a problem, and a set
// of empty records is already published. Either way the app's own files replace it, and if those
// throw too, the caller gets the exception.
void Config::ReloadOrFallBack() {
  std::string problem;
  try {
    Reload();
    problem = Published()->_problem;
    if (problem.empty()) return;
  } catch (const std::runtime_error& error) {
    problem = error.what();
  }
  platform::Log::Error("Config file had errors. Try to use local files instead: {0}", problem);
  DeleteDownloadedFiles();
  // Where nothing can be deleted they are still there.
  const std::lock_guard lock(creation);
  Publish(Load(false));
}

void Config::DeleteDownloadedFiles() {
  if (platform::Files::Exists(Folder) && !platform::Files::Delete(Folder)) {
    platform::Log::Error("ConfigUpdate: Failed to delete downloaded files");
  }
}

// The callers here hold the creation lock. ConfigReadComplete is false while this runs, and stays
// so if a file throws.
std::shared_ptr<const Config> Config::Load(bool usesDownloads) {
  ConfigReadComplete = false;
  Loggers::Config.Debug("Config.Init");
  const auto isDownloaded = [=](std::string_view name) {
    return usesDownloads && FileExists(GetPath(ConfigFileLocation::Downloaded, name));
  };
  auto config = std::make_shared<Config>();
  // The place is chosen for each file by itself, so one set can mix downloaded files with the
  // app's own.
  for (const ConfigType type :
       {ConfigType::Store, ConfigType::Awards, ConfigType::PlayerIcon, ConfigType::Quest, ConfigType::Game}) {
    config->LoadConfig(type, isDownloaded(FileNames[static_cast<std::size_t>(type)])
                                 ? ConfigFileLocation::Downloaded
                                 : ConfigFileLocation::Local);
  }
  if (config->_problem.empty()) {
    // The version comes from a small file beside the downloads; without that, the app's own
    // version counts.
    config->CurrentVersion = isDownloaded(DownloadedVersion::Path)
                                 ? ReadDownloadedVersion()
                                 : ApplicationConfig::Instance().LocalConfigVersion();
  } else {
    // Nothing of a broken set is used, but whoever looks something up finds records that have nothing.
    const std::string problem = std::move(config->_problem);
    config = std::make_shared<Config>();
    config->_problem = problem;
    config->StoreConfiguration = std::make_shared<records::StoreConfiguration>();
    config->AwardConfig = std::make_shared<records::AwardConfiguration>();
    config->IconConfig = std::make_shared<records::PlayerIconConfiguration>();
    config->QuestConfig = std::make_shared<vexmoorcore::QuestConfig>();
    config->VornGameConfig = std::make_shared<vexmoorcore::VornConfig>();
  }
  CorruptConfigFiles = !config->_problem.empty();
  Loggers::Config.Debug("Config.Init done.");
  ConfigReadComplete = true;
  return config;
}

// Reads one file into its member. An incomplete file is noted in _problem, so the rest still get
// loaded and a later problem replaces an earlier one; other runtime errors leave at once, with the
// file's name.
void Config::LoadConfig(ConfigType type, ConfigFileLocation location) {
  const auto index = static_cast<std::size_t>(type);
  const std::string_view name = FileNames[index];
  _locations[index] = location;
  // Stands outside the try because GetText already names the file in its error.
  const std::string text = GetText(location, name);
  try {
    switch (type) {
      case ConfigType::Store:
        // The build is passed along, which is why a change of the server's version needs a reload.
        StoreConfiguration =
            records::LoadStoreConfiguration(text, ApplicationConfig::Instance().GetMinBuild());
        break;
      case ConfigType::Awards:
        AwardConfig = LocalizeChallenges(*records::LoadAwardConfiguration(text));
        break;
      case ConfigType::PlayerIcon:
        IconConfig = records::LoadPlayerIconConfiguration(text);
        break;
      case ConfigType::Quest:
        QuestConfig = LoadQuests(text);
        break;
      case ConfigType::Game:
        VornGameConfig = netplay::LoadVornConfig(text);
        Loggers::Config.Debug("Loaded Vorn Config");
        break;
    }
  } catch (const records::IncompleteFileError& error) {
    // An incomplete store isn't merely noted: it ends the load.
    if (type == ConfigType::Store) throw Error(name, error);
    _problem = Error(name, error).what();
  } catch (const std::runtime_error& error) {
    throw Error(name, error);
  }
  Loggers::Config.Debug("Config {0}.Init with {1} files", TypeNames[index],
                        location == ConfigFileLocation::Downloaded ? "Downloaded" : "Local");
}

// The published set is const and may be in use, so a copy takes its place. The copy shares the
// other records and gets new awards only. Before the first load there is nothing to do, as loading
// localizes the challenges anyway.
void Config::OnLanguageChange() {
  const std::lock_guard lock(creation);
  const auto current = Published();
  if (!current) return;
  const auto config = std::make_shared<Config>(*current);
  config->AwardConfig = LocalizeChallenges(*current->AwardConfig);
  Publish(config);
}

// A downloaded questConfig gives "config/questConfig.json", a local one "config/questConfig";
// GetText adds the extension for the latter.
std::string Config::GetPath(ConfigFileLocation location, std::string_view name) {
  const bool isDownloaded = location == ConfigFileLocation::Downloaded;
  return fmt::format("{}/{}{}", Folder, name, isDownloaded ? ".json" : "");
}

std::string Config::GetWritePath(std::string_view fileName) {
  return fmt::format("{}/{}", Folder, fileName);
}

bool Config::FileExists(const std::string& path) {
  return platform::Files::Exists(path);
}

std::string Config::GetText(ConfigFileLocation location, std::string_view name) {
  const std::string path = GetPath(location, name);
  auto text = location == ConfigFileLocation::Downloaded ? platform::Files::Read(path)
                                                         : platform::Resources::ReadText(path + ".json");
  if (!text) throw std::runtime_error(fmt::format("{}.json can't be read", name));
  constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";
  // Some editors put this mark in front of a text. It isn't part of the JSON, so neither the
  // parsers nor the checksum should meet it.
  if (text->starts_with(ByteOrderMark)) text->erase(0, ByteOrderMark.size());
  return *std::move(text);
}

// Returns the text just as it was written, indented by two; a failed write throws.
std::string Config::WriteJson(const DownloadedVersion& record, const std::string& path) {
  std::string text = describe::WriteJson(record).dump(2);
  platform::Log::Info("SAVING JSON {0}", path);
  if (!platform::Files::Write(path, text)) throw std::runtime_error(path + " can't be written");
  return text;
}

// Without checksums from the server, or without one for this type, the answer is no. The hash is
// taken with all spaces removed, so indentation and line ends make no difference.
bool Config::HasValidChecksum(std::string_view json, ConfigType type) {
  const ApplicationConfig& application = ApplicationConfig::Instance();
  if (!application.HasServerConfigChecksums()) return false;
  const auto expected = application.ServerConfigChecksums->find(type);
  if (expected == application.ServerConfigChecksums->end()) return false;
  const std::string checksum = core::Sha1(WithoutSpaces(json));
  Loggers::Config.Trace("Checking Checksum for file: {0}  - {1} vs {2}",
                        TypeNames[static_cast<std::size_t>(type)], checksum, expected->second);
  return checksum == expected->second;
}

// Reads the file again, as its text isn't kept after loading; a file that has gone since then
// throws.
bool Config::HasValidChecksumWithPath(std::string_view name, ConfigType type) const {
  return HasValidChecksum(GetText(GetLocationForFile(type), name), type);
}

bool Config::HasValidChecksums() const {
  Loggers::Config.Debug("Config.Check ChecksumValid for files");
  // The first mismatch settles it, and the icons' file isn't read then.
  const bool isValid =
      HasValidChecksumWithPath(records::AwardConfiguration::Path, ConfigType::Awards) &&
      HasValidChecksumWithPath(records::PlayerIconConfiguration::Path, ConfigType::PlayerIcon);
  Loggers::Config.Debug("Config.Init ChecksumValid {0} ", isValid);
  return isValid;
}

}  // namespace nimbrel::vexmoor::config
