#pragma once
#include <cstdint>
#include <functional>
#include <future>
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
class PartyGuests;
class PartyServer;
class SecureServer;
class SocialServer;
class UdpGameServer;

// Everything that the game talks to, on one address of this machine: accounts and friends, parties, matches.
// Its ports are those that the game knows, so that several of these need an address each: 127.0.0.2,
// 127.0.0.3 ...
//
//   Servers servers(data, {.Folder = "accounts"});
//   servers.Run([&] { return isOver; });
class Servers {
 public:
  struct Settings {
    std::string Address = "127.0.0.1";
    std::string Folder;         // for accounts and the certificate; made when it isn't there
    std::string Data = "data";  // the project's folder of that name
    int Speed = 1;              // of all clocks; the game's have to be as fast
    std::int64_t Seed = 0;      // of the first match
    const vexmoorcore::LevelConfig* Level = nullptr;
    const core::Clock* Clock = nullptr;  // a test's, in place of the machine's
  };

  // Throws std::system_error when a port can't be opened, and std::runtime_error for everything else, with a
  // sentence for whoever started it.
  Servers(const GameData& data, const Settings& settings);
  ~Servers();

  // Serves until that is true. Matches, which have to step on time, have this thread to themselves; accounts
  // and parties, which wait for the disk, have another.
  void Run(const std::function<bool()>& isOver);
  // One round of everything, more than 30 times a second, for whoever wants to know what happens when.
  void Update();

  // What the game has to trust.
  const std::string& GetCertificateFile() const { return _certificateFile; }
  AccountStore& GetAccounts() { return _accounts; }  // not while they run
  const core::Clock& GetClock() const { return _clock; }
  // As IoThread's.
  bool CatchUp() {
    const bool hasPlayed = _matchesIo.CatchUp();
    return _io.CatchUp() || hasPlayed;
  }

 private:
  static std::string PrepareFolder(const Settings& settings);
  void UpdateAccounts();
  void TidyUp();

  const core::SystemClock _ownClock;
  const core::Clock& _clock;
  const int _speed;
  const std::string _certificateFile, _accountsFile;
  AccountStore _accounts;
  Economy _economy;
  const std::unique_ptr<PartyGuests> _guests;
  // What strangers send to the others doesn't delay what players send to their matches.
  core::IoThread _io, _matchesIo;
  const std::unique_ptr<SocialServer> _social;
  const std::unique_ptr<SecureServer> _secure;
  const std::unique_ptr<PartyServer> _party;
  const std::unique_ptr<AccountBook> _book;
  const std::unique_ptr<UdpGameServer> _matches;
  core::Time _lastTidied{}, _lastDeleted{};
  std::future<void> _copying;
};

}  // namespace nimbrel::servers
