#include "servers/social/SecureServer.h"

#include <cctype>

#include "core/Files.h"
#include "core/json/JsonForm.h"
#include "core/log/Logger.h"

namespace nimbrel::servers {

using namespace vexmoor::records;
using core::Loggers;
using Code = SocialServerErrorCodes;
using Secure = VexRequestTypes::Secure;

namespace {

constexpr std::int64_t Minute = 60'000;
constexpr std::int64_t CodeLasts = 10 * Minute;
// For the other device to start anew and register.
constexpr std::int64_t LinkLasts = 60 * Minute;

// Error codes of the device link.
enum LinkError { InvalidPlayer = 1, IncorrectCode = 2, SamePlayer = 3 };

template <class Request>
Request Read(const describe::Json& json) {
  Request request;
  describe::ReadJson(json, request);
  return request;
}

// "/config/1.7.2/awards.json". There is one version only.
std::optional<std::string> FindFile(const std::string& folder, const std::string& path) {
  for (const std::string_view name : {AwardConfiguration::Path, PlayerIconConfiguration::Path}) {
    const std::string file = "/" + std::string(name) + ".json";
    if (path.starts_with("/config/") && path.ends_with(file)) return core::ReadFile(folder + file);
  }
  return std::nullopt;
}

}  // namespace

SecureServer::SecureServer(core::IoThread& io, AccountStore& accounts, Economy& economy,
                           const core::Endpoint& address, const std::string& certificateFile,
                           const std::string& keyFile, const std::string& catalogue)
    : _accounts(accounts),
      _economy(economy),
      _server(
          io, Loggers::NetworkSocial, address, certificateFile, keyFile,
          [this](const std::string& body, const core::Endpoint& from) { return Answer(body, from); },
          [catalogue](const std::string& path) { return FindFile(catalogue, path); }) {}

void SecureServer::Update() {
  _accounts.Gather();
  _server.Update([this] { return _accounts.Keep(); });
}

// Each new account takes room for good. Many phones may share an address, but not so many that are new.
void SecureServer::LetRegister(const core::Endpoint& from) {
  constexpr int MostAtOnce = 60, MostInADay = 2000;
  const core::Time now{std::chrono::milliseconds(_economy.Now())};
  std::erase_if(_newcomers, [&](const auto& entry) { return entry.second.Today.IsOver(now); });
  auto& [latest, today] = _newcomers[from.GetAddressText()];
  if (latest.IsTooMuch(now, 0, MostAtOnce) || today.IsTooMuch(now, 0, MostInADay))
    throw std::runtime_error("too many new players from one address");
}

std::string SecureServer::Answer(const std::string& body, const core::Endpoint& from) {
  const auto json = describe::ParseForeignJson(body);
  core::Response plain;
  describe::ReadJson(json, plain);
  const auto write = [&](auto reply) {
    reply.RequestType = plain.RequestType;
    return core::Serialize(reply);
  };
  // Of requests for an account: whose it is. The code is what the request's own reply knows.
  const auto identify = [&](int refused) {
    const auto request = Read<GetSupportCodeRequest>(json);
    if (!_accounts.IsToken(request.PlayerId, request.AuthToken)) throw Refusal(refused);
    return request.PlayerId;
  };
  try {
    switch (static_cast<Secure>(plain.RequestType)) {
      case Secure::Register:
        LetRegister(from);
        return write(Register(Read<RegisterRequest>(json)));
      case Secure::LoginGameCenter:
      case Secure::LoginGooglePlayGames:
        // The phones' services aren't asked who somebody is, so nobody is known by them.
        throw Refusal(ErrorCodes::LoginNoPlayerFound);
      case Secure::RegisterGameServicesResponse:
      case Secure::RegisterGameServices:
        identify(Code::AuthenticateInvalidAuth);
        return write(RegisterGameServiceResponse());
      case Secure::StartDeviceLink:
        return write(StartLink(identify(InvalidPlayer)));
      case Secure::CompleteDeviceLink:
        identify(InvalidPlayer);
        CompleteLink(Read<CompleteLinkDeviceRequest>(json));
        return write(core::Response());
      case Secure::RemoveGameCenter:
      case Secure::RemovePlayServices:
        identify(Code::AuthenticateInvalidAuth);
        return write(core::Response());
      case Secure::CancelScheduledDeletion:
        _accounts.Change(identify(Code::AuthenticateInvalidAuth),
                         [](Account& account) { account.DeleteAt = 0; });
        return write(core::Response());
      case Secure::GetSupportCode: {
        GetSupportCodeResponse reply;
        reply.supportCode = _accounts.Change(identify(Code::AuthenticateInvalidAuth), [](Account& account) {
          if (account.SupportCode.empty()) account.SupportCode = AccountStore::MakeSecret(10);
          return account.SupportCode;
        });
        return write(reply);
      }
      default:
        throw Refusal(Code::NotImplemented);
    }
  } catch (const Refusal& refusal) {
    core::Response refused;
    refused.ErrorCode = refusal.Code;
    return write(refused);
  }
}

RegisterResponse SecureServer::Register(const RegisterRequest& request) {
  const std::string deviceId = request.DeviceId.substr(0, Account::LongestDeviceId);
  RegisterResponse reply;
  _accounts.Together([&] {
    Account account;
    // A device that was linked comes back for the other one's account.
    if (const auto linked = _accounts.TakeDeviceLink(deviceId, _economy.Now())) {
      account = _accounts.Get(*linked);
    } else {
      account = _economy.CreateAccount(request.Language);
      account.Shown.Username = AccountStore::IsGoodName(request.Username) ? request.Username : "Player";
      account.DeviceId = deviceId;
      _accounts.Add(account);
      Loggers::NetworkSocial.Info("{0} is new", account.Id);
    }
    reply.playerId = account.Id;
    reply.username = account.Shown.Username;
    reply.usernameCode = account.Shown.UsernameCode;
    reply.authToken = _accounts.AddToken(account.Id);
  });
  return reply;
}

StartLinkDeviceResponse SecureServer::StartLink(const std::string& playerId) {
  const std::int64_t now = _economy.Now();
  std::erase_if(_linkCodes, [&](const auto& entry) {
    return entry.second.PlayerId == playerId || entry.second.Until < now;
  });
  StartLinkDeviceResponse reply;
  reply.TokenToDisplay = AccountStore::MakeSecret(12);
  reply.SecondsRemaining = static_cast<int>(CodeLasts / 1000);
  _linkCodes[reply.TokenToDisplay] = {playerId, now + CodeLasts};
  return reply;
}

void SecureServer::CompleteLink(const CompleteLinkDeviceRequest& request) {
  // Keyboards of phones begin with a capital.
  std::string token = request.Token;
  for (char& letter : token) letter = static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
  const auto code = _linkCodes.find(token);
  if (code == _linkCodes.end() || code->second.Until < _economy.Now()) throw Refusal(IncorrectCode);
  if (code->second.PlayerId == request.PlayerId) throw Refusal(SamePlayer);
  // The game forgets its account now and registers again. Without an id it could be any device.
  const std::string deviceId = _accounts.Get(request.PlayerId).DeviceId;
  if (deviceId.empty()) throw Refusal(InvalidPlayer);
  _accounts.LinkDevice(deviceId, code->second.PlayerId, _economy.Now() + LinkLasts);
  _linkCodes.erase(code);
}

}  // namespace nimbrel::servers
