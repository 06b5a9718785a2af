#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "core/net/IoThread.h"
#include "core/time/Clock.h"
#include "servers/accounts/AccountStore.h"
#include "servers/accounts/Economy.h"
#include "servers/match/GameData.h"

namespace nimbrel::vexmoorcore {
struct LevelConfig;
}

namespace nimbrel::servers {

class AccountBook;
class PartyServer;
class SecureServer;
class SocialServer;
class UdpGameServer;

// Everything that the game talks to, on one address of this machine: accounts and friends, parties, matches.
// Its ports are those that the game knows, so that several of these need an address each: 127.0.0.2,
// 127.0.0.3 ...
//
//   Servers servers(data, {.Folder = "build/servers"});
//   while (...) servers.Update();   // more than 30 times a second
class Servers {
 public:
  struct Settings {
    std::string Address = "127.0.0.1";
    std::string Folder = "build/servers";  // for accounts and the certificate; made when it isn't there
    std::string Data = "data";             // the project's folder of that name
    int Speed = 1;                         // of all clocks; the game's have to be as fast
    std::int64_t Seed = 0;                 // of the first match
    const vexmoorcore::LevelConfig* Level = nullptr;
    const core::Clock* Clock = nullptr;  // a test's, in place of the machine's
  };

  // Throws std::runtime_error, with a sentence for whoever started it.
  Servers(const GameData& data, const Settings& settings);
  ~Servers();

  void Update();

  // What the game has to trust.
  const std::string& GetCertificateFile() const { return _certificateFile; }
  AccountStore& GetAccounts() { return _accounts; }
  const core::Clock& GetClock() const { return _clock; }
  core::IoThread& GetIo() { return _io; }

 private:
  static std::string PrepareFolder(const Settings& settings);

  const core::SystemClock _ownClock;
  const core::Clock& _clock;
  const std::string _certificateFile;
  AccountStore _accounts;
  Economy _economy;
  core::IoThread _io;
  const std::unique_ptr<SocialServer> _social;
  const std::unique_ptr<SecureServer> _secure;
  const std::unique_ptr<PartyServer> _party;
  const std::unique_ptr<AccountBook> _book;
  const std::unique_ptr<UdpGameServer> _matches;
};

}  // namespace nimbrel::servers
