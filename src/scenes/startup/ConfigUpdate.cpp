#include "scenes/startup/ConfigUpdate.h"

#include <algorithm>

#include "config/AppSettings.h"
#include "core/log/Logger.h"
#include "navigation/Singularity.h"
#include "network/SocialServer.h"
#include "network/SocialServerModule.h"
#include "platform/device/Files.h"
#include "platform/objects/Time.h"
#include "records/ConfigFiles.h"
#include "scenes/common/Bars.h"

namespace nimbrel::vexmoor::scenes {

using config::ApplicationConfig;
using config::Config;
using config::ConfigFileLocation;
using config::ConfigType;
using core::Loggers;
using State = ConfigUpdate::ConfigFileState;

static constexpr float LongestWait = 15;  // seconds

bool ConfigUpdate::IsNeeded() {
  const std::string& wanted = ApplicationConfig::Instance().ServerConfigVersion;
  return !wanted.empty() && wanted != Config::Instance()->CurrentVersion && wanted != TriedVersion;
}

State ConfigUpdate::Check(ConfigType type, const core::HttpReply& reply) {
  if (reply.ResponseCode == 0) return State::NetworkError;
  if (reply.ResponseCode != 200) return State::StatusError;
  try {
    if (type == ConfigType::Awards) records::LoadAwardConfiguration(reply.Body);
    if (type == ConfigType::PlayerIcon) records::LoadPlayerIconConfiguration(reply.Body);
  } catch (const records::IncompleteFileError&) {
    return State::InvalidFile;
  } catch (const std::runtime_error&) {
    return State::ParseError;
  }
  const bool isOther =
      ApplicationConfig::Instance().HasServerConfigChecksums() && !Config::HasValidChecksum(reply.Body, type);
  return isOther ? State::InvalidFile : State::Success;
}

ConfigUpdate::ConfigUpdate() = default;
ConfigUpdate::~ConfigUpdate() = default;

void ConfigUpdate::OnStart() {
  BaseScene::OnStart();
  _version = TriedVersion = ApplicationConfig::Instance().ServerConfigVersion;
  Loggers::Config.Debug("ConfigUpdate starting fetch. V: {0}", _version);
  _http = std::make_unique<core::TarnixHttpSocket>(network::SocialServerModule::TrustedCertificate);
  _files = {{ConfigType::Awards, std::string(records::AwardConfiguration::Path) + ".json"},
            {ConfigType::PlayerIcon, std::string(records::PlayerIconConfiguration::Path) + ".json"}};
  for (std::size_t i = 0; i < _files.size(); ++i) Get(i);
}

void ConfigUpdate::Get(std::size_t index) {
  // Other servers than usual have files of their own.
  const std::string folder = network::SocialServerModule::OverrideAddress.empty()
                                 ? config::AppSettings::Instance()->ConfigurationAddress
                                 : network::SocialServer::Instance().TargetPOSTAddress + "/config";
  const std::string address = folder + "/" + _version + "/" + _files[index].Name;
  Loggers::Config.Trace("Fetching: {0}", address);
  const auto onReply = [this, index](const core::HttpReply& reply) {
    File& file = _files[index];
    file.Text = reply.Body;
    SetState(file, Check(file.Type, reply));
  };
  // Its answers come through this object's own socket, and so never after its end.
  _http->Get(
      address,
      [onReply](const std::string& body) { onReply({.ResponseCode = 200, .Error = {}, .Body = body}); },
      onReply);
}

void ConfigUpdate::SetState(File& file, State state) const {
  file.State = state;
  Loggers::Config.Trace("Config update File: {0}, State: {1}", file.Name, describe::EnumName(state));
}

void ConfigUpdate::OnFrame() {
  if (_isDone) return;
  _http->Update();
  // Late answers aren't listened to.
  _waited += Time::Frame();
  for (File& file : _files) {
    if (file.State == State::InProgress && _waited > LongestWait) SetState(file, State::Timeout);
  }
  const auto done =
      std::ranges::count_if(_files, [](const File& file) { return file.State != State::InProgress; });
  const auto all = static_cast<std::ptrdiff_t>(_files.size());
  if (ProgressBarImage) {
    // Something is to be seen from the beginning.
    Bars::SetImageBarRectSize(*ProgressBarImage,
                              std::max(0.05f, static_cast<float>(done) / static_cast<float>(all)));
  }
  if (ProgressText) ProgressText->Text = std::to_string(done) + "/" + std::to_string(all);
  if (done == all) Finish();
}

// All files of a version belong together: none is used without the others. The version's name comes last, so
// that a set that was broken off is fetched again.
bool ConfigUpdate::Write() {
  for (const File& file : _files) {
    if (!Files::Write(Config::GetWritePath(file.Name), file.Text)) return false;
  }
  try {
    Config::WriteJson({_version},
                      Config::GetPath(ConfigFileLocation::Downloaded, config::DownloadedVersion::Path));
    return true;
  } catch (const std::runtime_error&) {
    return false;
  }
}

void ConfigUpdate::Finish() {
  _isDone = true;
  const auto failed =
      std::ranges::find_if(_files, [](const File& file) { return file.State != State::Success; });
  State result = failed == _files.end() ? State::Success : failed->State;
  if (result == State::Success && !Write()) {
    Config::DeleteDownloadedFiles();
    result = State::WriteError;
  }
  if (StatusText) {
    if (auto* const parameters = StatusText->Owner().Get<LocalizationParams>())
      parameters->SetParameterValue("ERROR CODE", describe::EnumName(result));
    StatusText->SetTerm(result == State::Success ? "MISC/SUCCESS_LABEL" : "MISC/GOT_ERROR_CODE_BODY");
  }
  Run(RestartApp());
}

Routine ConfigUpdate::RestartApp() {
  co_await Seconds(2);
  navigation::Singularity::ShutdownRestart();
}

}  // namespace nimbrel::vexmoor::scenes
