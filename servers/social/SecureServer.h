#pragma once
#include <string>
#include <unordered_map>

#include "core/net/HttpsServer.h"
#include "servers/MessageCount.h"
#include "servers/accounts/AccountStore.h"
#include "servers/accounts/Economy.h"

namespace nimbrel::servers {

// Where tokens are handed out and accounts are linked, which only ever travels over HTTPS, and where the game
// fetches new files of the catalogue.
class SecureServer {
 public:
  // `catalogue` is the folder with those files.
  SecureServer(core::IoThread& io, AccountStore& accounts, Economy& economy, const core::Endpoint& address,
               const std::string& certificateFile, const std::string& keyFile, const std::string& catalogue);

  void Update();
  core::Endpoint GetAddress() const { return _server.GetAddress(); }

 private:
  // Shown on one device, typed on another.
  struct LinkCode {
    std::string PlayerId;
    std::int64_t Until = 0;
  };

  struct Newcomers {
    MessageCount Latest, Today{std::chrono::hours(24)};
  };

  std::string Answer(const std::string& body, const core::Endpoint& from);
  void LetRegister(const core::Endpoint& from);
  vexmoor::records::RegisterResponse Register(const vexmoor::records::RegisterRequest& request);
  vexmoor::records::StartLinkDeviceResponse StartLink(const std::string& playerId);
  void CompleteLink(const vexmoor::records::CompleteLinkDeviceRequest& request);

  AccountStore& _accounts;
  Economy& _economy;
  std::unordered_map<std::string, LinkCode> _linkCodes;
  std::unordered_map<std::string, Newcomers> _newcomers;  // by their addresses
  core::HttpsServer _server;
};

}  // namespace nimbrel::servers
