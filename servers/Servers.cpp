#include "servers/Servers.h"

#include <filesystem>
#include <random>

#include "core/net/Certificate.h"
#include "servers/accounts/AccountBook.h"
#include "servers/match/UdpPeers.h"
#include "servers/party/PartyServer.h"
#include "servers/social/SecureServer.h"
#include "servers/social/SocialServer.h"

namespace nimbrel::servers {

using core::Endpoint;
using netplay::partyserver::PlayerLobbyState;

namespace {

constexpr int EngineVersion = 170;

PlayerLobbyState ShowInParty(const Account& account) {
  const auto& outfit = account.GetOutfit();
  const auto* const status = account.Shown.GachaStatus.Find(outfit.Avatar());
  const int* const crowns = account.Shown.progressionPerAnimal.Find(outfit.Avatar());
  return {.playerId = account.Id,
          .username = account.Shown.Username,
          .outfit = {outfit.Avatar(), outfit.Hat(), outfit.Glasses(), outfit.Feet(), outfit.Chest()},
          .level = account.Shown.Level,
          .icon = account.Shown.ActiveIcon,
          .engineVersion = EngineVersion,
          .progressionRating = account.GetCrowns(),
          .avatarLevel = status ? status->level : 0,
          .avatarProgression = crowns ? *crowns : 0};
}

}  // namespace

// Returns the certificate's file.
std::string Servers::PrepareFolder(const Settings& settings) {
  std::filesystem::create_directories(settings.Folder);
  const std::string file = settings.Folder + "/certificate.pem", key = settings.Folder + "/key.pem";
  if (!core::IsCertificateGood(file, key, settings.Address)) {
    std::vector<std::string> names = {"DNS:localhost", "IP:" + settings.Address};
    for (int i = 1; i <= 9; ++i) names.push_back("IP:127.0.0." + std::to_string(i));
    core::MakeCertificate(file, key, names);
  }
  return file;
}

Servers::Servers(const GameData& data, const Settings& settings)
    : _ownClock(settings.Speed),
      _clock(settings.Clock ? *settings.Clock : _ownClock),
      _certificateFile(PrepareFolder(settings)),
      _accounts(settings.Folder + "/accounts.db"),
      _economy(_clock, EconomyData::Load(settings.Data, data.Quests), std::random_device()()),
      _social(std::make_unique<SocialServer>(
          _io, _clock, _accounts, _economy, Endpoint::FromText(settings.Address, SocialServer::DefaultPort))),
      _secure(std::make_unique<SecureServer>(
          _io, _accounts, _economy, Endpoint::FromText(settings.Address, SecureServer::DefaultPort),
          _certificateFile, settings.Folder + "/key.pem", settings.Data + "/config")),
      _party(std::make_unique<PartyServer>(
          _io,
          [this](const std::string& playerId, const Endpoint& from) -> std::optional<PlayerLobbyState> {
            if (!_social->IsHere(playerId, from)) return std::nullopt;
            return ShowInParty(_accounts.Get(playerId));
          },
          Endpoint::FromText(settings.Address, PartyServer::DefaultPort))),
      _book(std::make_unique<AccountBook>(_accounts, _economy,
                                          [this](const std::string& playerId, const auto& achievement) {
                                            _social->OnAchieved(playerId, achievement);
                                          })),
      _matches(std::make_unique<UdpGameServer>(
          _io, _clock, data,
          GameServer::Settings{.Seed = settings.Seed, .Level = settings.Level, .Book = _book.get()},
          Endpoint::FromText(settings.Address, GameServer::DefaultPort))) {}

Servers::~Servers() = default;

void Servers::Update() {
  _matches->Update();
  _secure->Update();
  _social->Update();
  _party->Update();
}

}  // namespace nimbrel::servers
