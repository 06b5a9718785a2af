#include "network/SocialServerModule.h"

#include "config/AppSettings.h"
#include "core/log/Logger.h"
#include "model/Notifications.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "network/SocialServer.h"
#include "platform/objects/MainThread.h"
#include "services/GameService.h"

namespace nimbrel::vexmoor::network {

using core::Loggers;
using model::Storage;

core::IoThread& SocialServerModule::Io() {
  static core::IoThread io;
  return io;
}

SocialServerModule& SocialServerModule::Instance() {
  if (!_instance) {
    Node& globals = Node::Make("Globals");
    globals.KeepAlive();
    globals.Add<SocialServerModule>();
  }
  return *_instance;
}

Node& SocialServerModule::MakePart(std::string name) {
  return Node::Make(std::move(name), &Instance().Owner());
}

void SocialServerModule::OnWake() {
  _instance = this;
  _http = std::make_unique<core::TarnixHttpSocket>(TrustedCertificate);
  const auto settings = config::AppSettings::Instance();
  const std::string& override = OverrideAddress.empty() ? settings->OverrideAddress : OverrideAddress;
  SocialServer& server = SocialServer::Instance();
  server.TargetAddress = override.empty() ? settings->EntrypointAddress : override;
  server.TargetPort = ENTRYPOINT_PORT;
  server.TargetPOSTAddress = "https://" + server.TargetAddress + ":" + std::to_string(records::Ports::Secure);
  server.SetHTTPComponentReference(_http.get());
}

void SocialServerModule::Initialize() {
  SocialServer::Instance().Connect();
  _isInitialized = true;
}

void SocialServerModule::Restart() {
  SocialServer::Instance().Disconnect();
  if (_instance) _instance->Owner().Destroy();
  _instance = nullptr;
}

void SocialServerModule::OnFrame() {
  _http->Update();
  SocialServer::Instance().Update();
}

void SocialServerModule::OnDestroy() {
  // After a soft restart there may be a new one already.
  if (_instance && _instance.Get() != this) return;
  SocialServer::Instance().Reset();
}

void SocialServerModule::OnPause(bool paused) {
  if (!_isInitialized) return;
  SocialServer& server = SocialServer::Instance();
  server.SetShouldReconnect(!paused);
  if (paused) {
    if (Storage::Instance().PlayerAccount->UserTemporaryPaused()) {
      Loggers::NetworkSocial.Debug("Keeping the connection during a short pause.");
    } else {
      Loggers::NetworkSocial.Debug("Closing connection on pause.");
      model::VexAnalytics::SetUserPropertyOnPause();
      server.Disconnect();
    }
  } else {
    if (server.IsConnected()) {
      Loggers::NetworkSocial.Debug("App unpaused but already connected.");
    } else {
      Loggers::NetworkSocial.Debug("App unpaused and not connected. Starting connection.");
      server.Connect();
      // The end of the old connection has counted as a failure by now.
      EntryPointSocket::ResetDisconnectionWaitTimer();
    }
    services::GameService::Instance().OnResumed();
    // Not before everybody has heard that the app is back.
    MainThread::Post([] {
      model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
      account.CurrentlyWatchingAchievements = account.CurrentlySharingSocialMedia = false;
    });
  }
  model::Notifications::OnPause(paused);
}

}  // namespace nimbrel::vexmoor::network
