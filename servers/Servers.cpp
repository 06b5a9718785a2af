/*
 * Builds the social, secure, party and match servers around one account store and one economy, and
 * keeps them going. Run updates the matches on the calling thread and everything about accounts on
 * a second one; the AccountBook carries results from one side to the other. Update does both in
 * turn for a caller that has its own loop. Once an hour the account side also tidies up and copies
 * the store.
 */
#include "servers/Servers.h"

#include <filesystem>
#include <random>
#include <thread>

#include "core/log/Logger.h"
#include "core/net/Certificate.h"
#include "core/net/Endpoint.h"
#include "records/servers/Ports.h"
#include "servers/accounts/AccountBook.h"
#include "servers/match/UdpPeers.h"
#include "servers/party/PartyGuests.h"
#include "servers/party/PartyServer.h"
#include "servers/social/SecureServer.h"
#include "servers/social/SocialServer.h"

namespace nimbrel::servers {

using namespace std::chrono_literals;
using core::Endpoint;
using netplay::partyserver::PlayerLobbyState;
using vexmoor::records::Ports;

namespace {

// Several looks at the clock for each frame of 33 ms, so that none begins late.
constexpr std::chrono::microseconds BetweenUpdates = 4ms;

PlayerLobbyState ShowInParty(const Account& account, int engineVersion) {
  const auto& outfit = account.GetOutfit();
  // Both are looked up for the animal that is worn now; one without an entry shows as 0.
  const auto* const status = account.Shown.GachaStatus.Find(outfit.Avatar());
  const int* const crowns = account.Shown.progressionPerAnimal.Find(outfit.Avatar());
  return {.playerId = account.Id,
          .username = account.Shown.Username,
          .outfit = {outfit.Avatar(), outfit.Hat(), outfit.Glasses(), outfit.Feet(), outfit.Chest()},
          .level = account.Shown.Level,
          .icon = account.Shown.ActiveIcon,
          .engineVersion = engineVersion,
          .progressionRating = account.GetCrowns(),
          .avatarLevel = status ? status->level : 0,
          .avatarProgression = crowns ? *crowns : 0};
}

}  // namespace

// Returns the certificate's file.
std::string Servers::PrepareFolder(const Settings& settings) {
  // Before anything is written: every other machine would need the new certificate.
  if (!core::IsOwnAddress(settings.Address))
    throw std::runtime_error(settings.Address +
                             " is no address of this machine; \"hostname -I\" tells those.");
  std::error_code error;
  std::filesystem::create_directories(settings.Folder, error);
  // Not as an error of its own kind, which would be taken for a port's.
  if (error)
    throw std::runtime_error("The folder " + settings.Folder + " can't be made: " + error.message() + ".");
  const std::string file = settings.Folder + "/certificate.pem", key = settings.Folder + "/key.pem";
  if (!core::IsCertificateGood(file, key, settings.Address)) {
    std::vector<std::string> names = {"DNS:localhost", "IP:" + settings.Address};
    for (int i = 1; i <= 9; ++i) names.push_back("IP:127.0.0." + std::to_string(i));
    // Has to be asked before the certificate is made, as the file is there in any case afterwards.
    // The first one needs no warning.
    const bool isNew = !std::filesystem::exists(file);
    core::MakeCertificate(file, key, names);
    if (!isNew)
      core::Loggers::NetworkSocial.Warn("{0} couldn't be used and is made anew: other machines need it again",
                                        file);
  }
  return file;
}

// Members are built in the order in which the class declares them, and they lean on each other:
// the folder must be there before the store opens its file in it, and the guests before the
// servers that are handed them. The callbacks reach other servers through this and so may only be
// called once all are built.
Servers::Servers(const GameData& data, const Settings& settings)
    : _ownClock(settings.Speed),
      _clock(settings.Clock ? *settings.Clock : _ownClock),
      _speed(settings.Speed),
      _certificateFile(PrepareFolder(settings)),
      _accountsFile(settings.Folder + "/accounts.db"),
      _accounts(_accountsFile),
      _economy(_clock, EconomyData::Load(settings.Data, data.Quests), std::random_device()()),
      _guests(std::make_unique<PartyGuests>(_clock)),
      _social(std::make_unique<SocialServer>(_io, _clock, _accounts, _economy, *_guests,
                                             settings.Data + "/servers.json",
                                             Endpoint::FromText(settings.Address, Ports::Social))),
      _secure(std::make_unique<SecureServer>(
          _io, _accounts, _economy, Endpoint::FromText(settings.Address, Ports::Secure), _certificateFile,
          settings.Folder + "/key.pem", settings.Data + "/config")),
      _party(std::make_unique<PartyServer>(
          _io, _clock,
          [this](const std::string& playerId, const std::string& token) {
            return _accounts.IsToken(playerId, token);
          },
          [this](const std::string& playerId, const Endpoint& from) -> std::optional<PlayerLobbyState> {
            const auto version = _social->FindEngineVersion(playerId, from);
            // A player whom the social server doesn't know from that address gets no place in a
            // party.
            if (!version) return std::nullopt;
            return ShowInParty(_accounts.Get(playerId), *version);
          },
          *_guests, Endpoint::FromText(settings.Address, Ports::Party))),
      _book(std::make_unique<AccountBook>(
          _accounts, _economy,
          [this](const std::string& playerId, const auto& party) { return _party->MayPlay(playerId, party); },
          [this](const std::string& playerId, const auto& achievement) {
            _social->OnAchieved(playerId, achievement);
          },
          [this](const std::string& playerId) { _social->OnMatchFinished(playerId); })),
      _matches(std::make_unique<UdpGameServer>(
          _matchesIo, _clock, data,
          GameServer::Settings{.Seed = settings.Seed, .Level = settings.Level, .Book = _book.get()},
          Endpoint::FromText(settings.Address, Ports::Match))) {}

// Defaulted here and not in the header, because a unique_ptr can only destroy a type that is
// complete.
Servers::~Servers() = default;

void Servers::Run(const std::function<bool()>& isOver) {
  // Shorter when the game runs faster, to keep the same number of looks per frame: at speed 2 it
  // is 2 ms.
  const auto pause = [this] { std::this_thread::sleep_for(BetweenUpdates / _speed); };
  {
    // The end of this block asks the thread to stop and waits for it. Only then may this thread
    // call UpdateAccounts itself, since two must not do so at once.
    const std::jthread accounts([&](const std::stop_token& stop) {
      while (!stop.stop_requested()) {
        UpdateAccounts();
        pause();
      }
    });
    while (!isOver()) {
      _matches->Update();
      pause();
    }
  }
  // Matches close before the book that takes their results, and the last update after both passes
  // on what came in.
  _matches->Close();
  _book->Close();
  // Who is still there hears of it.
  UpdateAccounts();
}

// For a caller with a single thread, and not while Run is going, whose second thread updates the
// accounts as well.
void Servers::Update() {
  _matches->Update();
  UpdateAccounts();
}

void Servers::UpdateAccounts() {
  // The results of matches first: whoever has heard of one asks for what it brought.
  _book->Update();
  _secure->Update();
  _social->Update();
  _party->Update();
  if (_clock.Now() - _lastTidied >= 1h) TidyUp();
}

void Servers::TidyUp() {
  _lastTidied = _clock.Now();
  _guests->ForgetOld();
  // Looked at only when tidying, so the deletion comes with the first hourly round that is at
  // least 24 hours after the last.
  if (_lastTidied - _lastDeleted >= 24h) {
    _lastDeleted = _lastTidied;
    try {
      // A failure is logged and goes no further, so the servers keep running; the next try is a
      // day later.
      _accounts.DeleteOverdue(_economy.Now());
    } catch (const std::exception& error) {
      core::Loggers::NetworkSocial.Error("Accounts that are due can't be deleted: {0}", error.what());
    }
  }
  // If the last copy is still being made, this round goes without one. Replacing its future would
  // wait for it to end and hold up every player. Before the first copy the future isn't valid and
  // can't be asked.
  if (_copying.valid() && _copying.wait_for(0s) != std::future_status::ready) return;
  // By a connection of its own, so that nobody has to wait.
  _copying = std::async(std::launch::async, [file = _accountsFile] {
    try {
      AccountStore(file).Copy();
    } catch (const std::exception& error) {
      core::Loggers::NetworkSocial.Error("The accounts can't be copied: {0}", error.what());
    }
  });
}

}  // namespace nimbrel::servers
