#include "network/SignIn.h"

#include <charconv>

#include "config/ApplicationConfig.h"
#include "config/Config.h"
#include "core/log/Logger.h"
#include "model/Notifications.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "model/VexRemoteConfig.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "network/SocialServerModule.h"
#include "platform/device/Device.h"
#include "platform/loop/Engine.h"
#include "records/servers/AccountMessages.h"
#include "services/GameService.h"

namespace nimbrel::vexmoor::network {

using config::Config;
using core::Loggers;
using model::Storage;
using model::VexAnalytics;
using model::VexRemoteConfig;
using records::ErrorCodes;
using services::GamePlatform;
using services::GameService;
using Secure = records::VexRequestTypes::Secure;

namespace {

constexpr float ServicesWaitTimeout = 4, NetworkWaitTimeout = 15, GameServiceWaitTimeout = 20;
// The player may have to say there who it is.
constexpr float PhoneWaitTimeout = 40;
constexpr std::string_view NewPlayersName = "Me";

bool IsApple(const core::Response& login) {
  return login.RequestType == static_cast<int>(Secure::LoginGameCenter);
}

void LogLogin(const core::Response& reply) {
  const std::string result = reply.Success() ? "success" : "failure";
  VexAnalytics::LogSimpleEvent("login_game_service_" + result);
  VexAnalytics::LogSimpleEvent((IsApple(reply) ? "login_game_center_" : "login_google_games_") + result);
}

}  // namespace

SignIn::SignIn()
    : _listener(
          SocialServer::Instance().OnReply.Add([this](const core::Response& reply) { OnReply(reply); })) {}

SignIn::~SignIn() {
  SocialServer::Instance().OnReply.Remove(_listener);
  *_self = nullptr;
}

template <class Call>
auto SignIn::WhileHere(Call call) {
  return [self = _self, call] {
    if (*self) call(**self);
  };
}

// --- An account ---

void SignIn::Start() {
  _looksForServices = true;
  _servicesTimeout = ServicesWaitTimeout;
  VexAnalytics::CheckDependencies(WhileHere([](SignIn& self) { self.FindAccount(); }));
}

// Without the phone's services, too, when they keep silent.
void SignIn::FindAccount() {
  if (!std::exchange(_looksForServices, false)) return;
  SocialServerModule::Instance();
  if (!Storage::Instance().PlayerAccount->GetPlayerId().empty()) return StartLoading();
  VexAnalytics::LogSimpleEvent("no_old_account_found");
  if (GameService::Instance().IsInvalidated()) {
    VexAnalytics::LogSimpleEvent("game_service_invalidated_on_startup");
    return AskToLogInAgain();
  }
  _barTarget = 0.15f;
  _step = Step::Phone;
  _gameServiceTimeout = PhoneWaitTimeout;
  GameService::Instance().Authenticate(WhileHere([](SignIn& self) { self.LogIn(); }),
                                       WhileHere([](SignIn& self) { self.Register(); }));
}

void SignIn::LogIn() {
  if (_step != Step::None && _step != Step::Phone) return;
  _step = Step::Login;
  _barTarget = 0.2f;
  _gameServiceTimeout = GameServiceWaitTimeout;
  LogInWithGameService(WhileHere([](SignIn& self) { self.AskToLogInAgain(); }));
}

void SignIn::LogInWithGameService(std::function<void()> onFailure) {
  GameService& service = GameService::Instance();
  service.GetIdForServerLogin(
      [id = service.GetPlayerId()](const GamePlatform::AppleCredentials& credentials) {
        records::LoginWithGameCenterRequest request;
        request.GameCenterId = id;
        request.Signature = credentials.Signature;
        const std::string& time = credentials.Timestamp;
        std::from_chars(time.data(), time.data() + time.size(), request.Timestamp);
        request.PublicKeyUrl = credentials.PublicKeyUrl;
        request.Salt = credentials.Salt;
        request.DeviceId = Storage::Instance().DeviceUniqueIdentifier;
        request.Platform = Device::PlatformName();
        SocialServer::Instance().PostSecureRequest(request);
      },
      [](const std::string& code) {
        records::LoginWithGoogleGamesRequest request;
        request.AuthCode = code;
        request.DeviceId = Storage::Instance().DeviceUniqueIdentifier;
        request.Platform = Device::PlatformName();
        SocialServer::Instance().PostSecureRequest(request);
      },
      std::move(onFailure));
}

void SignIn::Register() {
  if (_step != Step::None && _step != Step::Phone) return;
  _step = Step::Registration;
  _barTarget = 0.3f;
  _networkTimeout = NetworkWaitTimeout;
  const auto registerAs = [self = _self](const std::optional<std::string>& id) {
    if (!*self) return;
    (*self)->_networkTimeout = NetworkWaitTimeout;
    records::RegisterRequest request;
    request.Username = NewPlayersName;
    request.DeviceId = Storage::Instance().DeviceUniqueIdentifier;
    request.Language = Device::SystemLanguage();
    request.Architecture = Device::ProcessorType();
    request.Model = Device::Model();
    request.Platform = Device::PlatformName();
    request.Version = Device::AppVersion;
    request.GooglePlayServerAuthToken = id;
    (*self)->PostRegistration(request);
    Loggers::System.Debug("New user created {0}", NewPlayersName);
  };
  // A phone's service that has kept silent before would keep the player out of the game.
  if (_hasLoginTimedOut) return registerAs(std::nullopt);
  GameService::Instance().GetIdForRegistration(registerAs);
}

// In a lift nobody can be reached for a moment. What may have arrived isn't sent again: it would make a
// second player.
void SignIn::PostRegistration(const records::RegisterRequest& request) {
  SocialServer::Instance().PostSecureRequest(request, [self = _self, request](const core::HttpReply& reply) {
    if (!*self || reply.WasSent) return;
    (*self)->_registration = request;
    (*self)->_untilRegistration = 1;
  });
}

void SignIn::AskToLogInAgain() {
  _step = Step::None;
  _gameServiceTimeout = 0;
  const auto registers = WhileHere([](SignIn& self) { self.Register(); });
  Screens::Ask({.HeaderTerm = "SHOP/TIMEOUT_PURCHASE_HEADER",
                .BodyTerm = "MISC/LOGIN_TIMEOUT_TRYAGAIN",
                .Yes = WhileHere([](SignIn& self) { self.LogIn(); }),
                .No = registers,
                .Cancel = registers});
}

// --- Loading ---

void SignIn::StartLoading() {
  if (_step == Step::None) _step = Step::Loading;
}

// One step in a frame, so that the bar is seen to move.
void SignIn::Load() {
  switch (_loadingStep++) {
    case 0:
      break;
    case 1:
      _networkTimeout = NetworkWaitTimeout;
      SocialServerModule::Instance().Initialize();
      _barTarget = 0.4f;
      break;
    case 2:
      Config::ReloadOrFallBack();
      _barTarget = 0.5f;
      break;
    case 3:
      if (LoadScreens) LoadScreens();
      _barTarget = 0.6f;
      break;
    case 4:
      _barTarget = 0.7f;
      _wait = 0.05f;
      break;
    case 5:
      model::Notifications::Init();
      _barTarget = 0.85f;
      break;
    case 6:
      _barTarget = 0.9f;
      _wait = 0.05f;
      break;
    default:
      _barTarget = 0.95f;
      _step = Step::Loaded;
  }
}

bool SignIn::Update(float seconds) {
  const auto runsOut = [seconds](float& timeout) { return timeout > 0 && (timeout -= seconds) <= 0; };
  if (_looksForServices && runsOut(_servicesTimeout)) FindAccount();
  if ((_step == Step::Phone || _step == Step::Login) && runsOut(_gameServiceTimeout)) {
    Loggers::System.Warn(
        "Logging in to our backend with Game service timed out: Asking if user wants to try again. Platform: "
        "{0}",
        Device::PlatformName());
    VexAnalytics::LogSimpleEvent("game_service_login_timeout");
    _hasLoginTimedOut = true;
    AskToLogInAgain();
  }
  if (_registration && _networkTimeout > 0 && runsOut(_untilRegistration))
    PostRegistration(*std::exchange(_registration, std::nullopt));
  if (_step == Step::Loading && (_wait -= seconds) <= 0) Load();
  if (_step != Step::Loaded || !_isAuthenticated || !Config::ConfigReadComplete) {
    if (runsOut(_networkTimeout)) OnNetworkTimeout();
    return false;
  }
  if (WaitsForRemoteValues(seconds)) return false;
  _step = Step::Done;
  _barTarget = 1;
  VexAnalytics::LogSimpleEvent("load_main_menu", true);
  if (Storage::Instance().VexOnboardingState->FirstOnboardingGame()) VexAnalytics::CreateNewUser();
  return true;
}

bool SignIn::WaitsForRemoteValues(float seconds) {
  VexRemoteConfig& values = VexRemoteConfig::Instance();
  if (_remoteValuesTimeout <= 0 || !values.RemoteConfigStarted()) return false;
  _remoteValuesTimeout -= seconds;
  if (!values.NewConfigReady()) return _remoteValuesTimeout > 0;
  values.ApplyFetchedConfig();
  _remoteValuesTimeout = 0;
  return false;
}

void SignIn::OnNetworkTimeout() {
  VexAnalytics::LogSimpleEvent("network_timeout");
  SocialServer::Instance().SetShouldReconnect(false);
  SocialServer::Instance().Disconnect();
  Screens::Notify(_isBanned ? Dialogue{"DELETION/TITLE", "DELETION/REFUSED", [] { Engine::Quit(); }}
                            : Dialogue{"SETTINGS/CANNOT_REACH_SERVERS_HEADER",
                                       "SETTINGS/CANNOT_REACH_SERVERS_BODY", [] { Engine::Quit(); }});
}

// --- Replies ---

void SignIn::OnReply(const core::Response& reply) {
  // One that nobody understands is no answer.
  if (reply.Success() && !dynamic_cast<const core::UnknownResponse*>(&reply)) _networkTimeout = 0;
  if (const auto* const signedIn = dynamic_cast<const records::AuthenticationResponse*>(&reply)) {
    OnAuthentication(*signedIn);
  } else if (dynamic_cast<const records::LoginResponse*>(&reply)) {
    LogLogin(reply);
    if (_step == Step::Login) _step = Step::None;
    reply.Success() ? StartLoading() : Register();
  } else if (dynamic_cast<const records::RegisterResponse*>(&reply)) {
    VexAnalytics::LogSimpleEvent(reply.Success() ? "create_user_success" : "create_user_failure");
    if (_step == Step::Registration) _step = Step::None;
    if (reply.Success()) StartLoading();
  }
}

void SignIn::OnAuthentication(const records::AuthenticationResponse& reply) {
  // This has said what is wrong.
  if (reply.ErrorCode == ErrorCodes::InvalidAuthToken) _networkTimeout = 0;
  // For how long, another message says; but not every server sends it.
  _isBanned = reply.ErrorCode == records::SocialServerErrorCodes::AuthenticateBanned;
  if (!reply.Success() || !SocialServer::Instance().IsAuthenticated()) return;
  _isAuthenticated = true;

  // Achievements need the phone's service, but nobody waits for it.
  std::string id;
  if (Device::Kind == Platform::IPhone) id = reply.ApplePlayerId.value_or("");
  if (Device::Kind == Platform::Android) id = reply.GooglePlayerId.value_or("");
  if (id.empty()) return;
  GameService& service = GameService::Instance();
  if (service.IsInvalidated()) {
    return Loggers::GameServices.Info(
        "Got authentication response, but the service has been previously invalidated, do not start game "
        "network");
  }
  service.SetStoredBackEndPlayerId(id);
  Loggers::GameServices.Info("Starting Game Services because back end says we have this key {0}", id);
  service.Authenticate({}, {});
}

}  // namespace nimbrel::vexmoor::network
