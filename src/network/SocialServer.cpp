#include "network/SocialServer.h"

#include <utility>

#include "config/ApplicationConfig.h"
#include "core/log/Logger.h"
#include "describe/Json.h"
#include "model/Storage.h"
#include "navigation/BaseScene.h"
#include "network/SocialServerModule.h"
#include "network/VexRequestMaps.h"
#include "platform/device/Device.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/FriendMessages.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::network {

using core::Loggers;
using model::Storage;
using Normal = records::VexRequestTypes::Normal;

namespace {

// While an answer is due; and then for the one that can't take long.
constexpr std::chrono::seconds LongestSilence{5}, TimeToAnswer{3};

}  // namespace

SocialServer& SocialServer::Instance() {
  // The thread that its connections run on is made before it, and so outlives it.
  SocialServerModule::Io();
  static SocialServer server;
  return server;
}

// --- The connection ---

void SocialServer::Connect() {
  if (_socket) _socket->Disconnect();
  // The app may have slept since: what the old connection brought still counts, and its end.
  CleanUpAfterDisconnect();
  _socket.reset();
  _shouldAuthenticate = false;
  _socket = std::make_unique<EntryPointSocket>(SocialServerModule::Io(), services::Clock::Steady(),
                                               TargetAddress, TargetPort);
  _disconnectHandled = false;
  _socket->Connect([this] { _shouldAuthenticate = true; });
}

void SocialServer::Disconnect() {
  if (_socket) _socket->Disconnect();
}

void SocialServer::Reset() {
  _socket.reset();
  _http = nullptr;
  _authenticated = _shouldAuthenticate = false;
  _shouldReconnect = true;
  _silentSince = _probedAt = std::nullopt;
  _choices.OnDisconnected();
  _reportedState = records::PlayerState::Online;
  const std::lock_guard lock(_backlogLock);
  _backlog.clear();
}

void SocialServer::Update() {
  if (!_socket) return;
  if (IsConnected()) {
    FlushIncoming();
    if (_authenticated) FlushBacklog();
    if (_socket && _socket->ShouldSendKeepAlivePing()) {
      Loggers::NetworkSocial.Trace("Sending keep alive ping");
      SendRequest(core::Request(Normal::Heartbeat));
    }
    CheckForSilence();
  }
  if (_shouldAuthenticate.exchange(false)) SendAuthentication();
  if (_socket && _socket->IsDisconnected()) {
    CleanUpAfterDisconnect();
    if (_shouldReconnect && EntryPointSocket::BeenDisconnectedLongEnough()) Connect();
  }
  if (_socket) _socket->CheckInitialConnectionTimeout();
}

void SocialServer::CheckLine() {
  // Without a connection there is nothing to ask, and while an answer is due it has been asked.
  if (!_socket || !_authenticated || _silentSince) return;
  if (services::Clock::Steady().Now() - _socket->GetLastReceiveActivity() >= LongestSilence)
    SendRequest(core::Request(Normal::Heartbeat));
}

// A phone that changes its network, or a router that forgets, ends a connection without a word. Then requests
// go nowhere, and the system would take minutes to notice.
void SocialServer::CheckForSilence() {
  if (!_silentSince || !_socket) return;
  if (_socket->GetLastReceiveActivity() > *_silentSince) {
    _silentSince = _probedAt = std::nullopt;
    return;
  }
  const core::Time now = services::Clock::Steady().Now();
  if (!_probedAt && now - *_silentSince >= LongestSilence) {
    SendRequest(core::Request(Normal::Heartbeat));
    _probedAt = now;
  } else if (_probedAt && now - *_probedAt >= TimeToAnswer) {
    Loggers::NetworkSocial.Info("Nothing is answered any more: connecting anew");
    _socket->Disconnect();
  }
}

void SocialServer::CleanUpAfterDisconnect() {
  if (!_socket || std::exchange(_disconnectHandled, true)) return;
  FlushIncoming();
  _authenticated = false;
  _silentSince = _probedAt = std::nullopt;
  _choices.OnDisconnected();
  // The next connection may tell what they do before it tells who they are.
  model::FriendsState& friends = *Storage::Instance().FriendsState;
  friends.HasFriends = false;
  friends.FriendStateChanges.clear();
  Loggers::NetworkSocial.Debug("SocialServer Disconnect cleanup");
}

