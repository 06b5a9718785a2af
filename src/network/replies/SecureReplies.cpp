#include <fmt/format.h>

#include "core/json/JsonForm.h"
#include "model/Storage.h"
#include "navigation/Singularity.h"
#include "network/Screens.h"
#include "network/SignIn.h"
#include "network/VexRequestMaps.h"
#include "platform/device/Device.h"
#include "platform/loop/Engine.h"
#include "records/servers/AccountMessages.h"
#include "services/GameService.h"

// Replies over HTTPS: who the player is, on this device and on others.
namespace nimbrel::vexmoor::network {

using core::Loggers;
using core::Reply;
using model::PlayerAccount;
using model::Storage;
using records::ErrorCodes;
using services::GameService;
using Params = Dialogue::Params;
using Secure = records::VexRequestTypes::Secure;

namespace {

PlayerAccount& Account() {
  return *Storage::Instance().PlayerAccount;
}

// The phone's game service, for texts.
std::string ServiceName() {
  return Localisation::Translate(Device::Kind == Platform::Android ? "MISC/GOOGLE_PLAY_GAMES_TITLE"
                                                                   : "MISC/APPLE_GAME_CENTER_TITLE");
}

void NotifyError(const std::string& bodyTerm, Params params = {}) {
  Screens::Notify({.HeaderTerm = "MISC/ERROR_HEADER", .BodyTerm = bodyTerm, .BodyParams = std::move(params)});
}

struct RegisterResponse : records::RegisterResponse {
  void Execute() override {
    Account().SetIdentity(playerId, authToken);
    Account().SetUsername(username);
    Account().SetUsernameCode(usernameCode);
  }
};

struct LoginResponse : records::LoginResponse {
  void Execute() override {
    const std::string& stored = Account().GetPlayerId();
    // A second answer for the same account is no change of accounts.
    if (stored.empty() || Account().GetAuthToken().empty() || stored == PlayerId)
      return Account().SetIdentity(PlayerId, AuthToken);
    Storage::WipeDevice();
    Account().SetIdentity(PlayerId, AuthToken);
    Screens::Notify({"MISC/SUCCESS_LABEL", "SETTINGS/LOGIN_EXISTING_ACCOUNT_BODY",
                     navigation::Singularity::ShutdownRestart});
  }
  void LogFailedResponse(const core::Logger& logger) const override {
    const bool isNewPlayer = RequestType == static_cast<int>(Secure::LoginGooglePlayGames) &&
                             ErrorCode == ErrorCodes::LoginNoPlayerFound;
    if (!isNewPlayer) Response::LogFailedResponse(logger);
  }
};

// Into the account that the player of the game service has already.
void LogInToExistingAccount() {
  SignIn::LogInWithGameService([] {
    const bool isAndroid = Device::Kind == Platform::Android;
    Loggers::GameServices.Error(
        "{0}", isAndroid ? "Could not get Google Refresh Token" : "Could not get Apple login credentials");
    NotifyError(isAndroid ? "SETTINGS/CANNOT_LOGIN_WITH_GAME_SERVICE_ERROR_BODY"
                          : "SETTINGS/COULD_NOT_LOGIN_WITH_GAME_CENTER",
                {{"SERVICE", ServiceName()}});
  });
}

struct RegisterGameServiceResponse : records::RegisterGameServiceResponse {
  void Execute() override {
    Loggers::GameServices.Info("Register game services success: {0}", Success);
    if (!Success) ExecuteFailed();
  }
  void ExecuteFailed() override {
    if (Device::Kind == Platform::IPhone) Account().SetBackEndAppleId = false;
    if (Device::Kind == Platform::Android) Account().SetBackEndGoogleId = false;
    const Params service{{"SERVICE", ServiceName()}};
    const Params both{{"SERVICE", ServiceName()}, {"ACCOUNT", ErrorString}};
    if (ErrorString.empty()) {
      Screens::Notify({.HeaderTerm = "SETTINGS/SERVICE_ERROR_HEADER",
                       .BodyTerm = "SETTINGS/COULD_NOT_CONNECT_GAME_SERVICE_ERROR_BODY",
                       .HeaderParams = service,
                       .BodyParams = service});
    } else if (ExistingAccountId.empty() || ExistingAccountToken.empty()) {
      Screens::Notify({.HeaderTerm = "SETTINGS/SERVICE_ERROR_HEADER",
                       .BodyTerm = "SETTINGS/ALREADY_LINKED_GAME_SERVICE_ERROR_BODY",
                       .HeaderParams = service,
                       .BodyParams = both});
    } else {
      Screens::Ask({.HeaderTerm = "SETTINGS/RE_LOGIN_LABEL",
                    .BodyTerm = "SETTINGS/FOUND_EXISTING_GAME_SERVICE_ACCOUNT_WARNING_BODY",
                    .Yes = WarnOfLosingAccount,
                    .BodyParams = both});
    }
  }
  static void WarnOfLosingAccount() {
    Screens::Ask({.HeaderTerm = "SETTINGS/WARNING_LABEL",
                  .BodyTerm = "SETTINGS/LOGIN_LOSE_ACCOUNT_WARNING_BODY",
                  .Yes = LogInToExistingAccount,
                  .BodyParams = {{"ACCOUNT", fmt::format("{}#{}", Account().GetUsername(),
                                                         Account().GetUsernameCode())}}});
  }
};

struct StartLinkDeviceResponse : records::StartLinkDeviceResponse {
  void Execute() override { Loggers::System.Info("Got the code for linking a device"); }
  void ExecuteFailed() override {
    if (ErrorCode == 1) NotifyError("SETTINGS/RESTART_TRY_AGAIN_BODY");
    if (ErrorCode == 2)
      NotifyError("SETTINGS/LINK_FAIL_NO_CURRENTLY_LINKED_BODY", {{"SERVICE", ServiceName()}});
    if (ErrorCode == 3)
      NotifyError("SETTINGS/LINK_FAIL_CANNOT_LINK_TWICE_BODY", {{"PLATFORM", ServiceName()}});
  }
};

struct CompleteLinkDeviceResponse : core::Response {
  // The next start begins with the linked account.
  void Execute() override {
    if (!Storage::WipeAtNextStart()) return;
    Screens::Notify({"MISC/SUCCESS_LABEL", "SETTINGS/LINKED_SUCCESS_BODY", [] { Engine::Quit(); }});
  }
  void ExecuteFailed() override {
    static constexpr const char* bodies[] = {"SETTINGS/LINK_FAIL_INVALID_PLAYER_BODY",
                                             "SETTINGS/LINK_FAIL_INCORRECT_CODE_BODY",
                                             "SETTINGS/LINK_FAIL_PLAYER_MISMATCH_BODY",
                                             "SETTINGS/LINK_FAIL_ALREADY_LINKED_PLATFORM_BODY",
                                             "SETTINGS/LINK_FAIL_NEED_ALREADY_LINKED_PLATFORM_BODY",
                                             "SETTINGS/LINK_FAIL_RE_LOGIN_SERVICE_BODY",
                                             "SETTINGS/LINK_FAIL_CANNOT_LINK_TWICE_BODY"};
    if (ErrorCode < 1 || ErrorCode > static_cast<int>(std::size(bodies))) return;
    NotifyError(bodies[ErrorCode - 1], {{"PLATFORM", Device::PlatformName()}, {"SERVICE", ServiceName()}});
  }
};

struct CancelScheduledDeletionResponse : core::Response {
  void Execute() override { navigation::Singularity::ShutdownRestart(); }
};

struct GetSupportCodeResponse : records::GetSupportCodeResponse {
  void Execute() override {
    if (supportCode.empty()) return Loggers::System.Error("Support code from server is null or empty");
    Account().SetSupportCode(supportCode);
  }
};

}  // namespace

ReplyTable SecureReplies() {
  return {
      Reply<RegisterResponse>(Secure::Register),
      Reply<RegisterGameServiceResponse>(Secure::RegisterGameServicesResponse),
      Reply<LoginResponse>(Secure::LoginGameCenter),
      Reply<LoginResponse>(Secure::LoginGooglePlayGames),
      Reply<RegisterGameServiceResponse>(Secure::RegisterGameServices),
      Reply<core::Response>(Secure::RemoveGameCenter),
      Reply<core::Response>(Secure::RemovePlayServices),
      Reply<StartLinkDeviceResponse>(Secure::StartDeviceLink),
      Reply<CompleteLinkDeviceResponse>(Secure::CompleteDeviceLink),
      Reply<CancelScheduledDeletionResponse>(Secure::CancelScheduledDeletion),
      Reply<GetSupportCodeResponse>(Secure::GetSupportCode),
  };
}

}  // namespace nimbrel::vexmoor::network