void SocialServer::SendAuthentication() {
  if (!_socket) return Loggers::NetworkSocial.Warn("No social socket to sign in on");
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  records::AuthenticationRequest request;
  request.PlayerId = account.GetPlayerId();
  request.AuthToken = account.GetAuthToken();
  request.Version = Device::AppVersion;
  request.BuildNumber = config::ApplicationConfig::Instance().GetMinBuild();
  request.DeviceId = Storage::Instance().DeviceUniqueIdentifier;
  request.Platform = Device::PlatformName();
  if (const std::string token = model::PlayerAccount::GetPushToken(); !token.empty()) {
    if (Device::IsMobile()) {
      request.PushToken = {token, Device::Kind == Platform::IPhone ? 0 : 1};
    } else {
      Loggers::Notification.Warn("Unknown platform for push notifications {0}", Device::PlatformName());
    }
  }
  _socket->SendAuthPacket(RequestText(request));
}

void SocialServer::SetAuthenticated() {
  // The server shows the account anew when another device or a match has changed it.
  if (std::exchange(_authenticated, true)) return;
  ++_signIns;
  // Signing in means to be online, whatever was said on the connection before.
  _reportedState = records::PlayerState::Online;
  for (const auto& [type, text] : _choices.All()) Send(type, text);
  OnSignedIn();
}

// --- Requests ---

void SocialServer::SendString(const std::string& text) {
  if (!_socket) {
    Loggers::NetworkSocial.Warn("Trying to send message to entrypoint while social socket is null, msg: {0}",
                                text);
  } else if (IsConnected() && _authenticated) {
    Loggers::NetworkSocial.Trace("EP:N W: {0}", text);
    _socket->SendData(text);
    if (!_silentSince) _silentSince = services::Clock::Steady().Now();
  } else {
    Loggers::NetworkSocial.Info(
        "Trying to send message to entrypoint while not connected & authenticated, msg: {0}, Conn: {1}, "
        "Auth:{2}",
        text, IsConnected(), _authenticated);
  }
}

void SocialServer::Send(int requestType, const std::string& text) {
  if (IsConnected() && _authenticated) _choices.OnSent(requestType);
  SendString(text);
}

void SocialServer::QueueString(std::string text) {
  const std::lock_guard lock(_backlogLock);
  _backlog.push_back(std::move(text));
}

void SocialServer::FlushBacklog() {
  const std::lock_guard lock(_backlogLock);
  for (; !_backlog.empty(); _backlog.pop_back()) SendString(_backlog.back());
}

void SocialServer::PostString(const std::string& text, OnFailure onFailure, int timeout) {
  if (!_http) return Loggers::NetworkSocial.Warn("There is nothing to send a secure request with");
  _http->Post(
      TargetPOSTAddress, text,
      [this](const std::string& reply) { HandleReply(reply, VexRequestMaps::Secure(), 'S'); },
      std::move(onFailure), timeout);
}

void SocialServer::SendPlayerStateRequest(records::PlayerState newState) {
  if (newState == _reportedState || !_authenticated || !IsConnected()) return;
  SendRequest(records::SetPlayerStateRequest(newState));
  _reportedState = newState;
}

// --- Replies ---

void SocialServer::FlushIncoming() {
  // A reply may end this connection, or begin another one.
  while (auto message = _socket ? _socket->RemoveNextMessageInQueue() : std::nullopt) {
    // Servers that end each connection without a word aren't called in every frame.
    EntryPointSocket::ResetDisconnectionWaitTimer();
    const std::string text(message->Bytes.begin(), message->Bytes.end());
    Loggers::NetworkSocial.Trace("EP:N R: {0}", text);
    HandleReply(text, VexRequestMaps::Normal(), 'N');
  }
}

void SocialServer::FireTestResponse(const std::string& text) {
  HandleReply(text, VexRequestMaps::Secure(), 'S');
}

void SocialServer::HandleReply(const std::string& text, const core::RequestMapping& mapping, char channel) {
  std::unique_ptr<core::Response> reply;
  try {
    reply = mapping.Parse(text);
  } catch (const describe::JsonError&) {
    return;  // has its line
  }
  if (channel == 'N') _choices.OnAnswered(reply->RequestType);
  try {
    if (reply->Success()) {
      Loggers::NetworkSocial.Debug("EP:{0} R: {1}", channel, reply->RequestType);
      reply->Execute();
    } else {
      reply->LogFailedResponse(Loggers::NetworkSocial);
      reply->ExecuteFailed();
    }
  } catch (...) {
    Lifecycle::ReportException("a reply");
  }
  OnReply(*reply);
  navigation::BaseScene::Tell(*reply);
}

}  // namespace nimbrel::vexmoor::network
